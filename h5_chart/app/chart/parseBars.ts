/** Turns the columns of a history answer into the engine's bars. Pure; both newest first. */
import type { KLinePoint } from '../../webchart/engine'
import type { CustomKLineColumns, KLineColumns } from '../records'
import { PeriodUnit } from '../tables/periods'

/** Volume and turnover of the current trading day. */
interface DayTotals {
  readonly volume: number
  readonly turnOver: number
}

const milliseconds = (time: number, factor = 1000) => Math.trunc(time * factor)
const hasPrice = ({ o }: KLinePoint) => o !== 0

/** A host may write numbers as texts, and as a text "999" is above "1000". */
const numberAt = (column: readonly unknown[] | undefined, i: number) => Number(column?.[i]) || 0

/** A bar in one literal: put together from parts, a hundred thousand of them take ten times as long. */
function barAt(columns: KLineColumns, i: number, t: number, te: number, endDay?: number): KLinePoint {
  const to = numberAt(columns.to, i)
  return {
    t,
    te,
    o: numberAt(columns.o, i),
    h: numberAt(columns.h, i),
    l: numberAt(columns.l, i),
    c: numberAt(columns.c, i),
    v: numberAt(columns.vt, i) || numberAt(columns.v, i),
    to,
    a: to,
    cha: numberAt(columns.chg, i),
    char: numberAt(columns.chgRate, i),
    buy: columns.bid && numberAt(columns.bid, i),
    sell: columns.ask && numberAt(columns.ask, i),
    endDay,
  }
}

/** The bars that a host hands over with a symbol; none when it left out a column. */
export function columnsToBars(columns: Partial<KLineColumns>): KLinePoint[] {
  const isWhole = (given: Partial<KLineColumns>): given is KLineColumns =>
    (['t', 'te', 'o', 'h', 'l', 'c'] as const).every((name) => Array.isArray(given[name]))
  if (!isWhole(columns)) return []
  return columns.t.map((t, i) => barAt(columns, i, milliseconds(t), milliseconds(columns.te[i]))).filter(hasPrice)
}

/** A page of a built-in period. Its times are in seconds, those of ticks in ms. */
export function standardBars(
  columns: KLineColumns,
  isTick: boolean,
  endOf: (start: number) => number,
  now = Date.now(),
): KLinePoint[] {
  const factor = isTick ? 1 : 1000
  const endDay = columns.beginTime ? columns.beginTime * factor : now
  return columns.t
    .map((t, i) => {
      const te = columns.te[i] === t && !isTick ? endOf(t) : columns.te[i]
      return barAt(columns, i, milliseconds(t, factor), milliseconds(te, factor), endDay)
    })
    .filter(hasPrice)
}

/** A page of a user-made period: it names the starts and, in `t`, the ends of its bars. */
export const customBars = (
  columns: CustomKLineColumns,
  endOf: (end: number, aggregated: number, isNewest: boolean) => number,
): KLinePoint[] => {
  const endDay = columns.beginTime ? milliseconds(columns.beginTime) : undefined
  return columns.st
    .map((start, i) => {
      const te = endOf(columns.t[i], columns.aggregatedCount?.[i] || 1, i === 0)
      return barAt(columns, i, milliseconds(start), milliseconds(te), endDay)
    })
    .filter(hasPrice)
}

/**
 * What of the current trading day lies outside the newest bar: live ticks bring the day's totals, and the bar's own are
 * told from them. Of a bar longer than a day, it is what lies in the bar before today.
 */
export function outsideTheBar(bar: KLinePoint, day: DayTotals, unit: number, count: number) {
  const { v, to = 0 } = bar
  if (unit <= PeriodUnit.hour) {
    return { lastVol: Math.abs(day.volume - v), lastTurnOver: Math.abs(day.turnOver - to) }
  }
  if (unit === PeriodUnit.day && count === 1) return { lastVol: 0, lastTurnOver: 0 }
  return { lastVol: v - day.volume, lastTurnOver: to - day.turnOver }
}

/** The same for user-made periods, whose service counts a little differently. */
export function outsideTheCustomBar(bar: KLinePoint, day: DayTotals, unit: number, count: number) {
  const { v, to = 0 } = bar
  if (unit <= PeriodUnit.hour) return { lastVol: day.volume - v, lastTurnOver: day.turnOver - to }
  if (unit === PeriodUnit.day && count === 1) return { lastVol: day.volume, lastTurnOver: day.turnOver }
  return { lastVol: v - day.volume, lastTurnOver: to - day.turnOver }
}
