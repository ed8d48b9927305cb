/** Rectangles: the price moves up and down in a narrow range until it breaks out. */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import type { ZigZagPoint } from '../shared/zigzag'
import { type ChartPatternMatch, createChartPattern, type SwingRun } from './shared/chartPattern'
import type { PatternFigure } from './shared/figure'
import { areaBetween, breaksOut, getUpAndDown, trendPriceAt, withoutBreakout } from './shared/sides'
import { mergeByTime, runsOldestFirst } from './shared/swingRuns'

/**
 * `k` is the maximum difference between one high and the next, and between one low and the next, as a
 * fraction of the first swing.
 */
const quality = [{ k: 0.1 }, { k: 0.05 }, { k: 0.03 }] as const

/** Whether the highs (or the lows) have almost the same price: the difference to the next one is below `maxStep`. */
function isHorizontal(side: readonly ZigZagPoint[], maxStep: number): boolean {
  for (let k = 1; k < side.length; k++) {
    const isLevel = Math.abs(side[k].value - side[k - 1].value) < maxStep
    if (!isLevel) return false
  }
  return true
}

/** Returns the ends of the line along the highs (or the lows), from the first swing to the last. */
function createEdge(side: readonly ZigZagPoint[], firstSwing: ZigZagPoint, lastSwing: ZigZagPoint): ZigZagPoint[] {
  const endAt = (swing: ZigZagPoint) => ({ ...swing, value: trendPriceAt(side, swing.x) })
  return [endAt(firstSwing), endAt(lastSwing)]
}

/**
 * Returns the match if some swings form a rectangle. The points of the match are the swings, then the four corners: two
 * on the upper line, and two on the lower one.
 */
function matchRectangle(run: SwingRun, toleranceRatio: number): ChartPatternMatch | undefined {
  if (!breaksOut(run)) return undefined
  const rectangleSwings = withoutBreakout(run)
  const { upArr: highs, downArr: lows } = getUpAndDown(rectangleSwings)
  const [firstSwing, secondSwing] = rectangleSwings
  const lastSwing = rectangleSwings[rectangleSwings.length - 1]
  const maxStep = toleranceRatio * Math.abs(firstSwing.value - secondSwing.value)
  if (!isHorizontal(highs, maxStep) || !isHorizontal(lows, maxStep)) return undefined

  const upperEdge = createEdge(highs, firstSwing, lastSwing)
  const lowerEdge = createEdge(lows, firstSwing, lastSwing)
  return { points: [...run, ...upperEdge, ...lowerEdge], type: 'rectangle' }
}

/** The last four positions are the corners: the start and end of the upper edge, then those of the lower one. */
function createFigure(positions: readonly Point[]): PatternFigure {
  const swingPositions = positions.slice(0, -4)
  const edges = [positions.slice(-4, -2), positions.slice(-2)]
  return { lines: edges, hitLines: [swingPositions, ...edges], paintOnlyArea: areaBetween(edges) }
}

export const index_chart_rectangle = createChartPattern({
  title: () => 'Rectangle ',
  minSwings: 6,
  maxSwings: 12,
  quality,
  listRuns: runsOldestFirst,
  matchRun: (run, limits) => matchRectangle(run, limits.k),
  merge: mergeByTime,
  createFigure,
})

indexModules.register([T.INDEX_CHART_RECTANGLE], index_chart_rectangle)
