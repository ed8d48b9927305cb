/** Straight lines through the swings of the price, by least squares. Chart patterns are judged by them. */

/** A swing, or any place on the chart: its price is the first of `yPrice`, `value` and `y` that it has. */
export interface PricePoint {
  x: number
  yPrice?: number | null
  value?: number | null
  y?: number | null
}

interface Line {
  slope: number
  intercept: number
}

const priceOf = ({ yPrice, value, y }: PricePoint): number => yPrice ?? value ?? y ?? Number.NaN
const heightOf = ({ value, y }: PricePoint): number => value ?? y ?? Number.NaN

/** Whether two groups stand at the same prices. `gB` may go on after the last of `gA`. */
export const webchart_samePricePointsGroup = (gA: readonly PricePoint[], gB: readonly PricePoint[]): boolean =>
  gA.every((point, i) => priceOf(point) === priceOf(gB[i]))

/** 1 when A's prices contain B's, 2 when B's contain A's, else 0. They are compared as texts. */
export function webchart_includePricePointsGroup(A: readonly PricePoint[], B: readonly PricePoint[]): 0 | 1 | 2 {
  const [a, b] = [A, B].map((group) => group.map(priceOf).join())
  if (a.includes(b)) return 1
  return b.includes(a) ? 2 : 0
}

/** `mathSlope` is the slope in the direction of time where x counts bars into the past. */
export function webchart_linearRegression(points: readonly PricePoint[]): Line & { mathSlope: number } {
  const n = points.length
  const sum = (term: (x: number, y: number) => number) =>
    points.reduce((total, point) => total + term(point.x, heightOf(point)), 0)
  const [sumX, sumY] = [sum((x) => x), sum((_, y) => y)]
  const slope = (n * sum((x, y) => x * y) - sumX * sumY) / (n * sum((x) => x * x) - sumX * sumX)
  return { slope, intercept: (sumY - slope * sumX) / n, mathSlope: -slope }
}

/** The places on the line through some points, by their x or their y. */
export function webchart_getLinearRegression(points: readonly PricePoint[]) {
  const { slope, intercept } = webchart_linearRegression(points)
  return {
    x: (x: number) => ({ x, y: slope * x + intercept }),
    y: (y: number) => ({ x: (y - intercept) / slope, y }),
  }
}

/** The shortest distance to a line; with a panel given, the difference in price, which may keep its sign. */
export function webchart_pointToLineDistance(
  point: PricePoint,
  slope: number,
  intercept: number,
  panelParam?: unknown,
  isAbs = true,
): number {
  const difference = heightOf(point) - (slope * point.x + intercept)
  if (panelParam === undefined || panelParam === null) return Math.abs(difference) / Math.sqrt(slope ** 2 + 1)
  return isAbs ? Math.abs(difference) : difference
}

/** Whether points lie on one line: nearer than `threshold`, or than the part `t` of the rise from the first to the last. */
export function webchart_checkDistances(
  points: readonly PricePoint[],
  t = 0.05,
  threshold?: number,
  panelParam?: unknown,
): boolean {
  if (points.length === 0) return true
  const { slope, intercept } = webchart_linearRegression(points)
  const limit = threshold || t * Math.abs(heightOf(points[points.length - 1]) - heightOf(points[0]))
  return points.every((point) => webchart_pointToLineDistance(point, slope, intercept, panelParam) < limit)
}

/** Where the lines through two groups cross; null when they are parallel. */
export function webchart_findIntersection(points1: readonly PricePoint[], points2: readonly PricePoint[]) {
  const [a, b] = [points1, points2].map(webchart_linearRegression)
  if (a.slope === b.slope) return null
  const x = (b.intercept - a.intercept) / (a.slope - b.slope)
  return { x, y: a.slope * x + a.intercept }
}
