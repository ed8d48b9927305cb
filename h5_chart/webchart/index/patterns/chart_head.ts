/**
 * Head and shoulders: a high top (the head) between two lower ones (the shoulders). The neckline runs through the lows
 * between them. The bottom pattern is the same upside down.
 */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_findIntersection, webchart_getLinearRegression } from '../shared/regression'
import type { PatternFigure } from './shared/figure'
import { breaksThrough, createSwingForm, type PriceTest, upsideDown } from './shared/swingForm'

/** Limits as fractions of the head's height. */
interface Limits extends Readonly<Record<string, number>> {
  /** Maximum difference between the shoulders. */
  readonly converge: number
  /** Maximum difference between the two lows of the neckline. */
  readonly CEconverge: number
}

const quality: readonly Limits[] = [
  { converge: 0.15, CEconverge: 0.05 },
  { converge: 0.08, CEconverge: 0.03 },
  { converge: 0.05, CEconverge: 0.01 },
]

/**
 * Tests for the top pattern: b and f are the shoulders, d is the head, and the neckline runs through c and e. s is the
 * beginning of the swing that leads to the low a.
 */
const isHeadTop: PriceTest<Limits> = (
  [s, a, b, c, d, e, f, g],
  { converge = 0.08, CEconverge = 0.03, breakthrough, standOut = 0.382 } = {},
) => {
  const head = Math.abs(d - a)
  return (
    Math.abs(b - f) < head * converge &&
    Math.abs(c - e) < head * CEconverge &&
    breaksThrough(g, e, f, breakthrough) &&
    breaksThrough(g, c, b, breakthrough) &&
    s > a &&
    s < b &&
    a < c &&
    a < e &&
    d > b + (b - c) * standOut &&
    d > f + (f - e) * standOut &&
    c < a + (b - a) * 0.764
  )
}

const isHeadBottom: PriceTest<Limits> = (prices, limits) => isHeadTop(upsideDown(prices), limits)

/** Returns the path of the price, the neckline, and the area between them. */
function createFigure([, ...positions]: readonly Point[], type: number): PatternFigure {
  const [a, b, c, d, e, f, g] = positions
  const neckPoints = [c, e]
  const neckStart = webchart_findIntersection(neckPoints, [a, b])
  const neckEnd = webchart_findIntersection(neckPoints, [f, g])
  const area = neckStart && neckEnd ? [neckStart, b, c, d, e, f, neckEnd] : undefined
  if (type === T.INDEX_CHART_HEAD_BOTTOM)
    return { lines: [positions, ...(neckStart && neckEnd ? [[neckStart, neckEnd]] : []), neckPoints], area }
  const neckline = webchart_getLinearRegression(neckPoints)
  return { lines: [positions], paintedLines: [[neckline.x(a.x), neckline.x(g.x)]], area }
}

const headAndShoulders = createSwingForm({
  swingCount: 8,
  quality,
  patterns: {
    [T.INDEX_CHART_HEAD_TOP]: { title: 'Head Shoulders Top', tag: 'head-top', isPattern: isHeadTop },
    [T.INDEX_CHART_HEAD_BOTTOM]: { title: 'Head Shoulders Bottom', tag: 'head-bottom', isPattern: isHeadBottom },
  },
  figure: createFigure,
})

export const index_chart_head_top = { ...headAndShoulders, quality, isHeadTop }
export const index_chart_head_bottom = { ...headAndShoulders, quality, isHeadBottom }

indexModules.register([T.INDEX_CHART_HEAD_TOP], index_chart_head_top)
indexModules.register([T.INDEX_CHART_HEAD_BOTTOM], index_chart_head_bottom)
