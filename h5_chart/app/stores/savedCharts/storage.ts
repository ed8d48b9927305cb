/**
 * The saved charts on this device, each user's apart. The newest lie in the local storage, where they are written at once, also
 * while the page goes away. It has little room, and a long text holds up the page: older charts move on to the browser's
 * database. They leave the one place only when the other has them. A browser may take minutes to bring the local storage to the
 * disk, so what the database has of a chart stays there as long as the chart does.
 */
import type { IDBPDatabase } from 'idb'
import { type StoredTexts, timeKey } from '../../../lastChanges'
import { parseJson } from '../../net/json'
import type { SyncRecord } from '../../records'
import { isPlainRecord, readStorage, readText, removeStorage, writeStorage } from '../../storage'
import { joinCharts } from './joinedChart'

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

function ownerIn(stored: unknown): Owner {
  const { uid, names } = isPlainRecord(stored) ? stored : {}
  return { uid: String(uid ?? ''), names: Array.isArray(names) ? names : [] }
}
const readOwner = () => ownerIn(readStorage(ownerKey))
const writeOwner = (uid: string, names: readonly string[]) => writeStorage(ownerKey, { uid, names })

const asideKey = (uid: string) => `${key} ${uid || 'guest'}`
/** Another page on this device may have gone to another user. */
const placeOf = (uid: string) => (readOwner().uid === uid ? key : asideKey(uid))

/** What this page has written under a key. */
const written = new Map<string, readonly SyncRecord[]>()

/** Letters are added, not joined: that would copy a million of them once more. */
function writeList(place: string, list: readonly SyncRecord[]): boolean {
  const before = written.get(place) ?? []
  const names = list.map(({ name }) => String(name))
  const texts = new Map<string, string>()
  let text = ''
  for (const [i, record] of list.entries()) {
    text += (text && ',') + textOf(record)
    if (!before.includes(record)) texts.set(names[i], textOf(record))
  }
  // An old or damaged list may have a name twice. It goes as a whole, and so does the next one.
  const isClear = new Set(names).size === names.length
  if (!writeStorage(place, `[${text}]`, isClear ? { names, texts } : undefined)) return false
  written.set(place, isClear ? list : [])
  return true
}

function removeList(place: string): void {
  removeStorage(place)
  written.delete(place)
}

function write(list: readonly SyncRecord[], uid: string): boolean {
  const owner = readOwner()
  if (owner.uid !== uid) return writeList(asideKey(uid), list)
  // First the owner, of what is still there, too: what lies there without one would go to the next user.
  const names = [...new Set([...owner.names, ...namesOf(list)])]
  return writeOwner(uid, names) && writeList(key, list)
}

/** The charts of a list that can be shown: other devices and older versions have written to it, too. */
export const readableCharts = (list: unknown): SyncRecord[] =>
  Array.isArray(list) ? list.filter((record) => isPlainRecord(record) && isPlainRecord(record.panelInfo)) : []

/** Whether another page of the app, which has written under a key, has stored charts of the same user. */
export const hasNewCharts = (changed: string | null): boolean => changed === key && readOwner().uid === shelf.uid

export const readStoredCharts = (uid = shelf.uid): SyncRecord[] => readableCharts(readStorage(placeOf(uid)))

/** What a guest has made on this device, until the next sign-in. An older version of the page has named nobody. */
export function readGuestCharts(): SyncRecord[] {
  const { uid, names } = readOwner()
  return readStoredCharts('').filter(({ name }) => uid !== '' || names.includes(name))
}

const timeOf = ({ updateTime }: SyncRecord) => Number(updateTime) || 0
export const newestFirst = (list: readonly SyncRecord[]) => [...list].sort((a, b) => timeOf(b) - timeOf(a))

/** Of a chart that is there twice, the newer one counts; of two as old, the first. */
export function newestOfEach(...lists: readonly (readonly SyncRecord[])[]): SyncRecord[] {
  const byName = new Map<string, SyncRecord>()
  for (const record of newestFirst(lists.flat())) if (!byName.has(record.name)) byName.set(record.name, record)
  return [...byName.values()]
}

const isPlace = (place: string) => `${place} `.startsWith(`${key} `)
export const hasStoredCharts = (texts: StoredTexts): boolean => ownerKey in texts || Object.keys(texts).some(isPlace)

/**
 * Joins two storages in which the same users had stored charts: each user's with their own. The second is the later one, and
 * `before` has what it has replaced. A chart that is named, and nowhere any more, was deleted.
 */
export function joinStoredCharts(ended: StoredTexts, now: StoredTexts, before: StoredTexts): StoredTexts {
  const [last, owner, old] = [ended, now, { ...now, ...before }].map((texts) => ownerIn(readText(texts[ownerKey])))
  const recordsIn = (texts: StoredTexts, { uid }: Owner) =>
    Object.entries(texts).flatMap(([place, text]) =>
      isPlace(place)
        ? readableCharts(readText(text)).map((record) => ({ place: place === key ? asideKey(uid) : place, record }))
        : [],
    )
  const [there, here] = [recordsIn(ended, last), recordsIn(now, owner)]
  function deletedIn(texts: StoredTexts, { names }: Owner): Set<string> {
    const kept = new Set<string>()
    for (const [place, text] of Object.entries(texts)) {
      const stored = isPlace(place) || place.startsWith(olderKey) ? readText(text) : []
      // Of older charts, only the names lie here.
      if (Array.isArray(stored)) for (const entry of stored) kept.add(entry?.name ?? entry)
    }
    return new Set([...old.names, ...names].filter((name) => !kept.has(name)))
  }
  // An older version of the page has kept no names of a long list.
  const deletedBefore = before[key] === '' ? new Set() : deletedIn(ended, last)
  const deleted = deletedIn(now, owner)
  // Who has drawn on it since has begun it anew.
  const isLeft = (record: SyncRecord) => !deletedBefore.has(record.name) || timeOf(record) > Number(ended[timeKey])
  const all = [
    ...here.filter(({ record }) => isLeft(record)),
    ...there.filter(({ record }) => !deleted.has(record.name)),
  ]
  // What a guest made may have gone to a user since, on either side.
  const taken = new Map(all.flatMap(({ place, record }) => (place === asideKey('') ? [] : [[record.name, place]])))
  const lists = new Map<string, SyncRecord[]>([[asideKey(owner.uid), []]])
  for (const { place, record } of all) {
    const home = place === asideKey('') ? (taken.get(record.name) ?? place) : place
    lists.set(home, joinLists(lists.get(home) ?? [], [record]))
  }
  const free = Object.keys({ ...ended, ...now }).flatMap((place) => (isPlace(place) ? [[place, undefined]] : []))
  const texts = [...lists].map(([place, list]) => [place === asideKey(owner.uid) ? key : place, JSON.stringify(list)])
  const names = [...new Set([...owner.names, ...namesOf(lists.get(asideKey(owner.uid)) ?? [])])]
  return { ...Object.fromEntries([...free, ...texts]), [ownerKey]: JSON.stringify({ ...owner, names }) }
}

function joinLists(here: readonly SyncRecord[], there: readonly SyncRecord[]): SyncRecord[] {
  const joined = new Map(here.map((record) => [record.name, record]))
  for (const record of there) {
    const own = joined.get(record.name)
    joined.set(record.name, own ? joinCharts(own, record).record : record)
  }
  return newestFirst([...joined.values()])
}

const readStoredAside = (uid: string) => readableCharts(readStorage(asideKey(uid)))

/**
 * Gives the page to a user, or to a guest without an id: the charts of the user before are put aside, and what a guest made
 * goes along. Returns the charts in the local storage; `readOlderCharts` brings the others.
 */
export function openCharts(uid: string): SyncRecord[] {
  shelf = shelfOf(uid)
  const before = readOwner()
  const there = readableCharts(readStorage(key))
  const owned = there.filter(({ name }) => before.uid !== '' && before.names.includes(name))
  const free = [...there.filter((record) => !owned.includes(record)), ...readStoredAside('')]
  const isOwner = before.uid === uid
  const aside = readStoredAside(uid)
  if (isOwner && aside.length === 0 && (uid === '' || free.length === 0)) {
    if (before.names.length > there.length) writeOwner(uid, namesOf(there))
    return there
  }
  const list = newestOfEach(isOwner ? owned : [], aside, free)
  const left = isOwner || before.uid === '' ? [] : newestOfEach(owned, readStoredAside(before.uid))
  // The page may end at any moment. Until all is done, what changes hands lies aside; a full device has no room for it twice.
  writeList(asideKey(uid), list)
  replace([key], asideKey(before.uid), left)
  writeOwner(uid, namesOf(list))
  replace([asideKey(uid), asideKey('')], key, list)
  return list
}

/** Writes a list, and takes away what it stands for. When there is too little room, that goes first, and then the oldest. */
function replace(places: readonly string[], place: string, list: readonly SyncRecord[]): void {
  const isWritten = list.length === 0 || writeList(place, list)
  for (const old of places) removeList(old)
  for (let count = list.length; !isWritten && count > 0 && !writeList(place, list.slice(0, count)); ) count--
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
  if (free.length > 0) mine.guests = guests
  return newestOfEach(own, free)
}

async function readDatabase(mine: Shelf): Promise<SyncRecord[]> {
  const names = readStorage(ofUser(olderKey, mine))
  let charts: SyncRecord[] = []
  if (Array.isArray(names) && names.length > 0) {
    try {
      const stored = await (await openDatabase(mine)).getAll(table)
      charts = readableCharts(stored.map((text) => parseJson(String(text)))).filter(({ name }) => names.includes(name))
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
  const hasMoved = await moveOlder(mine, list)
  // A later list tells for itself.
  if (mine.latest !== list) return true
  if (hasMoved) near = storeNear(mine, list)
  const isStored = (record: SyncRecord) => near.includes(record) || mine.older?.get(record.name) === record
  if (mine.guests && list.every(isStored)) {
    moveOlder(mine.guests, [])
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
  const some = [...list.slice(0, 1), ...storedOf(list.slice(1))]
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
async function moveOlder(mine: Shelf, list: readonly SyncRecord[]): Promise<boolean> {
  const known = mine.older
  if (!known) return false
  const added = olderIn(list).filter((record) => known.get(record.name) !== record)
  const kept = new Set(namesOf(list))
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
