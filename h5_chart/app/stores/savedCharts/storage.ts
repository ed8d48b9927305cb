/**
 * Stores the saved charts on this device. The browser's database has a row for each chart, with its owner
 * (`chartRows.ts`). The local storage has the newest charts of the current user, because it can be read at once, and
 * written while the page closes. It also has all charts, of any user, that aren't in the database yet. If a chart is in
 * both places, its versions are merged.
 */
import { changeRows, type RowKey, readRowKeys, readRows } from '../../../chartRows'
import { chartListKey } from '../../../storageBackup'
import type { SyncRecord } from '../../records'
import { isPlainRecord, parseStoredText, readText, writeFallbackText, writeStorage } from '../../storage'
import { versionId } from './changeTimes'
import { mainSymbolOf } from './chartSymbols'
import { mergeCharts } from './mergeCharts'
import { deletedState, syncStatesOf, unsyncedState } from './syncStates'

/**
 * Maximum length of the charts in the local storage that are also in the database, apart from the newest chart. A
 * longer text would block the page.
 */
const maxCachedLength = 1_000_000

/** The id of the current user, or an empty text for a guest. */
let currentUser = ''
/**
 * The keys of all database rows that this page knows of. Maps the text of each key to the key itself. Undefined until
 * the database has responded or failed.
 */
let databaseKeys: Map<string, RowKey> | undefined
/** Whether the user's charts were read from the database. Only then may unneeded rows be deleted. */
let isDatabaseRead = false
/** The list that was last passed to `storeCharts`. */
let latestList: readonly SyncRecord[] = []

/**
 * Caches the JSON text of each saved chart. Each change of a chart creates a new record, so a save only has to
 * convert the changed charts.
 */
const jsonCache = new WeakMap<SyncRecord, string>()

function jsonOf(record: SyncRecord): string {
  const json = jsonCache.get(record) ?? JSON.stringify(record)
  jsonCache.set(record, json)
  return json
}

/**
 * Returns the charts of a list that can be opened. Other devices and older releases may have written damaged ones. A
 * chart that has lost its time becomes the oldest. It is newer than `unsyncedState`, because it would otherwise count
 * as uploaded before its upload.
 */
export function validCharts(list: unknown): SyncRecord[] {
  const records: SyncRecord[] = Array.isArray(list) ? list : []
  return records
    .filter((record) => isPlainRecord(record) && isPlainRecord(record.panelInfo))
    .map((record) => (record.updateTime >= 1 ? record : { ...record, updateTime: unsyncedState.updateTime + 1 }))
}

export const newestFirst = (list: readonly SyncRecord[]) => [...list].sort((a, b) => b.updateTime - a.updateTime)

/** Merges lists from several places into one that has each chart once, newest first. */
export function mergeChartLists(...lists: readonly (readonly SyncRecord[])[]): SyncRecord[] {
  const mergedCharts = new Map<string, SyncRecord>()
  for (const record of lists.flat()) {
    const mergedChart = mergedCharts.get(record.name)
    mergedCharts.set(record.name, mergedChart ? mergeCharts(mergedChart, record) : record)
  }
  return newestFirst([...mergedCharts.values()])
}

function rowKeyOf(owner: string, record: SyncRecord): RowKey {
  const { name, shareId = '' } = record
  return [owner, String(name), versionId(record), shareId]
}
const isInDatabase = (owner: string, record: SyncRecord) => databaseKeys?.has(String(rowKeyOf(owner, record))) ?? false

interface OwnedChart {
  readonly owner: string
  readonly record: SyncRecord
}

/**
 * Reads the charts of all users from the local storage. An older release stores charts without an owner:
 * they count as a guest's.
 */
function readLocalCharts(text = readText(chartListKey)): OwnedChart[] {
  return validCharts(parseStoredText(text ?? '')).map((storedChart) => {
    const { owner = '', ...record } = storedChart as SyncRecord & { owner?: string }
    return { owner: String(owner), record }
  })
}

/**
 * Makes a guest's chart provisional. It will be merged into the user's own chart for its symbol, as if the
 * user had drawn it there.
 */
const asProvisional = (record: SyncRecord): SyncRecord => ({ ...record, begunFor: mainSymbolOf(record) })

/** Charts of other users from the local storage. They must stay there until the database has them. */
let otherUsersCharts: readonly OwnedChart[] = []

/**
 * Returns the current user's charts among `entries`, and keeps all others in `otherUsersCharts`. Only the next user who
 * signs in gets a guest's charts. An old list in the local storage may still name the guest as their owner, and only
 * the database knows the new one. So a user gets a guest's charts only after the database has responded or failed.
 */
function selectUserCharts(entries: readonly OwnedChart[], withGuestCharts = databaseKeys !== undefined): SyncRecord[] {
  const ownerNamePairs = [
    ...(databaseKeys?.values() ?? []),
    ...entries.map(({ owner, record }) => [owner, record.name] as const),
  ]
  const takenNames = new Set(
    ownerNamePairs.filter(([owner]) => owner !== '' && owner !== currentUser).map(([, name]) => name),
  )
  const isOfUser = ({ owner, record }: OwnedChart) =>
    owner === '' ? (withGuestCharts || currentUser === '') && !takenNames.has(record.name) : owner === currentUser
  otherUsersCharts = entries.filter((entry) => !isOfUser(entry))
  const userCharts = entries.filter(isOfUser)
  // Leaves out deleted charts. A guest's chart also counts as deleted if it was merged into the user's own chart
  // before the database responded.
  const isDeleted = (owner: string, record: SyncRecord) => syncStatesOf(owner).isDeleted(record.name, record)
  const remaining = userCharts.filter(
    ({ owner, record }) => !isDeleted(currentUser, record) && !(owner === '' && isDeleted('', record)),
  )
  return mergeChartLists(remaining.map(({ owner, record }) => (owner === currentUser ? record : asProvisional(record))))
}

/**
 * Returns the user's charts that another page of the app has stored. Doesn't take over a guest's charts, because the
 * guest may still be using them on the other page.
 */
export const readStoredCharts = (): SyncRecord[] =>
  selectUserCharts(readLocalCharts(localStorage.getItem(chartListKey)), false)

/**
 * Switches to the charts of a user, or of a guest if `uid` is empty. Returns those in the local storage;
 * `loadAllCharts` returns all.
 */
export function loadLocallyStoredCharts(uid: string): SyncRecord[] {
  currentUser = uid
  isDatabaseRead = false
  return selectUserCharts(readLocalCharts())
}

/**
 * Returns all charts of the user, also those that the local storage has no space for or has lost. Returns undefined if
 * another user has signed in meanwhile.
 */
export async function loadAllCharts(): Promise<SyncRecord[] | undefined> {
  const user = currentUser
  let databaseCharts: readonly OwnedChart[] = []
  try {
    const rowKeys = await readRowKeys()
    const localKeys = new Set(readLocalCharts().map(({ owner, record }) => String(rowKeyOf(owner, record))))
    const missingKeys = rowKeys.filter((key) => (key[0] === user || key[0] === '') && !localKeys.has(String(key)))
    const rowTexts = await readRows(missingKeys)
    if (currentUser !== user) return undefined
    databaseCharts = missingKeys.flatMap(([owner], i) =>
      validCharts([parseStoredText(rowTexts[i])]).map((record) => ({ owner, record })),
    )
    databaseKeys = new Map(rowKeys.map((key) => [String(key), key]))
    isDatabaseRead = true
  } catch (error) {
    // Without the database, the local storage keeps as many charts as fit. The next start tries the database again.
    console.warn('The database of charts is out of reach', error)
    if (currentUser !== user) return undefined
    databaseKeys ??= new Map()
  }
  return selectUserCharts([...readLocalCharts(), ...databaseCharts])
}

/**
 * Stores the user's charts. `list` must begin with the newest chart, which is written to the local storage
 * synchronously. Resolves to false if there is no space for all charts.
 */
export async function storeCharts(list: readonly SyncRecord[]): Promise<boolean> {
  const owner = currentUser
  latestList = list
  const isInLocalStorage = updateLocalStorage(list)
  if (!isDatabaseRead) return isInLocalStorage
  try {
    await updateDatabase(list)
  } catch (error) {
    console.warn('Charts could not be moved to the database', error)
    return isInLocalStorage
  }
  // Now that the database has all charts, the local storage needs fewer. If `storeCharts` was called again meanwhile,
  // that call updates the local storage.
  if (latestList === list && currentUser === owner) updateLocalStorage(list)
  return true
}

/**
 * Updates the user's rows in the database to match `userCharts`, and adds the charts of other users that are
 * only in the local storage.
 */
async function updateDatabase(userCharts: readonly SyncRecord[]): Promise<void> {
  const storedKeys = databaseKeys ?? new Map()
  const charts = [...userCharts.map((record) => ({ owner: currentUser, record })), ...otherUsersCharts]
  const neededRows = new Map(charts.map(({ owner, record }) => [String(rowKeyOf(owner, record)), { owner, record }]))
  const newRows = [...neededRows]
    .filter(([id]) => !storedKeys.has(id))
    .map(([, { owner, record }]) => [rowKeyOf(owner, record), jsonOf(record)] as const)
  const isOfUserOrGuest = ([owner]: RowKey) => owner === currentUser || owner === ''
  const oldKeys = [...storedKeys].flatMap(([id, key]) => (isOfUserOrGuest(key) && !neededRows.has(id) ? [key] : []))
  if (newRows.length + oldKeys.length === 0) return
  const guestKeys = oldKeys.filter(([owner]) => owner !== currentUser)
  await changeRows(new Map(newRows), oldKeys)
  // The user has taken over these charts of a guest, so they are marked as deleted for the guest. Otherwise, an older
  // list in the local storage could bring them back after the user has deleted them.
  if (guestKeys.length > 0) syncStatesOf('').update(guestKeys.map(([, name, version]) => [name, deletedState(version)]))
  for (const key of oldKeys) storedKeys.delete(String(key))
  for (const [key] of newRows) storedKeys.set(String(key), key)
}

/** Writes the newest charts to the local storage, and all charts that the database doesn't have. */
function updateLocalStorage(list: readonly SyncRecord[]): boolean {
  const otherCharts = otherUsersCharts.filter(({ owner, record }) => !isInDatabase(owner, record))
  let totalLength = 0
  const chartsToStore = list.filter((record, i) => {
    if (i > 0 && totalLength <= maxCachedLength) totalLength += jsonOf(record).length
    return totalLength <= maxCachedLength || !isInDatabase(currentUser, record)
  })
  if (writeStorage(chartListKey, toJson(chartsToStore, otherCharts))) return true
  // There isn't enough space. Tries to store at least the newest chart, and keeps the stored versions of the others.
  const storedEntries = readLocalCharts(localStorage.getItem(chartListKey)).filter(
    ({ owner }) => owner === currentUser || owner === '',
  )
  const storedCharts = new Map(storedEntries.map(({ record }) => [record.name, record]))
  const reducedList = [...list.slice(0, 1), ...list.slice(1).flatMap(({ name }) => storedCharts.get(name) ?? [])]
  return writeFallbackText(chartListKey, toJson(reducedList, otherCharts))
}

/**
 * Returns the text for the local storage. Appends chart by chart, because joining a list of texts would copy a
 * million letters once more.
 */
function toJson(userCharts: readonly SyncRecord[], otherCharts: readonly OwnedChart[]): string {
  let json = ''
  for (const { owner, record } of [...userCharts.map((record) => ({ owner: currentUser, record })), ...otherCharts]) {
    json += `${json && ','}{"owner":${JSON.stringify(owner)},${jsonOf(record).slice(1)}`
  }
  return `[${json}]`
}
