/** Rectangles: the price moves up and down in a narrow range until it breaks out. */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_getLinearRegression } from '../shared/regression'
import type { ZigZagPoint } from '../shared/zigzag'
import { type ChartPatternMatch, createChartPattern } from './shared/chartPattern'
import type { PatternFigure } from './shared/figure'
import { breaksOut, getUpAndDown } from './shared/sides'
import { findDistinctPatterns, mergeByTime, runsByLength } from './shared/swingRuns'

/**
 * `k` is the maximum difference between one high and the next, and between one low and the next, as a
 * fraction of the first swing.
 */
const limitsByGrade = [{ k: 0.1 }, { k: 0.05 }, { k: 0.03 }] as const

/**
 * Returns the match if some swings form a rectangle. The points of the match are the swings, then the four corners: two
 * on the upper line, and two on the lower one.
 */
function matchRectangle(points: readonly ZigZagPoint[], toleranceRatio: number): ChartPatternMatch | undefined {
  const rectangleSwings = points.slice(0, -1)
  const [first, second] = rectangleSwings
  const { upArr, downArr } = getUpAndDown(rectangleSwings)
  const isHorizontal = (side: readonly ZigZagPoint[]) =>
    side
      .slice(1)
      .every(({ value }, i) => Math.abs(value - side[i].value) < toleranceRatio * Math.abs(first.value - second.value))
  if (!isHorizontal(upArr) || !isHorizontal(downArr) || !breaksOut(points)) return undefined
  const corners = [upArr, downArr].flatMap((side) => {
    const line = webchart_getLinearRegression(side)
    return [first, rectangleSwings[rectangleSwings.length - 1]].map((end) => ({ ...end, value: line.x(end.x).y }))
  })
  return { points: [...points, ...corners], type: 'rectangle' }
}

function createFigure(positions: readonly Point[]): PatternFigure {
  const swingPositions = positions.slice(0, -4)
  const [upperStart, upperEnd, lowerStart, lowerEnd] = positions.slice(-4)
  const lines = [
    [upperStart, upperEnd],
    [lowerStart, lowerEnd],
  ]
  return {
    paintOnlyLines: lines,
    hiddenLines: [swingPositions, ...lines],
    paintOnlyArea: [upperStart, upperEnd, lowerEnd, lowerStart],
  }
}

const maxSwings = 12

export const index_chart_rectangle = {
  ...createChartPattern({
    title: () => 'Rectangle ',
    swingCount: maxSwings,
    find: (swings, grade) =>
      findDistinctPatterns(runsByLength(swings, maxSwings, 6), (points) =>
        matchRectangle(points, limitsByGrade[grade].k),
      ),
    merge: mergeByTime,
    createFigure,
  }),
  quality: limitsByGrade,
}

indexModules.register([T.INDEX_CHART_RECTANGLE], index_chart_rectangle)
