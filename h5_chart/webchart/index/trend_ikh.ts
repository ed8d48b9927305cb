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
import { positionOf } from './shared/series'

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

function visibleCloudParts({ data, settings, panel, firstIndex, lastIndex }: View, yAxisPanel: _PanelParam) {
  const { begin = 0, spanAArr: spanA, spanBArr: spanB } = data
  // Element k of each span belongs to the bar `begin` + k, and is painted in the slot `beginSlot` + k.
  const beginSlot = begin - spanShift(settings)
  // Includes a slot on each side of the view, so that the cloud reaches the edges of the panel.
  const from = Math.max(firstIndex - 1 - beginSlot, 0)
  const to = Math.min(lastIndex + 1 - beginSlot, spanA.length - 1)
  const pointAt = (k: number, price: number) => positionOf({ x: beginSlot + k, y: price }, panel, yAxisPanel)

  let part: CloudPart = { spanA: [], spanB: [] }
  const parts = [part]
  for (let k = from; k <= to; k++) {
    part.spanA.push(pointAt(k, spanA[k]))
    part.spanB.push(pointAt(k, spanB[k]))
    // Where the spans cross before element k + 1, if they do.
    const crossing = k < to && calculateIntersection(spanA[k], spanA[k + 1], spanB[k], spanB[k + 1])
    if (!crossing) continue

    const crossingPoint = pointAt(k + crossing.x, crossing.y)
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
    // The areas of the cloud by their lower edge.
    const aboveSpanA = new Path2D()
    const aboveSpanB = new Path2D()
    for (const part of visibleCloudParts(view, yAxisPanel)) {
      // Compares the second points, because both edges may begin at a crossing. The lower edge has the larger y.
      const isSpanALower = part.spanA[1]?.y > part.spanB[1]?.y
      const area = isSpanALower ? aboveSpanA : aboveSpanB
      area.addPath(outlineOf(part))
    }

    const { senkouSpanA, senkouSpanB } = view.styles
    setContext(ctx, { fillStyle: getFillColorByLineColor(senkouSpanA.lineColor, 30) })
    ctx.fill(aboveSpanA)
    setContext(ctx, { fillStyle: getFillColorByLineColor(senkouSpanB.lineColor, 30) })
    ctx.fill(aboveSpanB)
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
