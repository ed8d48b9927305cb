/**
 * When each thing on a saved chart was last changed by its user: a drawing, an indicator, a setting. A deleted one leaves a tombstone
 * with its time. By these times `mergeCharts.ts` merges what two devices have made of the chart.
 */
import type { DrawObj } from '../../../webchart/engine'
import type { ChangeTime, StoredChangeTimes, SyncRecord } from '../../records'
import { isPlainRecord } from '../../storage'

/** Below zero when `a` is the earlier one. */
export const compareTimes = (a: ChangeTime, b: ChangeTime): number => a[0] - b[0] || a[1] - b[1]

export interface ChangeTimes {
  /** The last version without times, 0 for none: it tells of all things that aren't named below, also of those that it lacks. */
  readonly since: number
  /** What the chart doesn't have was deleted then. */
  readonly things: ReadonlyMap<string, ChangeTime>
}

/** On one chart, unless more was deleted in one go. */
const maxTombstones = 500

/** How a field of the chart itself is named beside its objects. */
export const panelField = (field: string): string => `panelInfo.${field}`

/** What belongs to the symbol of a chart is one thing with it. */
const ofSymbol = ['stock', 'adjustment', 'vItemFixed'] as const
const symbolFields: readonly string[] = ofSymbol.map(panelField)
export const symbolIn = ({ panelInfo }: Pick<SyncRecord, 'panelInfo'>): Partial<SyncRecord['panelInfo']> =>
  Object.fromEntries(ofSymbol.flatMap((field) => (field in panelInfo ? [[field, panelInfo[field]]] : [])))
export const symbol = panelField('stock')
export const symbolOf = ({ panelInfo }: Pick<SyncRecord, 'panelInfo'>): string | undefined => panelInfo.stock?.symbolId
/** Has the time of the symbol when a chart that was opened for it became one of it by what its user did there. */
export const openedFor = panelField('openedFor')
/** How sharing, with its link, is named among the things on a chart. */
export const sharing = 'share'

export const thingOf = (name: string): string => (symbolFields.includes(name) ? symbol : name)
export const isSetting = (name: string) => name === sharing || name.startsWith(panelField(''))
/** The fields of the chart itself that are this thing. */
export function fieldsOf(thing: string): readonly string[] {
  if (thing === symbol) return ofSymbol
  return thing.startsWith(panelField('')) ? [thing.slice(panelField('').length)] : []
}

/**
 * Reads the objects of a chart. A damaged list may have holes, or be none. Objects without a name are named after their place in the
 * list, so that all devices give them the same name.
 */
export const readObjects = ({ drawList }: Pick<SyncRecord, 'drawList'>): DrawObj[] =>
  (Array.isArray(drawList) ? drawList : [])
    .filter(isPlainRecord)
    .map((obj, i) => (typeof obj.name === 'string' ? obj : { ...obj, name: `${obj.belong} ${i}` }))

/** Maps the names of a chart's objects to the objects. An older list may have an object twice. */
export const objectsOf = (record: Pick<SyncRecord, 'drawList'>) =>
  new Map(readObjects(record).map((obj) => [obj.name, obj]))

function readTimes(stored: unknown): [string, ChangeTime][] {
  return Object.entries(isPlainRecord(stored) ? stored : {}).map(([name, time]) => {
    const [at, passedOn] = [time].flat()
    return [name, [Number(at) || 0, Number(passedOn) || 0]]
  })
}

/** Tells versions apart, also of the same time. A page that knows no times passes on those of the version before. */
export function versionId({ updateTime, panelInfo }: SyncRecord): number {
  const version = Number(panelInfo.changeTimes?.version)
  return Math.floor(version) === updateTime ? version : Number(updateTime)
}

const known = new WeakMap<SyncRecord, ChangeTimes>()

export function timesOf(record: SyncRecord): ChangeTimes {
  const times = known.get(record) ?? readRecord(record)
  known.set(record, times)
  return times
}

function readRecord(record: SyncRecord): ChangeTimes {
  const { updateTime } = record
  const stored: Partial<StoredChangeTimes> = isPlainRecord(record.panelInfo.changeTimes)
    ? record.panelInfo.changeTimes
    : {}
  const things = [...readTimes(stored.deleted), ...readTimes(stored.changed)]
  if (Math.floor(Number(stored.version)) === updateTime) {
    return { since: Number(stored.since) || 0, things: new Map(things) }
  }
  // A page that knows no times has made this version, of the one that they belong to.
  const passedOn = things.map(([name, [at]]) => [name, [at, updateTime]] as const)
  return { since: updateTime, things: new Map(passedOn) }
}

/** When a thing was last changed. Of one that isn't there, when it was deleted. */
export function timeOf(record: SyncRecord, thing: string): ChangeTime {
  const { since, things } = timesOf(record)
  return things.get(thing) ?? [0, since]
}

/** Whether its user has taken a chart along to its symbol. Another device stays where it is when it was only opened for that. */
export function wasMoved(record: SyncRecord): boolean {
  const { things } = timesOf(record)
  const [moved, opened] = [things.get(symbol), things.get(openedFor)]
  return !moved || !opened || compareTimes(moved, opened) !== 0
}

/** Whether a thing only tells where the chart was last seen: the period, and the symbol unless its prices were adjusted. */
export const isPlace = (thing: string, { panelInfo }: Pick<SyncRecord, 'panelInfo'>): boolean =>
  thing === panelField('period') || thing === openedFor || (thing === symbol && !panelInfo.adjustment)

/** Whether a user has changed more on a chart than the place since one of its versions. */
export function hasChangedSince(record: SyncRecord, version: number): boolean {
  const { since, things } = timesOf(record)
  return since > version || [...things].some(([thing, [at]]) => at >= version + 1 && !isPlace(thing, record))
}

const storedTimes = (times: Iterable<readonly [string, ChangeTime]>): StoredChangeTimes['changed'] =>
  Object.fromEntries([...times].map(([name, [at, passedOn]]) => [name, passedOn ? [at, passedOn] : at]))

/** Tells what two devices do in the same ms apart. The next ms would be another version: so close to it, a time is rounded up. */
const momentIn = (ms: number) => ms + 0.999 * Math.random()

/** Without the oldest tombstones: a device that has slept through so many deletions brings these things back. */
export function withoutOldest(times: Iterable<readonly [string, ChangeTime]>, objects: { has(name: string): boolean }) {
  const isTombstone = ([name]: readonly [string, ChangeTime]) => !isSetting(name) && !objects.has(name)
  const things = [...times]
  const deletions = things.filter(isTombstone).map(([, [at]]) => at)
  const first = deletions.sort((a, b) => b - a)[maxTombstones - 1] ?? 0
  return things.filter((thing) => !isTombstone(thing) || thing[1][0] >= first)
}

/** The record as a version of its own, unless it is known as another one. */
export function withTimes(
  record: SyncRecord,
  { since, things }: ChangeTimes,
  version = momentIn(record.updateTime),
): SyncRecord {
  const objects = objectsOf(record)
  const isThere = ([name]: readonly [string, ChangeTime]) => isSetting(name) || objects.has(name)
  // `since` tells of all others.
  const named = withoutOldest(things, objects).filter(([, time]) => compareTimes(time, [0, since]) !== 0)
  const changeTimes: StoredChangeTimes = {
    version,
    since,
    changed: storedTimes(named.filter(isThere)),
    deleted: storedTimes(named.filter((thing) => !isThere(thing))),
  }
  return { ...record, panelInfo: { ...record.panelInfo, changeTimes } }
}

/** The version after those that are known: later by the clock as well, unless that is behind. */
export const laterThan = (...records: readonly (Pick<SyncRecord, 'updateTime'> | undefined)[]): number =>
  Math.max(Date.now(), ...records.map((record) => Math.floor(record?.updateTime ?? 0) + 1))

/**
 * What a user's changes make of a chart: `now` is how it looks, `before` the version on which they were made, if any. What is
 * missing now and isn't named as changed was lost on its way, not deleted.
 */
export function changedChart(before: SyncRecord | undefined, now: SyncRecord, names: readonly string[]): SyncRecord {
  const times = before ? timesOf(before) : { since: 0, things: [] }
  const [old, objects] = [objectsOf(before ?? now), objectsOf(now)]
  const things = new Map([...times.things].filter(([name]) => !old.has(name) || objects.has(name)))
  // Later than all that this device has seen of the chart, as its version is.
  const time: ChangeTime = [momentIn(now.updateTime), 0]
  // Left with another symbol, it becomes a chart of the one for which its user goes on with it.
  const isOpenedFor = before && symbolOf(before) !== symbolOf(now) && !names.includes(symbol)
  for (const thing of [...names.map(thingOf), ...(isOpenedFor ? [symbol, openedFor] : [])]) things.set(thing, time)
  return withTimes(now, { ...times, things })
}

/** The next version of a chart whose user has changed these things. */
export const nextVersion = (record: SyncRecord, changes: Partial<SyncRecord>, names: readonly string[]): SyncRecord =>
  changedChart(record, { ...record, ...changes, updateTime: laterThan(record) }, names)
