/**
 * Keeps what the local storage loses when the phone ends the app: the browser brings its changes to the disk seconds later,
 * or many minutes when much is written. So each goes to the browser's database too, which writes at once, and the next start
 * takes from there what is missing. It asks before the page's other scripts have come, so this imports nothing.
 *
 * The database has a copy of the local storage, and every change since. When it has missed one, it begins anew with another
 * copy. So what belongs together, as charts and their owner, comes back together. A local storage that was emptied stays empty.
 *
 * Some web views give the answer late or never. Then the page goes on, and joins what comes with what it has stored meanwhile.
 */

/** ms, once the page could start: the answer waits behind the page's scripts. */
const patience = 500
/** ms in which an order in doubt may still come back. */
const longestSilence = 10_000
/** ms, after which the database has no part in what the page stores. */
const longestConnecting = 30_000
/** Where the local storage has the time of its last change. */
export const timeKey = 'lastChange'
/** For how long the last start has waited in vain, ms. The next one doesn't wait for as long again. */
const silenceKey = 'silentDatabase'
/**
 * What a page has stored before the database answered, each with the text that it replaced. The time of the last change stays
 * as it was until then, so that the next page can ask when this one gets no answer. Once it is joined, an empty text stands there
 * and gets to the database: the local storage may fall back to what it was before.
 */
const meanwhileKey = 'storedMeanwhile'
/** Such starts are rare. Of older ones, the disk has long heard. */
const longestMemory = 20
/** Letters. Of small records each field counts; of a longer text only the names are kept, if it is a list. */
const longestRecord = 10_000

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

export type StoredTexts = Readonly<Record<string, string | undefined>>
/**
 * Joins what was stored when the app ended with what is there now. `before` has the entries that were stored since the start, as
 * they were then.
 */
export type Join = (ended: StoredTexts, now: StoredTexts, before: StoredTexts) => StoredTexts

const answerTo = <Answer>(request: IDBRequest<Answer>): Promise<Answer> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

let database: Promise<IDBDatabase> | undefined

async function connect(): Promise<IDBDatabase> {
  const request = indexedDB.open('lastChanges', 1)
  request.onupgradeneeded = () => request.result.createObjectStore('changes', { keyPath: 'key' })
  const silence = new Promise<never>((_, reject) => setTimeout(reject, longestConnecting))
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

/** Whether the database may have something that the local storage lacks. */
let isBehind = false

const newMeanwhileKey = () => `${meanwhileKey} ${Date.now() + Math.random()}`
/** Of this page. */
let ownMeanwhileKey = ''
/** What many starts in vain have noted isn't noted once more: a database that never answers would fill the local storage. */
let notedBefore: StoredTexts = {}
const meanwhileKeys = () =>
  Object.keys(localStorage)
    .filter((key) => key.startsWith(meanwhileKey))
    .sort()

/** What was stored without the database, unless that knows it to be joined. Of each entry, the first text counts. */
function readMeanwhile(ended: StoredTexts = {}): StoredTexts {
  const noted = meanwhileKeys().filter((key) => localStorage.getItem(key) && ended[key] !== '')
  return Object.assign({}, ...noted.reverse().map((key) => JSON.parse(localStorage.getItem(key) ?? '{}')))
}

const emptyMeanwhile = (): StoredTexts =>
  Object.fromEntries(meanwhileKeys().map((key, i, { length }) => [key, i < length - longestMemory ? undefined : '']))

function noteMeanwhile(key: string, before: string): void {
  const noted = localStorage.getItem(ownMeanwhileKey)
  // Another page has joined it.
  if (noted === '') ownMeanwhileKey = newMeanwhileKey()
  const texts: StoredTexts = JSON.parse(noted || '{}')
  if (key in texts || key in notedBefore) return
  const text = before.length > longestRecord ? namesOnly(before) : before
  try {
    localStorage.setItem(ownMeanwhileKey, JSON.stringify({ ...texts, [key]: text }))
  } catch {
    // Nothing may take its place, then.
    localStorage.setItem(timeKey, String(Date.now()))
  }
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

/** Called when the local storage has something new under a key, or nothing any more. `before` is the text that was there. */
export async function noteChange(key: string, value?: string | ListChange, before?: string | null): Promise<void> {
  if (isBehind) return noteMeanwhile(key, before ?? '')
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

const namesOnly = (list: string) => JSON.stringify([...recordsIn(list).keys()].map((name) => ({ name })))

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

/** What the database has a copy of, by its keys: none when it is damaged, or an older version of the page made none. */
async function readCopy(changes: IDBObjectStore, { names = [] }: Change): Promise<StoredTexts | undefined> {
  const copied = await Promise.all(names.map((key): Promise<Change | undefined> => answerTo(changes.get(['', key]))))
  if (names.length === 0 || copied.includes(undefined)) return undefined
  return Object.fromEntries(copied.map((change, i) => [names[i], change?.text]))
}

/** The storage as it was when the app ended. */
async function readEnded(
  changes: IDBObjectStore,
  all: readonly Change[],
  last: number,
): Promise<StoredTexts | undefined> {
  const stored = last < all[0].at ? await readCopy(changes, all[0]) : { ...localStorage, ...readMeanwhile() }
  if (!stored) return undefined
  const changed = all.slice(1).filter(({ at }) => at > last)
  const texts = changed.map((change) =>
    change.names ? readList(changes, change, stored[change.key], last) : change.text,
  )
  const ended: Record<string, string | undefined> = { ...stored }
  ended[timeKey] = String(newestOf(all))
  for (const [i, text] of (await Promise.all(texts)).entries()) ended[changed[i].key] = text
  return ended
}

/** Tells whether it has brought anything back. */
async function restore(page: Promise<Join>): Promise<boolean> {
  const last = timeOfLast()
  // An empty storage gets nothing back.
  isBehind = last > 0
  ownMeanwhileKey = newMeanwhileKey()
  const open = meanwhileKeys().filter((key) => localStorage.getItem(key))
  notedBefore = open.length < longestMemory ? {} : readMeanwhile()
  const changes = await openChanges('readonly')
  const all = await readAll(changes)
  const there = newestOf(all)
  if (hasAll(all, last)) newest ??= last
  const ended = isBehind && there > last ? await readEnded(changes, all, last) : undefined
  const isAlone = Object.keys(readMeanwhile(ended)).length === 0
  const join = ended && !isAlone ? await page : undefined
  isBehind = false
  // Another page of the app may have stored something. That is newer.
  const isWanted = ended !== undefined && timeOfLast() === last
  const joined = isWanted && (join?.(ended, { ...localStorage }, readMeanwhile(ended)) ?? ended)
  const hasBrought = joined && replaceAll({ ...joined, ...emptyMeanwhile() }, there)
  if (!isAlone) {
    for (const [key, text] of Object.entries(emptyMeanwhile())) setText(key, text)
    // The database learns of it with a new copy.
    newest = 0
    noteChange(meanwhileKey)
  }
  return hasBrought
}

/** Gives the storage other entries, with the time of the last change among them. */
function replaceAll(texts: StoredTexts, time: number): boolean {
  const before: StoredTexts = { ...localStorage }
  const now: StoredTexts = { ...texts, [timeKey]: String(time) }
  // A full device has room for all of it, once what has become shorter is.
  const growth = (key: string) => (now[key]?.length ?? 0) - (before[key]?.length ?? 0)
  const lost = Object.keys({ ...before, ...now }).filter((key) => now[key] !== before[key])
  lost.sort((a, b) => growth(a) - growth(b))
  try {
    for (const key of lost) setText(key, now[key])
    newest = time
    return true
  } catch {
    // Unless something else has taken the room.
    for (const key of lost.reverse()) setText(key, before[key])
    newest = 0
    return false
  }
}

function setText(key: string, text?: string): void {
  if (text === undefined) localStorage.removeItem(key)
  else localStorage.setItem(key, text)
}

const pause = (ms: number) => new Promise<true>((resolve) => setTimeout(resolve, ms, true))

const lastSilence = () => Number(localStorage.getItem(silenceKey)) || 0

/** Waits for what was lost, but not for as long as the last start has waited in vain. */
async function awaitRestored(restored: Promise<void>, longest: number): Promise<void> {
  if (!isBehind || lastSilence() >= longest) return
  const isSilent = await Promise.race([restored, pause(longest)])
  try {
    if (isSilent) localStorage.setItem(silenceKey, String(longest))
  } catch {
    // On a full device the next start waits, too.
  }
}

let whole: Promise<unknown> = Promise.resolve()
/** Settles once the local storage has all that was ever stored, or nobody waits for its database any more. */
export const whenWhole = () => whole

/**
 * Asks for what the local storage has lost. What this gives back is called when the page could start, and waits for it. A page
 * that couldn't wait hears of it as if everything in the storage had changed.
 */
export function restoreChanges(): (join: Join) => Promise<void> {
  let hasStarted = false
  let start = (_join: Join) => {}
  const page = new Promise<Join>((resolve) => {
    start = resolve
  })
  const restored = restore(page).then(
    (hasBrought) => {
      localStorage.removeItem(silenceKey)
      if (hasStarted && hasBrought) dispatchEvent(new StorageEvent('storage'))
    },
    () => {},
  )
  whole = awaitRestored(restored, longestSilence)
  return async (join) => {
    start(join)
    await awaitRestored(restored, patience)
    hasStarted = true
  }
}
