/** The periodic volume profile: a histogram for each run of so many bars. The services are asked for what is due, once a minute. */
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { getStartOf } from '../profiles/calendarStarts'
import { foldTick } from '../profiles/liveRows'
import { splitIntoPeriods } from '../profiles/periodic'
import { keepRows, openRow } from '../profiles/rangeItems'
import { indexDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { dropProfile, type RangeListProfile, rangeListOf } from '../state/volumeProfiles'
import { yearCode } from '../time/calendar'
import { getPeriodDate } from '../time/periodCodes'
import { indexNewDataType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recordOf, rowLayoutOf } from './shared/profileIndicators'
import { listFor, paintRangeList, requestDue, writeListLegend, writeRefusal } from './shared/rangeLists'

/** What a period is made of, by `periodType`. */
const periodTypes: Readonly<Record<number, string>> = {
  [-2]: 'Bar',
  0: 'Minute',
  1: 'Hour',
  2: 'Day',
  3: 'Week',
  4: 'Month',
}

interface PeriodicOptions {
  readonly periodType?: number | string
  readonly periodLength?: number | string
}

function optionsOf({ strandOption }: DrawObj) {
  const { periodType = -2, periodLength = 20 } = strandOption as PeriodicOptions
  return { periodType: Number(periodType), periodLength: Math.max(Math.trunc(Number(periodLength)) || 1, 1) }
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
  const yearEnd = (time: number) => getStartOf(time, yearCode, panel.name, true) + 1
  return splitIntoPeriods(bars, optionsOf(obj).periodLength, counted.before, yearEnd)
}

async function countBefore(obj: DrawObj, panel: _PanelParam, oldest: number): Promise<number> {
  const { periodType } = optionsOf(obj)
  const { type, n: periodNum } = getPeriodDate(panel.period)
  const answer = await page.getCountByYear?.({
    startTime: Math.trunc(getStartOf(oldest, yearCode, panel.name) / 1000),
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
  requestDue(drawObj, panel, { ...rowLayoutOf(drawObj), name: 'pvp' })
}

function calc(obj: DrawObj, panel: _PanelParam): void {
  if (!isAllowed(obj, panel) || !isIndexNeedDraw(obj, panel)) {
    dropProfile(obj)
    showTitle(obj, panel)
    return
  }
  const entry = listFor(obj, keyOf(obj, panel))
  entry.timeDataList = keepRows(entry.timeDataList, currentPeriods(obj, panel, entry) ?? entry.timeDataList)
  entry.minuteTimer?.scheduleAtMinute02(refresh, obj, panel)
}

/** The title, and the volume under the crosshair or why there is none. */
function showTitle(obj: DrawObj, panel: _PanelParam, time?: number, price?: number): void {
  const { periodType, periodLength } = optionsOf(obj)
  const title = `PVP (${periodTypes[periodType]},${periodLength})`
  if (isAllowed(obj, panel)) writeListLegend(obj, title, time, price)
  else writeRefusal(obj, title)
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
    const { setType } = rowLayoutOf(obj)
    paintRangeList(ctx, panel, obj, firstIndex, lastIndex, {
      top: ({ price = [], priceOffset = 0, high = 0 }) =>
        setType === 1 ? price[price.length - 1] + priceOffset : high,
      emptyRows: 'lines',
      fewestRows: 2,
      linesStay: false,
    })
  },

  isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

  calcCurrentMouseItem(obj, index, _slot, price) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel) return
    showTitle(obj, panel, barsOfPanel(panel)[index]?.t, price)
  },
}

indexModules.register([T.INDEX_PROFILES_PVP], index_profiles_pvp)
