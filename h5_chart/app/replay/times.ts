/**
 * Calculates when a replay can begin, its progress, and its newest bar as it was at the replay time. Pure
 * functions. All times are in ms.
 */
import { addPeriods, getPeriodDate, type KLinePoint } from '../../webchart/engine'
import type { PeriodRange } from '../replayRecords'
import { comparePeriodNames, type Period, PeriodUnit } from '../tables/periods'

/**
 * For the question about a change of period: the time range in which the new period has bars, and the
 * name of the current period.
 */
export interface HintRange extends PeriodRange {
  readonly currentPeriod: string
}

const [hour, day] = [3_600_000, 86_400_000]

/** The earliest start that the page suggests. Older bars are too coarse to train on. */
export const earliestStart = Date.UTC(2010, 0, 1)
/** The minimum time between a random start and the last bar, if the service has enough bars. */
const minDuration = 180 * day

/**
 * Finds the time range of the bars in a period. A month is found by both of its names: "MN" from the service,
 * and "MN1" from the page.
 */
export const rangeOfPeriod = (ranges: readonly PeriodRange[], periodName: string): PeriodRange | undefined =>
  ranges.find(({ period }) => comparePeriodNames(period, periodName) === 0)

/**
 * Returns the range in which a replay can begin. If the service doesn't list the period, for example a user-made one,
 * returns the range of the shortest listed period, because the bars are built from the bars of that period. Returns
 * undefined if the period is shorter than all listed ones.
 */
export function replayStartRange(ranges: readonly PeriodRange[], periodName: string): PeriodRange | undefined {
  const listedRange = rangeOfPeriod(ranges, periodName)
  if (listedRange) return listedRange
  const shorterRanges = ranges.filter(({ period }) => comparePeriodNames(period, periodName) < 0)
  return shorterRanges.sort((a, b) => comparePeriodNames(a.period, b.period))[0]
}

/** Returns the maximum length of a bar in ms. */
function maxBarLength({ peiod, periodNum, millisecond }: Readonly<Period>): number {
  if (peiod < PeriodUnit.day) return millisecond
  // A day may be an hour longer, when summer time ends. A month may also be a day longer than its nominal length.
  const extraDays = peiod === PeriodUnit.month ? periodNum : 0
  return millisecond + hour + extraDays * day
}

/**
 * Whether `time` is before the first bar of a period, or after the end of its last bar. `lastTime` is
 * the start of the last bar.
 */
export const hasNoBarAt = ({ firstTime, lastTime }: PeriodRange, period: Readonly<Period>, time: number): boolean =>
  time < firstTime || time > lastTime + maxBarLength(period)

/** Returns a random start time within the range of a period's bars. `random` is a number from 0 to 1. */
export function randomStartTime(range: PeriodRange | undefined, now: number, random = Math.random()): number {
  const latest = (range?.lastTime || now) - minDuration
  const earliest = Math.max(range?.firstTime || 0, earliestStart)
  return latest < earliest ? earliest : Math.floor(earliest + random * (latest - earliest))
}

const subtractMonths = (time: number, months: number): number => addPeriods(time, -months, getPeriodDate('MN1'))

/** Returns the start time of a replay of the last months. This is a later time if the service has no bars that old. */
export const startTimeMonthsAgo = (range: PeriodRange | undefined, now: number, months: number): number =>
  Math.max(subtractMonths(now, months), range?.firstTime ?? 0, earliestStart)

/** Returns the progress of a replay in whole percent. */
export const percentAt = (time: number, start: number, end: number): number =>
  end > start ? Math.min(Math.trunc((Math.max(time - start, 0) / (end - start)) * 100), 100) : 0

/**
 * Returns the part of a bar up to the current time. `price` becomes its close. Its high, low and volume are calculated
 * from the shorter bars since its start.
 */
export function truncateBar(completeBar: KLinePoint, shorterBars: readonly KLinePoint[], price: number): KLinePoint {
  const innerBars = shorterBars.filter(({ t }) => t >= completeBar.t)
  // `cha` is the change since the previous close, and `char` is the same change as a fraction.
  const previousClose = completeBar.c - completeBar.cha
  const cha = price - previousClose
  return {
    ...completeBar,
    h: Math.max(completeBar.o, price, ...innerBars.map(({ h }) => h)),
    l: Math.min(completeBar.o, price, ...innerBars.map(({ l }) => l)),
    c: price,
    v: innerBars.reduce((total, { v }) => total + v, 0),
    cha,
    char: cha / previousClose || 0,
  }
}
