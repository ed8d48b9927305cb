/**
 * Keeps what the local storage loses when the phone ends the app: the browser brings its changes to the disk seconds later,
 * or many minutes when much is written. So each goes to the browser's database too, which writes at once, and the next start
 * takes from there what is missing. It asks before the page's other scripts have come, so this imports nothing.
 *
 * The database has every change from a certain one on. It counts only for a local storage that has got that far: one that
 * was emptied stays empty, and what belongs together, as charts and their owner, comes back together or not at all.
 */

/** ms, once the page could start: the answer waits behind the page's scripts. Some web views give it late or never. */
const patience = 500
/** After this long the database has no part in what the page stores. */
const longestSilence = 10_000
/** Where the local storage has the time of its last change. */
const timeKey = 'lastChange'
/** Stands there after a start that the database has never answered. The next one doesn't wait for it. */
const silenceKey = 'silentDatabase'

/** The names of a list's records, no two the same, and the texts of those that are new. */
export interface ListChange {
  readonly names: readonly string[]
  readonly texts: ReadonlyMap<string, string>
}
interface Change {
  /** A record of a list has the list's key and its own name. Under an empty key stands the time of the first change. */
  readonly key: string
  readonly at: number
  /** None when it was removed. */
  readonly text?: string
  readonly names?: readonly string[]
}

const answerTo = <Answer>(request: IDBRequest<Answer>): Promise<Answer> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

let database: Promise<IDBDatabase> | undefined

async function connect(): Promise<IDBDatabase> {
  const request = indexedDB.open('lastChanges', 1)
  request.onupgradeneeded = () => request.result.createObjectStore('changes', { keyPath: 'key' })
  const silence = new Promise<never>((_, reject) => setTimeout(reject, longestSilence))
  const connection = await Promise.race([answerTo(request), silence])
  // Some web views end it while the page is hidden.
  connection.onclose = () => {
    database = undefined
  }
  return connection
}

async function openChanges(mode: IDBTransactionMode): Promise<IDBObjectStore> {
  database ??= connect()
  return (await database).transaction('changes', mode, { durability: 'strict' }).objectStore('changes')
}

/**
 * The last change that the database has, as far as this page knows. Unknown until it has answered, and when something is
 * missing there or here: then it begins anew.
 */
let newest: number | undefined
/** What changes in one go gets there in one piece. */
const waiting: ((changes: IDBObjectStore) => void)[] = []

const timeOfLast = () => Number(localStorage.getItem(timeKey)) || 0
/** All but the single records of lists. */
const readAll = (changes: IDBObjectStore): Promise<Change[]> =>
  answerTo(changes.getAll(IDBKeyRange.upperBound([], true)))
const newestOf = (all: readonly Change[]) => Math.max(...all.map(({ at }) => at))

/** Called when the local storage has something new under a key, or nothing any more. */
export async function noteChange(key: string, value?: string | ListChange): Promise<void> {
  const last = timeOfLast()
  const at = Math.max(Date.now(), last + 1)
  const known = newest
  newest = at
  try {
    localStorage.setItem(timeKey, String(at))
    waiting.push((changes) => putChange(changes, key, at, value))
    if (waiting.length > 1) return
    let together = waiting
    const changes = await openChanges('readwrite').finally(() => {
      together = waiting.splice(0)
    })
    // The page may be about to end: it asks only when another page of the app has stored something since.
    const isNext = known === last || (known && last && newestOf(await readAll(changes)) >= last)
    if (!isNext) {
      changes.clear()
      changes.put({ key: '', at })
    }
    for (const put of together) put(changes)
    changes.transaction.commit?.()
    await new Promise((resolve, reject) => {
      changes.transaction.oncomplete = resolve
      changes.transaction.onabort = reject
    })
  } catch {
    // The local storage has them, and mostly the time to write them.
    newest = undefined
  }
}

function putChange(changes: IDBObjectStore, key: string, at: number, value?: string | ListChange): void {
  const list = typeof value === 'object' ? value : undefined
  // Of a list that is new as a whole, or is none any more, no older record counts.
  if (!list || list.texts.size === list.names.length) changes.delete(IDBKeyRange.bound([key], [key, []]))
  changes.put(list ? { key, at, names: list.names } : { key, at, text: value })
  for (const [name, text] of list?.texts ?? []) changes.put({ key: [key, name], at, text })
}

/** The texts of a list's records by their names; none when the list can't be read. */
function recordsIn(list: string | null): Map<string, string> {
  try {
    const records: { name: string }[] = JSON.parse(list ?? '[]')
    return new Map(records.map((record) => [String(record.name), JSON.stringify(record)]))
  } catch {
    return new Map()
  }
}

/** The list as it last was. Most of its records are still in the local storage. */
async function readList(changes: IDBObjectStore, key: string, names: readonly string[], last: number): Promise<string> {
  const stored = recordsIn(localStorage.getItem(key))
  const texts = names.map(async (name) => {
    const record: Change | undefined = await answerTo(changes.get([key, name]))
    return record && (record.at > last || !stored.has(name)) ? record.text : stored.get(name)
  })
  return `[${(await Promise.all(texts)).filter(Boolean)}]`
}

async function restore(isInTime: () => boolean): Promise<void> {
  const last = timeOfLast()
  const changes = await openChanges('readonly')
  const all = await readAll(changes)
  const there = newestOf(all)
  if (there === last) newest ??= last
  if (there <= last || last < all[0].at) return
  const lost = await Promise.all(
    all
      .filter(({ at }) => at > last)
      .map(async ({ key, text, names }) => {
        const now = names ? await readList(changes, key, names, last) : text
        return { key, now, before: localStorage.getItem(key) ?? undefined }
      }),
  )
  if (!isInTime()) return
  // Another page of the app may be open, and store something just now: then nothing was lost.
  newest = last
  if (timeOfLast() !== last) return
  // A full device has room for all of it, once what has become shorter is.
  const growth = ({ now = '', before = '' }: (typeof lost)[number]) => now.length - before.length
  lost.sort((a, b) => growth(a) - growth(b))
  try {
    for (const { key, now } of lost) setText(key, now)
    localStorage.setItem(timeKey, String(there))
    newest = there
  } catch {
    // Unless something else has taken the room.
    for (const { key, before } of lost.reverse()) setText(key, before)
    newest = undefined
  }
}

function setText(key: string, text?: string): void {
  if (text === undefined) localStorage.removeItem(key)
  else localStorage.setItem(key, text)
}

/** Asks for what the local storage has lost. What this gives back is called when the page could start, and waits for it. */
export function restoreChanges(): () => Promise<void> {
  let isInTime = true
  const restored = restore(() => isInTime).then(
    () => localStorage.removeItem(silenceKey),
    () => {},
  )
  return async () => {
    // An empty storage gets nothing back.
    if (timeOfLast() > 0 && !localStorage.getItem(silenceKey)) {
      const silence = new Promise<true>((resolve) => setTimeout(resolve, patience, true))
      const isSilent = await Promise.race([restored, silence])
      try {
        if (isSilent) localStorage.setItem(silenceKey, 'true')
      } catch {
        // On a full device the next start waits, too.
      }
    }
    // The page stores what is newer from here on.
    isInTime = false
  }
}
