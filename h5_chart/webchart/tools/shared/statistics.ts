/**
 * Measures what lies between the two points of a drawing: the price change, bars, time and volume, and the length and
 * angle of the line on the screen. Used by trend lines, ranges, the measure and forecasts.
 */
import { getValueByY } from '../../axes/priceScale'
import { getXaxisIdx, slotOnEndlessAxis } from '../../axes/viewport'
import { webChart_GetMainPanelByPanel } from '../../state/lookups'
import type { _PanelParam, ChartObject, Point } from '../../state/records'
import { displayedTime } from '../../time/axisText'
import { DAY, HOUR, MINUTE } from '../../time/lengths'
import { getPeriodDate } from '../../time/periodCodes'
import { peiodUnitType } from '../../vocabulary/enumerations'
import { page } from '../../vocabulary/page'
import { barRangeBetween, cacheByBarRange } from './barRanges'

export interface PointStatistics {
  /** The prices at both points and the difference between them, with the panel's decimals. */
  sPrice: string
  ePrice: string
  priceDiff: string
  percent: string
  /** The price difference in units of the last decimal. */
  points: number
  /** The number of bars between the points. */
  bars: number
  /** The times of both points in ms, as the time axis shows them. */
  sTime: number
  eTime: number
  timeStr: string
  distance: string
  angle: number
  /**
   * The volume between the points. Computed only with `needVol`, because it takes a pass over the bars. 0 if nothing
   * was traded, undefined without bars.
   */
  valSum?: string | 0
}

export const translate = (key: string, params?: Readonly<Record<string, unknown>>): string =>
  page.t?.(`chart.${key}`, params) ?? key

export function statisticsOf(drawing: ChartObject, panelParam: _PanelParam, { needVol = false } = {}): PointStatistics {
  const [start, end] = drawing.points
  const { precision } = panelParam.y_axis
  const sPrice = getValueByY(start.y, panelParam)
  const ePrice = getValueByY(end.y, panelParam)
  const priceDiff = (Number(ePrice) - Number(sPrice)).toFixed(precision)

  const timeAt = (x: number) => displayedTime(slotOnEndlessAxis(getXaxisIdx(x, panelParam).idx, panelParam))
  const sTime = timeAt(start.x)
  const eTime = timeAt(end.x)
  const period = webChart_GetMainPanelByPanel(panelParam)?.period ?? panelParam.period
  const hasLongPeriod = getPeriodDate(period).type >= peiodUnitType.day

  const barRange = needVol ? barRangeBetween(start, end, panelParam) : undefined
  const slotDistance = Math.abs(end.x - start.x) / panelParam.wItem
  const length = Math.round(Math.hypot(end.x - start.x, end.y - start.y))
  return {
    sPrice,
    ePrice,
    priceDiff,
    percent: percentText(Number(priceDiff), Number(sPrice)),
    points: Math.round(Number(priceDiff) * 10 ** precision),
    // Points are in the centre of their slots, apart from rounding errors.
    bars: Math.trunc(slotDistance + 1e-9),
    sTime,
    eTime,
    timeStr: durationText(Math.abs(eTime - sTime), hasLongPeriod),
    distance: `${translate('distance')}: ${length}px`,
    angle: angleBetween(start, end),
    valSum: barRange && volumeText(volumeOf(drawing, panelParam, barRange)),
  }
}

/**
 * The version of `statisticsOf` for hosts, which also pass a canvas context. The context is ignored, because the points
 * are in panel pixels on any canvas.
 */
export const getInfoByPoints = (_ctx: unknown, ...args: Parameters<typeof statisticsOf>): PointStatistics =>
  statisticsOf(...args)

/**
 * Returns a difference as a percentage of the start value, or "N/A" if the start value is 0, as
 * it can be in sub-panels.
 */
export const percentText = (difference: number, startValue: number): string =>
  startValue === 0 ? 'N/A' : `${((difference / startValue) * 100).toFixed(2)}%`

/** Returns a duration as days, hours and minutes, or rounded to days for periods of a day and longer. */
export function durationText(durationMs: number, inWholeDays: boolean): string {
  if (inWholeDays) return unitText('day', Math.round(durationMs / DAY), ' ')
  const days = unitText('day', Math.floor(durationMs / DAY), ' ')
  const hours = unitText('hour', Math.floor((durationMs % DAY) / HOUR), ' ')
  const minutes = unitText('minutes', Math.floor((durationMs % HOUR) / MINUTE), '')
  return days + hours + minutes
}

/** Returns a number with its unit, such as "3 hours", and the separator. Returns an empty text for 0. */
const unitText = (unitKey: string, count: number, separator: string): string =>
  count ? translate(unitKey, { x: count }) + separator : ''

/** Returns the direction from one point to another in degrees: 0 is to the right, 90 is up, and -90 is down. */
export function angleBetween(start: Point, end: Point): number {
  const degrees = (Math.atan2(start.y - end.y, end.x - start.x) * 180) / Math.PI
  // 0 also replaces -0, and NaN if a position is unknown.
  return Number(degrees.toFixed(2)) || 0
}

const volumeOf = cacheByBarRange((bars, { newest, oldest }) => {
  let sum = 0
  for (let i = newest; i <= oldest; i++) sum += bars[i].v || 0
  return sum
})

const volumeUnits = [
  { size: 1e9, letter: 'B' },
  { size: 1e6, letter: 'M' },
  { size: 1e3, letter: 'K' },
]

/** Returns a volume with its unit, such as "Vol 1.50K", or 0 if nothing was traded. */
export function volumeText(volume: number): string | 0 {
  if (volume <= 0) return 0
  const unit = volumeUnits.find(({ size }) => volume >= size) ?? { size: 1, letter: '' }
  return `Vol ${(volume / unit.size).toFixed(2)}${unit.letter}`
}
