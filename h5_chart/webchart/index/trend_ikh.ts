/**
 * Ichimoku: lines through the middle of the recent price range, for three periods. Two of the lines (the spans) are
 * moved into the future, with a cloud between them. The line of the closes is moved into the past.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { indexModules } from '../objects/kinds'
import { getFillColorByLineColor } from '../paint/colours'
import { setContext } from '../paint/lineStyle'
import type { KLinePoint, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { slidingRanges } from './shared/extremes'
import { indicator, type Plot } from './shared/indicator'
import { line } from './shared/lines'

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
export function calculateIntersection(
  aStartY: number,
  aEndY: number,
  bStartY: number,
  bEndY: number,
): Point | undefined {
  const slopeDifference = aStartY - aEndY - (bStartY - bEndY)
  const x = (aStartY - bStartY) / slopeDifference
  return slopeDifference !== 0 && x >= 0 && x <= 1 ? { x, y: aStartY + x * (aEndY - aStartY) } : undefined
}

const spanShift = ({ kijunSen }: Readonly<Record<string, number>>) => kijunSen

/** Fills the cloud between senkou span A and senkou span B, in the colour of the lower span. */
const cloud: Plot<'spanAArr'> = {
  series: 'spanAArr',
  widen() {},
  hitShapes: () => [],
  legend: () => [],

  paint(ctx, { data, settings, styles, panel, firstIndex, lastIndex }, yAxisPanel) {
    const { begin = 0, spanAArr: spanA, spanBArr: spanB } = data
    const shift = spanShift(settings)
    const from = Math.max(firstIndex + shift - 1 - begin, 0)
    const to = Math.min(lastIndex + shift + 1 - begin, spanA.length - 1)
    const positionOf = (k: number, price: number): Point => ({
      x: getXValueByIdx(begin + k - shift, panel),
      y: getYaxisValue(price, yAxisPanel),
    })
    const regions = { spanA: new Path2D(), spanB: new Path2D() }
    let [spanAPoints, spanBPoints]: [Point[], Point[]] = [[], []]
    const closeRegion = () => {
      const region = spanAPoints[1]?.y > spanBPoints[1]?.y ? regions.spanA : regions.spanB
      const outline = new Path2D()
      for (const { x, y } of [...spanAPoints, ...spanBPoints.reverse()]) outline.lineTo(x, y)
      outline.closePath()
      region.addPath(outline)
    }
    for (let k = from; k <= to; k++) {
      spanAPoints.push(positionOf(k, spanA[k]))
      spanBPoints.push(positionOf(k, spanB[k]))
      const crossing = k < to && calculateIntersection(spanA[k], spanA[k + 1], spanB[k], spanB[k + 1])
      if (!crossing) continue
      const crossingPoint = positionOf(k + crossing.x, crossing.y)
      spanAPoints.push(crossingPoint)
      spanBPoints.push(crossingPoint)
      closeRegion()
      spanAPoints = [crossingPoint]
      spanBPoints = [crossingPoint]
    }
    closeRegion()
    for (const [region, style] of [
      [regions.spanA, styles.senkouSpanA],
      [regions.spanB, styles.senkouSpanB],
    ] as const) {
      setContext(ctx, { fillStyle: getFillColorByLineColor(style.lineColor, 30) })
      ctx.fill(region)
    }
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
