/**
 * Keeps what the local storage loses when the phone ends the app: the browser brings its changes to the disk seconds later,
 * or many minutes when much is written. So each goes to the browser's database too, which writes at once, and the next start
 * takes from there what is missing. It asks before the page's other scripts have come, so this imports nothing.
 */

/** ms, once the page could start. Most have an answer by then; some web views give it late or never. */
const patience = 200
/** After this long the database has no part in what the page stores. */
const longestSilence = 10_000
/** Where the local storage has the time of its last change. */
const timeKey = 'lastChange'

/** The names of a list's records, and the texts of those that are new. One that has left the list has none. */
export interface ListChange {
  readonly names: readonly string[]
  readonly changed: ReadonlyMap<string, string | undefined>
}
interface Change {
  /** A record of a list has the list's key and its own name. */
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

/** Called when the local storage has something new under a key, or nothing any more. */
export async function noteChange(key: string, value?: string | ListChange): Promise<void> {
  const at = Math.max(Date.now(), Number(localStorage.getItem(timeKey)) + 1)
  try {
    localStorage.setItem(timeKey, String(at))
  } catch {
    // The device is full: the next start takes from the database what it has already.
  }
  try {
    const changes = await openChanges('readwrite')
    if (typeof value === 'object') {
      changes.put({ key, at, names: value.names })
      for (const [name, text] of value.changed) {
        if (text === undefined) changes.delete([key, name])
        else changes.put({ key: [key, name], at, text })
      }
    } else {
      changes.put({ key, at, text: value })
      changes.delete(IDBKeyRange.bound([key], [key, []]))
    }
    // The page may be about to end.
    changes.transaction.commit?.()
  } catch {
    // The local storage has it, and mostly the time to write it.
  }
}

/** The texts of a list's records by their names; none when the list can't be read. */
function recordsIn(list: string | null): Map<string, string> {
  try {
    const records: { name: string }[] = JSON.parse(list ?? '[]')
    return new Map(records.map((record) => [record.name, JSON.stringify(record)]))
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
  const last = Number(localStorage.getItem(timeKey))
  const changes = await openChanges('readonly')
  const all: Change[] = await answerTo(changes.getAll(IDBKeyRange.upperBound([], true)))
  const lost = await Promise.all(
    all
      .filter(({ at }) => at > last)
      .map(async ({ key, at, text, names }) => {
        const before = localStorage.getItem(key)?.length ?? 0
        const now = names ? await readList(changes, key, names, last) : text
        return { key, at, text: now, growth: (now?.length ?? 0) - before }
      }),
  )
  if (lost.length === 0 || !isInTime()) return
  // A full device has room for all of it, once what has become shorter is.
  for (const { key, text } of lost.sort((a, b) => a.growth - b.growth)) {
    if (text === undefined) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  }
  localStorage.setItem(timeKey, String(Math.max(...lost.map(({ at }) => at))))
}

/** Asks for what the local storage has lost. What this gives back is called when the page could start, and waits a little. */
export function restoreChanges(): () => Promise<void> {
  let isInTime = true
  const restored = restore(() => isInTime).catch(() => {})
  return async () => {
    await Promise.race([restored, new Promise((resolve) => setTimeout(resolve, patience))])
    // The page stores what is newer from here on.
    isInTime = false
  }
}
