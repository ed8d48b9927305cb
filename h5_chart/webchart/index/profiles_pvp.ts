/** The periodic volume profile: a histogram for each run of so many bars. The services are asked for what is due, once a minute. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { calcPocHandle } from '../objects/valueArea'
import { plotArea } from '../paint/geometry'
import { isMouseIn } from '../paint/hit'
import { barSpan, lineEndIndex } from '../profiles/barSpans'
import { getStartOf } from '../profiles/calendarStarts'
import { ProfileSheet, type ProfileStyle } from '../profiles/histogram'
import { foldTick } from '../profiles/liveRows'
import { keepRows, openRow, splitIntoPeriods } from '../profiles/periodic'
import { indexDataMap, objSelAssistMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { MinuteTimer } from '../state/minuteTimer'
import type { _PanelParam, DrawObj } from '../state/records'
import {
  dropProfile,
  type ProfileRangeItem,
  type RangeListProfile,
  type RangeListRequest,
  rangeListOf,
  volumnDistributionData,
} from '../state/volumeProfiles'
import { getPeriodDate } from '../time/periodCodes'
import { indexNewDataType, webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recordOf, rowLayoutOf, writeLegend } from './rangeProfiles'

/** What a period is made of, by `periodType`. */
const periodTypes: Readonly<Record<number, string>> = {
  [-2]: 'Bar',
  0: 'Minute',
  1: 'Hour',
  2: 'Day',
  3: 'Week',
  4: 'Month',
}
const refusalColor = '#ff0000'
/** Its code in `PeriodList`. */
const year = 6

interface PeriodicOptions extends ProfileStyle {
  readonly periodType?: number
  readonly periodLength?: number | string
  readonly volumnPoint: number
  readonly bgFillColor: string
}

function optionsOf({ strandOption }: DrawObj) {
  const options = strandOption as PeriodicOptions
  const { periodType = -2, periodLength = 20 } = options
  return { ...options, periodType, periodLength: Math.max(Math.trunc(Number(periodLength)) || 1, 1) }
}

/** A saved indicator may ask for periods that are shorter than the chart's bars. */
function isAllowed(obj: DrawObj, panel: _PanelParam): boolean {
  const { periodType, periodLength } = optionsOf(obj)
  const { type, n } = getPeriodDate(panel.period)
  return periodType === -2 || type < periodType || (type === periodType && n <= periodLength)
}

function keyOf(obj: DrawObj, panel: _PanelParam): string {
  const { setType, setSize } = rowLayoutOf(obj)
  const { periodType, periodLength } = optionsOf(obj)
  return [panel.period, setType, setSize, periodType, periodLength].join('-')
}

/** The periods of all loaded bars; nothing before it is known how many bars the oldest one's year had before it. */
function currentPeriods(obj: DrawObj, panel: _PanelParam, { counted }: RangeListProfile) {
  const bars = barsOfPanel(panel)
  if (bars.length === 0 || counted?.t !== bars[bars.length - 1].t) return undefined
  const yearEnd = (time: number) => getStartOf(time, year, panel.name, true) + 1
  return splitIntoPeriods(bars, optionsOf(obj).periodLength, counted.before, yearEnd)
}

function sendDue(drawObj: DrawObj, panelParam: _PanelParam, { timeDataList }: RangeListProfile): void {
  const timeRanges = timeDataList.filter(({ isNeedRequest }) => isNeedRequest)
  if (timeRanges.length === 0) return
  const params = { ...rowLayoutOf(drawObj), name: 'pvp' }
  webChart_sendMsg(webChart_msgType.CALC_PROFILES_LIST, {
    drawObj,
    panelParam,
    params,
    timeRanges,
  } satisfies RangeListRequest)
}

async function countBefore(obj: DrawObj, panel: _PanelParam, oldest: number): Promise<number> {
  const { periodType } = optionsOf(obj)
  const { type, n: periodNum } = getPeriodDate(panel.period)
  const answer = await page.getCountByYear?.({
    startTime: Math.trunc(getStartOf(oldest, year, panel.name) / 1000),
    endTime: Math.trunc(oldest / 1000),
    period: periodType === -2 ? type : periodType,
    periodNum,
    symbolId: panel.stock?.symbolId ?? '',
  })
  return Math.max((answer?.count ?? 1) - 1, 0)
}

/** Asks for what is due. Older bars have to be counted first; if that fails, the next minute tries again. */
async function refresh(obj: DrawObj, panel: _PanelParam): Promise<void> {
  const drawObj = recordOf(obj)
  const entry = rangeListOf(drawObj)
  const oldest = barsOfPanel(panel).at(-1)?.t
  if (!entry || oldest === undefined || !isIndexNeedDraw(drawObj, panel)) return
  if (entry.counted?.t !== oldest) {
    if (entry.counting === oldest) return
    entry.counting = oldest
    try {
      const before = await countBefore(drawObj, panel, oldest)
      // Meanwhile the indicator may have gone, or older bars come.
      if (rangeListOf(drawObj) !== entry || entry.counting !== oldest) return
      entry.counted = { t: oldest, before }
    } catch (error) {
      console.error(error)
      return
    } finally {
      if (entry.counting === oldest) entry.counting = undefined
    }
    entry.timeDataList = keepRows(entry.timeDataList, currentPeriods(drawObj, panel, entry) ?? entry.timeDataList)
  }
  sendDue(drawObj, panel, entry)
}

function calc(obj: DrawObj, panel: _PanelParam): void {
  if (!isAllowed(obj, panel) || !isIndexNeedDraw(obj, panel)) {
    dropProfile(obj)
    showTitle(obj, panel)
    return
  }
  const key = keyOf(obj, panel)
  let entry = rangeListOf(obj)
  if (entry?.key !== key) {
    dropProfile(obj)
    entry = { key, timeDataList: [], minuteTimer: new MinuteTimer() }
    volumnDistributionData[obj.name] = entry
  }
  entry.timeDataList = keepRows(entry.timeDataList, currentPeriods(obj, panel, entry) ?? entry.timeDataList)
  entry.minuteTimer?.scheduleAtMinute02(refresh, obj, panel)
}

/** The title, and the volume under the crosshair or why there is none. */
function showTitle(obj: DrawObj, panel: _PanelParam, period?: ProfileRangeItem, price?: number): void {
  const { periodType, periodLength } = optionsOf(obj)
  writeLegend(obj, `PVP (${periodTypes[periodType]},${periodLength})`, price, { ...period, step: period?.priceOffset })
  if (isAllowed(obj, panel)) return
  indexDataMap[obj.name]?._top_left_TextArr?.push({
    text: page.t?.('chart.profileCalcFailed') ?? '',
    color: refusalColor,
  })
}

function addPeriod(sheet: ProfileSheet, panel: _PanelParam, obj: DrawObj, period: ProfileRangeItem): void {
  const { price, volume, volumeRate, priceOffset = 0, high = 0, low = 0 } = period
  if (!price?.length || !volumeRate || !volume?.some((size) => size > 0)) return
  const options = optionsOf(obj)
  const { startXIdx, endXIdx } = barSpan(panel, { startTime: period.t, endTime: period.te - 1 })
  if (!Number.isFinite(startXIdx)) return
  const left = getXValueByIdx(startXIdx, panel) - panel.wItem / 2
  const width = (startXIdx - endXIdx + 1) * panel.wItem
  const top = rowLayoutOf(obj).setType === 1 ? price[price.length - 1] + priceOffset : high
  const y = getYaxisValue(top, panel)
  sheet.addBox(options.bgFillColor, { x: left, y, width, height: getYaxisValue(low, panel) - y })
  sheet.addHistogram(
    {
      price,
      volume,
      volumeRate,
      area: calcPocHandle({ volume }, options.volumnPoint),
      rowHeight: getYaxisValue(price[0], panel) - getYaxisValue(price[1], panel),
      left,
      right: left + width,
      growsFrom: 'left',
      baseWidth: width,
      extendedTo(level) {
        const end = lineEndIndex(level, barsOfPanel(panel), endXIdx - 1)
        return end === undefined ? plotArea(panel).right : getXValueByIdx(end, panel)
      },
      emptyRows: 'lines',
      labelSizes: 'shrinking',
    },
    options,
  )
}

export const index_profiles_pvp: IndexModule = {
  calc(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel) return
    indexDataMap[obj.name] ??= { begin: 0, _top_left_TextArr: [{ text: 'PVP', color: '' }], destroyed: dropProfile }
    indexDataMap[obj.name].end = barsOfPanel(panel).length
    calc(obj, panel)
  },

  calcNewData(obj, kind, { point }) {
    const entry = rangeListOf(obj)
    const panel = webChart_GetPanelParamByName(obj.belong)
    const newest = entry?.timeDataList[0]
    if (!panel || !newest) return
    const periods = kind === indexNewDataType.ADD ? currentPeriods(obj, panel, entry) : undefined
    const opensPeriod = periods !== undefined && periods[0].t !== newest.t
    // Without rows before it a new period has no grid: its first bar counts in the old one until the next bar.
    if (periods && (!opensPeriod || newest.price?.length)) entry.timeDataList = keepRows(entry.timeDataList, periods)
    const [current] = entry.timeDataList
    if (current !== newest && !current.price) {
      openRow(current, newest, point)
    } else {
      // Without rows it may have been answered before anything was traded in it.
      current.isNeedRequest = true
      if (current.price?.length) current.te = barsOfPanel(panel)[0].te
      foldTick(current, current.priceOffset ?? 0, point)
    }
    // There a bar comes whole, and the next one may follow within the second.
    if (panel.isReplay) entry.minuteTimer?.scheduleAtMinute02(refresh, obj, panel)
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    if (isAllowed(obj, panel) && rangeListOf(obj)?.key !== keyOf(obj, panel)) calc(obj, panel)
    const bars = barsOfPanel(panel)
    const newest = bars[Math.max(firstIndex, 0)]
    const oldest = bars[Math.min(lastIndex + 1, bars.length - 1)]
    const periods = rangeListOf(obj)?.timeDataList
    if (!periods?.length || !newest || !oldest) return
    const sheet = new ProfileSheet(panel)
    for (const period of periods) {
      if (period.t < newest.te && period.te > oldest.t) addPeriod(sheet, panel, obj, period)
    }
    sheet.paint(ctx)
    objSelAssistMap[obj.name] = { list: sheet.hits, begin: 0, end: 0 }
  },

  isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

  calcCurrentMouseItem(obj, index, _slot, price) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel) return
    const time = barsOfPanel(panel)[index]?.t
    showTitle(
      obj,
      panel,
      rangeListOf(obj)?.timeDataList.find(({ t, te }) => t <= time && time < te),
      price,
    )
  },
}

indexModules.register([T.INDEX_PROFILES_PVP], index_profiles_pvp)
