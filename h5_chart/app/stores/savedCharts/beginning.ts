/**
 * In full screen a symbol has one chart. Another may be begun before that one is known: on a second device, or by a guest. As soon as
 * both are known, what was made on it goes along to the one that stays. That remembers the name of the other: whatever still comes
 * under it, from whatever device or page, goes there, too.
 */
import { type DrawObj, isIndexType, isSameObject } from '../../../webchart/engine'
import type { ChangeTime, SyncRecord } from '../../records'
import {
  cameAt,
  chartAlong,
  fieldsOf,
  nextVersion,
  objectsOf,
  openedFor,
  sharing,
  symbol,
  symbolOf,
  timesOf,
  withTimes,
} from './changeTimes'
import { ownChartFor, symbolOfLines } from './chartSymbols'
import { joinCharts } from './joinedChart'

/** The symbol for which a chart was begun for want of another one. Its mark counts as long as the chart has to do with that. */
function symbolBegunFor(record: SyncRecord): string | undefined {
  const { begunFor } = record.panelInfo
  return ownChartFor(begunFor, [record]) && begunFor
}

/** Whether a chart was begun for want of another one for its symbol. */
export const isBegun = (record: SyncRecord): boolean => Boolean(record.isGuests || symbolBegunFor(record))

/** Two devices may begin a chart for the same symbol at the same time. By this, both keep the older one. */
function isSecondTo(first: SyncRecord, record: SyncRecord): boolean {
  const begunFor = symbolBegunFor(record)
  return begunFor !== undefined && begunFor === symbolBegunFor(first) && first.name < record.name
}

/** The chart to which the one with this name has gone along, if any. */
export function chartWith(name: string, list: readonly SyncRecord[]): SyncRecord | undefined {
  const along = chartAlong(name)
  return list.find((record) => timesOf(record).things.has(along))
}

/** Objects know their panels by name. Those below the main panel keep theirs. */
export function onPanel(drawList: readonly DrawObj[], panelName: string, before: string | undefined): DrawObj[] {
  return onPanels(drawList, new Map([[before, panelName]])).map((obj) => ({ ...obj, belong: obj.belong ?? panelName }))
}

const onPanels = (drawList: readonly DrawObj[], names: ReadonlyMap<string | undefined, string>): DrawObj[] =>
  drawList.map((obj) => ({
    ...obj,
    belong: names.get(obj.belong) ?? obj.belong,
    draw_where: names.get(obj.draw_where) ?? obj.draw_where,
    y_control: names.get(obj.y_control) ?? obj.y_control,
  }))

/** Of two indicators with the same settings one stays, with what was drawn on either. */
function withoutTwins(drawList: readonly DrawObj[], own: SyncRecord): DrawObj[] {
  const known = objectsOf(own)
  const indicators = [...known.values()].filter(isIndexType)
  const panels = new Map<string | undefined, string>([[own.name, own.name]])
  /** Those below the bars have names of their own on either chart. */
  const isSamePanel = (there: string, here: string) =>
    (panels.get(there) ?? here) === here && (here !== own.name || there === here)
  const twins = new Set<DrawObj>()
  for (const obj of drawList) {
    if (!isIndexType(obj) || known.has(obj.name)) continue
    const twin = indicators.find((indicator) => {
      const { name, draw_where, y_control } = indicator
      const isSamePlace = isSamePanel(obj.draw_where, draw_where) && isSamePanel(obj.y_control, y_control)
      return isSamePlace && isSameObject({ ...obj, name, draw_where, y_control }, indicator)
    })
    if (!twin) continue
    twins.add(obj)
    panels.set(obj.draw_where, twin.draw_where).set(obj.y_control, twin.y_control)
  }
  return onPanels(
    drawList.filter((obj) => !twins.has(obj)),
    panels,
  )
}

/** All devices that put the one to the other give the same time. Two charts that come in the same ms have other fractions of it. */
function timeToCome(own: SyncRecord, { name, updateTime }: SyncRecord): number {
  const fraction = [...name].reduce((sum, letter) => (31 * sum + letter.charCodeAt(0)) % 1000, 0) / 1000
  return Math.max(...[own.updateTime, updateTime].map((time) => Number(time) || 0)) + 1 + fraction
}

/**
 * What its user has made on a chart that was begun, as a version of his own one. That becomes one of the symbol for which the other was
 * begun, but not of one that was only glanced at there.
 */
function asVersionOf(own: SyncRecord, begun: SyncRecord): SyncRecord {
  const { since, forgotten } = timesOf(own)
  const came = cameAt(own, begun.name) ?? timeToCome(own, begun)
  const known = timesOf(begun).things
  const objects = objectsOf(begun)
  const drawList = withoutTwins(onPanel([...objects.values()], own.name, begun.name), own)
  const things = new Map<string, ChangeTime>()
  for (const name of [...objects.keys(), ...known.keys()]) things.set(name, [known.get(name)?.[0] ?? 0, came])
  const left = new Set(drawList.map(({ name }) => name))
  for (const name of objects.keys()) if (!left.has(name)) things.set(name, [came, 0])
  for (const thing of [sharing, symbol, openedFor, chartAlong(own.name)]) things.delete(thing)
  things.set(chartAlong(begun.name), [came, 0])
  const begunFor = symbolBegunFor(begun) ?? symbolOfLines(begun)
  if (symbolOf(begun) === begunFor && symbolOf(own) !== begunFor) things.set(symbol, [begun.updateTime, 0])
  const panelInfo = { ...own.panelInfo }
  for (const field of [...things.keys()].flatMap(fieldsOf)) {
    if (field in begun.panelInfo) Object.assign(panelInfo, { [field]: Reflect.get(begun.panelInfo, field) })
    else Reflect.deleteProperty(panelInfo, field)
  }
  const { updateTime } = begun
  return withTimes({ ...own, panelInfo, drawList, updateTime }, { since, things, forgotten })
}

/**
 * What is left of a chart when one of two was deleted that have become one, and whoever did that hadn't heard of it yet. `seen` is the
 * `updateTime` of what was deleted.
 */
export function withoutDeleted(record: SyncRecord, name: string, seen: number): SyncRecord {
  const { things } = timesOf(record)
  const came = cameAt(record, name)
  const isLater = (time: number) => time >= seen + 1
  const isOwn =
    record.name === name && [...things].some(([thing, [at]]) => thing.startsWith(chartAlong('')) && isLater(at))
  const isGone = ({ name: thing }: DrawObj) => {
    const [at, along] = things.get(thing) ?? [0, 0]
    return !isLater(at) && (isOwn ? !isLater(along) : along === came)
  }
  const gone = [...objectsOf(record).values()].filter(isGone)
  if (gone.length === 0) return record
  const drawList = record.drawList.filter((obj) => !gone.includes(obj))
  return nextVersion(
    record,
    { drawList },
    gone.map((obj) => obj.name),
  )
}

interface Known {
  /** Its user has just deleted it. */
  isLeaving(name: string): boolean
  /** Whether the server has a chart, or others may have heard of it. */
  isServed(record: SyncRecord): boolean
  /** The chart with which full screen goes on for a symbol, if any. None as long as the user's charts aren't known. */
  readonly ownFor?: (symbolId: string | undefined, list: readonly SyncRecord[]) => SyncRecord | undefined
}

/** The chart to which one that was begun goes along, if any. */
function chartToJoin(record: SyncRecord, list: readonly SyncRecord[], { isServed, ownFor }: Known) {
  const next = chartWith(record.name, list)
  // Two devices may each have put the one to the other. Then the older one stays.
  if (next && !(cameAt(record, next.name) && record.name < next.name)) return next
  if (!ownFor) return undefined
  const served = list.filter((other) => other !== record && isServed(other))
  const isKnown = isServed(record)
  // What its user has drawn for himself doesn't get on a chart that everybody can see.
  const isForAll = !isKnown && (record.isGuests || record.sync)
  const mayJoin = (other: SyncRecord) => isForAll || !(other.share || record.share)
  const first = served
    .filter((other) => isSecondTo(other, record) && mayJoin(other))
    .reduce<SyncRecord | undefined>((a, b) => (a && a.name < b.name ? a : b), undefined)
  if (first) return first
  // Only where one goes of which nobody has heard, this device decides alone.
  const own = isKnown || !isBegun(record) ? undefined : ownFor(symbolBegunFor(record) ?? symbolOfLines(record), served)
  return own && mayJoin(own) ? own : undefined
}

/** Gives the same list when no chart goes along to another one. */
export function joinAllBegun(list: SyncRecord[], known: Known): SyncRecord[] {
  let joined = list
  for (const { name } of list) {
    const staying = joined.filter((other) => !known.isLeaving(other.name))
    const record = staying.find((other) => other.name === name)
    const own = record && chartToJoin(record, staying, known)
    if (!own) continue
    const whole = joinCharts(own, asVersionOf(own, record)).record
    joined = [whole, ...joined.filter((other) => other !== record && other !== own)]
  }
  return joined
}
