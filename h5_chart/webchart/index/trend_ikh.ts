/**
 * Ichimoku: lines through the middle of the recent price range, for three periods. Two of the lines (the spans) are
 * moved into the future, with a cloud between them. The line of the closes is moved into the past.
 */
import { indexModules } from '../objects/kinds'
import { getFillColorByLineColor } from '../paint/colours'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, KLinePoint, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { slidingRanges } from './shared/extremes'
import { indicator, type Plot, type View } from './shared/indicator'
import { line } from './shared/lines'
import { positionOf, valuesInRange } from './shared/series'

interface Settings {
  tenkanSen: number
  kijunSen: number
  senkouSpanB: number
}

/** Returns for each bar the middle between the highest high and the lowest low of the last `period` bars. */
export function getMiddlestList(bars: readonly KLinePoint[], period: number): number[] {
  const { highs, lows } = slidingRanges(bars, period)
  return highs.map((high, k) => (high + lows[k]) / 2)
}

/**
 * Returns where two lines cross between one bar and the next, with x as a fraction of a slot, or
 * undefined if they don't cross.
 */
export function calculateIntersection(aStartY: number, aEndY: number, bStartY: number, bEndY: number) {
  // By how much line A falls more than line B.
  const slopeDifference = aStartY - aEndY - (bStartY - bEndY)
  if (slopeDifference === 0) return undefined
  const x = (aStartY - bStartY) / slopeDifference
  const isBetweenBars = x >= 0 && x <= 1
  return isBetweenBars ? { x, y: aStartY + x * (aEndY - aStartY) } : undefined
}

const spanShift = ({ kijunSen }: Readonly<Record<string, number>>) => kijunSen

/** A part of the cloud, up to the next crossing of its edges. Both edges have the same number of points. */
interface CloudPart {
  readonly spanA: Point[]
  readonly spanB: Point[]
}

/** Returns the values of both spans in the visible slots, and the slot in which the first values are painted. */
function visibleSpans({ data, settings, firstIndex, lastIndex }: View) {
  const shift = spanShift(settings)
  // Includes a slot on each side of the view, so that the cloud reaches the edges of the panel.
  const range = { data, firstIndex: firstIndex - 1 + shift, lastIndex: lastIndex + 1 + shift }
  const { beginIndex, values: pricesA } = valuesInRange(range, 'spanAArr')
  const { values: pricesB } = valuesInRange(range, 'spanBArr')
  return { firstSlot: beginIndex - shift, pricesA, pricesB }
}

function visibleCloudParts(view: View, yAxisPanel: _PanelParam): CloudPart[] {
  const { firstSlot, pricesA, pricesB } = visibleSpans(view)
  const pointAt = (slot: number, price: number) => positionOf({ x: slot, y: price }, view.panel, yAxisPanel)

  let part: CloudPart = { spanA: [], spanB: [] }
  const parts = [part]
  for (let k = 0; k < pricesA.length; k++) {
    const slot = firstSlot + k
    part.spanA.push(pointAt(slot, pricesA[k]))
    part.spanB.push(pointAt(slot, pricesB[k]))
    // Undefined if the spans don't cross before the next slot, or if this is the last one.
    const crossing = calculateIntersection(pricesA[k], pricesA[k + 1], pricesB[k], pricesB[k + 1])
    if (!crossing) continue

    const crossingPoint = pointAt(slot + crossing.x, crossing.y)
    part.spanA.push(crossingPoint)
    part.spanB.push(crossingPoint)
    part = { spanA: [crossingPoint], spanB: [crossingPoint] }
    parts.push(part)
  }
  return parts
}

function outlineOf({ spanA, spanB }: CloudPart): Path2D {
  const outline = new Path2D()
  for (const { x, y } of spanA) outline.lineTo(x, y)
  for (const { x, y } of [...spanB].reverse()) outline.lineTo(x, y)
  outline.closePath()
  return outline
}

/** Fills the cloud between senkou span A and senkou span B, in the colour of the lower span. */
const cloud: Plot<'spanAArr'> = {
  series: 'spanAArr',
  widen() {},
  hitShapes: () => [],
  legend: () => [],

  paint(ctx, view, yAxisPanel) {
    // The parts of the cloud in which span A is the lower edge, and those in which span B is.
    const cloudOverA = new Path2D()
    const cloudOverB = new Path2D()
    for (const part of visibleCloudParts(view, yAxisPanel)) {
      // The larger y is further down. Compares the second points, because both edges may begin at a crossing.
      const isSpanALower = part.spanA[1]?.y > part.spanB[1]?.y
      if (isSpanALower) cloudOverA.addPath(outlineOf(part))
      else cloudOverB.addPath(outlineOf(part))
    }

    const { senkouSpanA, senkouSpanB } = view.styles
    setContext(ctx, { fillStyle: getFillColorByLineColor(senkouSpanA.lineColor, 30) })
    ctx.fill(cloudOverA)
    setContext(ctx, { fillStyle: getFillColorByLineColor(senkouSpanB.lineColor, 30) })
    ctx.fill(cloudOverB)
  },
}

const unshifted = { shift: () => 0 }
const tenkan = line('tenkanArr', 'tenkanSen', unshifted)
const kijun = line('kijunArr', 'kijunSen', unshifted)
const chikou = line('chikouArr', 'chikouSpan', { shift: (settings) => -spanShift(settings) })
const spanA = line('spanAArr', 'senkouSpanA', { shift: spanShift })
const spanB = line('spanBArr', 'senkouSpanB', { shift: spanShift })

export const index_trend_ikh = indicator({
  compute(bars, { tenkanSen, kijunSen, senkouSpanB }: Settings) {
    const tenkanArr = getMiddlestList(bars, tenkanSen)
    const kijunArr = getMiddlestList(bars, kijunSen)
    return {
      chikouArr: bars.map(({ c }) => c),
      tenkanArr,
      kijunArr,
      spanAArr: tenkanArr.map((middle, k) => (middle + kijunArr[k]) / 2),
      spanBArr: getMiddlestList(bars, senkouSpanB),
    }
  },
  barsPerUpdate: ({ tenkanSen, kijunSen, senkouSpanB }) => Math.max(tenkanSen, kijunSen, senkouSpanB),
  title: ({ tenkanSen, kijunSen, senkouSpanB }) => `IKH(${tenkanSen}, ${kijunSen}, ${senkouSpanB})`,
  plots: [cloud, tenkan, kijun, chikou, spanA, spanB],
  legend: [chikou, tenkan, kijun, spanA, spanB],
})

indexModules.register([T.INDEX_TREND_IKH], index_trend_ikh)
