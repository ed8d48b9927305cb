/**
 * Keeps what the local storage loses when the phone ends the app: the browser brings its changes to the disk seconds later,
 * or many minutes when much is written. So each goes to the browser's database too, which writes at once, and the next start
 * takes from there what is missing. It asks before the page's other scripts have come, so this imports next to nothing.
 *
 * The database has a copy of the local storage, and every change since. When it has missed one, it begins anew with another
 * copy. So what belongs together, as lists and their owner, comes back together. A local storage that was emptied stays empty.
 * Saved charts have a database of their own (`chartRows.ts`).
 *
 * This is the order of events:
 * 1. The page starts, and asks the database whether that has later changes than the local storage (`restoreChanges`).
 * 2. Mostly the answer is there before the page's scripts. What was lost is put back, and the page starts with it.
 * 3. Some web views answer late. Then the page goes on, and notes what it replaces in the local storage (`noteMeanwhile`). When the
 *    answer comes, both are joined, and the page reads everything anew.
 * 4. When no answer comes as long as the page is open, the next start finds these notes, and joins what the database tells then.
 */
import { answerTo, endOf, tableIn } from './database'

/** ms, once the page could start: the answer waits behind the page's scripts. */
const patience = 500
/** ms in which an order in doubt may still come back. */
const longestSilence = 10_000
/** Where the local storage has the time of its last change. */
const timeKey = 'lastChange'
/** Where it has saved charts. */
export const chartListKey = 'localChartList'
/** For how long the last start has waited in vain, ms. The next one doesn't wait for as long again. */
const silenceKey = 'silentDatabase'
/**
 * What a page has stored before the database answered, each with the text that it replaced. The time of the last change stays
 * as it was until then, so that the next page can ask when this one gets no answer. Once it is joined, an empty text stands there
 * and gets to the database: the local storage may fall back to what it was before.
 */
const meanwhileKey = 'storedMeanwhile'
/** So many of these notes are kept: what older ones tell has long reached the disk. */
const maxNotes = 20
/** Letters. Of small records each field counts; a longer text is only noted as changed. */
const longestRecord = 10_000

interface Change {
  /** The copy has an empty one. */
  readonly key: string
  readonly at: number
  /** None when it was removed. */
  readonly text?: string
  readonly copy?: StoredTexts
}

export type StoredTexts = Readonly<Record<string, string | undefined>>
/**
 * Joins what was stored when the app ended with what is there now. `before` has the entries that were stored since the start, as
 * they were then.
 */
export type Join = (ended: StoredTexts, now: StoredTexts, before: StoredTexts) => StoredTexts

const openChanges = tableIn('lastChanges', 'changes', { keyPath: 'key' })

/** All that is in the local storage but the saved charts. */
function textsHere(): Record<string, string> {
  const { [chartListKey]: _, ...texts } = { ...localStorage }
  return texts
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
  Object.fromEntries(meanwhileKeys().map((key, i, { length }) => [key, i < length - maxNotes ? undefined : '']))

function noteMeanwhile(key: string, before: string): void {
  const noted = localStorage.getItem(ownMeanwhileKey)
  // Another page has joined it.
  if (noted === '') ownMeanwhileKey = newMeanwhileKey()
  const texts: StoredTexts = JSON.parse(noted || '{}')
  if (key in texts || key in notedBefore) return
  const text = before.length > longestRecord ? '' : before
  try {
    localStorage.setItem(ownMeanwhileKey, JSON.stringify({ ...texts, [key]: text }))
  } catch {
    // On a full device nobody will know that this entry is a later one. So all that is here becomes later than the database.
    localStorage.setItem(timeKey, String(Date.now()))
  }
}

/** The last change that the database has, as far as this page knows: unknown until it has answered, 0 when it has missed one. */
let newest: number | undefined
/** What changes in one go gets there in one piece. */
const waiting: ((changes: IDBObjectStore) => void)[] = []

const timeOfLast = () => Number(localStorage.getItem(timeKey)) || 0
/** In the order of their keys: the copy of the whole storage has an empty one, so it is the first. */
const readAll = (changes: IDBObjectStore): Promise<Change[]> => answerTo(changes.getAll())
const newestOf = (all: readonly Change[]) => Math.max(...all.map(({ at }) => at))

/** Called when the local storage has something new under a key, or nothing any more. `before` is the text that was there. */
export async function backUp(key: string, text?: string, before?: string | null): Promise<void> {
  if (key === chartListKey) return
  if (isBehind) return noteMeanwhile(key, before ?? '')
  const last = timeOfLast()
  const at = Math.max(Date.now(), last + 1)
  const known = newest
  newest = at
  try {
    localStorage.setItem(timeKey, String(at))
    waiting.push((changes) => changes.put({ key, at, text }))
    if (waiting.length > 1) return
    const copy = known === last ? undefined : textsHere()
    let together = waiting
    const changes = await openChanges('readwrite').finally(() => {
      together = waiting.splice(0)
    })
    // The page may be about to end: it asks only when it must.
    if (copy && !hasAll(await readAll(changes), last, known)) {
      changes.clear()
      changes.put({ key: '', at, copy })
    }
    for (const put of together) put(changes)
    changes.transaction.commit?.()
    await endOf(changes.transaction)
  } catch {
    // The local storage has them, and mostly the time to write them.
    newest = 0
  }
}

/** Whether the database has a copy of the storage up to its `last` change. Another page of the app may have stored more since. */
function hasAll(all: readonly Change[], last: number, known?: number): boolean {
  if (last === 0 || known === 0 || !all[0]?.copy) return false
  return known ? newestOf(all) >= last : newestOf(all) === last
}

/** The storage as it was when the app ended. None when the database has no copy of what it was before. */
function readEnded([first, ...changes]: readonly Change[], last: number): StoredTexts | undefined {
  if (!first.copy) return undefined
  const stored = last < first.at ? first.copy : { ...textsHere(), ...readMeanwhile() }
  const changed = changes.filter(({ at }) => at > last).map(({ key, text }) => [key, text])
  return { ...stored, ...Object.fromEntries(changed), [timeKey]: String(newestOf([first, ...changes])) }
}

/** Tells whether it has brought anything back. */
async function restore(page: Promise<Join>): Promise<boolean> {
  const last = timeOfLast()
  // An empty storage gets nothing back.
  isBehind = last > 0
  ownMeanwhileKey = newMeanwhileKey()
  const open = meanwhileKeys().filter((key) => localStorage.getItem(key))
  notedBefore = open.length < maxNotes ? {} : readMeanwhile()
  const changes = await openChanges('readonly')
  const all = await readAll(changes)
  const there = newestOf(all)
  if (hasAll(all, last)) newest ??= last
  const ended = isBehind && there > last ? readEnded(all, last) : undefined
  const hasNotes = Object.keys(readMeanwhile(ended)).length > 0
  const join = ended && hasNotes ? await page : undefined
  isBehind = false
  // Another page of the app may have stored something. That is newer.
  const isWanted = ended !== undefined && timeOfLast() === last
  const joined = isWanted && (join?.(ended, textsHere(), readMeanwhile(ended)) ?? ended)
  const hasBrought = joined && replaceAll({ ...joined, ...emptyMeanwhile() }, there)
  if (hasNotes) {
    for (const [key, text] of Object.entries(emptyMeanwhile())) setText(key, text)
    // The database learns of it with a new copy.
    newest = 0
    backUp(meanwhileKey)
  }
  return hasBrought
}

/** Gives the storage other entries, with the time of the last change among them. */
function replaceAll(texts: StoredTexts, time: number): boolean {
  const before: StoredTexts = textsHere()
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
