/** Where a replay can begin, and how far it and its newest bar have come. Pure; all times in ms. */
import { addPeriods, getPeriodDate, type KLinePoint } from '../../webchart/engine'
import { comparePeriodNames, type Period, PeriodUnit } from '../tables/periods'

/** The first and the last bar that the server has in a period. */
export interface PeriodRange {
  readonly period: string
  readonly firstTime: number
  readonly lastTime: number
}

/** The range of a period that a trader wants to change to. */
export interface HintRange extends PeriodRange {
  readonly currentPeriod: string
}

const [hour, day] = [3_600_000, 86_400_000]

/** Older bars are too coarse to train on. */
export const earliestStart = Date.UTC(2010, 0, 1)
/** What a random replay has ahead of it at least. */
const leastAhead = 180 * day

/** The service calls a month "MN", the page's own list "MN1". */
export const rangeOfPeriod = (ranges: readonly PeriodRange[], name: string): PeriodRange | undefined =>
  ranges.find(({ period }) => comparePeriodNames(period, name) === 0)

/** Where a replay can begin. Longer periods that the service doesn't list, such as a user's own, are made of the shortest. */
export const rangeOfStarts = (ranges: readonly PeriodRange[], name: string): PeriodRange | undefined =>
  rangeOfPeriod(ranges, name) ??
  ranges
    .filter(({ period }) => comparePeriodNames(period, name) < 0)
    .sort((a, b) => comparePeriodNames(a.period, b.period))[0]

/** Whether a period has no bar of a time. The last bar begins at `lastTime`, and has data up to its end. */
export function isOutside({ firstTime, lastTime }: PeriodRange, period: Readonly<Period>, time: number): boolean {
  const { peiod, periodNum, millisecond } = period
  // A month may have a day more than the nominal one, and a day an hour.
  const extra = peiod < PeriodUnit.day ? 0 : hour + (peiod === PeriodUnit.month ? periodNum * day : 0)
  return time < firstTime || time > lastTime + millisecond + extra
}

/** A random time in the range of a period's bars; `chance` is from 0 up to 1. */
export function randomStart(range: PeriodRange | undefined, now: number, chance = Math.random()): number {
  const latest = (range?.lastTime || now) - leastAhead
  const earliest = Math.max(range?.firstTime || 0, earliestStart)
  return latest < earliest ? earliest : Math.floor(earliest + chance * (latest - earliest))
}

/** So many calendar months before a time. */
const monthsBefore = (time: number, months: number): number => addPeriods(time, -months, getPeriodDate('MN1'))

/** Where a replay of the last months begins. The server must have bars there. */
export const quickStart = (range: PeriodRange | undefined, now: number, months: number): number =>
  Math.max(monthsBefore(now, months), range?.firstTime ?? 0, earliestStart)

/** Whole percent of the way from start to end. */
export const progressAt = (time: number, start: number, end: number): number =>
  end > start ? Math.min(Math.trunc((Math.max(time - start, 0) / (end - start)) * 100), 100) : 0

/** What has happened of a bar by now, as the shorter bars before it tell. */
export function barSoFar(whole: KLinePoint, shorter: readonly KLinePoint[], price: number): KLinePoint {
  const parts = shorter.filter(({ t }) => t >= whole.t)
  const closeBefore = whole.c - whole.cha
  const cha = price - closeBefore
  return {
    ...whole,
    h: Math.max(whole.o, price, ...parts.map(({ h }) => h)),
    l: Math.min(whole.o, price, ...parts.map(({ l }) => l)),
    c: price,
    v: parts.reduce((total, { v }) => total + v, 0),
    cha,
    char: cha / closeBefore || 0,
  }
}
