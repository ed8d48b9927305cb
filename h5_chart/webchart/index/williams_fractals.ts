/** Fractals: an arrow where a bar's high stands above those of two bars on each side, or its low below them. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { getElementsFrom } from '../bars/barStore'
import { widenRange } from '../bars/valueRange'
import { type IndexModule, indexModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import { indexDataMap, objSelAssistMap } from '../state/engine'
import type { _PanelParam, KLinePoint, Point } from '../state/records'
import { indexNewDataType, webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { indicator, type Plot, type View } from './shared/indicator'
import { legendValue } from './shared/series'

/** 1 points up from a high, -1 down from a low. */
type Direction = 1 | -1

/** The highs, or the lows, of the bars that stand out; NaN for all others. Each needs two newer and two older bars. */
function fractals(bars: readonly KLinePoint[], direction: Direction): number[] {
  const prices = bars.map(({ h, l }) => (direction === 1 ? h : l))
  const standsOut = (k: number) =>
    [k - 2, k - 1, k + 1, k + 2].every((other) => direction * prices[k] > direction * prices[other])
  return prices.map((price, k) => (standsOut(k) ? price : Number.NaN))
}

interface Arrow {
  readonly tip: Point
  readonly wings: readonly [Point, Point]
}

function arrows(view: View, series: string, direction: Direction, scalePanel: _PanelParam): Arrow[] {
  const { data, panel, firstIndex, lastIndex } = view
  const { begin = 0 } = data
  const width = panel.wItemRect
  const from = Math.max(firstIndex, begin)
  const values: number[] = data[series].slice(from - begin, Math.max(lastIndex + 1 - begin, 0))
  return values.flatMap((value, k) => {
    if (!Number.isFinite(value)) return []
    const x = getXValueByIdx(from + k, panel)
    const tip = { x, y: getYaxisValue(value, scalePanel) - direction * Math.max(width, 10) }
    const wingY = tip.y + direction * Math.max(width / 2, 5)
    return { tip, wings: [x - width / 2, x + width / 2].map((wingX) => ({ x: wingX, y: wingY })) as [Point, Point] }
  })
}

const marks = <Name extends string>(series: Name, style: string, direction: Direction): Plot<Name> => ({
  series,

  widen(range, { data, firstIndex, lastIndex }) {
    const { begin = 0 } = data
    for (const value of data[series].slice(Math.max(firstIndex - begin, 0), Math.max(lastIndex + 1 - begin, 0))) {
      widenRange(range, value)
    }
  },

  paint(ctx, view, scalePanel) {
    const { obj, panel, styles } = view
    const width = panel.wItemRect
    const { lineColor, lineWidth = 1 } = styles[style]
    const all = arrows(view, series, direction, scalePanel)
    setContext(ctx, { strokeStyle: lineColor, lineWidth: Math.min(width, lineWidth) })
    ctx.beginPath()
    for (const { tip, wings } of all) {
      // On the thinnest bars a short stroke stands for the arrow.
      const [from, to] = width === 1 ? [tip, { x: tip.x, y: tip.y + direction }] : wings
      ctx.moveTo(from.x, from.y)
      if (width !== 1) ctx.lineTo(tip.x, tip.y)
      ctx.lineTo(to.x, to.y)
    }
    ctx.stroke()
    if (obj.status !== webChart_DrawObjStatus.be_selected) return
    for (const { tip } of all) _draw_single_inflection_point(ctx, obj, tip.x, tip.y)
  },

  shapes: (view, scalePanel) =>
    arrows(view, series, direction, scalePanel).flatMap(({ tip, wings }) => wings.map((wing) => [tip, wing])),

  legend: ({ obj, data, styles }, index) => [
    legendValue(obj, data[series]?.[index - (data.begin ?? 0)], styles[style].lineColor),
  ],
})

const module = indicator({
  compute: (bars) => (bars.length < 5 ? undefined : { upList: fractals(bars, 1), downList: fractals(bars, -1) }),
  reach: () => 5,
  title: () => 'Fractals',
  plots: [marks('upList', 'valueUp', 1), marks('downList', 'valueDown', -1)],
})

export const index_williams_fractals: IndexModule = {
  ...module,
  calcNewData(obj, type, detail) {
    const data = indexDataMap[obj.name]
    if (data?.begin) {
      module.calcNewData?.(obj, type, detail)
      return
    }
    if (!data) return
    // The newest bar decides whether the one two bars before it stands out.
    const bars = getElementsFrom(obj.belong ?? '', 0, 5)
    const isNew = type === indexNewDataType.ADD
    for (const [list, direction] of [
      [data.upList, 1],
      [data.downList, -1],
    ] as const) {
      list.splice(0, isNew ? 2 : 3, ...fractals(bars, direction).slice(0, 3))
    }
    if (isNew) data.end = (data.end ?? 0) + 1
    delete objSelAssistMap[obj.name]
  },
}

indexModules.register([T.INDEX_WILLIAMS_FRACTALS], index_williams_fractals)
