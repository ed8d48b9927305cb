/**
 * What was bought less what was sold, bar by bar, and the same summed up since an anchor period began. The volume delta
 * indicators ask the services for it; ticks move the newest bar until the next answer.
 */
import { panelPointsMap } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import { MinuteTimer } from '../state/minuteTimer'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import {
  type DeltaBar,
  type DeltaProfile,
  type DeltaRequest,
  deltaProfileOf,
  dropProfile,
  volumnDistributionData,
} from '../state/volumeProfiles'
import { getPeriodDate } from '../time/periodCodes'
import { zoneOffset } from '../time/zoneOffsets'
import { getTimeZoneByPanelName } from '../time/zones'
import { DecimalAdd } from '../vocabulary/decimals'
import {
  type IndexNewDataType,
  indexNewDataType,
  peiodUnitType,
  pointState,
  webChart_msgType,
} from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { getStartOf } from './calendarStarts'
import type { LiveTick } from './liveRows'

/** Why bars are asked for: the chart is new to the indicator, or has got older or newer bars. */
const postTypes = { all: 0, older: 1, newer: 2 } as const

export const isCumulative = ({ type }: DrawObj): boolean => type === T.INDEX_PROFILES_CVD

/** What the indicator shows, newest first; nothing until it has asked. */
export function deltaSeriesOf(obj: DrawObj): readonly DeltaBar[] {
  const entry = deltaProfileOf(obj)
  return (isCumulative(obj) ? entry?.cvdMap : entry?.deltaMap) ?? []
}

/** Brings the series in line with the chart's bars, and asks for those that are new. */
export function updateDelta(obj: DrawObj, panel: _PanelParam, bars: readonly KLinePoint[]): void {
  const key = [panel.stock?.symbolId, panel.period, obj.strandOption.anchorPeriod].join('-')
  const held = deltaProfileOf(obj)
  const hasNewest = held?.timeRanges[0]?.t === bars[0].t
  const hasOldest = held?.timeRanges.at(-1)?.t === bars[bars.length - 1].t
  const goesOn = held?.key === key && (hasNewest || hasOldest)
  if (goesOn && hasNewest && hasOldest && held.minuteTimer?.timer) return
  if (!goesOn) dropProfile(obj)
  const entry: DeltaProfile = goesOn ? held : { key, timeRanges: [], deltaMap: [], cvdMap: [] }
  volumnDistributionData[obj.name] = entry

  const known = [...entry.timeRanges]
  // The oldest bar may have been cut off where the page of bars ended.
  if (!hasOldest) known.pop()
  // The newest one went on after its last tick here.
  if (!hasNewest && known.length > 0) known[0].state = pointState.request
  const places = new Map(known.map(({ t }, place) => [t, place]))
  const aligned = <Item>(series: readonly Item[]) =>
    bars.map(({ t, te }) => series[places.get(t) ?? -1] ?? { t, te, state: pointState.wait })
  const { timeRanges, deltaMap, cvdMap } = entry
  Object.assign(entry, { timeRanges: aligned(timeRanges), deltaMap: aligned(deltaMap), cvdMap: aligned(cvdMap) })

  const postType = !goesOn ? postTypes.all : hasNewest ? postTypes.older : postTypes.newer
  entry.minuteTimer ??= new MinuteTimer()
  entry.minuteTimer.scheduleAtMinute02(ask, obj, panel, { postType })
}

/** At once, the bars that nobody has asked for; every minute, those that ticks have changed and those that failed. */
function ask(
  drawObj: DrawObj,
  panelParam: _PanelParam,
  { first, postType }: { readonly first: boolean; readonly postType: number },
): void {
  const dueState = first ? pointState.wait : pointState.request
  const timeRanges = deltaProfileOf(drawObj)?.timeRanges.filter(({ state }) => state === dueState) ?? []
  if (timeRanges.length === 0) return
  // A page of older bars may come while these still wait for their turn.
  for (const slot of timeRanges) slot.state = pointState.loading
  const { period } = panelParam
  const { anchorPeriod } = drawObj.strandOption
  const { type, n } = getPeriodDate(period)
  const params = {
    period: type,
    periodNum: n,
    insidePeriod: period,
    anchorPeriod,
    flag: isCumulative(drawObj) ? 3 : 1,
    timeRanges,
    postType,
    ...(isCumulative(drawObj) && outsidePeriodOf(period, anchorPeriod)),
  }
  webChart_sendMsg(webChart_msgType.CALC_PROFILES_DELTA, { drawObj, panelParam, params } satisfies DeltaRequest)
}

/** The period after which the service begins a new sum. */
function outsidePeriodOf(period: string, anchorPeriod: string) {
  const [own, anchor] = [getPeriodDate(period), getPeriodDate(anchorPeriod)]
  return anchor.v > own.v
    ? { outsidePeriod: anchor.type, outsidePeriodNum: anchor.n }
    : { outsidePeriod: own.type, outsidePeriodNum: 1 }
}

/** Folds a tick into the newest bar. A bar that a replay adds whole has no tick, and waits for its answer. */
export function foldIntoDelta(obj: DrawObj, kind: IndexNewDataType, { tickVol }: LiveTick): void {
  const entry = deltaProfileOf(obj)
  const [newest, previous] = panelPointsMap[obj.belong ?? ''] ?? []
  if (!entry || !newest) return
  const { timeRanges, deltaMap, cvdMap } = entry
  const opens = kind === indexNewDataType.ADD
  if (opens) {
    const { t, te } = newest
    for (const series of [timeRanges, deltaMap, cvdMap]) series.unshift({ t, te, state: pointState.request })
    if (tickVol !== undefined) open(deltaMap[0], 0)
  }
  timeRanges[0].state = pointState.request
  // The bar's state tells whether the tick's price was higher or lower than the one before.
  const change = (Number(tickVol) || 0) * (newest.state ?? 0)
  move(deltaMap[0], change)
  if (!isCumulative(obj)) return
  if (!previous || previous.t < startOfAnchor(obj, newest.t)) {
    cvdMap[0] = { ...deltaMap[0] }
    return
  }
  if (opens && tickVol !== undefined) open(cvdMap[0], cvdMap[1]?.c)
  move(cvdMap[0], change)
}

function open(bar: DeltaBar, value: number | undefined): void {
  if (value !== undefined) Object.assign(bar, { o: value, h: value, l: value, c: value })
}

function move(bar: DeltaBar, change: number): void {
  if (bar.c === undefined) return
  bar.c = DecimalAdd(bar.c, change)
  bar.h = Math.max(bar.h ?? bar.c, bar.c)
  bar.l = Math.min(bar.l ?? bar.c, bar.c)
}

/** The start of the minute, hour, day, week or month in which a bar begins. */
function startOfAnchor({ belong = '', strandOption }: DrawObj, time: number): number {
  const { type, v } = getPeriodDate(strandOption.anchorPeriod)
  if (type >= peiodUnitType.day) return getStartOf(time, type, belong)
  const offset = zoneOffset(getTimeZoneByPanelName(time, belong), time)
  return Math.floor((time + offset) / v) * v - offset
}
