/**
 * Functions for patterns between two lines, one along the highs and one along the lows: flags, channels, rectangles,
 * triangles and wedges. The highs are one side of the pattern, the lows are the other. All points are oldest first.
 */
import type { Point } from '../../../state/records'
import {
  type PricePoint,
  webchart_checkDistances,
  webchart_getLinearRegression,
  webchart_linearRegression,
} from '../../shared/regression'
import type { ZigZagPoint } from '../../shared/zigzag'

type Swings = readonly ZigZagPoint[]

export const pricesOf = (points: Swings): number[] => points.map(({ value }) => value)

/** Leaves out the last point of a pattern, at which the price has broken out. */
export const withoutBreakout = <Turn>(points: readonly Turn[]): readonly Turn[] => points.slice(0, -1)

/**
 * Splits the points of a pattern into its two sides. Highs and lows alternate, so every other point belongs to the same
 * side.
 */
export const sidesOf = <Turn>(points: readonly Turn[]): { firstSide: Turn[]; secondSide: Turn[] } => ({
  firstSide: points.filter((_, k) => k % 2 === 0),
  secondSide: points.filter((_, k) => k % 2 === 1),
})

/** Splits alternating highs and lows into two lists. The first swing is a high if it is above the second one. */
export function getUpAndDown(points: Swings): { upArr: ZigZagPoint[]; downArr: ZigZagPoint[] } {
  const { firstSide, secondSide } = sidesOf(points)
  const beginsWithHigh = points[0].value > points[1].value
  return beginsWithHigh ? { upArr: firstSide, downArr: secondSide } : { upArr: secondSide, downArr: firstSide }
}

/** Returns by how much the line along the highs (or the lows) rises with each bar, in the direction of time. */
export const slopeOf = (points: readonly PricePoint[]): number => webchart_linearRegression(points).mathSlope

/** Returns the price at bar index `x` of the line along the highs (or the lows). */
export const trendPriceAt = (points: readonly PricePoint[], x: number): number =>
  webchart_getLinearRegression(points).x(x).y

/** Returns 1 for slopes that are equally steep, and a ratio near 0 if one of them is almost horizontal. */
export const steepnessRatio = (slopeA: number, slopeB: number): number =>
  Math.min(Math.abs(slopeA), Math.abs(slopeB)) / Math.max(Math.abs(slopeA), Math.abs(slopeB))

/** Whether two slopes have the same direction and are about equally steep. */
export const areParallel = (slopeA: number, slopeB: number, minRatio: number): boolean =>
  slopeA * slopeB > 0 && steepnessRatio(slopeA, slopeB) >= minRatio

/**
 * Whether the highs (or the lows) are near a straight line. `tolerance` is the maximum distance in price, as a
 * fraction of their price range.
 */
export function isStraight(points: Swings, tolerance: number): boolean {
  const prices = pricesOf(points)
  const range = Math.max(...prices) - Math.min(...prices)
  // Equal prices have a range of 0. They are on a straight line, so any distance above 0 accepts them.
  const maxDistance = tolerance * range || 1
  const { slope, intercept } = webchart_linearRegression(points)
  return points.every(({ x, value }) => Math.abs(value - (slope * x + intercept)) < maxDistance)
}

/**
 * The prices between which a swing must stay, as fractions of the price move that ended at the previous swing: 0 is the
 * price at which that move began, 1 is the price at which it ended. Negative fractions lie beyond the start of that
 * move.
 */
interface SwingLimits {
  readonly from: number
  readonly to: number
  /** The swings to which the limits apply, such as the highs. Default: all. */
  readonly checked?: Swings
}

/** Whether the swings of a pattern stay between two limits. The first two swings aren't checked. */
export function swingsStayBetween(swings: Swings, { from, to, checked = swings }: SwingLimits): boolean {
  for (let k = 2; k < swings.length; k++) {
    const swing = swings[k]
    if (!checked.includes(swing)) continue

    const moveStart = swings[k - 2].value
    const move = swings[k - 1].value - moveStart
    const limitA = moveStart + move * from
    const limitB = moveStart + move * to
    const isBetween = swing.value > Math.min(limitA, limitB) && swing.value < Math.max(limitA, limitB)
    if (!isBetween) return false
  }
  return true
}

/**
 * Whether the last swing breaks out of the pattern. It must go beyond the previous swing on the same side by 38.2 % of
 * the price difference between the two swings before it.
 */
export function breaksOut(points: Swings): boolean {
  // The previous swing on the same side, the swing on the other side, and the breakout.
  const [previousPrice, turnPrice, endPrice] = pricesOf(points.slice(-3))
  const margin = Math.abs(previousPrice - turnPrice) * 0.382
  return previousPrice > turnPrice ? endPrice > previousPrice + margin : endPrice < previousPrice - margin
}

/** Returns the direction of the last price move, with which the price leaves the pattern. */
export function breakoutDirection(prices: readonly number[]): 'up' | 'down' {
  const [startPrice, endPrice] = prices.slice(-2)
  return startPrice > endPrice ? 'down' : 'up'
}

/**
 * Whether the last swing is still between the two trend lines: a high must be above the lower line, a
 * low below the upper line.
 */
export function endsBetweenTrendLines(swings: Swings): boolean {
  const { upArr: highs, downArr: lows } = getUpAndDown(swings)
  const lastSwing = swings[swings.length - 1]
  return highs.includes(lastSwing)
    ? lastSwing.value > trendPriceAt(lows, lastSwing.x)
    : lastSwing.value < trendPriceAt(highs, lastSwing.x)
}

/**
 * Whether all swings are near the two trend lines, and the last one is still between them. `distanceRatio` is the
 * maximum distance from a trend line, as a fraction of that line's rise.
 */
export function followsTrendLines(swings: Swings, distanceRatio: number): boolean {
  const { firstSide, secondSide } = sidesOf(swings)
  const areNear = [firstSide, secondSide].every((side) => webchart_checkDistances(side, distanceRatio))
  return areNear && endsBetweenTrendLines(swings)
}

/** Fits a line to some positions. Returns its part between two x, as start and end. */
export function fitLine(positions: readonly Point[], startX: number, endX: number): Point[] {
  const { x: pointAtX } = webchart_getLinearRegression(positions)
  return [pointAtX(startX), pointAtX(endX)]
}

/** Returns the lines along the two sides of a pattern, from its first point to its last, and the area between them. */
export function fitTrendLines(positions: readonly Point[]): { lines: Point[][]; area: Point[] } {
  const startX = positions[0].x
  const endX = positions[positions.length - 1].x
  const { firstSide, secondSide } = sidesOf(positions)
  const lines = [fitLine(firstSide, startX, endX), fitLine(secondSide, startX, endX)]
  return { lines, area: areaBetween(lines) }
}

/** Returns the corners of the area between two lines: along the first line, and back along the second one. */
export const areaBetween = ([lineA, lineB]: readonly Point[][]): Point[] => [...lineA, ...[...lineB].reverse()]
