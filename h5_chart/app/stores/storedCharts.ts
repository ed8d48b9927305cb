/**
 * The saved charts on this device. The newest lie in the local storage, where they are written at once, also while the page
 * goes away. It has little room, and a long text holds up the page: older charts move on to the browser's database. They leave
 * the one place only when the other has them.
 */
import type { IDBPDatabase } from 'idb'
import type { SyncRecord } from '../records'
import { isPlainRecord, readStorage, writeStorage } from '../storage'

const key = 'localChartList'
/** Names the charts in the database. One that isn't named there has been deleted. */
const olderKey = 'olderCharts'
const table = 'charts'
/** Letters of saved charts in the local storage, besides the newest. */
const room = 1_000_000
/** ms. Some web views never answer a request for their database, and the chart waits for the older ones when it starts. */
const patience = 1500

/** A saved chart never changes: another one takes its place. So each is written out once, and a save only what is new. */
const texts = new WeakMap<SyncRecord, string>()

function textOf(record: SyncRecord): string {
  const text = texts.get(record) ?? JSON.stringify(record)
  texts.set(record, text)
  return text
}

/** Letters are added, not joined: that would copy a million of them once more. */
function write(list: readonly SyncRecord[]): boolean {
  let text = ''
  for (const record of list) text += (text && ',') + textOf(record)
  return writeStorage(key, `[${text}]`)
}

/** The charts of a list that can be shown: other devices and older versions have written to it, too. */
export const readableCharts = (list: unknown): SyncRecord[] =>
  Array.isArray(list) ? list.filter((record) => isPlainRecord(record) && isPlainRecord(record.panelInfo)) : []

export const readStoredCharts = (): SyncRecord[] => readableCharts(readStorage(key))

/** What the database holds, by name. Unknown until it has been read: nothing moves there before. */
let older: Map<string, SyncRecord> | undefined
let latest: readonly SyncRecord[] = []
let database: Promise<IDBPDatabase> | undefined

async function connect(): Promise<IDBPDatabase> {
  const { openDB } = await import('idb')
  return openDB('savedCharts', 1, { upgrade: (created) => void created.createObjectStore(table) })
}
function openDatabase(): Promise<IDBPDatabase> {
  database ??= connect().catch((error) => {
    // Its code may not have come, and will with the next try.
    database = undefined
    throw error
  })
  return database
}

/** The charts that the local storage had no room for. */
export async function readOlderCharts(): Promise<SyncRecord[]> {
  const names = readStorage(olderKey)
  let charts: SyncRecord[] = []
  if (Array.isArray(names) && names.length > 0) {
    try {
      const silence = new Promise<never>((_, reject) => setTimeout(reject, patience, new Error('No answer')))
      const stored = await Promise.race([openDatabase().then((charts) => charts.getAll(table)), silence])
      charts = readableCharts(stored.map((text) => JSON.parse(String(text)))).filter(({ name }) => names.includes(name))
    } catch (error) {
      // Without them nothing may be written there: they may be back with the next start.
      console.warn('Older charts could not be read', error)
      return []
    }
  }
  older = new Map(charts.map((record) => [record.name, record]))
  return charts
}

/** Newest first. The newest is in the local storage when the call returns. Gives false when it found no room there. */
export async function storeCharts(list: readonly SyncRecord[]): Promise<boolean> {
  latest = list
  let near = storeNear(list)
  const hasMoved = await moveOlder(list, near)
  // A later list tells for itself.
  if (latest !== list) return true
  if (hasMoved) near = storeNear(list)
  return near[0] === list[0]
}

/** Writes all but the older charts that the database has. Gives what has found room. */
function storeNear(list: readonly SyncRecord[]): readonly SyncRecord[] {
  const far = new Set(olderIn(list))
  nameOlder()
  const all = list.filter((record) => !far.has(record) || older?.get(record.name) !== record)
  if (write(all)) return all
  // What is stored stays, and the newest goes in as long as there is room for it.
  const stored = new Map(readStoredCharts().map((record) => [record.name, record]))
  const storedOf = (charts: readonly SyncRecord[]) => charts.flatMap(({ name }) => stored.get(name) ?? [])
  const [newest, ...others] = list
  const some = [newest, ...storedOf(others)]
  if (write(some)) return some
  // A chart that was deleted leaves all the same: else it would be back with the next start.
  const left = storedOf(list)
  if (left.length < stored.size) write(left)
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

function nameOlder(): boolean {
  const names = latest.map(({ name }) => name).filter((name) => older?.has(name))
  return !older || (names.length === 0 && !readStorage(olderKey)) || writeStorage(olderKey, names)
}

/** Brings the database in line with a list. True when the local storage can let go of something. */
async function moveOlder(list: readonly SyncRecord[], near: readonly SyncRecord[]): Promise<boolean> {
  if (!older) return false
  const known = older
  const far = olderIn(list)
  const added = far.filter((record) => known.get(record.name) !== record)
  // A chart that is to leave stays until its present self lies in the local storage.
  const kept = new Set(list.filter((record) => far.includes(record) || !near.includes(record)).map(({ name }) => name))
  if (added.length === 0 && [...known.keys()].every((name) => kept.has(name))) return false
  try {
    const { store, done } = (await openDatabase()).transaction(table, 'readwrite')
    for (const record of added) store.put(textOf(record), record.name)
    for (const name of await store.getAllKeys()) if (!kept.has(String(name))) store.delete(name)
    await done
  } catch (error) {
    console.warn('Older charts could not be moved', error)
    return false
  }
  for (const record of added) known.set(record.name, record)
  for (const name of known.keys()) if (!kept.has(name)) known.delete(name)
  return nameOlder() && added.length > 0
}
