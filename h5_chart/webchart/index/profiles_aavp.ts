/**
 * The volume profile since the day, week, month … began, since the last earnings, dividend or split, or since the highest,
 * lowest or busiest of the newest bars. It starts anew with each calendar period.
 */
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { getHighLow, type HighLow } from '../profiles/barSpans'
import { getStartOf } from '../profiles/calendarStarts'
import { foldTick } from '../profiles/liveRows'
import { indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import {
  dropProfile,
  eventTimeList,
  type RangeRequest,
  rangeProfileOf,
  requestTimer,
  volumnDistributionData,
} from '../state/volumeProfiles'
import { calendarIntervals } from '../time/calendar'
import { getPeriodDate } from '../time/periodCodes'
import { indexNewDataType, webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recordOf, rowLayoutOf, writeLegend } from './shared/profileIndicators'
import { paintRangeProfile } from './shared/rangeProfiles'

/** Where a profile begins, by `timeType`. */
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

/** What the extreme bar has most of. */
const extremes: Readonly<Record<number, (bar: KLinePoint) => number>> = {
  10: ({ h }) => h,
  11: ({ l }) => -l,
  12: ({ v }) => v || 0,
}

const minute = 60_000
/** ms until the next try, while another indicator's question is under way. */
const busyDelay = 1000

const optionsOf = ({ strandOption: { timeType, length = 20 } }: DrawObj) => ({
  timeType: timeType in timeTypeList ? Number(timeType) : 2,
  length: Number(length),
})

interface Range {
  readonly startTime: number
  readonly endTime: number
  readonly nextBeginTime: number
}

/** Now, in whole seconds. */
export const getNowTime = (): number => Math.ceil(Date.now() / 1000) * 1000

/** The calendar period that a chart's latest data belong to, as far as its bars are loaded. */
export function getVolumeTimeArr(belong: string, type: number, time = Number.NaN): Range {
  const bars = panelPointsMap[belong] ?? []
  const period = webChart_GetPanelParamByName(belong)?.period ?? ''
  // A day's profile of weekly bars is that of the week.
  const kind = Math.max(type, getPeriodDate(period).type)
  const endTime = Number.isFinite(time) ? time : getNowTime()
  // The last bar of a period ends when the next one begins.
  const [startTime, nextBeginTime] = [false, true].map((isEnd) => getStartOf(endTime - 1, kind, belong, isEnd))
  return { startTime: Math.max(startTime, bars.at(-1)?.t ?? startTime), endTime, nextBeginTime }
}

/** The start of the extreme bar among the newest ones; of equal bars the newest counts. */
function timeOfExtreme(obj: DrawObj, panel: _PanelParam): number | undefined {
  const { timeType, length } = optionsOf(obj)
  const sizeOf = extremes[timeType]
  const bars = barsOfPanel(panel).slice(0, length)
  if (!sizeOf || bars.length === 0) return undefined
  const found = bars.reduce((best, bar) => (sizeOf(bar) > sizeOf(best) ? bar : best))
  // Where nobody counts volumes no bar has the most.
  return timeType === 12 && sizeOf(found) <= 0 ? undefined : found.t
}

function rangeOf(obj: DrawObj, panel: _PanelParam): Range | undefined {
  const events = eventTimeList[obj.name]
  const [newest] = barsOfPanel(panel)
  if (!events || !newest) return undefined
  const { timeType } = optionsOf(obj)
  const endTime = panel.isReplay ? newest.te : Math.max(newest.te, events.lastTime)
  if (timeType in calendarIntervals) return getVolumeTimeArr(panel.name, timeType, endTime)
  const event = timeType === 7 || timeType === 8 || timeType === 9 ? events[timeType] : undefined
  const startTime = event ? event.time || undefined : timeOfExtreme(obj, panel)
  return startTime === undefined ? undefined : { startTime, endTime, nextBeginTime: Number.POSITIVE_INFINITY }
}

/** The extremes of the loaded bars; none while the chart looks at a past before the range. */
function barsOf(obj: DrawObj, panel: _PanelParam, { startTime, endTime }: Range): HighLow | undefined {
  const [newest] = barsOfPanel(panel)
  if (startTime >= newest.te) return undefined
  const found = getHighLow(obj, panel, { startTime, endTime: Math.min(endTime, newest.te) - 1, forceDraw: true })
  return 'high' in found && found.state ? found : undefined
}

const settingsOf = (obj: DrawObj): string => {
  const { timeType, length } = optionsOf(obj)
  const { setType, setSize } = rowLayoutOf(obj)
  return [timeType, length, setType, setSize].join()
}

/** Finds the range. The rows stay while it begins at the same time; else new ones are asked for. */
function calc(obj: DrawObj, panel: _PanelParam): void {
  const data = indexDataMap[obj.name]
  if (data) data.settings = settingsOf(obj)
  const range = isIndexNeedDraw(obj, panel) ? rangeOf(obj, panel) : undefined
  const bars = range && barsOf(obj, panel, range)
  if (!bars) {
    dropProfile(obj)
    return
  }
  const key = [settingsOf(obj), range.startTime].join()
  const found = { ...bars, ...range, key }
  const entry = rangeProfileOf(obj)
  if (entry?.key === key) {
    Object.assign(entry, found)
    return
  }
  dropProfile(obj)
  volumnDistributionData[obj.name] = { ...found, isNeedRequest: true }
  postData(obj, panel)
}

/** Asks now, and for the same range every minute, if ticks came or no answer did. */
function postData(obj: DrawObj, panelParam: _PanelParam): void {
  const { name } = obj
  const { startTime = 0, endTime = 0 } = rangeProfileOf(obj) ?? {}
  if (!startTime || !endTime) return
  const params = {
    ...rowLayoutOf(obj),
    name: 'aavp',
    startTime: Math.floor(startTime / 1000),
    endTime: Math.ceil(endTime / 1000),
    setTime: !panelParam.isReplay,
  }
  const ask = () => {
    const drawObj = recordOf(obj)
    if (!isIndexNeedDraw(drawObj, panelParam)) dropProfile(obj)
    else if (rangeProfileOf(obj)?.isNeedRequest) {
      webChart_sendMsg(webChart_msgType.CALC_DRAWOBJ_ITEM, { drawObj, panelParam, params } satisfies RangeRequest)
    }
  }
  clearInterval(requestTimer[name])
  requestTimer[name] = setInterval(ask, minute)
  ask()
}

function forget({ name }: DrawObj): void {
  clearTimeout(indexDataMap[name]?.timer)
  dropProfile({ name })
  delete eventTimeList[name]
}

/** The range needs to know of the symbol's latest data and events. Without an answer it asks again. */
async function init(obj: DrawObj): Promise<void> {
  const { name } = obj
  const panel = webChart_GetPanelParamByName(obj.belong)
  if (!panel) return
  indexDataMap[name] ??= { begin: 0, _top_left_TextArr: [{ text: 'AAVP', color: '' }], destroyed: forget }
  const data = indexDataMap[name]
  data.end = barsOfPanel(panel).length
  if (!eventTimeList[name]) {
    if (data.isWaiting) return
    data.isWaiting = true
    const answer = page.getEventTime?.({ stockId: panel.stock?.symbolId ?? '' }, obj, panel)
    await answer
    if (indexDataMap[name] !== data) return
    if (!eventTimeList[name]) {
      data.timer = setTimeout(
        () => {
          data.isWaiting = false
          void init(recordOf(obj))
        },
        answer ? minute : busyDelay,
      )
      return
    }
    data.isWaiting = false
  }
  calc(recordOf(obj), panel)
}

export const index_profiles_aavp: IndexModule = {
  calc: init,

  calcNewData(obj, kind, { point }) {
    const entry = rangeProfileOf(obj)
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel || !entry?.price) return
    if (point.t > (entry.nextBeginTime ?? Number.POSITIVE_INFINITY)) {
      forget(obj)
      void init(obj)
      return
    }
    foldTick(entry, entry.step ?? 0, point)
    if (kind !== indexNewDataType.ADD) return
    // Another bar may be the extreme one now.
    calc(obj, panel)
    if (panel.isReplay) postData(obj, panel)
  },

  draw(ctx, panel, obj) {
    if (!rangeProfileOf(obj) || indexDataMap[obj.name]?.settings !== settingsOf(obj)) calc(obj, panel)
    const entry = rangeProfileOf(obj)
    if (!entry) return
    const background: string = obj.strandOption.bgFillColor
    paintRangeProfile(ctx, panel, obj, entry, { right: 'newest bar', growsFrom: 'left', background })
  },

  isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

  calcCurrentMouseItem(obj, _index, _slot, price) {
    const { timeType, length } = optionsOf(obj)
    writeLegend(obj, `AAVP (${timeTypeList[timeType]},${length})`, price)
  },
}

indexModules.register([T.INDEX_PROFILES_AAVP], index_profiles_aavp)
