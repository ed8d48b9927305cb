/**
 * A stretch of swings between two lines, one along its highs and one along its lows: what flags, channels, triangles and wedges
 * ask of it. All points come in the order of time.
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

/** Highs and lows alternate: the first, the third and so on lie at one side, all others opposite. */
export const sidesOf = <Turn>(stretch: readonly Turn[]): [Turn[], Turn[]] => [
  stretch.filter((_, k) => k % 2 === 0),
  stretch.filter((_, k) => k % 2 === 1),
]

/** The first two turns tell which side is which. */
export function getUpAndDown(points: Swings): { upArr: ZigZagPoint[]; downArr: ZigZagPoint[] } {
  const [one, other] = sidesOf(points)
  return points[0].value > points[1].value ? { upArr: one, downArr: other } : { upArr: other, downArr: one }
}

/** Change of price with each bar, in the direction of time. */
export const slopeOf = (side: readonly PricePoint[]): number => webchart_linearRegression(side).mathSlope

/** 1 for lines that are equally steep, near 0 when one is almost level. */
export const steepnessRatio = (one: number, other: number): number =>
  Math.min(Math.abs(one), Math.abs(other)) / Math.max(Math.abs(one), Math.abs(other))

/** Whether both lines lead the same way, about as steeply. */
export const areParallel = (one: number, other: number, leastRatio: number): boolean =>
  one * other > 0 && steepnessRatio(one, other) >= leastRatio

/** Whether the highs, or the lows, keep to their line: in price, up to a part of the range that they cover. */
export function isStraight(side: Swings, part: number): boolean {
  const prices = pricesOf(side)
  const range = Math.max(...prices) - Math.min(...prices)
  const isInPrice = true
  return webchart_checkDistances(side, part, part * range || 1, isInPrice)
}

/**
 * Whether each turn at one side comes to lie between two parts of the way from the turn before it on that side to the one
 * opposite. Negative parts lie outwards.
 */
export function turnsLieBetween(stretch: Swings, side: Swings, one: number, other: number): boolean {
  return stretch.every((point, k) => {
    if (k < 2 || !side.includes(point)) return true
    const before = stretch[k - 2].value
    const limits = [one, other].map((part) => before + (stretch[k - 1].value - before) * part)
    return point.value > Math.min(...limits) && point.value < Math.max(...limits)
  })
}

/** Whether the last swing has left the stretch: further than the one before the last, by a good part of the swing between. */
export function breaksOut(points: Swings): boolean {
  const [before, turn, end] = pricesOf(points.slice(-3))
  const margin = Math.abs(before - turn) * 0.382
  return before > turn ? end > before + margin : end < before - margin
}

/** Whether the last turn of a stretch hasn't crossed the line along the other side. */
export function endsBetweenSides(stretch: Swings): boolean {
  const { upArr, downArr } = getUpAndDown(stretch)
  const last = stretch[stretch.length - 1]
  return upArr.includes(last)
    ? last.value > webchart_getLinearRegression(downArr).x(last.x).y
    : last.value < webchart_getLinearRegression(upArr).x(last.x).y
}

/** Both lines over the length of a stretch, in pixels, and the corners of what lies between them. */
export function linesAlong(stretch: readonly Point[]): { lines: Point[][]; corners: Point[] } {
  const ends = [stretch[0], stretch[stretch.length - 1]]
  const lines = sidesOf(stretch).map((side) => {
    const line = webchart_getLinearRegression(side)
    return ends.map(({ x }) => line.x(x))
  })
  return { lines, corners: [...lines[0], ...[...lines[1]].reverse()] }
}
