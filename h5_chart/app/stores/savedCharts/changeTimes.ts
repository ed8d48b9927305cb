/**
 * Reads and writes the change times of a saved chart: when the user last changed each of its items (a drawing, an
 * indicator or a setting). A deleted item leaves a tombstone, which has the time of the deletion. `mergeCharts.ts` uses
 * these times to merge the versions of two devices.
 */
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import type { DrawObj } from '../../../webchart/engine'
import type { ChangeTime, StoredChangeTimes, SyncRecord } from '../../records'
import { isPlainRecord } from '../../storage'

/** Returns a negative number if `a` is earlier. */
export const compareTimes = (a: ChangeTime, b: ChangeTime): number => a[0] - b[0] || a[1] - b[1]

export interface ChangeTimes {
  /**
   * The change time of all items that `itemTimes` doesn't list. If the chart doesn't contain such an item, this
   * counts as the time of its deletion.
   *
   * Older releases don't record change times, so `defaultTime` is the `updateTime` of the last version that
   * such a release saved, or 0.
   */
  readonly defaultTime: number
  /** Maps item keys to change times. For an item that the chart doesn't contain, this is the time of its deletion. */
  readonly itemTimes: ReadonlyMap<string, ChangeTime>
}

/**
 * Maximum number of tombstones (entries of deleted items) on a chart. A chart may have more, because the tombstones of
 * items that were deleted in one step are kept or removed together.
 */
const maxTombstones = 500

/**
 * Returns the item key of a setting, which is a field of `panelInfo`. The key of a drawing or an indicator is its name.
 */
export const settingKey = (field: string): string => `panelInfo.${field}`

/** The fields of `panelInfo` that belong to the symbol. They are merged together, as one item. */
const symbolFields = ['stock', 'adjustment', 'vItemFixed'] as const
const symbolFieldKeys: readonly string[] = symbolFields.map(settingKey)
export const pickSymbolFields = ({ panelInfo }: Pick<SyncRecord, 'panelInfo'>): Partial<SyncRecord['panelInfo']> =>
  Object.fromEntries(symbolFields.flatMap((field) => (field in panelInfo ? [[field, panelInfo[field]]] : [])))
export const symbolKey = settingKey('stock')
export const symbolIdOf = ({ panelInfo }: Pick<SyncRecord, 'panelInfo'>): string | undefined =>
  panelInfo.stock?.symbolId
/**
 * Item key that marks a chart whose symbol was set by the page, not chosen by the user. The mark only counts if its
 * change time equals that of the symbol. Otherwise, the user has chosen a symbol since.
 */
export const autoSymbolKey = settingKey('openedFor')
/** Item key of the sharing state, which includes the share link. */
export const sharingKey = 'share'

/** Returns the item key under which a change is stored. All fields that belong to the symbol share one item key. */
export const itemKeyOf = (key: string): string => (symbolFieldKeys.includes(key) ? symbolKey : key)
export const isSettingKey = (key: string) => key === sharingKey || key.startsWith(settingKey(''))
/**
 * Returns the fields of `panelInfo` whose change time is stored under an item key. A drawing or an indicator has none.
 */
export function settingFieldsOf(itemKey: string): readonly string[] {
  if (itemKey === symbolKey) return symbolFields
  return itemKey.startsWith(settingKey('')) ? [itemKey.slice(settingKey('').length)] : []
}

type ObjectsOfChart = Pick<SyncRecord, 'name' | 'drawList'>

/** Caches the results of `contentHash`, because a chart may have a thousand objects without names. */
const hashCache = new WeakMap<DrawObj, string>()

/** Returns the same text for all objects with the same fields, in any order. */
function contentHash(obj: DrawObj): string {
  const cachedHash = hashCache.get(obj)
  if (cachedHash) return cachedHash
  const sortFields = (record: Record<string, unknown>) =>
    Object.fromEntries(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1)))
  const json = JSON.stringify(obj, (_field, value) => (isPlainRecord(value) ? sortFields(value) : value))
  const hash = bytesToHex(sha256(utf8ToBytes(json))).slice(0, 16)
  hashCache.set(obj, hash)
  return hash
}

/**
 * Returns the drawings and indicators of a chart without damaged entries. An object without a name gets one that
 * contains the name of the chart and a hash of the object. So all devices give the object the same name, wherever it is
 * in the list, and equal objects of two charts have different names. Equal objects of one chart are numbered.
 */
export function readObjects({ name: chartName, drawList }: ObjectsOfChart): DrawObj[] {
  const objects = (Array.isArray(drawList) ? drawList : []).filter(isPlainRecord)
  const existingNames = new Set(objects.map(({ name }) => name))
  const lastNumbers = new Map<string, number>()
  return objects.map((obj) => {
    if (obj.name && typeof obj.name === 'string') return obj
    const hash = contentHash(obj)
    let number = (lastNumbers.get(hash) ?? 0) + 1
    while (existingNames.has(`${chartName} ${hash} ${number}`)) number++
    lastNumbers.set(hash, number)
    return { ...obj, name: `${chartName} ${hash} ${number}` }
  })
}

/** Maps the names of a chart's drawings and indicators to the objects. Older lists may contain an object twice. */
export const objectsByName = (record: ObjectsOfChart) => new Map(readObjects(record).map((obj) => [obj.name, obj]))

function parseTimes(stored: unknown): [string, ChangeTime][] {
  return Object.entries(isPlainRecord(stored) ? stored : {}).map(([key, storedTime]) => {
    const [at, copiedAt] = [storedTime].flat()
    return [key, [Number(at) || 0, Number(copiedAt) || 0]]
  })
}

/**
 * Returns the id of a saved version. Unlike `updateTime`, the id also distinguishes versions of the same millisecond.
 * An older release saves a new version without changing the stored id (`version`), so an id that doesn't match
 * `updateTime` is ignored.
 */
export function versionId({ updateTime, panelInfo }: SyncRecord): number {
  const preciseTime = Number(panelInfo.changeTimes?.version)
  return Math.floor(preciseTime) === updateTime ? preciseTime : Number(updateTime)
}

const timesCache = new WeakMap<SyncRecord, ChangeTimes>()

export function changeTimesOf(record: SyncRecord): ChangeTimes {
  const times = timesCache.get(record) ?? readChangeTimes(record)
  timesCache.set(record, times)
  return times
}

function readChangeTimes(record: SyncRecord): ChangeTimes {
  const { updateTime } = record
  const storedTimes: Partial<StoredChangeTimes> = isPlainRecord(record.panelInfo.changeTimes)
    ? record.panelInfo.changeTimes
    : {}
  const itemTimes = [...parseTimes(storedTimes.deleted), ...parseTimes(storedTimes.changed)]
  if (Math.floor(Number(storedTimes.version)) === updateTime) {
    return { defaultTime: Number(storedTimes.since) || 0, itemTimes: new Map(itemTimes) }
  }
  // An older release saved this version, and copied the change times of the previous version. So any item may have
  // changed later, up to `updateTime`.
  const copiedTimes = itemTimes.map(([key, [at]]) => [key, [at, updateTime]] as const)
  return { defaultTime: updateTime, itemTimes: new Map(copiedTimes) }
}

/** Returns when an item was last changed, or when it was deleted if the chart doesn't contain it. */
export function itemTimeOf(record: SyncRecord, itemKey: string): ChangeTime {
  const { defaultTime, itemTimes } = changeTimesOf(record)
  return itemTimes.get(itemKey) ?? [0, defaultTime]
}

/**
 * Whether the user has chosen the symbol of this chart. False if the page has set the symbol when it opened the chart:
 * then the user's other devices don't switch to the symbol.
 */
export function isSymbolChosenByUser(record: SyncRecord): boolean {
  const { itemTimes } = changeTimesOf(record)
  const [symbolTime, autoSymbolTime] = [itemTimes.get(symbolKey), itemTimes.get(autoSymbolKey)]
  return !symbolTime || !autoSymbolTime || compareTimes(symbolTime, autoSymbolTime) !== 0
}

/**
 * Whether the change of an item is only navigation to another period or symbol. A change of the symbol doesn't count as
 * navigation if the chart has a price adjustment, because both are stored as one item.
 */
export const isNavigationChange = (itemKey: string, { panelInfo }: Pick<SyncRecord, 'panelInfo'>): boolean =>
  itemKey === settingKey('period') || itemKey === autoSymbolKey || (itemKey === symbolKey && !panelInfo.adjustment)

/**
 * Whether the user has changed a chart since the version whose `updateTime` is `time`. Navigation to another symbol
 * or period doesn't count.
 */
export function hasChangedSince(record: SyncRecord, time: number): boolean {
  const { defaultTime, itemTimes } = changeTimesOf(record)
  return defaultTime > time || [...itemTimes].some(([key, [at]]) => at >= time + 1 && !isNavigationChange(key, record))
}

const toStoredTimes = (times: Iterable<readonly [string, ChangeTime]>): StoredChangeTimes['changed'] =>
  Object.fromEntries([...times].map(([key, [at, copiedAt]]) => [key, copiedAt ? [at, copiedAt] : at]))

/**
 * Adds a random fraction to a time in ms, so that changes of two devices in the same millisecond have different times.
 * The factor is less than 1, because rounding could otherwise reach the next millisecond.
 */
const addRandomFraction = (wholeMs: number) => wholeMs + 0.999 * Math.random()

/**
 * Removes the oldest tombstones if there are too many. A device that has been offline since such a deletion can then
 * bring the deleted item back.
 */
export function removeOldTombstones(
  itemTimes: Iterable<readonly [string, ChangeTime]>,
  objects: { has(name: string): boolean },
) {
  const isTombstone = ([key]: readonly [string, ChangeTime]) => !isSettingKey(key) && !objects.has(key)
  const entries = [...itemTimes]
  const deletionTimes = entries.filter(isTombstone).map(([, [at]]) => at)
  const oldestKeptTime = deletionTimes.sort((a, b) => b - a)[maxTombstones - 1] ?? 0
  return entries.filter((entry) => !isTombstone(entry) || entry[1][0] >= oldestKeptTime)
}

/** Returns a copy of the record that has these change times and this version id. */
export function withChangeTimes(
  record: SyncRecord,
  { defaultTime, itemTimes }: ChangeTimes,
  newVersionId = addRandomFraction(record.updateTime),
): SyncRecord {
  const objects = objectsByName(record)
  const isExistingItem = ([key]: readonly [string, ChangeTime]) => isSettingKey(key) || objects.has(key)
  // `defaultTime` is the change time of all items that aren't listed.
  const listedTimes = removeOldTombstones(itemTimes, objects).filter(
    ([, time]) => compareTimes(time, [0, defaultTime]) !== 0,
  )
  const changeTimes: StoredChangeTimes = {
    version: newVersionId,
    since: defaultTime,
    changed: toStoredTimes(listedTimes.filter(isExistingItem)),
    deleted: toStoredTimes(listedTimes.filter((entry) => !isExistingItem(entry))),
  }
  return { ...record, panelInfo: { ...record.panelInfo, changeTimes } }
}

/**
 * Returns the `updateTime` for a new version: the current time, or 1 ms after the newest of `records` if the
 * device's clock is behind.
 */
export const nextUpdateTime = (...records: readonly (Pick<SyncRecord, 'updateTime'> | undefined)[]): number =>
  Math.max(Date.now(), ...records.map((record) => Math.floor(record?.updateTime ?? 0) + 1))

/**
 * Creates a new version of a chart after the user has changed it. `previous` is the version before the changes, if any,
 * `current` is the chart with the changes, and `changedKeys` has the keys of all changed items. An item that is missing
 * in `current` but isn't in `changedKeys` was lost, not deleted.
 */
export function createVersion(
  previous: SyncRecord | undefined,
  current: SyncRecord,
  changedKeys: readonly string[],
): SyncRecord {
  const previousTimes = previous ? changeTimesOf(previous) : { defaultTime: 0, itemTimes: [] }
  const [previousObjects, currentObjects] = [objectsByName(previous ?? current), objectsByName(current)]
  const itemTimes = new Map(
    [...previousTimes.itemTimes].filter(([key]) => !previousObjects.has(key) || currentObjects.has(key)),
  )
  // Based on `updateTime`, because that is later than all changes that this device knows.
  const changeTime: ChangeTime = [addRandomFraction(current.updateTime), 0]
  // The page has opened the chart with another symbol than the saved one. Now that the user has changed the chart, the
  // new symbol is saved, too.
  const isForNewSymbol = previous && symbolIdOf(previous) !== symbolIdOf(current) && !changedKeys.includes(symbolKey)
  for (const key of [...changedKeys.map(itemKeyOf), ...(isForNewSymbol ? [symbolKey, autoSymbolKey] : [])])
    itemTimes.set(key, changeTime)
  return withChangeTimes(current, { ...previousTimes, itemTimes })
}

/**
 * Returns the next version of a chart: `record` with the user's `changes`. `changedKeys` has the keys of all drawings,
 * indicators and settings that the user has changed.
 */
export const nextVersion = (
  record: SyncRecord,
  changes: Partial<SyncRecord>,
  changedKeys: readonly string[],
): SyncRecord => createVersion(record, { ...record, ...changes, updateTime: nextUpdateTime(record) }, changedKeys)
