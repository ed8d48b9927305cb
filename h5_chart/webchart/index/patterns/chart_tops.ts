/**
 * Double and triple tops and bottoms: the price turns several times at the same level, then
 * breaks out on the other side.
 */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_getLinearRegression } from '../shared/regression'
import type { PatternFigure } from './shared/figure'
import { breaksThrough, createSwingPattern, type PriceTest, upsideDown } from './shared/swingForm'

interface Limits extends Readonly<Record<string, number>> {
  /** Maximum difference between the tops, as a fraction of the first rise. */
  readonly converge: number
}

const limitsByGrade: readonly Limits[] = [{ converge: 0.1 }, { converge: 0.05 }, { converge: 0.03 }]

/** `start` is the price before the fall to the first low. */
const isDoubleTop: PriceTest<Limits> = ([start, low1, top1, low2, top2, end], { converge = 0.05, breakthrough } = {}) =>
  start > low1 &&
  start < top1 &&
  low1 < low2 &&
  Math.abs(top1 - top2) < Math.abs(top1 - low1) * converge &&
  breaksThrough(end, low2, top2, breakthrough) &&
  low2 < low1 + (top1 - low1) * 0.764

const isDoubleBottom: PriceTest<Limits> = (prices, limits) => isDoubleTop(upsideDown(prices), limits)

/** `start` is the price before the fall to the first low. */
const isTripleTop: PriceTest<Limits> = (
  [start, low1, top1, low2, top2, low3, top3, end],
  { converge = 0.05, breakthrough } = {},
) =>
  start > low1 &&
  start < top1 &&
  low1 < low2 &&
  low1 < low3 &&
  Math.max(top1, top2, top3) - Math.min(top1, top2, top3) < Math.abs(top1 - low1) * converge &&
  breaksThrough(end, low3, top3, breakthrough) &&
  breaksThrough(end, low2, top2, breakthrough)

const isTripleBottom: PriceTest<Limits> = (prices, limits) => isTripleTop(upsideDown(prices), limits)

/** Returns the path of the price, and a line at the level where it turned. */
function createFigure([, ...positions]: readonly Point[]): PatternFigure {
  const neckline = webchart_getLinearRegression(positions.filter((_, k) => k % 2 === 1))
  return { lines: [positions, [positions[0], positions[positions.length - 1]].map(({ x }) => neckline.x(x))] }
}

export const index_chart_double_top = {
  ...createSwingPattern({
    swingCount: 6,
    limitsByGrade,
    patterns: {
      [T.INDEX_CHART_DOUBLE_TOP]: { title: 'Double Top', tag: 'double-top', isPattern: isDoubleTop },
      [T.INDEX_CHART_DOUBLE_BOTTOM]: { title: 'Double Bottom', tag: 'double-bottom', isPattern: isDoubleBottom },
    },
    createFigure,
  }),
  quality: limitsByGrade,
  isDoubleTop,
  isDoubleBottom,
}

export const index_chart_triple_top = {
  ...createSwingPattern({
    swingCount: 8,
    limitsByGrade,
    patterns: {
      [T.INDEX_CHART_TRIPLE_TOP]: { title: 'Triple Top', tag: 'triple-top', isPattern: isTripleTop },
      [T.INDEX_CHART_TRIPLE_BOTTOM]: { title: 'Triple Bottom', tag: 'triple-bottom', isPattern: isTripleBottom },
    },
    createFigure,
  }),
  quality: limitsByGrade,
  isTripleTop,
  isTripleBottom,
}

indexModules.register([T.INDEX_CHART_DOUBLE_TOP, T.INDEX_CHART_DOUBLE_BOTTOM], index_chart_double_top)
indexModules.register([T.INDEX_CHART_TRIPLE_TOP, T.INDEX_CHART_TRIPLE_BOTTOM], index_chart_triple_top)
