/**
 * Head and shoulders: a high top (the head) between two lower ones (the shoulders). The neckline runs through the lows
 * between them. The bottom pattern is the same upside down.
 */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_findIntersection } from '../shared/regression'
import type { PatternFigure } from './shared/figure'
import { fitLine } from './shared/sides'
import { breaksThrough, createSwingPattern, type PriceTest, upsideDown } from './shared/swingForm'

interface Limits extends Readonly<Record<string, number>> {
  /** Maximum difference between the shoulders, as a fraction of the head's height. */
  readonly converge: number
  /** Maximum difference between the two lows of the neckline, as a fraction of the head's height. */
  readonly CEconverge: number
}

const quality: readonly Limits[] = [
  { converge: 0.15, CEconverge: 0.05 },
  { converge: 0.08, CEconverge: 0.03 },
  { converge: 0.05, CEconverge: 0.01 },
]

/** Whether the prices form a head and shoulders top. `start` is the price before the fall to the first low. */
const isHeadTop: PriceTest<Limits> = (prices, limits = {}) => {
  // The quality levels set only the first two of these limits. `breaksThrough` has a default for `breakthrough`.
  const { converge = 0.08, CEconverge = 0.03, breakthrough, standOut = 0.382 } = limits
  const [start, firstLow, shoulder1, neck1, head, neck2, shoulder2, end] = prices
  const headHeight = Math.abs(head - firstLow)

  const risesToNewHigh = start > firstLow && start < shoulder1
  const areShouldersLevel = Math.abs(shoulder1 - shoulder2) < headHeight * converge
  const isNecklineLevel = Math.abs(neck1 - neck2) < headHeight * CEconverge
  const isNecklineHigh = firstLow < neck1 && firstLow < neck2
  const isFirstNeckDeep = neck1 < firstLow + (shoulder1 - firstLow) * 0.764
  const isHeadHigh =
    head > shoulder1 + (shoulder1 - neck1) * standOut && head > shoulder2 + (shoulder2 - neck2) * standOut
  const breaksNeckline =
    breaksThrough(end, neck1, shoulder1, breakthrough) && breaksThrough(end, neck2, shoulder2, breakthrough)

  const hasShoulders = risesToNewHigh && areShouldersLevel
  const hasNeckline = isNecklineLevel && isNecklineHigh && isFirstNeckDeep
  return hasShoulders && hasNeckline && isHeadHigh && breaksNeckline
}

const isHeadBottom: PriceTest<Limits> = (prices, limits) => isHeadTop(upsideDown(prices), limits)

/** Returns the path of the price from the first low, the neckline, and the area between them. */
function createFigure(positions: readonly Point[], type: number): PatternFigure {
  const path = positions.slice(1)
  const [first, shoulder1, neck1, head, neck2, shoulder2, last] = path
  const neckPoints = [neck1, neck2]
  // The neckline begins where the move to the first shoulder crosses it, and ends where the breakout crosses it.
  const neckStart = webchart_findIntersection(neckPoints, [first, shoulder1])
  const neckEnd = webchart_findIntersection(neckPoints, [shoulder2, last])
  // Without ends, the neckline is parallel to one of these moves.
  const hasEnds = neckStart && neckEnd
  const area = hasEnds ? [neckStart, shoulder1, neck1, head, neck2, shoulder2, neckEnd] : undefined

  if (type === T.INDEX_CHART_HEAD_TOP) {
    // The neckline of a top is as long as the pattern, and can't be hit.
    const neckline = fitLine(neckPoints, first.x, last.x)
    return { lines: [path, neckline], hitLines: [path], area }
  }
  // Without `hitLines`, all lines can be hit. The part of the neckline between the lows is always one of them.
  const wholeNeckline = hasEnds ? [[neckStart, neckEnd]] : []
  return { lines: [path, ...wholeNeckline, neckPoints], area }
}

const headAndShoulders = createSwingPattern({
  swingCount: 8,
  quality,
  patterns: {
    [T.INDEX_CHART_HEAD_TOP]: { title: 'Head Shoulders Top', tag: 'head-top', isPattern: isHeadTop },
    [T.INDEX_CHART_HEAD_BOTTOM]: { title: 'Head Shoulders Bottom', tag: 'head-bottom', isPattern: isHeadBottom },
  },
  createFigure,
})

export const index_chart_head_top = { ...headAndShoulders, isHeadTop }
export const index_chart_head_bottom = { ...headAndShoulders, isHeadBottom }

indexModules.register([T.INDEX_CHART_HEAD_TOP], index_chart_head_top)
indexModules.register([T.INDEX_CHART_HEAD_BOTTOM], index_chart_head_bottom)
