/**
 * Ichimoku: the middle of the price range over three periods, two of them drawn ahead as spans with a cloud between, and the
 * closes drawn behind.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { indexModules } from '../objects/kinds'
import { getFillColorByLineColor } from '../paint/colours'
import { setContext } from '../paint/lineStyle'
import type { KLinePoint, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { rangesOf } from './shared/extremes'
import { indicator, type Plot } from './shared/indicator'
import { line } from './shared/lines'

interface Settings {
  tenkanSen: number
  kijunSen: number
  senkouSpanB: number
}

/** For each bar the middle between the highest high and the lowest low of the period that ends with it. */
export function getMiddlestList(bars: readonly KLinePoint[], period: number): number[] {
  const { highs, lows } = rangesOf(bars, period)
  return highs.map((high, k) => (high + lows[k]) / 2)
}

/** How far on the way from one bar to the next two lines cross, if they do. */
export function calculateIntersection(a1: number, a2: number, b1: number, b2: number): Point | undefined {
  const closing = a1 - a2 - (b1 - b2)
  const x = (a1 - b1) / closing
  return closing !== 0 && x >= 0 && x <= 1 ? { x, y: a1 + x * (a2 - a1) } : undefined
}

const ahead = ({ kijunSen }: Readonly<Record<string, number>>) => kijunSen

/** Fills what lies between the spans, in the colour of the one that is the lower. */
const cloud: Plot<'spanAArr'> = {
  series: 'spanAArr',
  widen() {},
  shapes: () => [],
  legend: () => [],

  paint(ctx, { data, settings, styles, panel, firstIndex, lastIndex }, scalePanel) {
    const { begin = 0, spanAArr: spanA, spanBArr: spanB } = data
    const shift = ahead(settings)
    const from = Math.max(firstIndex + shift - 1 - begin, 0)
    const to = Math.min(lastIndex + shift + 1 - begin, spanA.length - 1)
    const placeOf = (k: number, price: number): Point => ({
      x: getXValueByIdx(begin + k - shift, panel),
      y: getYaxisValue(price, scalePanel),
    })
    const regions = { spanA: new Path2D(), spanB: new Path2D() }
    let [upper, lower]: [Point[], Point[]] = [[], []]
    const close = () => {
      const region = upper[1]?.y > lower[1]?.y ? regions.spanA : regions.spanB
      const path = new Path2D()
      for (const { x, y } of [...upper, ...lower.reverse()]) path.lineTo(x, y)
      path.closePath()
      region.addPath(path)
    }
    for (let k = from; k <= to; k++) {
      upper.push(placeOf(k, spanA[k]))
      lower.push(placeOf(k, spanB[k]))
      const crossing = k < to && calculateIntersection(spanA[k], spanA[k + 1], spanB[k], spanB[k + 1])
      if (!crossing) continue
      const place = placeOf(k + crossing.x, crossing.y)
      upper.push(place)
      lower.push(place)
      close()
      upper = [place]
      lower = [place]
    }
    close()
    for (const [region, style] of [
      [regions.spanA, styles.senkouSpanA],
      [regions.spanB, styles.senkouSpanB],
    ] as const) {
      setContext(ctx, { fillStyle: getFillColorByLineColor(style.lineColor, 30) })
      ctx.fill(region)
    }
  },
}

const inPlace = { shift: () => 0 }
const tenkan = line('tenkanArr', 'tenkanSen', inPlace)
const kijun = line('kijunArr', 'kijunSen', inPlace)
const chikou = line('chikouArr', 'chikouSpan', { shift: (settings) => -ahead(settings) })
const spanA = line('spanAArr', 'senkouSpanA', { shift: ahead })
const spanB = line('spanBArr', 'senkouSpanB', { shift: ahead })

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
  reach: ({ tenkanSen, kijunSen, senkouSpanB }) => Math.max(tenkanSen, kijunSen, senkouSpanB),
  title: ({ tenkanSen, kijunSen, senkouSpanB }) => `IKH(${tenkanSen}, ${kijunSen}, ${senkouSpanB})`,
  plots: [cloud, tenkan, kijun, chikou, spanA, spanB],
  legend: [chikou, tenkan, kijun, spanA, spanB],
})

indexModules.register([T.INDEX_TREND_IKH], index_trend_ikh)
