/** Fits straight lines to swings of the price, by least squares. Used to detect chart patterns. */

/** A swing or another point of a chart. Its price is the first of `yPrice`, `value` and `y` that is set. */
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
const valueOrY = ({ value, y }: PricePoint): number => value ?? y ?? Number.NaN

/** Whether the points of `gA` have the same prices as the first points of `gB`. */
export const webchart_samePricePointsGroup = (gA: readonly PricePoint[], gB: readonly PricePoint[]): boolean =>
  gA.every((point, i) => priceOf(point) === priceOf(gB[i]))

/**
 * Returns 1 if the prices of `A` contain those of `B`, 2 if those of `B` contain those of `A`, otherwise 0. Compares
 * comma-separated texts, so the prices 11 and 2 also contain the prices 1 and 2.
 */
export function webchart_includePricePointsGroup(A: readonly PricePoint[], B: readonly PricePoint[]): 0 | 1 | 2 {
  const pricesA = A.map(priceOf).join()
  const pricesB = B.map(priceOf).join()
  if (pricesA.includes(pricesB)) return 1
  return pricesB.includes(pricesA) ? 2 : 0
}

/**
 * Fits a line to some points. `mathSlope` is the negated `slope`. If x is a bar index, `mathSlope` is positive for
 * rising prices, because bar indexes count back from the newest bar.
 */
export function webchart_linearRegression(points: readonly PricePoint[]): Line & { mathSlope: number } {
  const sum = (term: (x: number, y: number) => number) =>
    points.reduce((total, point) => total + term(point.x, valueOrY(point)), 0)
  const count = points.length
  const sumX = sum((x) => x)
  const sumY = sum((_, y) => y)
  const sumXY = sum((x, y) => x * y)
  const sumXX = sum((x) => x * x)
  const slope = (count * sumXY - sumX * sumY) / (count * sumXX - sumX * sumX)
  return { slope, intercept: (sumY - slope * sumX) / count, mathSlope: -slope }
}

/** Fits a line to some points. Returns functions that find the point of the line at a given x or at a given y. */
export function webchart_getLinearRegression(points: readonly PricePoint[]) {
  const { slope, intercept } = webchart_linearRegression(points)
  return {
    x: (x: number) => ({ x, y: slope * x + intercept }),
    y: (y: number) => ({ x: (y - intercept) / slope, y }),
  }
}

/**
 * Returns the shortest distance from a point to a line. With any `panelParam`, returns the difference in price instead,
 * with its sign if `isAbs` is false.
 */
export function webchart_pointToLineDistance(
  point: PricePoint,
  slope: number,
  intercept: number,
  panelParam?: unknown,
  isAbs = true,
): number {
  const linePrice = slope * point.x + intercept
  const priceDifference = valueOrY(point) - linePrice
  const returnsDistance = panelParam === undefined || panelParam === null
  if (returnsDistance) return Math.abs(priceDifference) / Math.sqrt(slope ** 2 + 1)
  return isAbs ? Math.abs(priceDifference) : priceDifference
}

/**
 * Whether each point is near the line that fits all of them. The maximum distance is `threshold`, or the fraction
 * `distanceRatio` of the price difference between the first and the last point. With any `panelParam`, distances are
 * differences in price.
 */
export function webchart_checkDistances(
  points: readonly PricePoint[],
  distanceRatio = 0.05,
  threshold?: number,
  panelParam?: unknown,
): boolean {
  if (points.length === 0) return true
  const firstPrice = valueOrY(points[0])
  const lastPrice = valueOrY(points[points.length - 1])
  const maxDistance = threshold || distanceRatio * Math.abs(lastPrice - firstPrice)
  const { slope, intercept } = webchart_linearRegression(points)
  return points.every((point) => webchart_pointToLineDistance(point, slope, intercept, panelParam) < maxDistance)
}

/** Returns where the lines that fit two groups of points cross, or null if they are parallel. */
export function webchart_findIntersection(points1: readonly PricePoint[], points2: readonly PricePoint[]) {
  const lineA = webchart_linearRegression(points1)
  const lineB = webchart_linearRegression(points2)
  if (lineA.slope === lineB.slope) return null
  const x = (lineB.intercept - lineA.intercept) / (lineA.slope - lineB.slope)
  return { x, y: lineA.slope * x + lineA.intercept }
}
