/**
 * Double and triple tops and bottoms: the price turns several times at the same level, then
 * breaks out on the other side.
 */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import type { PatternFigure } from './shared/figure'
import { fitLine, sidesOf } from './shared/sides'
import { breaksThrough, createSwingPattern, type PriceTest, upsideDown } from './shared/swingForm'

interface Limits extends Readonly<Record<string, number>> {
  /** Maximum difference between the tops, as a fraction of the first rise. */
  readonly converge: number
}

const quality: readonly Limits[] = [{ converge: 0.1 }, { converge: 0.05 }, { converge: 0.03 }]

/** `start` is the price before the fall to the first low. */
const isDoubleTop: PriceTest<Limits> = (prices, { converge = 0.05, breakthrough } = {}) => {
  const [start, low1, top1, low2, top2, end] = prices
  const rise = top1 - low1
  const risesToNewHigh = start > low1 && start < top1
  const areTopsLevel = Math.abs(top1 - top2) < Math.abs(rise) * converge
  const isTroughDeep = low1 < low2 && low2 < low1 + rise * 0.764
  return risesToNewHigh && areTopsLevel && isTroughDeep && breaksThrough(end, low2, top2, breakthrough)
}

const isDoubleBottom: PriceTest<Limits> = (prices, limits) => isDoubleTop(upsideDown(prices), limits)

/** `start` is the price before the fall to the first low. */
const isTripleTop: PriceTest<Limits> = (prices, { converge = 0.05, breakthrough } = {}) => {
  const [start, low1, top1, low2, top2, low3, top3, end] = prices
  const risesToNewHigh = start > low1 && start < top1
  const topsRange = Math.max(top1, top2, top3) - Math.min(top1, top2, top3)
  const areTopsLevel = topsRange < Math.abs(top1 - low1) * converge
  const staysAboveFirstLow = low1 < low2 && low1 < low3
  const breaksBothTroughs = breaksThrough(end, low3, top3, breakthrough) && breaksThrough(end, low2, top2, breakthrough)
  return risesToNewHigh && areTopsLevel && staysAboveFirstLow && breaksBothTroughs
}

const isTripleBottom: PriceTest<Limits> = (prices, limits) => isTripleTop(upsideDown(prices), limits)

/** Returns the path of the price from the first low, and a line at the level where it turned. */
function createFigure(positions: readonly Point[]): PatternFigure {
  const path = positions.slice(1)
  // The price turned at every other point, from the second one on.
  const { secondSide: turningPoints } = sidesOf(path)
  const levelLine = fitLine(turningPoints, path[0].x, path[path.length - 1].x)
  return { lines: [path, levelLine] }
}

export const index_chart_double_top = {
  ...createSwingPattern({
    swingCount: 6,
    quality,
    patterns: {
      [T.INDEX_CHART_DOUBLE_TOP]: { title: 'Double Top', tag: 'double-top', isPattern: isDoubleTop },
      [T.INDEX_CHART_DOUBLE_BOTTOM]: { title: 'Double Bottom', tag: 'double-bottom', isPattern: isDoubleBottom },
    },
    createFigure,
  }),
  isDoubleTop,
  isDoubleBottom,
}

export const index_chart_triple_top = {
  ...createSwingPattern({
    swingCount: 8,
    quality,
    patterns: {
      [T.INDEX_CHART_TRIPLE_TOP]: { title: 'Triple Top', tag: 'triple-top', isPattern: isTripleTop },
      [T.INDEX_CHART_TRIPLE_BOTTOM]: { title: 'Triple Bottom', tag: 'triple-bottom', isPattern: isTripleBottom },
    },
    createFigure,
  }),
  isTripleTop,
  isTripleBottom,
}

indexModules.register([T.INDEX_CHART_DOUBLE_TOP, T.INDEX_CHART_DOUBLE_BOTTOM], index_chart_double_top)
indexModules.register([T.INDEX_CHART_TRIPLE_TOP, T.INDEX_CHART_TRIPLE_BOTTOM], index_chart_triple_top)
