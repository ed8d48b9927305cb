/** Double and triple tops and bottoms: the price turns several times at one level, then leaves the other way. */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_getLinearRegression } from '../shared/regression'
import type { PatternFigure } from './shared/figure'
import { breaksThrough, type Judge, swingForm, upsideDown } from './shared/swingForm'

interface Limits extends Readonly<Record<string, number>> {
  /** How far the tops may differ, as a part of the first rise. */
  readonly converge: number
}

const quality: readonly Limits[] = [{ converge: 0.1 }, { converge: 0.05 }, { converge: 0.03 }]

/** The tops are b and d; s is the swing that led to the low at a. */
const isDoubleTop: Judge<Limits> = ([s, a, b, c, d, e], { converge = 0.05, breakthrough } = {}) =>
  s > a &&
  s < b &&
  a < c &&
  Math.abs(b - d) < Math.abs(b - a) * converge &&
  breaksThrough(e, c, d, breakthrough) &&
  c < a + (b - a) * 0.764

const isDoubleBottom: Judge<Limits> = (prices, limits) => isDoubleTop(upsideDown(prices), limits)

/** The tops are b, d and f. */
const isTripleTop: Judge<Limits> = ([s, a, b, c, d, e, f, g], { converge = 0.05, breakthrough } = {}) =>
  s > a &&
  s < b &&
  a < c &&
  a < e &&
  Math.max(b, d, f) - Math.min(b, d, f) < Math.abs(b - a) * converge &&
  breaksThrough(g, e, f, breakthrough) &&
  breaksThrough(g, c, d, breakthrough)

const isTripleBottom: Judge<Limits> = (prices, limits) => isTripleTop(upsideDown(prices), limits)

/** The way of the price, and the level at which it turned. */
function figure([, ...way]: readonly Point[]): PatternFigure {
  const level = webchart_getLinearRegression(way.filter((_, k) => k % 2 === 1))
  return { lines: [way, [way[0], way[way.length - 1]].map(({ x }) => level.x(x))] }
}

export const index_chart_double_top = {
  ...swingForm({
    size: 6,
    quality,
    forms: {
      [T.INDEX_CHART_DOUBLE_TOP]: { title: 'Double Top', tag: 'double-top', isForm: isDoubleTop },
      [T.INDEX_CHART_DOUBLE_BOTTOM]: { title: 'Double Bottom', tag: 'double-bottom', isForm: isDoubleBottom },
    },
    figure,
  }),
  quality,
  isDoubleTop,
  isDoubleBottom,
}

export const index_chart_triple_top = {
  ...swingForm({
    size: 8,
    quality,
    forms: {
      [T.INDEX_CHART_TRIPLE_TOP]: { title: 'Triple Top', tag: 'triple-top', isForm: isTripleTop },
      [T.INDEX_CHART_TRIPLE_BOTTOM]: { title: 'Triple Bottom', tag: 'triple-bottom', isForm: isTripleBottom },
    },
    figure,
  }),
  quality,
  isTripleTop,
  isTripleBottom,
}

indexModules.register([T.INDEX_CHART_DOUBLE_TOP, T.INDEX_CHART_DOUBLE_BOTTOM], index_chart_double_top)
indexModules.register([T.INDEX_CHART_TRIPLE_TOP, T.INDEX_CHART_TRIPLE_BOTTOM], index_chart_triple_top)
