/**
 * Keeps what the local storage loses when the phone ends the app: the browser brings its changes to the disk seconds later,
 * or many minutes when much is written. So each goes to the browser's database too, which writes at once, and the next start
 * takes from there what is missing. It asks before the page's other scripts have come, so this imports nothing.
 *
 * The database has every change from a certain one on. It counts only for a local storage that has got that far: one that
 * was emptied stays empty, and what belongs together, as charts and their owner, comes back together or not at all.
 */

/** ms, once the page could start. Most have an answer by then; some web views give it late or never. */
const patience = 200
/** After this long the database has no part in what the page stores. */
const longestSilence = 10_000
/** Where the local storage has the time of its last change. */
const timeKey = 'lastChange'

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
 * The last change that the database has, as far as this page knows. When the local storage tells of another one, something is
 * missing, and the database begins anew.
 */
let newest: number | undefined
/** What changes in one go gets there in one piece. */
let waiting: ((changes: IDBObjectStore) => void)[] = []

const timeOfLast = () => Number(localStorage.getItem(timeKey)) || 0

/** Called when the local storage has something new under a key, or nothing any more. */
export async function noteChange(key: string, value?: string | ListChange): Promise<void> {
  const last = timeOfLast()
  const at = Math.max(Date.now(), last + 1)
  const isNext = last === newest
  newest = at
  waiting.push((changes) => {
    if (!isNext) {
      changes.clear()
      changes.put({ key: '', at })
    }
    putChange(changes, key, at, value)
  })
  try {
    localStorage.setItem(timeKey, String(at))
    if (waiting.length > 1) return
    const changes = await openChanges('readwrite')
    if (timeOfLast() !== newest) throw new Error('Another page has stored something since')
    for (const put of waiting.splice(0)) put(changes)
    // The page may be about to end.
    changes.transaction.commit?.()
    await new Promise((resolve, reject) => {
      changes.transaction.oncomplete = resolve
      changes.transaction.onabort = reject
    })
  } catch {
    // The local storage has them, and mostly the time to write them.
    newest = undefined
    waiting = []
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
  const all: Change[] = await answerTo(changes.getAll(IDBKeyRange.upperBound([], true)))
  newest = Math.max(...all.map(({ at }) => at))
  if (all.length === 0 || last < all[0].at) return
  const lost = await Promise.all(
    all
      .filter(({ at }) => at > last)
      .map(async ({ key, text, names }) => {
        const now = names ? await readList(changes, key, names, last) : text
        return { key, now, before: localStorage.getItem(key) ?? undefined }
      }),
  )
  // Another page of the app may be open, and store something just now: then nothing was lost.
  if (lost.length === 0 || !isInTime() || timeOfLast() !== last) return
  // A full device has room for all of it, once what has become shorter is.
  const growth = ({ now = '', before = '' }: (typeof lost)[number]) => now.length - before.length
  lost.sort((a, b) => growth(a) - growth(b))
  try {
    for (const { key, now } of lost) setText(key, now)
    localStorage.setItem(timeKey, String(newest))
  } catch {
    // Unless something else has taken the room.
    for (const { key, before } of lost.reverse()) setText(key, before)
  }
}

function setText(key: string, text?: string): void {
  if (text === undefined) localStorage.removeItem(key)
  else localStorage.setItem(key, text)
}

/** Asks for what the local storage has lost. What this gives back is called when the page could start, and waits a little. */
export function restoreChanges(): () => Promise<void> {
  let isInTime = true
  const restored = restore(() => isInTime).catch(() => {})
  return async () => {
    // Hosts call the page as soon as it has loaded.
    const loaded = new Promise((resolve) => window.addEventListener('load', resolve, { once: true }))
    await Promise.race([restored, loaded, new Promise((resolve) => setTimeout(resolve, patience))])
    // The page stores what is newer from here on.
    isInTime = false
  }
}
