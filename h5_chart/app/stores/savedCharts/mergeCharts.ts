/**
 * Merges two versions of a saved chart: last write wins, for each thing on it alone. A deletion is a write, too, and leaves a
 * tombstone. So it doesn't matter in which order versions come, nor how often. Whoever merges the same two gets the same chart under
 * the same number, and nobody has to answer.
 */
import { type DrawObj, viewFields } from '../../../webchart/engine'
import type { ChangeTime, SyncRecord } from '../../records'
import {
  compareTimes,
  objectsOf,
  panelField,
  sharing,
  symbol,
  thingOf,
  timeOf,
  timesOf,
  versionId,
  withoutOldest,
  withTimes,
} from './changeTimes'

const linkOf = ({ share, shareId }: SyncRecord) => (share && shareId) || ''

/** Compares the number of objects, too: older pages may have made versions of the same time, and one may have lost objects. */
const isSameVersion = (a: SyncRecord, b: SyncRecord): boolean =>
  versionId(a) === versionId(b) && objectsOf(a).size === objectsOf(b).size

/** Above both. The older one moves it by some ms, for a third device may merge the newer one with yet another. */
const mergedId = (newer: SyncRecord, older: SyncRecord) => versionId(newer) + 1 + ((versionId(older) * 0.618) % 10)

/** A panel that has come back gets the time of its deletion: with its own, the tombstone would take it away again. */
function lastTime(newer: SyncRecord, older: SyncRecord, thing: string): ChangeTime {
  const [a, b] = [timeOf(newer, thing), timeOf(older, thing)]
  return compareTimes(a, b) < 0 ? b : a
}

/** By the names of things, the version with the last write of each. */
type LastWrites = Map<string, SyncRecord>

function lastWrites(things: readonly string[], newer: SyncRecord, older: SyncRecord): LastWrites {
  const [objects, others] = [objectsOf(newer), objectsOf(older)]
  function lastWrite(thing: string): SyncRecord {
    const difference = compareTimes(timeOf(newer, thing), timeOf(older, thing))
    // What only one of them has was lost by the other, unless that has deleted it since.
    return (difference || Number(objects.has(thing)) - Number(others.has(thing))) < 0 ? older : newer
  }
  const deleted = [newer, older].flatMap((record) => [...timesOf(record).things.keys()])
  return new Map([...things, ...deleted].map((thing) => [thing, lastWrite(thing)]))
}

/** The order of the newer version, in which what only the older one has follows what stands before it there. */
function inOrder(newer: SyncRecord, older: SyncRecord): string[] {
  const [names, others] = [newer, older].map((record) => [...objectsOf(record).keys()])
  const known = new Set(names)
  for (const [i, name] of others.entries()) {
    if (!known.has(name)) names.splice(names.indexOf(others[i - 1]) + 1, 0, name)
  }
  return names
}

function mergeObjects(order: readonly string[], last: LastWrites, versions: readonly SyncRecord[]): DrawObj[] {
  const objects = new Map(versions.map((record) => [record, objectsOf(record)]))
  const find = (name: string) => objects.get(last.get(name) as SyncRecord)?.get(name)
  const left = order.flatMap((name) => find(name) ?? [])
  // A drawing below the bars that outlives its panel brings the indicator back.
  const open = new Set([versions[0].name, ...left.map(({ draw_where }) => draw_where)])
  const closed = new Set(left.flatMap(({ belong }) => (belong && !open.has(belong) ? belong : [])))
  for (const [record, known] of objects) {
    for (const { name, draw_where } of known.values()) {
      if (!find(name) && closed.delete(draw_where)) last.set(name, record)
    }
  }
  return order.flatMap((name) => find(name) ?? [])
}

/** What is in view are prices of the symbol. */
const settingOf = (field: string) => (viewFields.includes(field) ? symbol : thingOf(panelField(field)))

export function mergeCharts(here: SyncRecord, there: SyncRecord): SyncRecord {
  if (isSameVersion(here, there) && linkOf(here) === linkOf(there)) return here
  const difference = versionId(there) - versionId(here) || objectsOf(there).size - objectsOf(here).size
  const [newer, older] = difference > 0 ? [there, here] : [here, there]
  const { changeTimes: _, ...panelInfo } = { ...older.panelInfo, ...newer.panelInfo }
  const fields = Object.keys(panelInfo) as (keyof typeof panelInfo)[]
  // By this order, panels stand below each other.
  const order = inOrder(newer, older)
  const last = lastWrites([...order, ...fields.map(settingOf), sharing], newer, older)
  const drawList = mergeObjects(order, last, [newer, older])

  // Each device keeps its view, also of what another one has made.
  const view = compareTimes(timeOf(here, symbol), timeOf(there, symbol)) < 0 ? there : here
  for (const field of fields) {
    const thing = settingOf(field)
    const from = viewFields.includes(field) ? view : (last.get(thing) ?? newer)
    if (field in from.panelInfo) Object.assign(panelInfo, { [field]: from.panelInfo[field] })
    // What its user has never changed is only unknown to an older page. Without a symbol, a chart is damaged.
    else if (field !== 'stock' && timesOf(from).things.has(thing)) delete panelInfo[field]
  }
  const shared = last.get(sharing) ?? newer
  // The service may have told its link to the other one.
  const shareId = shared.share ? linkOf(shared) || linkOf(newer) || linkOf(older) : ''

  const times = [...last.keys()].map((thing) => [thing, lastTime(newer, older, thing)] as const)
  // Two versions of one ms look alike to `syncStates.ts`: a third one takes their place.
  const isLater = newer.updateTime > older.updateTime || isSameVersion(newer, older)
  const named = withoutOldest(times, objectsOf({ drawList }))
  const isNewers = ([thing, time]: (typeof named)[0]) =>
    last.get(thing) === newer && compareTimes(time, timeOf(newer, thing)) === 0
  if (isLater && named.every(isNewers)) {
    if (newer === here && linkOf(here) === shareId) return here
    return { ...newer, panelInfo: { ...panelInfo, changeTimes: newer.panelInfo.changeTimes }, shareId }
  }
  const version = mergedId(newer, older)
  const merged = { ...newer, panelInfo, drawList, share: shared.share, shareId, updateTime: Math.floor(version) }
  const since = Math.max(timesOf(newer).since, timesOf(older).since)
  return withTimes(merged, { since, things: new Map(times) }, version)
}
