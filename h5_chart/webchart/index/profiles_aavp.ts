/**
 * The auto-anchored volume profile (AAVP): a histogram of all bars since an anchor. The anchor is the start of the
 * current day, week, month, quarter or year, the last earnings, dividend or split, or the bar with the highest price,
 * lowest price or largest volume among the newest bars.
 */
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { getHighLow } from '../profiles/barSpans'
import { getStartOf } from '../profiles/calendarStarts'
import { addTickToRows } from '../profiles/liveRows'
import { indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import {
  deleteProfile,
  eventTimeList,
  type RangeRequest,
  rangeProfileOf,
  requestTimer,
  volumnDistributionData,
} from '../state/volumeProfiles'
import { calendarIntervals } from '../time/calendar'
import { MINUTE } from '../time/lengths'
import { getPeriodDate } from '../time/periodCodes'
import { indexNewDataType, webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { currentObjectOf, rowLayoutOf, writeLegend } from './shared/profileIndicators'
import { paintRangeProfile } from './shared/rangeProfiles'

/** Names of the possible anchors, where the profile starts, by `timeType`. */
const timeTypeList: Readonly<Record<number, string>> = {
  2: 'Day',
  3: 'Week',
  4: 'Month',
  5: 'Quarter',
  6: 'Year',
  7: 'Earnings',
  8: 'Dividends',
  9: 'Splits',
  10: 'Highest High',
  11: 'Lowest Low',
  12: 'Highest Volume',
}

/** The value of `timeType` for the bar with the largest volume. */
const largestVolume = 12

/**
 * Functions that find an anchor bar, by `timeType`. The anchor is the bar for which the function
 * returns the largest value.
 */
const anchorValues: Readonly<Record<number, (bar: KLinePoint) => number>> = {
  10: ({ h }) => h,
  11: ({ l }) => -l,
  [largestVolume]: ({ v }) => v || 0,
}

/**
 * Delay in ms before events are requested again, if no request was sent because another indicator's one was pending.
 */
const retryDelay = 1000

/**
 * Returns the settings. An unknown anchor is replaced by the day. `length` is the number of newest bars among which the
 * anchors 10 to 12 are searched.
 */
const optionsOf = ({ strandOption: { timeType, length = 20 } }: DrawObj) => ({
  timeType: timeType in timeTypeList ? Number(timeType) : 2,
  length: Number(length),
})

interface AnchoredRange {
  readonly startTime: number
  readonly endTime: number
  /** The last ms of the calendar period. Infinite if the anchor isn't a calendar period. */
  readonly nextBeginTime: number
}

/** Returns the current time in ms, rounded up to whole seconds. */
export const getNowTime = (): number => Math.ceil(Date.now() / 1000) * 1000

/**
 * Returns the part of a calendar period that ends at `time`, by default now. If the start of the period isn't loaded,
 * the part begins with the oldest loaded bar.
 */
export function getVolumeTimeArr(panelName: string, minPeriodType: number, time?: number): AnchoredRange {
  const period = webChart_GetPanelParamByName(panelName)?.period ?? ''
  // If the chart's bars are longer than the period, the period of a bar is used instead: a week on weekly bars.
  const periodType = Math.max(minPeriodType, getPeriodDate(period).type)
  const endTime = time !== undefined && Number.isFinite(time) ? time : getNowTime()
  // Uses `endTime` - 1, because the exact end of a period is already the start of the next one.
  const periodStart = getStartOf(endTime - 1, periodType, panelName)
  const nextBeginTime = getStartOf(endTime - 1, periodType, panelName, true)
  const oldestTime = panelPointsMap[panelName]?.at(-1)?.t ?? periodStart
  return { startTime: Math.max(periodStart, oldestTime), endTime, nextBeginTime }
}

/**
 * Returns the start time of the anchor bar: of the newest `length` bars, the one with the highest price, the lowest
 * price or the largest volume. If several bars are equal, the newest one is the anchor.
 */
function anchorBarTime(obj: DrawObj, panel: _PanelParam): number | undefined {
  const { timeType, length } = optionsOf(obj)
  const anchorValueOf = anchorValues[timeType]
  const bars = barsOfPanel(panel).slice(0, length)
  if (!anchorValueOf || bars.length === 0) return undefined

  const anchorBar = bars.reduce((bestBar, bar) => (anchorValueOf(bar) > anchorValueOf(bestBar) ? bar : bestBar))
  const hasNoVolumes = timeType === largestVolume && anchorValueOf(anchorBar) <= 0
  return hasNoVolumes ? undefined : anchorBar.t
}

function anchoredRange(obj: DrawObj, panel: _PanelParam): AnchoredRange | undefined {
  const events = eventTimeList[obj.name]
  const [newestBar] = barsOfPanel(panel)
  if (!events || !newestBar) return undefined

  const { timeType } = optionsOf(obj)
  // `lastTime` is the time of the symbol's latest data, which may be newer than the loaded bars.
  const endTime = panel.isReplay ? newestBar.te : Math.max(newestBar.te, events.lastTime)
  if (timeType in calendarIntervals) return getVolumeTimeArr(panel.name, timeType, endTime)

  // Earnings, dividends and splits.
  const isEvent = timeType === 7 || timeType === 8 || timeType === 9
  const startTime = isEvent ? events[timeType]?.time : anchorBarTime(obj, panel)
  // An event whose time is missing or 0 has never taken place.
  return startTime ? { startTime, endTime, nextBeginTime: Number.POSITIVE_INFINITY } : undefined
}

/**
 * Returns the range of the profile, with its loaded bars and their highest and lowest price. Returns undefined if there
 * is no anchor, or if the anchor is later than the newest bar.
 */
function loadedRange(obj: DrawObj, panel: _PanelParam) {
  const range = anchoredRange(obj, panel)
  const [newestBar] = barsOfPanel(panel)
  if (!range || range.startTime >= newestBar.te) return undefined

  // The range may end after the newest bar.
  const lastBarTime = Math.min(range.endTime, newestBar.te) - 1
  const highLow = getHighLow(obj, panel, { startTime: range.startTime, endTime: lastBarTime, forceDraw: true })
  // `state` is false if the range isn't on the time axis.
  return highLow.state ? { ...highLow, endTime: range.endTime, nextBeginTime: range.nextBeginTime } : undefined
}

const settingsKey = (obj: DrawObj): string => {
  const { timeType, length } = optionsOf(obj)
  const { setType, setSize } = rowLayoutOf(obj)
  return [timeType, length, setType, setSize].join()
}

/**
 * Updates the range of the profile. Keeps the rows if the start and the settings are the same, and requests new ones
 * otherwise.
 */
function updateProfile(obj: DrawObj, panel: _PanelParam): void {
  const data = indexDataMap[obj.name]
  if (data) data.settings = settingsKey(obj)
  const range = isIndexNeedDraw(obj, panel) ? loadedRange(obj, panel) : undefined
  if (!range) {
    deleteProfile(obj)
    return
  }

  const key = [settingsKey(obj), range.startTime].join()
  const storedProfile = rangeProfileOf(obj)
  if (storedProfile?.key === key) {
    Object.assign(storedProfile, range)
  } else {
    deleteProfile(obj)
    volumnDistributionData[obj.name] = { ...range, key, isNeedRequest: true }
    postData(obj, panel)
  }
}

/**
 * Requests the rows of the profile now, and again every minute if ticks have changed them or the response is missing.
 */
function postData(obj: DrawObj, panelParam: _PanelParam): void {
  const { name } = obj
  const { startTime = 0, endTime = 0 } = rangeProfileOf(obj) ?? {}
  if (!startTime || !endTime) return
  const params = {
    ...rowLayoutOf(obj),
    name: 'aavp',
    startTime: Math.floor(startTime / 1000),
    endTime: Math.ceil(endTime / 1000),
    // With `setTime`, the service also counts trades after `endTime`, so each refresh can send the same time. A replay
    // must not show these trades.
    setTime: !panelParam.isReplay,
  }
  clearInterval(requestTimer[name])
  requestTimer[name] = setInterval(() => requestRows(obj, panelParam, params), MINUTE)
  requestRows(obj, panelParam, params)
}

/** Requests the rows if the profile is marked for a request. A complete response clears this mark. */
function requestRows(obj: DrawObj, panelParam: _PanelParam, params: RangeRequest['params']): void {
  const drawObj = currentObjectOf(obj)
  if (!isIndexNeedDraw(drawObj, panelParam)) {
    deleteProfile(drawObj)
    return
  }
  if (!rangeProfileOf(drawObj)?.isNeedRequest) return
  webChart_sendMsg(webChart_msgType.CALC_DRAWOBJ_ITEM, { drawObj, panelParam, params } satisfies RangeRequest)
}

function deleteObjectData({ name }: DrawObj): void {
  clearTimeout(indexDataMap[name]?.timer)
  deleteProfile({ name })
  delete eventTimeList[name]
}

/**
 * Starts the indicator. First requests the times of the symbol's latest data and events, on which the range depends, if
 * they aren't known yet.
 */
async function initProfile(obj: DrawObj): Promise<void> {
  const { name } = obj
  const panel = webChart_GetPanelParamByName(obj.belong)
  if (!panel) return
  indexDataMap[name] ??= { begin: 0, _top_left_TextArr: [{ text: 'AAVP', color: '' }], destroyed: deleteObjectData }
  indexDataMap[name].end = barsOfPanel(panel).length
  if (eventTimeList[name]) updateProfile(currentObjectOf(obj), panel)
  else await requestEventTimes(obj, panel)
}

/** Requests the times of events, and then starts the indicator. Repeats the request until they have arrived. */
async function requestEventTimes(obj: DrawObj, panel: _PanelParam): Promise<void> {
  const { name } = obj
  const data = indexDataMap[name]
  if (data.isWaiting) return
  data.isWaiting = true
  const request = page.getEventTime?.({ stockId: panel.stock?.symbolId ?? '' }, obj, panel)
  // The page sends no request while that of another indicator is pending.
  const wasSent = request !== undefined
  await request
  const isDeleted = indexDataMap[name] !== data
  if (isDeleted) return

  // `initProfile` starts the indicator if the times have arrived. Otherwise, it calls this function again.
  const restart = () => {
    data.isWaiting = false
    void initProfile(currentObjectOf(obj))
  }
  if (eventTimeList[name]) restart()
  else data.timer = setTimeout(restart, wasSent ? MINUTE : retryDelay)
}

export const index_profiles_aavp: IndexModule = {
  calc: initProfile,

  calcNewData(obj, changeType, { point: tick }) {
    const profile = rangeProfileOf(obj)
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel || !profile?.price) return

    // A new calendar period has begun.
    if (tick.t > (profile.nextBeginTime ?? Number.POSITIVE_INFINITY)) {
      deleteObjectData(obj)
      void initProfile(obj)
      return
    }

    addTickToRows(profile, profile.step ?? 0, tick)
    if (changeType !== indexNewDataType.ADD) return
    // After a new bar, the anchor may be another bar.
    updateProfile(obj, panel)
    if (panel.isReplay) postData(obj, panel)
  },

  draw(ctx, panel, obj) {
    const hasNewSettings = indexDataMap[obj.name]?.settings !== settingsKey(obj)
    if (hasNewSettings || !rangeProfileOf(obj)) updateProfile(obj, panel)
    const background: string = obj.strandOption.bgFillColor
    paintRangeProfile(ctx, panel, obj, { right: 'newest bar', growsFrom: 'left', background })
  },

  isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

  calcCurrentMouseItem(obj, _index, _slot, price) {
    const { timeType, length } = optionsOf(obj)
    writeLegend(obj, `AAVP (${timeTypeList[timeType]},${length})`, price)
  },
}

indexModules.register([T.INDEX_PROFILES_AAVP], index_profiles_aavp)
