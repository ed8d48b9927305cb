/**
 * Loads the data of the volume delta indicators: the bought minus the sold volume of each bar, and the sum of these
 * deltas since the start of an anchor period. Between two responses of the quotes service, live ticks update the
 * values of the newest bar.
 */
import { panelPointsMap } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import { MinuteTimer } from '../state/minuteTimer'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import {
  type DeltaBar,
  type DeltaParams,
  type DeltaProfile,
  type DeltaRequest,
  type DeltaSlot,
  deleteProfile,
  deltaProfileOf,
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

type Bars = readonly KLinePoint[]

/** Reasons for a request: the indicator has no data yet, or the chart has loaded older or newer bars. */
const postTypes = { all: 0, older: 1, newer: 2 } as const

export const isCumulativeDelta = ({ type }: DrawObj): boolean => type === T.INDEX_PROFILES_CVD

/** Returns the deltas that an indicator shows, newest first. The list is empty before the first request. */
export function getDeltaBars(obj: DrawObj): readonly DeltaBar[] {
  const profile = deltaProfileOf(obj)
  return (isCumulativeDelta(obj) ? profile?.cvdMap : profile?.deltaMap) ?? []
}

/** Aligns the deltas with the bars of the chart, and requests those of new bars. */
export function updateDelta(obj: DrawObj, panel: _PanelParam, bars: Bars): void {
  const key = [panel.stock?.symbolId, panel.period, obj.strandOption.anchorPeriod].join('-')
  const existingProfile = deltaProfileOf(obj)
  const hasNewestBar = existingProfile?.timeRanges[0]?.t === bars[0].t
  const hasOldestBar = existingProfile?.timeRanges.at(-1)?.t === bars[bars.length - 1].t
  const isReusable = existingProfile?.key === key && (hasNewestBar || hasOldestBar)
  if (!isReusable) {
    deleteProfile(obj)
    const profile: DeltaProfile = { key, timeRanges: [], deltaMap: [], cvdMap: [] }
    volumnDistributionData[obj.name] = profile
    loadDeltas(profile, obj, panel, bars, postTypes.all)
  } else if (!hasNewestBar) {
    // Requests the previously newest bar again, because its last ticks may have been missed.
    existingProfile.timeRanges[0].state = pointState.request
    loadDeltas(existingProfile, obj, panel, bars, postTypes.newer)
  } else if (!hasOldestBar) {
    // Drops the oldest slot, so that its bar is requested again: it may have been incomplete at the end of a batch.
    existingProfile.timeRanges.pop()
    loadDeltas(existingProfile, obj, panel, bars, postTypes.older)
  } else if (existingProfile.timeRanges.length !== bars.length) {
    // A tick had opened the newest bar before the missed bars were loaded.
    loadDeltas(existingProfile, obj, panel, bars, postTypes.newer)
  } else if (!existingProfile.minuteTimer?.timer) {
    // There are no new bars. This only starts the refresh again, which was stopped.
    loadDeltas(existingProfile, obj, panel, bars, postTypes.older)
  }
}

/** Aligns a profile with the bars, and requests the missing deltas. `postType` is the reason for the request. */
function loadDeltas(profile: DeltaProfile, obj: DrawObj, panel: _PanelParam, bars: Bars, postType: number): void {
  alignWithBars(profile, bars)
  profile.minuteTimer ??= new MinuteTimer()
  // Calls `requestVolumeDeltas` now, and then at second 2 of every minute.
  profile.minuteTimer.scheduleAtMinute02(requestVolumeDeltas, obj, panel, { postType })
}

/**
 * Gives each list of a profile one entry for every bar. The entries of new bars are still without values. A bar has the
 * same index in all lists.
 */
function alignWithBars(profile: DeltaProfile, bars: Bars): void {
  const { timeRanges, deltaMap, cvdMap } = profile
  const indexByTime = new Map(timeRanges.map(({ t }, index) => [t, index]))
  const align = <Slot extends DeltaSlot>(slots: readonly Slot[]) =>
    bars.map(({ t, te }) => {
      const index = indexByTime.get(t)
      const existingSlot = index === undefined ? undefined : slots[index]
      return existingSlot ?? { t, te, state: pointState.wait }
    })
  profile.timeRanges = align(timeRanges)
  profile.deltaMap = align(deltaMap)
  profile.cvdMap = align(cvdMap)
}

/**
 * Requests the volume deltas of bars. With `first`, requests new bars. Without `first`, which is once a minute,
 * requests bars that ticks have changed, and bars whose request failed.
 */
function requestVolumeDeltas(drawObj: DrawObj, panelParam: _PanelParam, call: { first: boolean; postType: number }) {
  const dueState = call.first ? pointState.wait : pointState.request
  const slots = deltaProfileOf(drawObj)?.timeRanges ?? []
  const timeRanges = slots.filter(({ state }) => state === dueState)
  if (timeRanges.length === 0) return
  // Marks the bars as loading now, so that they aren't requested twice if older bars are loaded
  // before this request is sent.
  for (const slot of timeRanges) slot.state = pointState.loading

  const { period } = panelParam
  const { anchorPeriod } = drawObj.strandOption
  const { type, n } = getPeriodDate(period)
  const barParams = { period: type, periodNum: n, insidePeriod: period, anchorPeriod, timeRanges }
  const params: DeltaParams = isCumulativeDelta(drawObj)
    ? { ...barParams, flag: 3, postType: call.postType, ...createAnchorPeriodParams(period, anchorPeriod) }
    : { ...barParams, flag: 1, postType: call.postType }
  webChart_sendMsg(webChart_msgType.CALC_PROFILES_DELTA, { drawObj, panelParam, params } satisfies DeltaRequest)
}

/**
 * Returns the request parameters for the anchor period. At the start of each of these periods, the service
 * begins a new cumulative delta.
 */
function createAnchorPeriodParams(periodCode: string, anchorCode: string) {
  const chartPeriod = getPeriodDate(periodCode)
  const anchorPeriod = getPeriodDate(anchorCode)
  // `v` is the length in ms. If the anchor period isn't longer than a bar, each bar begins a new cumulative delta.
  return anchorPeriod.v > chartPeriod.v
    ? { outsidePeriod: anchorPeriod.type, outsidePeriodNum: anchorPeriod.n }
    : { outsidePeriod: chartPeriod.type, outsidePeriodNum: 1 }
}

/**
 * Adds the volume of a tick to the delta of the newest bar. Replay bars arrive complete, without a tick volume. They
 * have no delta until the service has sent it.
 */
export function addTickToDelta(obj: DrawObj, changeType: IndexNewDataType, { tickVol }: LiveTick): void {
  const profile = deltaProfileOf(obj)
  const [newestBar, previousBar] = panelPointsMap[obj.belong ?? ''] ?? []
  if (!profile || !newestBar) return

  const { timeRanges, deltaMap, cvdMap } = profile
  const isNewBar = changeType === indexNewDataType.ADD
  if (isNewBar) {
    const { t, te } = newestBar
    for (const slots of [timeRanges, deltaMap, cvdMap]) slots.unshift({ t, te, state: pointState.request })
  }
  timeRanges[0].state = pointState.request

  const isOpenedByTick = isNewBar && tickVol !== undefined
  if (isOpenedByTick) openBar(deltaMap[0], 0)
  // The state of a bar is 1 if its last tick had a higher price than the tick before, and -1 if it had a lower one.
  const change = (Number(tickVol) || 0) * (newestBar.state ?? 0)
  addToClose(deltaMap[0], change)
  if (!isCumulativeDelta(obj)) return

  const isFirstOfPeriod = !previousBar || previousBar.t < getAnchorPeriodStart(obj, newestBar.t)
  if (isFirstOfPeriod) {
    // The sum begins with the delta of this bar.
    cvdMap[0] = { ...deltaMap[0] }
    return
  }
  // The sum continues from the previous bar.
  if (isOpenedByTick) openBar(cvdMap[0], cvdMap[1]?.c)
  addToClose(cvdMap[0], change)
}

/** Gives a new bar its open, which is also its close until a change is added. */
const openBar = (bar: DeltaBar, open: number | undefined) => Object.assign(bar, { o: open, h: open, l: open, c: open })

/** Adds a change to the close of a bar. A bar without values stays so until the service has sent them. */
function addToClose(bar: DeltaBar, change: number): void {
  if (bar.c === undefined) return
  bar.c = DecimalAdd(bar.c, change)
  bar.h = Math.max(bar.h ?? bar.c, bar.c)
  bar.l = Math.min(bar.l ?? bar.c, bar.c)
}

/** Returns the start of the anchor period that contains a time: a minute, hour, day, week or month. */
function getAnchorPeriodStart({ belong = '', strandOption }: DrawObj, time: number): number {
  const { type: unit, v: periodMs } = getPeriodDate(strandOption.anchorPeriod)
  const isCalendarPeriod = unit >= peiodUnitType.day
  if (isCalendarPeriod) return getStartOf(time, unit, belong)
  // Shorter periods begin at multiples of their length in local time.
  const offset = zoneOffset(getTimeZoneByPanelName(time, belong), time)
  return Math.floor((time + offset) / periodMs) * periodMs - offset
}
