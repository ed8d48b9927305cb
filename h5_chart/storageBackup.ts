/**
 * Backs up the local storage. Browsers write its changes to the disk seconds later, or many minutes later if there
 * are many. If the phone ends the app before, these changes are lost. So each change is also written to a database,
 * which saves it at once, and the next start restores what is missing.
 *
 * The database contains a copy of the local storage, and every later change. If a change couldn't be written, the
 * database gets a new copy. So entries that belong together, such as a list and its owner, are restored together. If
 * the local storage was emptied, it stays empty, except for unconfirmed orders. Saved charts have their own database
 * (`chartRows.ts`).
 *
 * The steps:
 * 1. The page starts, and requests lost changes from the database (`startRestore`). This happens before the other
 * scripts have loaded, so this module imports very little.
 * 2. Usually, the database responds before the scripts have loaded. Lost changes are restored, and the page starts
 * with them.
 * 3. In some web views, the database responds late, and the page starts without it. If the page then changes an
 * entry of the local storage, it keeps the previous text in a journal (`recordOriginalText`). Journals are also
 * entries of the local storage. When the database responds, the backup is merged with the local storage, and the
 * page reads everything again.
 * 4. If the database doesn't respond while the page is open, the next start finds the journals, and merges the
 * backup with the local storage.
 */
import { completionOf, createTableOpener, resultOf } from './database'

/**
 * Maximum time in ms for which a page that is ready to start waits for the database. It can't be 0, because a response
 * that arrives while scripts run is only handled afterwards.
 */
const startTimeout = 500
/** How long orders wait for restored changes, ms. These may contain an order whose result is unknown. */
const restoreTimeout = 10_000
/** The time of the last change is stored in the local storage under this key. */
const lastChangeKey = 'lastChange'
/** The saved charts are stored in the local storage under this key. */
export const chartListKey = 'localChartList'
/** The keys of all entries about unconfirmed orders begin with this text. */
export const unconfirmedOrderPrefix = 'ordersInDoubt'
/**
 * If the database doesn't respond within a time limit, this limit is stored under this key, in ms. The next start skips
 * waits with the same or a shorter limit.
 */
const lastTimeoutKey = 'silentDatabase'
/**
 * The keys of all journals begin with this text. A journal contains the previous texts of the entries that a page has
 * changed before the database has responded. These changes don't update the time of the last change, so that the next
 * start can still tell whether the backup is newer.
 *
 * When the backup has been merged, the journal becomes an empty text. This change is also written to the database,
 * because the local storage may lose it.
 */
const journalKeyPrefix = 'storedMeanwhile'
/**
 * Maximum number of journals after a merge. Older ones are deleted: their changes have long been written to the disk.
 */
const maxJournals = 20
/**
 * Maximum length of a previous text that a journal contains, in characters. The previous text is needed to merge an
 * entry field by field. If it is longer, the journal only says that the entry has changed.
 */
const maxOriginalLength = 10_000

/** A record of the database: the copy of the local storage, or a later change. */
interface BackupRecord {
  /** The key of the changed entry. Empty in the record that holds a copy of the whole local storage (`copy`). */
  readonly key: string
  /** Time of the change, ms. */
  readonly at: number
  /** Undefined if the entry was removed. */
  readonly text?: string
  readonly copy?: StoredTexts
}

export type StoredTexts = Readonly<Record<string, string | undefined>>
/**
 * Merges the `backup`, which is the local storage after the last change that the database has, with the `current` one.
 * `original` contains the previous texts of the entries that have changed since.
 */
export type StorageMerger = (backup: StoredTexts, current: StoredTexts, original: StoredTexts) => StoredTexts

const openChanges = createTableOpener('lastChanges', 'changes', { keyPath: 'key' })

/** Returns the local storage without the saved charts. */
function readLocalTexts(): Record<string, string> {
  const { [chartListKey]: _, ...texts } = { ...localStorage }
  return texts
}

/** Whether the database may have changes that the local storage lacks. */
let isRestorePending = false

const createJournalKey = () => `${journalKeyPrefix} ${Date.now() + Math.random()}`
/** The key of this page's journal. */
let journalKey = ''
/**
 * The contents of the journals that earlier starts have left, if there are at least `maxJournals`. This page doesn't
 * record the same entries again, because the journals would fill the local storage if the database never responds.
 */
let earlierJournals: StoredTexts = {}
const findJournalKeys = () =>
  Object.keys(localStorage)
    .filter((key) => key.startsWith(journalKeyPrefix))
    .sort()

/**
 * Returns the original texts of the changed entries, from all journals. Skips journals that are empty in `backup`,
 * because they were already merged. If several journals contain an entry, returns its oldest text.
 */
function readOriginalTexts(backup: StoredTexts = {}): StoredTexts {
  const texts = {}
  // The oldest journal comes last, so that its texts replace those of the others.
  for (const key of findJournalKeys().reverse()) {
    const journal = localStorage.getItem(key)
    if (journal && backup[key] !== '') Object.assign(texts, JSON.parse(journal))
  }
  return texts
}

/** Returns the changes that replace each journal by an empty text, and delete the oldest journals. */
function createClearedJournals(): StoredTexts {
  const keys = findJournalKeys()
  const deletedKeys = keys.slice(0, -maxJournals)
  return Object.fromEntries(keys.map((key) => [key, deletedKeys.includes(key) ? undefined : '']))
}

/** Adds the previous text of a changed entry to this page's journal. */
function recordOriginalText(key: string, previousText: string): void {
  const journal = localStorage.getItem(journalKey)
  // Another page has merged the changes of this journal and emptied it, so this page begins a new one.
  if (journal === '') journalKey = createJournalKey()
  const originalTexts: StoredTexts = JSON.parse(journal || '{}')
  if (key in originalTexts || key in earlierJournals) return
  const text = previousText.length > maxOriginalLength ? '' : previousText
  try {
    localStorage.setItem(journalKey, JSON.stringify({ ...originalTexts, [key]: text }))
  } catch {
    // The local storage has no space for the journal, so nothing would show that this entry is newer than the backup.
    // Marks the whole local storage as newer instead.
    localStorage.setItem(lastChangeKey, String(Date.now()))
  }
}

/**
 * Time of the newest change in the database, as far as this page knows. Undefined if this page doesn't know any. 0 if a
 * change is missing in the database: the next change then writes a new copy of the whole local storage.
 */
let newestBackupTime: number | undefined
/** The changes that the next transaction writes together. */
const pendingWrites: ((changeStore: IDBObjectStore) => void)[] = []

const readLastChangeTime = () => Number(localStorage.getItem(lastChangeKey)) || 0
/**
 * Returns all records, ordered by key: first the copy of the local storage, whose key is empty, then the later changes.
 */
const readRecords = (changeStore: IDBObjectStore): Promise<BackupRecord[]> => resultOf(changeStore.getAll())
const newestTimeOf = (records: readonly BackupRecord[]) => Math.max(...records.map(({ at }) => at))

/**
 * Writes a change of the local storage to the database. Call after each change of an entry, without `text` if the entry
 * was removed. `previousText` is the text before the change.
 */
export async function backUp(key: string, text?: string, previousText?: string | null): Promise<void> {
  if (key === chartListKey) return
  if (isRestorePending) return recordOriginalText(key, previousText ?? '')
  const localChangeTime = readLastChangeTime()
  const changeTime = Math.max(Date.now(), localChangeTime + 1)
  const expectedBackupTime = newestBackupTime
  newestBackupTime = changeTime
  try {
    localStorage.setItem(lastChangeKey, String(changeTime))
    pendingWrites.push((changeStore) => changeStore.put({ key, at: changeTime, text }))
    if (pendingWrites.length > 1) return
    const localTexts = expectedBackupTime === localChangeTime ? undefined : readLocalTexts()
    let writes = pendingWrites
    const changeStore = await openChanges('readwrite').finally(() => {
      writes = pendingWrites.splice(0)
    })
    // Reads the database only if necessary, because the page may be about to close.
    if (localTexts && !isBackupComplete(await readRecords(changeStore), localChangeTime, expectedBackupTime)) {
      changeStore.clear()
      changeStore.put({ key: '', at: changeTime, copy: localTexts })
    }
    for (const write of writes) write(changeStore)
    changeStore.transaction.commit?.()
    await completionOf(changeStore.transaction)
  } catch {
    // This change is missing in the database, so the next change writes a new copy of the whole local storage. Until
    // then, this change is lost if the app ends before the browser has written the local storage to the disk.
    newestBackupTime = 0
  }
}

/**
 * Whether the database has a copy of the local storage with all changes up to `localChangeTime`. Another page of the
 * app may have written newer ones.
 */
function isBackupComplete(
  records: readonly BackupRecord[],
  localChangeTime: number,
  expectedBackupTime?: number,
): boolean {
  if (localChangeTime === 0 || expectedBackupTime === 0 || !records[0]?.copy) return false
  return expectedBackupTime ? newestTimeOf(records) >= localChangeTime : newestTimeOf(records) === localChangeTime
}

/** Returns the local storage as it was when the app ended, or undefined if the database has no copy of it. */
function readBackup(records: readonly BackupRecord[], localChangeTime: number): StoredTexts | undefined {
  const [{ copy, at: copyTime }, ...changes] = records
  if (!copy) return undefined
  const isCopyNewer = localChangeTime < copyTime
  // If the local storage is newer, the original texts undo what has changed in it since the app ended.
  const backup = isCopyNewer ? { ...copy } : { ...readLocalTexts(), ...readOriginalTexts() }
  for (const { key, text, at } of changes) {
    if (at > localChangeTime) backup[key] = text
  }
  backup[lastChangeKey] = String(newestTimeOf(records))
  return backup
}

/**
 * Restores unconfirmed orders if the local storage is empty. It may be empty because the app ended in the seconds after
 * its very first start, before the browser had written anything to the disk. Keeps an order that the user has placed
 * since this start.
 */
function restoreUnconfirmedOrders(backup: StoredTexts = {}): boolean {
  const isMissingOrder = (key: string) => key.startsWith(unconfirmedOrderPrefix) && localStorage.getItem(key) === null
  const orders = Object.entries(backup).filter(([key]) => isMissingOrder(key))
  for (const [key, text] of orders) {
    storeText(key, text)
    backUp(key, text)
  }
  return orders.length > 0
}

/** Restores the changes that the local storage lacks. Returns whether any were restored. */
async function restoreLostChanges(mergerPromise: Promise<StorageMerger>): Promise<boolean> {
  const localChangeTime = readLastChangeTime()
  // Without the time of a last change, the local storage is new or was emptied. Then only orders are restored.
  isRestorePending = localChangeTime > 0
  journalKey = createJournalKey()
  const unmergedKeys = findJournalKeys().filter((key) => localStorage.getItem(key))
  earlierJournals = unmergedKeys.length < maxJournals ? {} : readOriginalTexts()
  const changeStore = await openChanges('readonly')
  const records = await readRecords(changeStore)
  const backupTime = newestTimeOf(records)
  const hasRestoredOrders = localChangeTime === 0 && backupTime > 0 && restoreUnconfirmedOrders(readBackup(records, 0))
  if (isBackupComplete(records, localChangeTime)) newestBackupTime ??= localChangeTime
  const backup = isRestorePending && backupTime > localChangeTime ? readBackup(records, localChangeTime) : undefined
  const hasUnmergedChanges = Object.keys(readOriginalTexts(backup)).length > 0
  const merge = backup && hasUnmergedChanges ? await mergerPromise : undefined
  isRestorePending = false
  // If another page of the app has changed the local storage meanwhile, it is newer than the backup.
  const isBackupNewer = backup !== undefined && readLastChangeTime() === localChangeTime
  const mergedTexts = isBackupNewer && (merge?.(backup, readLocalTexts(), readOriginalTexts(backup)) ?? backup)
  const hasRestored = mergedTexts && replaceTexts({ ...mergedTexts, ...createClearedJournals() }, backupTime)
  if (hasUnmergedChanges) {
    for (const [key, text] of Object.entries(createClearedJournals())) storeText(key, text)
    // Writes a new copy of the local storage to the database, in which all journals are empty.
    newestBackupTime = 0
    backUp(journalKeyPrefix)
  }
  return hasRestored || hasRestoredOrders
}

/**
 * Replaces all entries of the local storage except the saved charts, and the time of the last change. Returns false and
 * changes nothing if there isn't enough space.
 */
function replaceTexts(texts: StoredTexts, backupTime: number): boolean {
  const previousTexts: StoredTexts = readLocalTexts()
  const newTexts: StoredTexts = { ...texts, [lastChangeKey]: String(backupTime) }
  // First writes the entries that have become shorter, so that a full storage has space for the others.
  const lengthGrowth = (key: string) => (newTexts[key]?.length ?? 0) - (previousTexts[key]?.length ?? 0)
  const changedKeys = Object.keys({ ...previousTexts, ...newTexts }).filter(
    (key) => newTexts[key] !== previousTexts[key],
  )
  changedKeys.sort((a, b) => lengthGrowth(a) - lengthGrowth(b))
  try {
    for (const key of changedKeys) storeText(key, newTexts[key])
    newestBackupTime = backupTime
    return true
  } catch {
    // There is too little space, perhaps because another page has used it. Restores the previous texts.
    for (const key of changedKeys.reverse()) storeText(key, previousTexts[key])
    newestBackupTime = 0
    return false
  }
}

function storeText(key: string, text?: string): void {
  if (text === undefined) localStorage.removeItem(key)
  else localStorage.setItem(key, text)
}

const delay = (ms: number) => new Promise<true>((resolve) => setTimeout(resolve, ms, true))

const readLastTimeout = () => Number(localStorage.getItem(lastTimeoutKey)) || 0

/**
 * Waits until lost changes are restored, but at most for `maxMs`. Doesn't wait if the last start has already waited
 * that long without a response.
 */
async function waitForRestore(restorePromise: Promise<void>, maxMs: number): Promise<void> {
  if (!isRestorePending || readLastTimeout() >= maxMs) return
  const isTimedOut = await Promise.race([restorePromise, delay(maxMs)])
  try {
    if (isTimedOut) localStorage.setItem(lastTimeoutKey, String(maxMs))
  } catch {
    // The local storage has no space for this value, so the next start waits for the database again.
  }
}

let restoreEndPromise: Promise<unknown> = Promise.resolve()
/** Resolves when lost changes are restored, or when the database has taken too long. */
export const whenRestored = () => restoreEndPromise

/**
 * Starts to restore lost changes. Call the returned function when the page is ready to start: it waits for the restored
 * changes. If they arrive after the start, a `storage` event without a key tells the page to read everything again.
 */
export function startRestore(): (merge: StorageMerger) => Promise<void> {
  let hasPageStarted = false
  let resolveMerger = (_merge: StorageMerger) => {}
  const mergerPromise = new Promise<StorageMerger>((resolve) => {
    resolveMerger = resolve
  })
  const restorePromise = restoreLostChanges(mergerPromise).then(
    (hasRestored) => {
      localStorage.removeItem(lastTimeoutKey)
      if (hasPageStarted && hasRestored) dispatchEvent(new StorageEvent('storage'))
    },
    () => {},
  )
  restoreEndPromise = waitForRestore(restorePromise, restoreTimeout)
  return async (merge) => {
    resolveMerger(merge)
    await waitForRestore(restorePromise, startTimeout)
    hasPageStarted = true
  }
}
