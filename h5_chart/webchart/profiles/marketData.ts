/**
 * Divides the history of a chart into the ranges of a market profile, and computes the height of the profile's rows.
 * `marketRequests.ts` loads the data of each range, and `marketPicture.ts` paints it.
 */
import { panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { type MarketProfile, marketProfileOf, type TpoRangeData, volumnDistributionData } from '../state/volumeProfiles'
import { yearCode } from '../time/calendar'
import { DAY, HOUR, MINUTE } from '../time/lengths'
import { parseTimeString, periodTypeList } from '../time/periodCodes'
import { getLongXstandTradingTime5FutureWithVelmarsh } from '../time/tradingRanges'
import { findHighAndLow } from './barSpans'
import { getStartOf } from './calendarStarts'

export interface MarketSettings {
  /** Unit of `periodLength`: 2 days, 3 weeks, 4 months. */
  readonly period: 2 | 3 | 4
  /** Number of units in a range. Saved charts may contain a string. */
  periodLength: number | string
  /** Length of a time block in minutes. Each time block of a range has a letter and a colour. */
  readonly TPOWidth: 5 | 15 | 30 | 60 | 240
  readonly TPOHeightType: 'Auto' | 'Manual'
  /** Row height in points (units of the price's last decimal), if the user has chosen one. */
  readonly TPOHeight: number | string
}

type Chart = Pick<_PanelParam, 'period' | 'y_axis'>

/**
 * The length of a time block in requests: `period` is the unit (0 minutes, 1 hours), and `periodNum` the number of
 * units.
 */
const TPOWidthMap: Readonly<Record<MarketSettings['TPOWidth'], Pick<MarketProfile['params'], 'period' | 'periodNum'>>> =
  {
    5: { period: 0, periodNum: 5 },
    15: { period: 0, periodNum: 15 },
    30: { period: 0, periodNum: 30 },
    60: { period: 1, periodNum: 1 },
    240: { period: 1, periodNum: 4 },
  }
/**
 * Ranks of the period units, from short to long. Seconds and ticks have no rank, because no range of a
 * market profile is that short.
 */
const periodMap: Readonly<Record<string, number>> = { M: 0, H: 1, D: 2, W: 3, w: 3, MN: 4 }
const unitMs = { 2: DAY, 3: 7 * DAY, 4: 30 * DAY }

/**
 * The market profile isn't shown if a range would have this many time blocks, or if this many rows would be visible.
 */
const countLimit = 2000
/** Number of rows into which the price range of the newest bars is divided, if the row height is automatic. */
const autoRowCount = 80
/** Number of newest bars that determine the automatic row height. */
const autoRowBars = 300

/** Returns the title for the legend, such as "TPO (5,D,30m,Auto)". */
export function titleOf({ period, periodLength, TPOWidth, TPOHeightType, TPOHeight }: MarketSettings): string {
  const width = TPOWidth > 60 ? `${TPOWidth / 60}h` : `${TPOWidth}m`
  const height = TPOHeightType === 'Auto' ? TPOHeightType : TPOHeight
  return `TPO (${[periodLength, periodTypeList[period], width, height].join()})`
}

/**
 * Returns the row height in points. The prices are converted to whole points first, so that a rounding error can't add
 * a point to the height.
 */
export function rowHeightInPoints(settings: MarketSettings, { y_axis }: Chart, bars: readonly KLinePoint[]): number {
  if (settings.TPOHeightType !== 'Auto') return Math.max(Math.round(Number(settings.TPOHeight)) || 1, 1)

  const { high, low } = findHighAndLow(bars, 0, autoRowBars - 1)
  const toPoints = (price: number) => Math.round(price * 10 ** y_axis.precision)
  const heightInPoints = (toPoints(high) - toPoints(low)) / autoRowCount
  return Math.max(Math.ceil(heightInPoints), 1)
}

const pointsToPrice = (points: number, precision: number): number =>
  Number((points / 10 ** precision).toFixed(precision))

/** Returns the key of the text that says why a chart can't show the market profile, or undefined if it can. */
export function errorKeyOf(settings: MarketSettings, panel: Chart, bars: readonly KLinePoint[]): string | undefined {
  if (isBarLongerThanRange(settings, panel)) return 'chart.profileCalcFailed'

  const { idx0_value: topPrice, idxBottom_value: bottomPrice, precision } = panel.y_axis
  const rowHeight = pointsToPrice(rowHeightInPoints(settings, panel, bars), precision)
  // The price axis has no bottom price until it has been scaled.
  const rowCount = bottomPrice === undefined ? 0 : (topPrice - bottomPrice) / rowHeight
  const rangeMs = unitMs[settings.period] * Number(settings.periodLength)
  const columnCount = rangeMs / (settings.TPOWidth * MINUTE)
  return rowCount >= countLimit || columnCount >= countLimit ? 'chart.TPOCalcFailed' : undefined
}

function isBarLongerThanRange(settings: MarketSettings, chart: Chart): boolean {
  const [barUnit = '', barLength = 1] = parseTimeString(chart.period, true)
  const barUnitRank = periodMap[barUnit] ?? -1
  // The settings have the rank of a unit as its code.
  const rangeUnitRank = settings.period
  if (barUnitRank === rangeUnitRank) return barLength > Number(settings.periodLength)
  return barUnitRank > rangeUnitRank
}

/**
 * Returns the ranges that cover the bars, oldest first. Ranges begin at midnight. If a week opens on the evening before
 * its first trading day, that day's range begins with the evening, which would otherwise belong to no range.
 */
function rangesCovering(bars: readonly KLinePoint[], panel: _PanelParam, periodCode: string): TpoRangeData[] {
  const newestEnd = bars[0].te
  // A trading day may begin up to `zoneDiff` hours before midnight.
  const earlyStartMs = Math.max(panel.trading_session.zoneDiff ?? 0, 0) * HOUR
  const startOfYear = getStartOf(bars[bars.length - 1].t, yearCode, panel.name)
  // On Sunday evening, Monday's range may have begun, although its midnight is after the newest bar.
  const searchEnd = newestEnd + earlyStartMs
  const days = getLongXstandTradingTime5FutureWithVelmarsh(startOfYear, searchEnd, panel, periodCode)
  const ranges: TpoRangeData[] = []
  for (const [midnight, te] of days) {
    const evening = midnight - earlyStartMs
    const previousRange = ranges.at(-1)
    // For example on Sunday, if the previous range has ended on Friday.
    const isEveningFree = previousRange !== undefined && previousRange.te <= evening
    const t = isEveningFree ? evening : midnight
    if (t < newestEnd) ranges.push({ t, te })
  }
  return ranges
}

/**
 * Divides the history into ranges, newest first. Loaded data is kept, unless the settings or the
 * chart's period have changed.
 */
export function updateRanges(obj: DrawObj, settings: MarketSettings, panel: _PanelParam): void {
  const bars = panelPointsMap[panel.name]
  const { period, periodLength, TPOWidth, TPOHeightType, TPOHeight } = settings
  const key = [panel.period, period, periodLength, TPOWidth, TPOHeightType, TPOHeight].join('-')
  const existingProfile = marketProfileOf(obj)
  const reusableProfile = existingProfile?.key === key ? existingProfile : undefined
  if (!reusableProfile) deleteMarketProfile(obj)

  const ranges = rangesCovering(bars, panel, `${periodTypeList[period]}${periodLength}`)
  const tRdata = reuseLoadedRanges(ranges, reusableProfile?.tRdata ?? []).reverse()

  const TPOPricePoint = rowHeightInPoints(settings, panel, bars)
  const priceStep = pointsToPrice(TPOPricePoint, panel.y_axis.precision)
  const params = { ...TPOWidthMap[TPOWidth], priceStep }
  const requestInfo = reusableProfile?.requestInfo ?? { key, chunks: [], requesting: false, tokens: [] }
  volumnDistributionData[obj.name] = { key, tRdata, TPOPricePoint, params, requestInfo }
}

/** Returns the ranges. If one is among the loaded ranges, returns the loaded record instead, which has the data. */
function reuseLoadedRanges(ranges: readonly TpoRangeData[], loadedRanges: readonly TpoRangeData[]): TpoRangeData[] {
  const keyOf = ({ t, te }: TpoRangeData) => `${t}-${te}`
  const loadedByKey = new Map(loadedRanges.map((range) => [keyOf(range), range]))
  return ranges.map((range) => loadedByKey.get(keyOf(range)) ?? range)
}

/** Deletes the market profile of an indicator and aborts its requests. */
export function deleteMarketProfile(obj: DrawObj): void {
  for (const controller of marketProfileOf(obj)?.requestInfo.tokens ?? []) controller.abort()
  delete volumnDistributionData[obj.name]
}
