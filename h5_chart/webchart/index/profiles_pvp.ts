/**
 * The periodic volume profile (PVP). Divides the bars of each year into periods with the same number of bars, and shows
 * a histogram for each period. New and changed periods are requested once a minute.
 */
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { getStartOf } from '../profiles/calendarStarts'
import { addTickToRows, type LiveTick } from '../profiles/liveRows'
import { splitIntoPeriods } from '../profiles/periodic'
import { addFirstRow, reuseRows } from '../profiles/rangeItems'
import { indexDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { deleteProfile, type PeriodicProfile, type ProfileRangeItem, periodicProfileOf } from '../state/volumeProfiles'
import { yearCode } from '../time/calendar'
import { getPeriodDate } from '../time/periodCodes'
import { indexNewDataType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { currentObjectOf, rowLayoutOf, writePeriodError } from './shared/profileIndicators'
import { getOrCreateProfile, paintProfiles, requestDueRanges, writePeriodicLegend } from './shared/rangeLists'

/** The value of `periodType` for periods that are counted in bars, whatever their length. */
const barUnit = -2

/**
 * Names of the period units, by `periodType`. Whatever the unit, a period has `periodLength` bars of the chart. The
 * unit only appears in the legend, must be at least as long as a bar, and is used to count the older bars of the year.
 */
const periodTypes: Record<number, string> = { [-2]: 'Bar', 0: 'Minute', 1: 'Hour', 2: 'Day', 3: 'Week', 4: 'Month' }

function optionsOf({ strandOption }: DrawObj) {
  const { periodType = barUnit, periodLength = 20 } = strandOption
  const wholeLength = Math.trunc(Number(periodLength)) || 1
  return { periodType: Number(periodType), periodLength: Math.max(wholeLength, 1) }
}

/**
 * Whether the period in the settings is at least as long as a bar of the chart. In a saved
 * indicator, it may be shorter.
 */
function isPeriodAllowed(obj: DrawObj, panel: _PanelParam): boolean {
  const { periodType, periodLength } = optionsOf(obj)
  const { type, n } = getPeriodDate(panel.period)
  if (periodType === barUnit) return true
  return type === periodType ? n <= periodLength : type < periodType
}

function settingsKey(obj: DrawObj, panel: _PanelParam): string {
  const { setType, setSize } = rowLayoutOf(obj)
  const { periodType, periodLength } = optionsOf(obj)
  return [panel.period, setType, setSize, periodType, periodLength].join('-')
}

/**
 * Returns the periods of all loaded bars. Periods are counted from the start of the year, so the result is undefined
 * until the number of bars between that start and the oldest loaded bar is known.
 */
function loadedPeriods(obj: DrawObj, panel: _PanelParam, { olderBars }: PeriodicProfile) {
  const bars = barsOfPanel(panel)
  const oldestTime = bars.at(-1)?.t
  if (oldestTime === undefined || olderBars?.endTime !== oldestTime) return undefined
  // With `true`, `getStartOf` returns the last ms of the year.
  const nextYearStart = (time: number) => getStartOf(time, yearCode, panel.name, true) + 1
  return splitIntoPeriods(bars, optionsOf(obj).periodLength, olderBars.count, nextYearStart)
}

/** Divides the loaded bars into periods. Known periods keep their volumes. */
function updatePeriods(obj: DrawObj, panel: _PanelParam, profile: PeriodicProfile): void {
  const periods = loadedPeriods(obj, panel, profile)
  if (periods) profile.timeDataList = reuseRows(profile.timeDataList, periods)
}

/** Requests the number of bars between the start of the year and the oldest loaded bar. */
async function countBarsSinceYearStart(obj: DrawObj, panel: _PanelParam, oldestTime: number): Promise<number> {
  const { periodType } = optionsOf(obj)
  const { type: chartUnit, n: periodNum } = getPeriodDate(panel.period)
  const response = await page.getCountByYear?.({
    startTime: Math.trunc(getStartOf(oldestTime, yearCode, panel.name) / 1000),
    endTime: Math.trunc(oldestTime / 1000),
    period: periodType === barUnit ? chartUnit : periodType,
    periodNum,
    symbolId: panel.stock?.symbolId ?? '',
  })
  // The response also counts the oldest loaded bar itself.
  return Math.max((response?.count ?? 1) - 1, 0)
}

/**
 * Stores the number of bars between the start of the year and the oldest loaded bar, which starts at `oldestTime`.
 * Returns false if the request failed or is no longer needed, or if the same request is already pending.
 */
async function loadOlderBarCount(obj: DrawObj, panel: _PanelParam, profile: PeriodicProfile, oldestTime: number) {
  if (profile.countPendingFor === oldestTime) return false
  profile.countPendingFor = oldestTime
  try {
    const count = await countBarsSinceYearStart(obj, panel, oldestTime)
    // The indicator may have been deleted meanwhile, or older bars may have been loaded.
    const isNeeded = periodicProfileOf(obj) === profile && profile.countPendingFor === oldestTime
    if (isNeeded) profile.olderBars = { endTime: oldestTime, count }
    return isNeeded
  } catch (error) {
    console.error(error)
    return false
  } finally {
    if (profile.countPendingFor === oldestTime) profile.countPendingFor = undefined
  }
}

/**
 * Requests the volumes of new and changed periods. First requests the number of bars between the start of the year and
 * the oldest loaded bar, if it isn't known yet.
 */
async function requestPeriods(obj: DrawObj, panel: _PanelParam): Promise<void> {
  const drawObj = currentObjectOf(obj)
  const profile = periodicProfileOf(drawObj)
  const oldestTime = barsOfPanel(panel).at(-1)?.t
  if (!profile || oldestTime === undefined || !isIndexNeedDraw(drawObj, panel)) return

  if (profile.olderBars?.endTime !== oldestTime) {
    const isLoaded = await loadOlderBarCount(drawObj, panel, profile, oldestTime)
    // The minute timer repeats the call.
    if (!isLoaded) return
    updatePeriods(drawObj, panel, profile)
  }
  requestDueRanges(drawObj, panel, { ...rowLayoutOf(drawObj), name: 'pvp' })
}

function updateProfile(obj: DrawObj, panel: _PanelParam): void {
  if (!isPeriodAllowed(obj, panel) || !isIndexNeedDraw(obj, panel)) {
    deleteProfile(obj)
    showTitle(obj, panel)
    return
  }
  const profile = getOrCreateProfile(obj, settingsKey(obj, panel))
  updatePeriods(obj, panel, profile)
  // `scheduleAtMinute02` requests the volumes now, and then once a minute.
  profile.minuteTimer?.scheduleAtMinute02(requestPeriods, obj, panel)
}

/** Writes the title into the legend, with the volume at the crosshair, or with the reason why there is no profile. */
function showTitle(obj: DrawObj, panel: _PanelParam, time?: number, price?: number): void {
  const { periodType, periodLength } = optionsOf(obj)
  const title = `PVP (${periodTypes[periodType]},${periodLength})`
  if (isPeriodAllowed(obj, panel)) writePeriodicLegend(obj, title, time, price)
  else writePeriodError(obj, title)
}

/**
 * Divides the bars into periods again after a new bar. Returns whether the new bar has started a period, which is then
 * the first one in `timeDataList`.
 */
function addNewestBar(obj: DrawObj, panel: _PanelParam, profile: PeriodicProfile): boolean {
  const periods = loadedPeriods(obj, panel, profile)
  if (!periods) return false
  const [previousPeriod] = profile.timeDataList
  const startsPeriod = periods[0].t > previousPeriod.t
  // The rows of a new period are aligned with those of the previous one. Therefore, a new period only starts when the
  // previous one has rows. Until then, new bars belong to the previous period.
  if (startsPeriod && !previousPeriod.price?.length) return false
  profile.timeDataList = reuseRows(profile.timeDataList, periods)
  return startsPeriod
}

function addTickToPeriod(period: ProfileRangeItem, newestBar: KLinePoint, tick: LiveTick): void {
  // Also without rows: the period may have been requested before anything was traded in it.
  period.isNeedRequest = true
  // Includes the newest bar, even if `addNewestBar` couldn't assign it to a period yet.
  if (period.price?.length) period.te = newestBar.te
  addTickToRows(period, period.priceOffset ?? 0, tick)
}

export const index_profiles_pvp: IndexModule = {
  calc(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel) return
    indexDataMap[obj.name] ??= { begin: 0, _top_left_TextArr: [{ text: 'PVP', color: '' }], destroyed: deleteProfile }
    indexDataMap[obj.name].end = barsOfPanel(panel).length
    updateProfile(obj, panel)
  },

  calcNewData(obj, changeType, { point }) {
    const profile = periodicProfileOf(obj)
    const panel = webChart_GetPanelParamByName(obj.belong)
    const previousPeriod = profile?.timeDataList[0]
    if (!panel || !previousPeriod) return

    const startsPeriod = changeType === indexNewDataType.ADD && addNewestBar(obj, panel, profile)
    // `addNewestBar` may have added a period.
    const [currentPeriod] = profile.timeDataList
    if (startsPeriod) addFirstRow(currentPeriod, previousPeriod, point)
    else addTickToPeriod(currentPeriod, barsOfPanel(panel)[0], point)
    // `scheduleAtMinute02` requests the volumes now, and then once a minute. In a replay, the next bar may follow
    // within a second.
    if (panel.isReplay) profile.minuteTimer?.scheduleAtMinute02(requestPeriods, obj, panel)
  },

  draw(ctx, panel, obj) {
    const hasNewSettings = periodicProfileOf(obj)?.key !== settingsKey(obj, panel)
    if (hasNewSettings && isPeriodAllowed(obj, panel)) updateProfile(obj, panel)

    // With a fixed row height, the highest row may end above the highest price. `price` has the lower edges of the
    // rows, and `priceOffset` is their height.
    const hasFixedRowHeight = rowLayoutOf(obj).setType === 1
    const topOfRows = ({ price = [], priceOffset = 0 }: ProfileRangeItem) => price[price.length - 1] + priceOffset
    paintProfiles(ctx, panel, obj, {
      topPrice: hasFixedRowHeight ? topOfRows : ({ high = 0 }) => high,
      emptyRows: 'lines',
      minRows: 2,
      keepsExtendedLines: false,
    })
  },

  isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

  calcCurrentMouseItem(obj, index, _slot, price) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (panel) showTitle(obj, panel, barsOfPanel(panel)[index]?.t, price)
  },
}

indexModules.register([T.INDEX_PROFILES_PVP], index_profiles_pvp)
