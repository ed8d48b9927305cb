/** Head and shoulders: a high top between two lower ones, whose lows form the neckline, and the same upside down. */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_findIntersection, webchart_getLinearRegression } from '../shared/regression'
import type { PatternFigure } from './shared/figure'
import { breaksThrough, type Judge, swingForm, upsideDown } from './shared/swingForm'

/** As parts of the head's height. */
interface Limits extends Readonly<Record<string, number>> {
  /** How far the shoulders may differ. */
  readonly converge: number
  /** How far the lows of the neckline may differ. */
  readonly CEconverge: number
}

const quality: readonly Limits[] = [
  { converge: 0.15, CEconverge: 0.05 },
  { converge: 0.08, CEconverge: 0.03 },
  { converge: 0.05, CEconverge: 0.01 },
]

/** The shoulders are b and f, the head is d, the neckline runs through c and e; s is the swing that led to the low at a. */
const isHeadTop: Judge<Limits> = (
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

const isHeadBottom: Judge<Limits> = (prices, limits) => isHeadTop(upsideDown(prices), limits)

/** The way of the price, the neckline, and the area between them. */
function figure([, ...way]: readonly Point[], type: number): PatternFigure {
  const [a, b, c, d, e, f, g] = way
  const neck = [c, e]
  const from = webchart_findIntersection(neck, [a, b])
  const to = webchart_findIntersection(neck, [f, g])
  const area = from && to ? [from, b, c, d, e, f, to] : undefined
  if (type === T.INDEX_CHART_HEAD_BOTTOM) return { lines: [way, ...(from && to ? [[from, to]] : []), neck], area }
  const neckline = webchart_getLinearRegression(neck)
  return { lines: [way], paintedLines: [[neckline.x(a.x), neckline.x(g.x)]], area }
}

const headAndShoulders = swingForm({
  size: 8,
  quality,
  forms: {
    [T.INDEX_CHART_HEAD_TOP]: { title: 'Head Shoulders Top', tag: 'head-top', isForm: isHeadTop },
    [T.INDEX_CHART_HEAD_BOTTOM]: { title: 'Head Shoulders Bottom', tag: 'head-bottom', isForm: isHeadBottom },
  },
  figure,
})

export const index_chart_head_top = { ...headAndShoulders, quality, isHeadTop }
export const index_chart_head_bottom = { ...headAndShoulders, quality, isHeadBottom }

indexModules.register([T.INDEX_CHART_HEAD_TOP], index_chart_head_top)
indexModules.register([T.INDEX_CHART_HEAD_BOTTOM], index_chart_head_bottom)
