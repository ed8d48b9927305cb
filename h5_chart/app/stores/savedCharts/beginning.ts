/**
 * In full screen a symbol has one chart. Another may be begun before that one is known: on a second device, or by a guest. As soon as
 * both are known, what was made on it goes along to the one that stays.
 */
import type { DrawObj } from '../../../webchart/engine'
import type { ChangeTime, SyncRecord } from '../../records'
import { fieldsOf, objectsOf, openedFor, sharing, symbol, symbolOf, timesOf, withTimes } from './changeTimes'
import { symbolOfLines } from './chartSymbols'
import { joinCharts, versionId } from './joinedChart'

/** Its mark counts as long as its lines are for that symbol. */
const isBegunFor = ({ panelInfo: { begunFor } }: SyncRecord, record: SyncRecord) =>
  begunFor !== undefined && begunFor === record.panelInfo.begunFor && begunFor === symbolOfLines(record)

/** Whether a chart was begun for want of another one for its symbol. */
export const isBegun = (record: SyncRecord): boolean => Boolean(record.isGuests) || isBegunFor(record, record)

/**
 * Two devices may begin a chart for the same symbol at the same time. By this, both keep the same one of the two: the one that has a
 * public address, or else the older one.
 */
function isSecondTo(first: SyncRecord, record: SyncRecord): boolean {
  if (first === record || !isBegunFor(first, record) || !isBegunFor(record, first)) return false
  return Boolean(first.share) === Boolean(record.share) ? first.name < record.name : first.share
}

/** Objects know their panels by name. Those below the main panel keep theirs. */
export function onPanel(drawList: readonly DrawObj[], panelName: string, before: string | undefined): DrawObj[] {
  const rename = (name: string) => (name === before ? panelName : name)
  return drawList.map((obj) => ({
    ...obj,
    belong: rename(obj.belong ?? panelName),
    draw_where: rename(obj.draw_where),
    y_control: rename(obj.y_control),
  }))
}

/**
 * What its user has made on a chart that was begun, as a version of his own one. That becomes one of the symbol for which the other was
 * begun, but not of one that was only glanced at there.
 */
function asVersionOf(own: SyncRecord, begun: SyncRecord): SyncRecord {
  const { since, forgotten } = timesOf(own)
  const drawn = objectsOf(begun)
  const known = timesOf(begun).things
  const things = new Map<string, ChangeTime>()
  // None of it is among what was deleted on the own one.
  const first = Math.max(forgotten, 1)
  for (const name of [...drawn.keys(), ...known.keys()]) {
    const time = known.get(name) ?? [0, 0]
    things.set(name, time[0] < first ? [first, time[0]] : time)
  }
  for (const thing of [sharing, symbol, openedFor]) things.delete(thing)
  const isOther = symbolOf(begun) !== symbolOf(own) && symbolOf(begun) === symbolOfLines(begun)
  if (isOther) things.set(symbol, [begun.updateTime, 0])
  const panelInfo = { ...own.panelInfo }
  for (const field of [...things.keys()].flatMap(fieldsOf)) {
    if (field in begun.panelInfo) Object.assign(panelInfo, { [field]: Reflect.get(begun.panelInfo, field) })
    else Reflect.deleteProperty(panelInfo, field)
  }
  const drawList = onPanel([...drawn.values()], own.name, begun.name)
  const { updateTime } = begun
  return withTimes({ ...own, panelInfo, drawList, updateTime }, { since, things, forgotten }, versionId(begun))
}

interface Known {
  /** Whether the server has a chart, or others may have heard of it. */
  isServed(record: SyncRecord): boolean
  /** The chart with which full screen goes on for a symbol, if any. */
  ownFor(symbolId: string | undefined, list: readonly SyncRecord[]): SyncRecord | undefined
}

/** The chart to which one that was begun goes along, if any. */
function chartToJoin(record: SyncRecord, list: readonly SyncRecord[], { isServed, ownFor }: Known) {
  const served = list.filter(isServed)
  const firsts = served.filter((other) => isSecondTo(other, record))
  if (firsts.length > 0) return firsts.find((first) => !firsts.some((other) => isSecondTo(other, first)))
  // Only where one goes of which nobody has heard, this device decides alone.
  return served.includes(record) || !isBegun(record) ? undefined : ownFor(symbolOfLines(record), served)
}

/** Gives the same list when no chart goes along to another one. */
export function joinAllBegun(list: SyncRecord[], known: Known): SyncRecord[] {
  let joined = list
  for (const { name } of list) {
    const record = joined.find((other) => other.name === name)
    const own = record && chartToJoin(record, joined, known)
    if (!own) continue
    const whole = joinCharts(asVersionOf(own, record), own).record
    joined = [whole, ...joined.filter((other) => other !== record && other !== own)]
  }
  return joined
}
