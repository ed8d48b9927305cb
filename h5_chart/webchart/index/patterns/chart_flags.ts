/** Flags: a steep move, a pause between two lines, and a breakout the same way. The lines are parallel, or those of a triangle. */
import { type IndexModule, indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_findIntersection, webchart_getLinearRegression } from '../shared/regression'
import type { ZigZagPoint } from '../shared/zigzag'
import { chartPattern } from './shared/chartPattern'
import type { PatternFigure } from './shared/figure'
import {
  areParallel,
  breaksOut,
  endsBetweenSides,
  getUpAndDown,
  isStraight,
  pricesOf,
  sidesOf,
  slopeOf,
  steepnessRatio,
} from './shared/sides'
import { replaceWithin, runsByLength, wholePatterns } from './shared/swingRuns'

interface Limits {
  /** How alike the slopes of the lines are: at least for a flag, at most for a triangle flag. */
  readonly k: number
  /** How far turns may miss their line, as a part of what their side covers. */
  readonly b: number
  /** How much of the pole the pause may give back. */
  readonly back: number
}

const isRising = (type: number): boolean =>
  type === T.INDEX_CHART_FLAG_RISING || type === T.INDEX_CHART_TRIANGLE_FLAG_RISING

/** The pole runs from a to b; s is the swing that led to it. */
function hasPole(points: readonly ZigZagPoint[], type: number, back: number): boolean {
  const prices = pricesOf(points).map((price) => (isRising(type) ? price : -price))
  const [s, a, b, c, , e] = prices
  const pause = prices.slice(2, -1)
  const [f, g] = pause.slice(-2)
  return (
    b > a &&
    f > g &&
    [c, e, g].every((price) => Math.abs((price - b) / (b - a)) <= back) &&
    s <= a + (b - a) * 0.5 &&
    b === Math.max(...pause)
  )
}

/** The pole and both lines, which reach from the pole to the breakout. All swings can be hit. */
function figure(way: readonly Point[], type: number): PatternFigure | undefined {
  const pole = way.slice(1, 3)
  const [far, near] = sidesOf(way.slice(2, -1))
  const sides = isRising(type) ? [far, near] : [near, far]
  const starts = sides.flatMap((side) => webchart_findIntersection(side, pole)?.x ?? [])
  const ends = sides.flatMap((side) => webchart_findIntersection(side, way.slice(-2))?.x ?? [])
  // A line that never meets the pole or the breakout has no end.
  if (starts.length + ends.length < 4) return undefined
  const [first, last] = [Math.min(...starts), Math.max(...starts)]
  const [upper, lower] = sides.map((side, k) => {
    const line = webchart_getLinearRegression(side)
    return [line.x((k === 0) === isRising(type) ? last : first), line.x(Math.max(...ends))]
  })
  return {
    paintedLines: [pole, upper, lower],
    hiddenLines: [way, upper, lower],
    band: [...upper, lower[1], lower[0]],
  }
}

function flag({
  titles,
  quality,
  areSidesRight,
}: {
  readonly titles: Readonly<Record<number, string>>
  readonly quality: readonly Limits[]
  /** Judges the slopes of the highs and of the lows, and the pause as a whole. */
  areSidesRight(highs: number, lows: number, k: number, pause: readonly ZigZagPoint[]): boolean
}): IndexModule & { readonly quality: readonly Limits[] } {
  const longest = 13
  const module = chartPattern({
    title: (type) => `${titles[type]} `,
    swingCount: longest,
    find(swings, grade, { type }) {
      const { k, b, back } = quality[grade]
      const isFlag = (points: readonly ZigZagPoint[]) => {
        if (!hasPole(points, type, back) || !breaksOut(points)) return false
        const pause = points.slice(2, -1)
        const { upArr, downArr } = getUpAndDown(pause)
        return (
          areSidesRight(slopeOf(upArr), slopeOf(downArr), k, pause) && isStraight(upArr, b) && isStraight(downArr, b)
        )
      }
      const tag = isRising(type) ? 'triangle-flag-rising' : 'triangle-flag-falling'
      return wholePatterns(runsByLength(swings, longest, 7), (points) =>
        isFlag(points) ? { points, type: tag } : undefined,
      )
    },
    merge: replaceWithin,
    figure,
  })
  return { ...module, quality }
}

export const index_chart_flag_riseFall = flag({
  titles: { [T.INDEX_CHART_FLAG_RISING]: 'Flag Rising', [T.INDEX_CHART_FLAG_FALLING]: 'Flag Falling' },
  quality: [
    { k: 0.8, b: 0.1, back: 0.5 },
    { k: 0.85, b: 0.05, back: 0.382 },
    { k: 0.9, b: 0.03, back: 0.236 },
  ],
  areSidesRight: areParallel,
})

export const index_chart_triangleFlag_riseFall = flag({
  titles: {
    [T.INDEX_CHART_TRIANGLE_FLAG_RISING]: 'Triangle Flag Rising',
    [T.INDEX_CHART_TRIANGLE_FLAG_FALLING]: 'Triangle Flag Falling',
  },
  quality: [
    { k: 0.8, b: 0.1, back: 0.5 },
    { k: 0.7, b: 0.05, back: 0.382 },
    { k: 0.6, b: 0.03, back: 0.236 },
  ],
  areSidesRight: (highs, lows, k, pause) =>
    steepnessRatio(highs, lows) <= k &&
    // The lows are the steeper side, unless both lines lead inwards.
    (highs * lows > 0 ? Math.abs(lows) > Math.abs(highs) : highs < 0 && lows > 0) &&
    endsBetweenSides(pause),
})

indexModules.register([T.INDEX_CHART_FLAG_RISING, T.INDEX_CHART_FLAG_FALLING], index_chart_flag_riseFall)
indexModules.register(
  [T.INDEX_CHART_TRIANGLE_FLAG_RISING, T.INDEX_CHART_TRIANGLE_FLAG_FALLING],
  index_chart_triangleFlag_riseFall,
)
