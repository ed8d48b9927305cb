/**
 * Keeps what the local storage loses when the phone ends the app: the browser brings its changes to the disk seconds later,
 * or many minutes when much is written. So each goes to the browser's database too, which writes at once, and the next start
 * takes from there what is missing. It asks before the page's other scripts have come, so this imports nothing.
 *
 * The database has a copy of the local storage, and every change since. When it has missed one, it begins anew with another
 * copy. So what belongs together, as charts and their owner, comes back together. A local storage that was emptied stays empty.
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
  /** A record of a list has the list's key and its own name. The copy is a list under an empty key. */
  readonly key: string
  readonly at: number
  /** None when it was removed. */
  readonly text?: string
  readonly names?: readonly string[]
}

type Texts = Record<string, string | undefined>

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

/** The last change that the database has, as far as this page knows: unknown until it has answered, 0 when it has missed one. */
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
    const copy = known === last ? undefined : new Map(Object.entries<string>(localStorage))
    let together = waiting
    const changes = await openChanges('readwrite').finally(() => {
      together = waiting.splice(0)
    })
    // The page may be about to end: it asks only when it must.
    if (copy && !hasAll(await readAll(changes), last, known)) {
      changes.clear()
      putChange(changes, '', at, { names: [...copy.keys()], texts: copy })
    }
    for (const put of together) put(changes)
    changes.transaction.commit?.()
    await new Promise((resolve, reject) => {
      changes.transaction.oncomplete = resolve
      changes.transaction.onabort = reject
    })
  } catch {
    // The local storage has them, and mostly the time to write them.
    newest = 0
  }
}

/** Whether the database has a copy of the storage up to its `last` change. Another page of the app may have stored more since. */
function hasAll(all: readonly Change[], last: number, known?: number): boolean {
  if (last === 0 || known === 0 || !all[0]?.names) return false
  return known ? newestOf(all) >= last : newestOf(all) === last
}

function putChange(changes: IDBObjectStore, key: string, at: number, value?: string | ListChange): void {
  const list = typeof value === 'object' ? value : undefined
  // Of a list that is new as a whole, or is none any more, no older record counts.
  if (!list || list.texts.size === list.names.length) changes.delete(IDBKeyRange.bound([key], [key, []]))
  changes.put(list ? { key, at, names: list.names } : { key, at, text: value })
  for (const [name, text] of list?.texts ?? []) changes.put({ key: [key, name], at, text })
}

/** The texts of a list's records by their names; none when the list can't be read. */
function recordsIn(list = '[]'): Map<string, string> {
  try {
    const records: { name: string }[] = JSON.parse(list)
    return new Map(records.map((record) => [String(record.name), JSON.stringify(record)]))
  } catch {
    return new Map()
  }
}

/** The list as it last was. Most of its records are still as they were `before`. */
async function readList(
  changes: IDBObjectStore,
  { key, names = [] }: Change,
  before: string | undefined,
  last: number,
): Promise<string> {
  const stored = recordsIn(before)
  const texts = names.map(async (name) => {
    const record: Change | undefined = await answerTo(changes.get([key, name]))
    return record && (record.at > last || !stored.has(name)) ? record.text : stored.get(name)
  })
  return `[${(await Promise.all(texts)).filter(Boolean)}]`
}

/** What the database has a copy of, by its keys. A version of the page that made none may have written there. */
async function readCopy(changes: IDBObjectStore, { names }: Change): Promise<Texts | undefined> {
  const copied = names?.map(async (key) => {
    const { text }: Change = await answerTo(changes.get(['', key]))
    return [key, text] as const
  })
  return copied && Object.fromEntries(await Promise.all(copied))
}

/** Gives the names of what it has brought back. */
async function restore(): Promise<string[]> {
  const last = timeOfLast()
  const changes = await openChanges('readonly')
  const all = await readAll(changes)
  const there = newestOf(all)
  if (hasAll(all, last)) newest ??= last
  if (last === 0 || there <= last) return []
  const before: Texts = { ...localStorage }
  const stored = last < all[0].at ? await readCopy(changes, all[0]) : before
  if (!stored) return []
  const changed = all.slice(1).filter(({ at }) => at > last)
  const texts = changed.map((change) =>
    change.names ? readList(changes, change, stored[change.key], last) : change.text,
  )
  const now: Texts = { ...stored }
  for (const [i, text] of (await Promise.all(texts)).entries()) now[changed[i].key] = text
  // This page may have started and stored something, or another page of the app. That is newer.
  if (timeOfLast() !== last) return []
  now[timeKey] = String(there)
  // A full device has room for all of it, once what has become shorter is.
  const growth = (key: string) => (now[key]?.length ?? 0) - (before[key]?.length ?? 0)
  const lost = Object.keys({ ...before, ...now }).filter((key) => now[key] !== before[key])
  lost.sort((a, b) => growth(a) - growth(b))
  try {
    for (const key of lost) setText(key, now[key])
    newest = there
    return lost
  } catch {
    // Unless something else has taken the room.
    for (const key of lost.reverse()) setText(key, before[key])
    newest = 0
    return []
  }
}

function setText(key: string, text?: string): void {
  if (text === undefined) localStorage.removeItem(key)
  else localStorage.setItem(key, text)
}

/** Asks for what the local storage has lost. What this gives back is called when the page could start, and waits for it. */
export function restoreChanges(): () => Promise<void> {
  let hasStarted = false
  const restored = restore().then(
    (keys) => {
      localStorage.removeItem(silenceKey)
      // A page that couldn't wait hears of it as if another one had stored it.
      if (hasStarted) for (const key of keys) dispatchEvent(new StorageEvent('storage', { key }))
    },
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
    hasStarted = true
  }
}
