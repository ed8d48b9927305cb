/** Rectangles: the price goes to and fro in a narrow range, until it leaves it. */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_getLinearRegression } from '../shared/regression'
import type { ZigZagPoint } from '../shared/zigzag'
import { type ChartPatternMatch, chartPattern } from './shared/chartPattern'
import type { PatternFigure } from './shared/figure'
import { breaksOut, getUpAndDown } from './shared/sides'
import { replaceWithin, runsByLength, wholePatterns } from './shared/swingRuns'

/** How far a high may lie from the one before it, and a low too, as a part of the first swing. */
const quality = [{ k: 0.1 }, { k: 0.05 }, { k: 0.03 }] as const

/** Behind the swings, a rectangle has its four corners: the upper line, then the lower one. */
function rectangleOf(points: readonly ZigZagPoint[], k: number): ChartPatternMatch | undefined {
  const range = points.slice(0, -1)
  const [a, b] = range
  const { upArr, downArr } = getUpAndDown(range)
  const isLevel = (side: readonly ZigZagPoint[]) =>
    side.slice(1).every(({ value }, i) => Math.abs(value - side[i].value) < k * Math.abs(a.value - b.value))
  if (!isLevel(upArr) || !isLevel(downArr) || !breaksOut(points)) return undefined
  const corners = [upArr, downArr].flatMap((side) => {
    const line = webchart_getLinearRegression(side)
    return [a, range[range.length - 1]].map((end) => ({ ...end, value: line.x(end.x).y }))
  })
  return { points: [...points, ...corners], type: 'rectangle' }
}

function figure(places: readonly Point[]): PatternFigure {
  const way = places.slice(0, -4)
  const [upperStart, upperEnd, lowerStart, lowerEnd] = places.slice(-4)
  const lines = [
    [upperStart, upperEnd],
    [lowerStart, lowerEnd],
  ]
  return {
    paintedLines: lines,
    hiddenLines: [way, ...lines],
    band: [upperStart, upperEnd, lowerEnd, lowerStart],
  }
}

const longest = 12

export const index_chart_rectangle = {
  ...chartPattern({
    title: () => 'Rectangle ',
    swingCount: longest,
    find: (swings, grade) =>
      wholePatterns(runsByLength(swings, longest, 6), (points) => rectangleOf(points, quality[grade].k)),
    merge: replaceWithin,
    figure,
  }),
  quality,
}

indexModules.register([T.INDEX_CHART_RECTANGLE], index_chart_rectangle)
