/**
 * In full screen a symbol has one chart. Another may be begun before that one is known: by a guest, or while the line is away. As
 * long as nobody else has heard of it, this device puts its lines to the user's own chart as soon as that is known, as if they were
 * drawn there at that moment. A chart that others know stays one of its own.
 */
import { type DrawObj, isIndexType, isSameObject } from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import {
  fieldsOf,
  isSetting,
  nextVersion,
  objectsOf,
  openedFor,
  sharing,
  symbol,
  symbolIn,
  symbolOf,
  thingOf,
  timesOf,
} from './changeTimes'
import { drawnSymbols, ownChartFor } from './chartSymbols'

/** The symbol for which a chart was begun for want of another one, as long as the chart has to do with that. */
function symbolBegunFor(record: SyncRecord): string | undefined {
  const { begunFor } = record
  return ownChartFor(begunFor, [record]) && begunFor
}

/** The symbols of which a chart is one. One with lines for others was only left with its own. */
function symbolsOf(record: SyncRecord): readonly (string | undefined)[] {
  const drawn = [...drawnSymbols(record).keys()]
  return drawn.length > 0 ? drawn : [symbolOf(record)]
}

/**
 * The list in which its user has changed a chart. One that he makes one of another symbol himself isn't what the charts begun for that
 * waited for: they stay apart from now on.
 */
export function withChanged(list: readonly SyncRecord[], before: SyncRecord | undefined, now: SyncRecord) {
  const known = before ? symbolsOf(before) : [now.begunFor]
  const added = symbolsOf(now).filter((symbolId) => !known.includes(symbolId))
  const others = list.filter((record) => record !== before)
  const waitsNoMore = ({ begunFor }: SyncRecord) => begunFor !== undefined && added.includes(begunFor)
  return [now, ...others.map((other) => (waitsNoMore(other) ? { ...other, begunFor: undefined } : other))]
}

/** The names of all that is on a chart, was changed there, or was deleted. With its own one, it is also found where it had no lines. */
const thingsOn = (record: SyncRecord) =>
  new Set([record.name, ...objectsOf(record).keys(), ...timesOf(record).things.keys()])

/** The chart on which the lines of another one are by now, if any. It also knows those that were deleted before. */
export function chartWithLinesOf(record: SyncRecord, list: readonly SyncRecord[]): SyncRecord | undefined {
  const things = thingsOn(record)
  return list.find((other) => [...thingsOn(other)].some((thing) => !isSetting(thing) && things.has(thing)))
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

/** The user's own chart with all that was made, or deleted, on the one that was begun, or with these things from there. */
export function withBegun(own: SyncRecord, begun: SyncRecord, things: Iterable<string> = thingsOn(begun)): SyncRecord {
  const objects = [...objectsOf(begun).values()]
  const changed = new Set([...things].map(thingOf))
  for (const thing of [sharing, symbol, openedFor]) changed.delete(thing)
  // What lies below the bars brings its panel along.
  const panels = new Set(objects.flatMap(({ name, belong }) => (changed.has(name) ? belong : [])))
  panels.delete(begun.name)
  for (const { name, draw_where } of objects) if (panels.has(draw_where)) changed.add(name)
  const left = [...objectsOf(own).values()].filter(({ name }) => !changed.has(name))
  const added = objects.filter(({ name }) => changed.has(name))
  const drawList = [...left, ...withoutTwins(onPanel(added, own.name, begun.name), own)]
  // It becomes one of their symbol, but not of one that was only glanced at.
  const isOfSymbol = symbolOf(begun) === symbolBegunFor(begun) && symbolOf(own) !== symbolOf(begun)
  const panelInfo = { ...own.panelInfo, ...(isOfSymbol && symbolIn(begun)) }
  for (const field of [...changed].flatMap(fieldsOf)) {
    if (field in begun.panelInfo) Object.assign(panelInfo, { [field]: Reflect.get(begun.panelInfo, field) })
    else Reflect.deleteProperty(panelInfo, field)
  }
  return nextVersion(own, { panelInfo, drawList }, [...changed])
}

interface Known {
  /** Whether the server has a chart, or others may have heard of it. */
  isServed(record: SyncRecord): boolean
  /** Its user has just deleted it. */
  isLeaving(record: SyncRecord): boolean
  /** The chart with which full screen goes on for a symbol, if any. */
  ownFor(symbolId: string, list: readonly SyncRecord[]): SyncRecord | undefined
}

/** The list in which what was begun has gone along to the user's own charts. The same one when there is nothing to do. */
export function withBegunInPlace(list: readonly SyncRecord[], { isServed, isLeaving, ownFor }: Known) {
  let next = list
  for (const begun of list) {
    const symbolId = symbolBegunFor(begun)
    if (!symbolId || isServed(begun) || isLeaving(begun)) continue
    const isGlance = (record: SyncRecord) => symbolOf(record) === symbolId && !symbolsOf(record).includes(symbolId)
    const own = ownFor(
      symbolId,
      next.filter((record) => isServed(record) && !isLeaving(record) && !isGlance(record)),
    )
    // What its user has drawn for himself doesn't get on a chart that everybody can see, and one that he shares keeps its link.
    if (!own || own.share || begun.share) continue
    next = [withBegun(own, begun), ...next.filter((record) => record !== begun && record !== own)]
  }
  return next
}
