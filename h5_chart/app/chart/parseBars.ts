/**
 * Converts responses with bars into the bars of the engine. Columns and bars are newest first. Pure functions for the
 * history loader and for symbols that are being opened.
 */
import type { KLinePoint } from '../../webchart/engine'
import type { BarColumns, CustomKLineColumns, KLineColumns } from '../records'
import { PeriodUnit } from '../tables/periods'

/** Volume and turnover of the current trading day. */
interface DayTotals {
  readonly volume: number
  readonly turnOver: number
}

const toMs = (time: number, msPerUnit = 1000) => Math.trunc(time * msPerUnit)
const hasPrice = ({ o }: KLinePoint) => o !== 0

/**
 * Returns a value of a column as a number, or 0. Hosts may pass numbers as texts, and as a text,
 * "999" is greater than "1000".
 */
const numberAt = (column: readonly unknown[] | undefined, i: number) => Number(column?.[i]) || 0

/**
 * Creates a bar as one object literal. Merging several objects would take ten times as long for
 * a hundred thousand bars.
 */
function createBar(columns: BarColumns, i: number, t: number, te: number, endDay?: number): KLinePoint {
  const turnOver = numberAt(columns.to, i)
  return {
    t,
    te,
    o: numberAt(columns.o, i),
    h: numberAt(columns.h, i),
    l: numberAt(columns.l, i),
    c: numberAt(columns.c, i),
    v: numberAt(columns.vt, i) || numberAt(columns.v, i),
    to: turnOver,
    a: turnOver,
    cha: numberAt(columns.chg, i),
    char: numberAt(columns.chgRate, i),
    buy: columns.bid && numberAt(columns.bid, i),
    sell: columns.ask && numberAt(columns.ask, i),
    endDay,
  }
}

/** Converts the bars that the host has passed with a symbol. Returns no bars if a column is missing. */
export function columnsToBars(columns: Partial<KLineColumns>): KLinePoint[] {
  const hasAllColumns = (candidate: Partial<KLineColumns>): candidate is KLineColumns =>
    (['t', 'te', 'o', 'h', 'l', 'c'] as const).every((name) => Array.isArray(candidate[name]))
  if (!hasAllColumns(columns)) return []
  return columns.t.map((t, i) => createBar(columns, i, toMs(t), toMs(columns.te[i]))).filter(hasPrice)
}

/**
 * Converts a batch of bars of a built-in period. Its times are in seconds, or in ms for ticks. If the service returns
 * the start of a bar as its end, `computeEnd` computes the real end.
 */
export function standardPeriodBars(
  columns: KLineColumns,
  isTick: boolean,
  computeEnd: (start: number) => number,
  now = Date.now(),
): KLinePoint[] {
  const msPerUnit = isTick ? 1 : 1000
  const endDay = columns.beginTime ? columns.beginTime * msPerUnit : now
  return columns.t
    .map((t, i) => {
      const te = columns.te[i] === t && !isTick ? computeEnd(t) : columns.te[i]
      return createBar(columns, i, toMs(t, msPerUnit), toMs(te, msPerUnit), endDay)
    })
    .filter(hasPrice)
}

/** Converts a batch of bars of a user-made period. `adjustEnd` computes the ends of the bars from column `t`. */
export const customPeriodBars = (
  columns: CustomKLineColumns,
  adjustEnd: (end: number, unitCount: number, isNewest: boolean) => number,
): KLinePoint[] => {
  const endDay = columns.beginTime ? toMs(columns.beginTime) : undefined
  return columns.st
    .map((start, i) => {
      const te = adjustEnd(columns.t[i], columns.aggregatedCount?.[i] || 1, i === 0)
      return createBar(columns, i, toMs(start), toMs(te), endDay)
    })
    .filter(hasPrice)
}

/**
 * Returns `lastVol` and `lastTurnOver` for the newest bar. They convert between the totals of the trading day, which
 * ticks contain, and the totals of the bar. For periods below one day, they are what was traded on this day before the
 * bar began. For periods above one day, they are what was traded in the bar on earlier days.
 */
export function volumeOffsets(bar: KLinePoint, dayTotals: DayTotals, periodUnit: number, periodNum: number) {
  const { v: volume, to: turnOver = 0 } = bar
  if (periodUnit <= PeriodUnit.hour) {
    return { lastVol: dayTotals.volume - volume, lastTurnOver: dayTotals.turnOver - turnOver }
  }
  if (periodUnit === PeriodUnit.day && periodNum === 1) return { lastVol: 0, lastTurnOver: 0 }
  return { lastVol: volume - dayTotals.volume, lastTurnOver: turnOver - dayTotals.turnOver }
}

/**
 * Returns `lastVol` and `lastTurnOver` for user-made periods. They only differ from those of `volumeOffsets` in a bar of
 * one day, which gets the totals of the day instead of 0.
 */
export function customPeriodOffsets(bar: KLinePoint, dayTotals: DayTotals, periodUnit: number, periodNum: number) {
  const isOneDay = periodUnit === PeriodUnit.day && periodNum === 1
  if (isOneDay) return { lastVol: dayTotals.volume, lastTurnOver: dayTotals.turnOver }
  return volumeOffsets(bar, dayTotals, periodUnit, periodNum)
}
