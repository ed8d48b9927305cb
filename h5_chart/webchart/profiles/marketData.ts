/**
 * What a market profile knows of its chart: the ranges into which the history is cut, the height of its rows of prices, and
 * the services' answers for each range. `marketRequests.ts` asks for them, `marketPicture.ts` paints them.
 */
import { panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { type MarketProfile, marketProfileOf, type TpoRangeData, volumnDistributionData } from '../state/volumeProfiles'
import { yearCode } from '../time/calendar'
import { DAY, HOUR, MINUTE } from '../time/lengths'
import { parseTimeString, periodTypeList } from '../time/periodCodes'
import { getLongXstandTradingTime5FutureWithVelmarsh, type TimeRange } from '../time/tradingRanges'
import { extremesOf } from './barSpans'
import { getStartOf } from './calendarStarts'

export interface MarketSettings {
  /** The unit of a range: 2 day, 3 week, 4 month. */
  readonly period: 2 | 3 | 4
  /** Units in a range; may be stored as a text. */
  periodLength: number | string
  /** Minutes for which a letter stands. */
  readonly TPOWidth: 5 | 15 | 30 | 60 | 240
  readonly TPOHeightType: 'Auto' | 'Manual'
  /** Height of a row in points, the last decimal of the price. */
  readonly TPOHeight: number | string
}

type Chart = Pick<_PanelParam, 'period' | 'y_axis'>

/** Each width as the services know it: a unit, 0 minutes or 1 hours, and a count. */
const TPOWidthMap: Readonly<Record<MarketSettings['TPOWidth'], Pick<MarketProfile['params'], 'period' | 'periodNum'>>> =
  {
    5: { period: 0, periodNum: 5 },
    15: { period: 0, periodNum: 15 },
    30: { period: 0, periodNum: 30 },
    60: { period: 1, periodNum: 1 },
    240: { period: 1, periodNum: 4 },
  }
/** Ranks of the units that a chart's period can have. Seconds and ticks are finer than any range. */
const periodMap: Readonly<Record<string, number>> = { M: 0, H: 1, D: 2, W: 3, w: 3, MN: 4 }
const unitLength = { 2: DAY, 3: 7 * DAY, 4: 30 * DAY }

/** A range has fewer letters, and the visible prices fewer rows. */
const tooMany = 2000
/** The automatic height makes so many rows of what the newest bars moved. */
const wantedRows = 80
const recentBars = 300

/** "TPO (5,D,30m,Auto)" */
export function titleOf({ period, periodLength, TPOWidth, TPOHeightType, TPOHeight }: MarketSettings): string {
  const width = TPOWidth > 60 ? `${TPOWidth / 60}h` : `${TPOWidth}m`
  const height = TPOHeightType === 'Auto' ? TPOHeightType : TPOHeight
  return `TPO (${[periodLength, periodTypeList[period], width, height].join()})`
}

/** The height of a row in points. Prices are counted in whole points, so that no rounding adds one. */
export function rowPoints(
  { TPOHeightType, TPOHeight }: MarketSettings,
  { y_axis: { precision } }: Chart,
  bars: readonly KLinePoint[],
): number {
  if (TPOHeightType !== 'Auto') return Math.max(Math.round(Number(TPOHeight)) || 1, 1)
  const { high, low } = extremesOf(bars, 0, recentBars - 1)
  const pointsOf = (price: number) => Math.round(price * 10 ** precision)
  return Math.max(Math.ceil((pointsOf(high) - pointsOf(low)) / wantedRows), 1)
}

const priceOf = (points: number, precision: number): number => Number((points / 10 ** precision).toFixed(precision))

/** The catalog key of the reason for which a chart has no market profile. */
export function refusalOf(settings: MarketSettings, panel: Chart, bars: readonly KLinePoint[]): string | undefined {
  const { period, TPOWidth } = settings
  const periodLength = Number(settings.periodLength)
  const [unit = '', count = 1] = parseTimeString(panel.period, true)
  const rank = periodMap[unit] ?? -1
  if (rank > period || (rank === period && count > periodLength)) return 'chart.profileCalcFailed'
  const { idx0_value: top, idxBottom_value: bottom = Number.NaN, precision } = panel.y_axis
  const rows = (top - bottom) / priceOf(rowPoints(settings, panel, bars), precision)
  const columns = (unitLength[period] * periodLength) / (TPOWidth * MINUTE)
  return rows >= tooMany || columns >= tooMany ? 'chart.TPOCalcFailed' : undefined
}

/**
 * The ranges over some bars, oldest first. They begin at midnight; but where a week opens on the evening before its first
 * trading day, that evening would be in none.
 */
function rangesOver(bars: readonly KLinePoint[], panel: _PanelParam, code: string): TimeRange[] {
  const evening = Math.max(panel.trading_session.zoneDiff ?? 0, 0) * HOUR
  const firstYear = getStartOf(bars[bars.length - 1].t, yearCode, panel.name)
  const ranges = getLongXstandTradingTime5FutureWithVelmarsh(firstYear, bars[0].te + evening, panel, code)
  return ranges
    .map(([t, te], i): TimeRange => [i > 0 && ranges[i - 1][1] <= t - evening ? t - evening : t, te])
    .filter(([t]) => t < bars[0].te)
}

/** Cuts the history into ranges, newest first. What was answered for other settings is forgotten. */
export function updateRanges(obj: DrawObj, settings: MarketSettings, panel: _PanelParam): void {
  const bars = panelPointsMap[panel.name]
  const { period, periodLength, TPOWidth, TPOHeightType, TPOHeight } = settings
  const key = [panel.period, period, periodLength, TPOWidth, TPOHeightType, TPOHeight].join('-')
  const before = marketProfileOf(obj)
  const known = before?.key === key ? before : undefined
  if (!known) dropMarketProfile(obj)
  const answered = new Map(known?.tRdata.map((range) => [`${range.t}-${range.te}`, range]))
  const tRdata = rangesOver(bars, panel, `${periodTypeList[period]}${periodLength}`)
    .map(([t, te]): TpoRangeData => answered.get(`${t}-${te}`) ?? { t, te })
    .reverse()
  const TPOPricePoint = rowPoints(settings, panel, bars)
  const params = { ...TPOWidthMap[TPOWidth], priceStep: priceOf(TPOPricePoint, panel.y_axis.precision) }
  const requestInfo = known?.requestInfo ?? { key, chunks: [], requesting: false, tokens: [] }
  volumnDistributionData[obj.name] = { key, tRdata, TPOPricePoint, params, requestInfo }
}

/** Nobody waits for the answers any more. */
export function dropMarketProfile(obj: DrawObj): void {
  for (const token of marketProfileOf(obj)?.requestInfo.tokens ?? []) token.abort()
  delete volumnDistributionData[obj.name]
}
