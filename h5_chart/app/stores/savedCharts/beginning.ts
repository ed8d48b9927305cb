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
export function isSecondTo(first: SyncRecord, record: SyncRecord): boolean {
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
  for (const name of [...drawn.keys(), ...known.keys()]) {
    const [at, passedOn] = known.get(name) ?? [0, 0]
    // None of it is among what was deleted on the own one.
    things.set(name, [Math.max(at, forgotten, 1), passedOn])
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

/** The user's own chart with all that was made on the one that was begun. */
export const joinBegun = (own: SyncRecord, begun: SyncRecord): SyncRecord =>
  joinCharts(asVersionOf(own, begun), own).record
