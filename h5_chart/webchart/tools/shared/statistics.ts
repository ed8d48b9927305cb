/**
 * What lies between the two points of a drawing: the change in price, bars, time, volume, and the line's length and
 * direction on the screen. Trend lines, ranges, measures and forecasts show parts of it.
 */
import { getValueByY } from '../../axes/priceScale'
import { webChart_getTimeStampByXInPanel } from '../../axes/viewport'
import { webChart_GetMainPanelByPanel } from '../../state/lookups'
import type { _PanelParam, ChartObject, Point } from '../../state/records'
import { shownTime } from '../../time/axisText'
import { DAY, HOUR, MINUTE } from '../../time/lengths'
import { getPeriodDate } from '../../time/periodCodes'
import { peiodUnitType } from '../../vocabulary/enumerations'
import { page } from '../../vocabulary/page'
import { rememberBySpan, spanBetween } from './barRanges'

export interface PointStatistics {
  /** Prices and their difference, with the panel's decimals. */
  sPrice: string
  ePrice: string
  priceDiff: string
  percent: string
  points: number
  bars: number
  /** The times by which the user calls the two bars, ms. */
  sTime: number
  eTime: number
  timeStr: string
  distance: string
  angle: number
  /** On demand only; 0 when nothing was traded, absent without bars. */
  valSum?: string | 0
}

export const translate = (key: string, params?: Readonly<Record<string, unknown>>): string =>
  page.t?.(`chart.${key}`, params) ?? key

export function statisticsOf(drawing: ChartObject, panelParam: _PanelParam, { needVol = false } = {}): PointStatistics {
  const [start, end] = drawing.points
  const span = needVol && spanBetween(start, end, panelParam)
  const { precision } = panelParam.y_axis
  const [sPrice, ePrice] = [start, end].map(({ y }) => getValueByY(y, panelParam))
  const priceDiff = (Number(ePrice) - Number(sPrice)).toFixed(precision)
  const [sTime, eTime] = [start, end].map(({ x }) => shownTime(webChart_getTimeStampByXInPanel(x, panelParam)))
  const period = webChart_GetMainPanelByPanel(panelParam)?.period ?? panelParam.period
  const length = Math.round(Math.hypot(end.x - start.x, end.y - start.y))
  return {
    sPrice,
    ePrice,
    priceDiff,
    percent: percentOf(Number(priceDiff), Number(sPrice)),
    points: Math.round(Number(priceDiff) * 10 ** precision),
    // Points stand in the middle of their slots, up to what binary fractions lose.
    bars: Math.trunc(Math.abs(end.x - start.x) / panelParam.wItem + 1e-9),
    sTime,
    eTime,
    timeStr: timeSpanText(Math.abs(eTime - sTime), getPeriodDate(period).type >= peiodUnitType.day),
    distance: `${translate('distance')}: ${length}px`,
    angle: angleBetween(start, end),
    valSum: span ? volumeText(volumeOf(drawing, panelParam, span)) : undefined,
  }
}

/** As hosts know it, with the canvas on which the drawing stands: its points count within its panel on any. */
export const getInfoByPoints = (
  _ctx: unknown,
  drawing: ChartObject,
  panel: _PanelParam,
  options?: { needVol?: boolean },
): PointStatistics => statisticsOf(drawing, panel, options)

/** Indicators in panels of their own may start at 0, of which nothing is a percentage. */
export const percentOf = (difference: number, start: number): string =>
  start === 0 ? 'N/A' : `${((difference / start) * 100).toFixed(2)}%`

/** Days, hours and minutes. Between bars of a day and longer the clock doesn't count: the span is rounded to days. */
export function timeSpanText(span: number, inWholeDays: boolean): string {
  const [days, hours, minutes] = inWholeDays
    ? [Math.round(span / DAY), 0, 0]
    : [Math.floor(span / DAY), Math.floor((span % DAY) / HOUR), Math.floor((span % HOUR) / MINUTE)]
  return [
    days && `${translate('day', { x: days })} `,
    hours && `${translate('hour', { x: hours })} `,
    minutes && translate('minutes', { x: minutes }),
  ]
    .filter(Boolean)
    .join('')
}

/** The direction from one point to another in degrees: 0 to the right, 90 up the screen, -90 down. */
export function angleBetween(start: Point, end: Point): number {
  const degrees = (Math.atan2(start.y - end.y, end.x - start.x) * 180) / Math.PI
  return Number(degrees.toFixed(2)) || 0
}

const volumeOf = rememberBySpan((bars, { newest, oldest }) => {
  let sum = 0
  for (let i = newest; i <= oldest; i++) sum += bars[i].v || 0
  return sum
})

const volumeUnits: readonly (readonly [from: number, unit: string])[] = [
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
]

export function volumeText(sum: number): string | 0 {
  if (sum <= 0) return 0
  const [size, unit] = volumeUnits.find(([from]) => sum >= from) ?? [1, '']
  return `Vol ${(sum / size).toFixed(2)}${unit}`
}
