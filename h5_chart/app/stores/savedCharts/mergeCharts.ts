/**
 * Merges two versions of a saved chart. For each item, the last write wins. A deletion is also a write, and leaves a
 * tombstone. So the order in which versions arrive doesn't matter, nor how often they arrive. All devices that merge
 * the same two versions get the same chart with the same version id, so no device has to send the result back.
 */
import { type DrawObj, viewFields } from '../../../webchart/engine'
import type { ChangeTime, SyncRecord } from '../../records'
import {
  changeTimesOf,
  compareTimes,
  itemKeyOf,
  itemTimeOf,
  objectsByName,
  removeOldTombstones,
  settingKey,
  sharingKey,
  symbolKey,
  versionId,
  withChangeTimes,
} from './changeTimes'

const shareIdOf = ({ share, shareId }: SyncRecord) => (share && shareId) || ''

/**
 * Whether two versions are the same. Also compares the number of objects: older releases may have saved two versions
 * with the same time, and one of them may have lost objects.
 */
const isSameVersion = (a: SyncRecord, b: SyncRecord): boolean =>
  versionId(a) === versionId(b) && objectsByName(a).size === objectsByName(b).size

/**
 * Returns a version id that is higher than those of both versions. The id also depends on the older version, because a
 * third device may merge the newer version with another one, and this result needs a different id.
 */
const mergedVersionId = (newer: SyncRecord, older: SyncRecord) =>
  versionId(newer) + 1 + ((versionId(older) * 0.618) % 10)

/**
 * Returns the later of an item's change times in two versions. So a sub-panel that `mergeObjects` restores gets the
 * time of its deletion: with its own, earlier time, the next merge would delete it again.
 */
function lastChangeTime(a: SyncRecord, b: SyncRecord, itemKey: string): ChangeTime {
  const [timeA, timeB] = [itemTimeOf(a, itemKey), itemTimeOf(b, itemKey)]
  return compareTimes(timeA, timeB) < 0 ? timeB : timeA
}

/** Maps item keys to the version from which the merged chart takes the item: the one with the last write. */
type ItemSources = Map<string, SyncRecord>

function findSources(itemKeys: readonly string[], newer: SyncRecord, older: SyncRecord): ItemSources {
  const [newerObjects, olderObjects] = [objectsByName(newer), objectsByName(older)]
  function sourceOf(itemKey: string): SyncRecord {
    const timeDifference = compareTimes(itemTimeOf(newer, itemKey), itemTimeOf(older, itemKey))
    // If the times are equal, uses the version that contains the object. The object was lost in the
    // other version, not deleted.
    return (timeDifference || Number(newerObjects.has(itemKey)) - Number(olderObjects.has(itemKey))) < 0 ? older : newer
  }
  const keysWithTimes = [newer, older].flatMap((record) => [...changeTimesOf(record).itemTimes.keys()])
  return new Map([...itemKeys, ...keysWithTimes].map((itemKey) => [itemKey, sourceOf(itemKey)]))
}

/**
 * Returns the names of all objects in the order of the newer version. An object that only the older version contains is
 * placed after the object before it in that version.
 */
function mergeObjectNames(newer: SyncRecord, older: SyncRecord): string[] {
  const [mergedNames, olderNames] = [newer, older].map((record) => [...objectsByName(record).keys()])
  const newerNames = new Set(mergedNames)
  for (const [i, name] of olderNames.entries()) {
    if (!newerNames.has(name)) mergedNames.splice(mergedNames.indexOf(olderNames[i - 1]) + 1, 0, name)
  }
  return mergedNames
}

function mergeObjects(names: readonly string[], sources: ItemSources, versions: readonly SyncRecord[]): DrawObj[] {
  const objectsBySource = new Map(versions.map((record) => [record, objectsByName(record)]))
  const findObject = (name: string) => objectsBySource.get(sources.get(name) as SyncRecord)?.get(name)
  const keptObjects = names.flatMap((name) => findObject(name) ?? [])
  // Restores the indicator of a deleted sub-panel if a drawing on that panel was kept.
  const openPanels = new Set([versions[0].name, ...keptObjects.map(({ draw_where }) => draw_where)])
  const missingPanels = new Set(keptObjects.flatMap(({ belong }) => (belong && !openPanels.has(belong) ? belong : [])))
  for (const [record, objects] of objectsBySource) {
    for (const { name, draw_where } of objects.values()) {
      if (!findObject(name) && missingPanels.delete(draw_where)) sources.set(name, record)
    }
  }
  return names.flatMap((name) => findObject(name) ?? [])
}

/**
 * Returns the key of the item to which a field of `panelInfo` belongs. The visible range and the price scale belong to
 * the same item as the symbol, because they only fit the prices of that symbol.
 */
const itemKeyOfField = (field: string) => (viewFields.includes(field) ? symbolKey : itemKeyOf(settingKey(field)))

/**
 * Merges the version of a chart on this device with another version. The result keeps the visible range and the price
 * scale of this device, unless the other version has switched to another symbol later.
 */
export function mergeCharts(local: SyncRecord, remote: SyncRecord): SyncRecord {
  if (isSameVersion(local, remote) && shareIdOf(local) === shareIdOf(remote)) return local
  const difference = versionId(remote) - versionId(local) || objectsByName(remote).size - objectsByName(local).size
  const [newer, older] = difference > 0 ? [remote, local] : [local, remote]
  const { changeTimes: _, ...panelInfo } = { ...older.panelInfo, ...newer.panelInfo }
  const fields = Object.keys(panelInfo) as (keyof typeof panelInfo)[]
  // Keeps the order of the objects, because the order of the indicators is also the order of the sub-panels.
  const objectNames = mergeObjectNames(newer, older)
  const sources = findSources([...objectNames, ...fields.map(itemKeyOfField), sharingKey], newer, older)
  const drawList = mergeObjects(objectNames, sources, [newer, older])

  // Each device keeps its own view, unless the remote version has switched to another symbol.
  const viewSource = compareTimes(itemTimeOf(local, symbolKey), itemTimeOf(remote, symbolKey)) < 0 ? remote : local
  for (const field of fields) {
    const itemKey = itemKeyOfField(field)
    const source = viewFields.includes(field) ? viewSource : (sources.get(itemKey) ?? newer)
    if (field in source.panelInfo) Object.assign(panelInfo, { [field]: source.panelInfo[field] })
    // If a missing setting has a change time, the user has removed it. If not, an older release has saved the chart
    // without knowing the setting. The symbol is never removed: a chart without one is damaged.
    else if (field !== 'stock' && changeTimesOf(source).itemTimes.has(itemKey)) delete panelInfo[field]
  }
  const sharingSource = sources.get(sharingKey) ?? newer
  // The server may have sent the share link to only one of the devices.
  const shareId = sharingSource.share ? shareIdOf(sharingSource) || shareIdOf(newer) || shareIdOf(older) : ''

  const itemTimes = [...sources.keys()].map((itemKey) => [itemKey, lastChangeTime(newer, older, itemKey)] as const)
  // `syncStates.ts` can't distinguish versions with the same `updateTime`, so merging two of them makes a new version.
  const mayKeepNewer = newer.updateTime > older.updateTime || isSameVersion(newer, older)
  const keptTimes = removeOldTombstones(itemTimes, objectsByName({ ...newer, drawList }))
  const isFromNewer = ([itemKey, time]: (typeof keptTimes)[0]) =>
    sources.get(itemKey) === newer && compareTimes(time, itemTimeOf(newer, itemKey)) === 0
  // No new version is needed if the newer version already contains all changes of the older one.
  if (mayKeepNewer && keptTimes.every(isFromNewer)) {
    if (newer === local && shareIdOf(local) === shareId) return local
    return { ...newer, panelInfo: { ...panelInfo, changeTimes: newer.panelInfo.changeTimes }, shareId }
  }
  const version = mergedVersionId(newer, older)
  const merged = { ...newer, panelInfo, drawList, share: sharingSource.share, shareId, updateTime: Math.floor(version) }
  const defaultTime = Math.max(changeTimesOf(newer).defaultTime, changeTimesOf(older).defaultTime)
  return withChangeTimes(merged, { defaultTime, itemTimes: new Map(itemTimes) }, version)
}
