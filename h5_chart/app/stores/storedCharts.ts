/**
 * The saved charts on this device, each user's apart. The newest lie in the local storage, where they are written at once, also
 * while the page goes away. It has little room, and a long text holds up the page: older charts move on to the browser's
 * database. They leave the one place only when the other has them.
 */
import type { IDBPDatabase } from 'idb'
import type { SyncRecord } from '../records'
import { isPlainRecord, readStorage, writeStorage } from '../storage'
import { noteUnsent } from './unsentCharts'

/** The newest charts of whoever has the page. Those of other users are put aside under a key of their own. */
const key = 'localChartList'
/** Whose they are, and which: any other comes from an older version of the page, and belongs to who signs in next. */
const ownerKey = 'localChartOwner'
/** Names a user's charts in the database. One that isn't named there has been deleted. */
const olderKey = 'olderCharts'
const databaseName = 'savedCharts'
const table = 'charts'
/** Letters of saved charts in the local storage, besides the newest. */
const room = 1_000_000
/** ms. Some web views never answer a request for their database, and the chart waits for the older ones when it starts. */
const patience = 1500

/** The charts of one user; those of a guest have no name behind their keys, and neither had any before users were told apart. */
interface Shelf {
  readonly uid: string
  latest: readonly SyncRecord[]
  /** What the database holds, by name. Unknown until it has been read: nothing moves there before. */
  older?: Map<string, SyncRecord>
  database?: Promise<IDBPDatabase>
  /** What a guest left in the database, until this user's charts are stored with it. */
  guests?: Shelf
}
const shelfOf = (uid: string): Shelf => ({ uid, latest: [] })
let shelf = shelfOf('')

const ofUser = (name: string, { uid }: Shelf) => (uid ? `${name} ${uid}` : name)

/** A saved chart never changes: another one takes its place. So each is written out once, and a save only what is new. */
const texts = new WeakMap<SyncRecord, string>()

function textOf(record: SyncRecord): string {
  const text = texts.get(record) ?? JSON.stringify(record)
  texts.set(record, text)
  return text
}

const namesOf = (list: readonly SyncRecord[]) => list.map(({ name }) => name)

interface Owner {
  readonly uid: string
  readonly names: readonly string[]
}

function readOwner(): Owner {
  const stored = readStorage(ownerKey)
  const { uid, names } = isPlainRecord(stored) ? stored : {}
  return { uid: String(uid ?? ''), names: Array.isArray(names) ? names : [] }
}

const asideKey = (uid: string) => `${key} ${uid || 'guest'}`
/** Another page on this device may have gone to another user. */
const placeOf = (uid: string) => (readOwner().uid === uid ? key : asideKey(uid))

/** Letters are added, not joined: that would copy a million of them once more. */
function write(list: readonly SyncRecord[], uid: string): boolean {
  let text = ''
  for (const record of list) text += (text && ',') + textOf(record)
  const place = placeOf(uid)
  // First the owner: what lies there without one would go to the next user.
  const isNoted = place !== key || writeStorage(ownerKey, { uid, names: namesOf(list) })
  return isNoted && writeStorage(place, `[${text}]`)
}

/** The charts of a list that can be shown: other devices and older versions have written to it, too. */
export const readableCharts = (list: unknown): SyncRecord[] =>
  Array.isArray(list) ? list.filter((record) => isPlainRecord(record) && isPlainRecord(record.panelInfo)) : []

export const readStoredCharts = (uid = shelf.uid): SyncRecord[] => readableCharts(readStorage(placeOf(uid)))

const timeOf = ({ updateTime }: SyncRecord) => Number(updateTime) || 0
export const newestFirst = (list: readonly SyncRecord[]) => [...list].sort((a, b) => timeOf(b) - timeOf(a))

/** Of a chart that is there twice, the newer one counts. */
function join(...lists: readonly (readonly SyncRecord[])[]): SyncRecord[] {
  const byName = new Map<string, SyncRecord>()
  for (const record of newestFirst(lists.flat())) if (!byName.has(record.name)) byName.set(record.name, record)
  return [...byName.values()]
}

/**
 * Gives the page to a user, or to a guest without an id: the charts of the user before are put aside, and what a guest made
 * goes along. Returns the charts in the local storage; `readOlderCharts` brings the others.
 */
export function openCharts(uid: string): SyncRecord[] {
  shelf = shelfOf(uid)
  const before = readOwner()
  const there = readableCharts(readStorage(key))
  if (uid === '' && before.uid === '') return there
  const owned = there.filter(({ name }) => before.uid !== '' && before.names.includes(name))
  const free = [...there.filter((record) => !owned.includes(record)), ...readStoredAside('')]
  if (uid) noteUnsent(uid, namesOf(free), true)
  if (before.uid === uid) return free.length > 0 ? moveIn(join(owned, free), uid) : owned

  const list = join(readStoredAside(uid), free)
  const left = join(owned, readStoredAside(before.uid))
  // They find room in the place of each other.
  for (const place of [key, ownerKey, asideKey(uid)]) localStorage.removeItem(place)
  if (left.length > 0) writeStorage(asideKey(before.uid), left)
  return moveIn(list, uid)
}

const readStoredAside = (uid: string) => readableCharts(readStorage(asideKey(uid)))

function moveIn(list: SyncRecord[], uid: string): SyncRecord[] {
  localStorage.removeItem(asideKey(''))
  writeStorage(ownerKey, { uid, names: [] })
  write(list, uid)
  return list
}

async function connect(name: string): Promise<IDBPDatabase> {
  const { openDB } = await import('idb')
  return openDB(name, 1, { upgrade: (created) => void created.createObjectStore(table) })
}
function openDatabase(mine: Shelf): Promise<IDBPDatabase> {
  mine.database ??= connect(ofUser(databaseName, mine)).catch((error) => {
    // Its code may not have come, and will with the next try.
    mine.database = undefined
    throw error
  })
  return mine.database
}

/** The charts that the local storage had no room for. None when another user has the page by then. */
export async function readOlderCharts(): Promise<SyncRecord[]> {
  const mine = shelf
  const guests = mine.uid ? shelfOf('') : undefined
  const [own, free] = await Promise.all([readDatabase(mine), guests ? readDatabase(guests) : []])
  if (mine !== shelf) return []
  if (free.length > 0) {
    mine.guests = guests
    noteUnsent(mine.uid, namesOf(free), true)
  }
  return join(own, free)
}

async function readDatabase(mine: Shelf): Promise<SyncRecord[]> {
  const names = readStorage(ofUser(olderKey, mine))
  let charts: SyncRecord[] = []
  if (Array.isArray(names) && names.length > 0) {
    try {
      const silence = new Promise<never>((_, reject) => setTimeout(reject, patience, new Error('No answer')))
      const stored = await Promise.race([openDatabase(mine).then((charts) => charts.getAll(table)), silence])
      charts = readableCharts(stored.map((text) => JSON.parse(String(text)))).filter(({ name }) => names.includes(name))
    } catch (error) {
      // Without them nothing may be written there: they may be back with the next start.
      console.warn('Older charts could not be read', error)
      return []
    }
  }
  mine.older = new Map(charts.map((record) => [record.name, record]))
  return charts
}

/** Newest first. The newest is in the local storage when the call returns. Gives false when it found no room there. */
export async function storeCharts(list: readonly SyncRecord[]): Promise<boolean> {
  const mine = shelf
  mine.latest = list
  let near = storeNear(mine, list)
  const hasMoved = await moveOlder(mine, list, near)
  // A later list tells for itself.
  if (mine.latest !== list) return true
  if (hasMoved) near = storeNear(mine, list)
  const isStored = (record: SyncRecord) => near.includes(record) || mine.older?.get(record.name) === record
  if (mine.guests && list.every(isStored)) {
    moveOlder(mine.guests, [], [])
    mine.guests = undefined
  }
  return near[0] === list[0]
}

/** Writes all but the older charts that the database has. Gives what has found room. */
function storeNear(mine: Shelf, list: readonly SyncRecord[]): readonly SyncRecord[] {
  const { uid } = mine
  const far = new Set(olderIn(list))
  nameOlder(mine)
  const all = list.filter((record) => !far.has(record) || mine.older?.get(record.name) !== record)
  if (write(all, uid)) return all
  // What is stored stays, and the newest goes in as long as there is room for it.
  const stored = new Map(readStoredCharts(uid).map((record) => [record.name, record]))
  const storedOf = (charts: readonly SyncRecord[]) => charts.flatMap(({ name }) => stored.get(name) ?? [])
  const [newest, ...others] = list
  const some = [newest, ...storedOf(others)]
  if (write(some, uid)) return some
  // A chart that was deleted leaves all the same: else it would be back with the next start.
  const left = storedOf(list)
  if (left.length < stored.size) write(left, uid)
  return []
}

function olderIn(list: readonly SyncRecord[]): readonly SyncRecord[] {
  let length = 0
  const first = list.findIndex((record, i) => {
    length += i > 0 ? textOf(record).length : 0
    return length > room
  })
  return first < 0 ? [] : list.slice(first)
}

function nameOlder(mine: Shelf): boolean {
  const { older, latest } = mine
  const place = ofUser(olderKey, mine)
  const names = namesOf(latest).filter((name) => older?.has(name))
  return !older || (names.length === 0 && !readStorage(place)) || writeStorage(place, names)
}

/** Brings the database in line with a list. True when the local storage can let go of something. */
async function moveOlder(mine: Shelf, list: readonly SyncRecord[], near: readonly SyncRecord[]): Promise<boolean> {
  const known = mine.older
  if (!known) return false
  const far = olderIn(list)
  const added = far.filter((record) => known.get(record.name) !== record)
  // A chart that is to leave stays until its present self lies in the local storage.
  const kept = new Set(list.filter((record) => far.includes(record) || !near.includes(record)).map(({ name }) => name))
  if (added.length === 0 && [...known.keys()].every((name) => kept.has(name))) return false
  try {
    const { store, done } = (await openDatabase(mine)).transaction(table, 'readwrite')
    for (const record of added) store.put(textOf(record), record.name)
    for (const name of await store.getAllKeys()) if (!kept.has(String(name))) store.delete(name)
    await done
  } catch (error) {
    console.warn('Older charts could not be moved', error)
    return false
  }
  for (const record of added) known.set(record.name, record)
  for (const name of known.keys()) if (!kept.has(name)) known.delete(name)
  return nameOlder(mine) && added.length > 0
}
