/**
 * Fractals: an arrow at each bar whose high is above the highs of the two bars on each side, or whose
 * low is below their lows.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { getElementsFrom } from '../bars/barStore'
import { includeInRange } from '../bars/valueRange'
import { type IndexModule, indexModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import { indexDataMap, objSelAssistMap } from '../state/engine'
import type { _PanelParam, KLinePoint, Point } from '../state/records'
import { indexNewDataType, webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { indicator, type Plot, type View } from './shared/indicator'
import { legendValue } from './shared/series'

/** 1 for an arrow that points up, above a high. -1 for one that points down, below a low. */
type Direction = 1 | -1

/**
 * Returns the high or the low of each bar that stands out from its neighbours, and NaN for all other bars. A bar needs
 * two newer and two older bars to stand out.
 */
function fractalsOf(bars: readonly KLinePoint[], direction: Direction): number[] {
  const prices = bars.map(({ h, l }) => (direction === 1 ? h : l))
  const standsOut = (k: number) =>
    [k - 2, k - 1, k + 1, k + 2].every((neighbour) => direction * prices[k] > direction * prices[neighbour])
  return prices.map((price, k) => (standsOut(k) ? price : Number.NaN))
}

interface Arrow {
  readonly tip: Point
  readonly wings: readonly [Point, Point]
}

function createArrows(view: View, seriesName: string, direction: Direction, yAxisPanel: _PanelParam): Arrow[] {
  const { data, panel, firstIndex, lastIndex } = view
  const { begin = 0 } = data
  const width = panel.wItemRect
  const from = Math.max(firstIndex, begin)
  const values: number[] = data[seriesName].slice(from - begin, Math.max(lastIndex + 1 - begin, 0))
  return values.flatMap((value, k) => {
    if (!Number.isFinite(value)) return []
    const x = getXValueByIdx(from + k, panel)
    const tip = { x, y: getYaxisValue(value, yAxisPanel) - direction * Math.max(width, 10) }
    const wingY = tip.y + direction * Math.max(width / 2, 5)
    return { tip, wings: [x - width / 2, x + width / 2].map((wingX) => ({ x: wingX, y: wingY })) as [Point, Point] }
  })
}

const arrowPlot = <Name extends string>(seriesName: Name, styleName: string, direction: Direction): Plot<Name> => ({
  series: seriesName,

  widen(range, { data, firstIndex, lastIndex }) {
    const { begin = 0 } = data
    for (const value of data[seriesName].slice(Math.max(firstIndex - begin, 0), Math.max(lastIndex + 1 - begin, 0))) {
      includeInRange(range, value)
    }
  },

  paint(ctx, view, yAxisPanel) {
    const { obj, panel, styles } = view
    const width = panel.wItemRect
    const { lineColor, lineWidth = 1 } = styles[styleName]
    const visibleArrows = createArrows(view, seriesName, direction, yAxisPanel)
    setContext(ctx, { strokeStyle: lineColor, lineWidth: Math.min(width, lineWidth) })
    ctx.beginPath()
    for (const { tip, wings } of visibleArrows) {
      // If bars are 1 px wide, a short line replaces the arrow.
      const [from, to] = width === 1 ? [tip, { x: tip.x, y: tip.y + direction }] : wings
      ctx.moveTo(from.x, from.y)
      if (width !== 1) ctx.lineTo(tip.x, tip.y)
      ctx.lineTo(to.x, to.y)
    }
    ctx.stroke()
    if (obj.status !== webChart_DrawObjStatus.be_selected) return
    for (const { tip } of visibleArrows) _draw_single_inflection_point(ctx, obj, tip.x, tip.y)
  },

  hitShapes: (view, yAxisPanel) =>
    createArrows(view, seriesName, direction, yAxisPanel).flatMap(({ tip, wings }) => wings.map((wing) => [tip, wing])),

  legend: ({ obj, data, styles }, index) => [
    legendValue(obj, data[seriesName]?.[index - (data.begin ?? 0)], styles[styleName].lineColor),
  ],
})

const baseIndicator = indicator({
  compute: (bars) => (bars.length < 5 ? undefined : { upList: fractalsOf(bars, 1), downList: fractalsOf(bars, -1) }),
  barsPerUpdate: () => 5,
  title: () => 'Fractals',
  plots: [arrowPlot('upList', 'valueUp', 1), arrowPlot('downList', 'valueDown', -1)],
})

export const index_williams_fractals: IndexModule = {
  ...baseIndicator,
  calcNewData(obj, changeType, detail) {
    const data = indexDataMap[obj.name]
    if (data?.begin) {
      baseIndicator.calcNewData?.(obj, changeType, detail)
      return
    }
    if (!data) return
    // The newest bar decides whether the second bar before it is a fractal.
    const bars = getElementsFrom(obj.belong ?? '', 0, 5)
    const isNewBar = changeType === indexNewDataType.ADD
    for (const [list, direction] of [
      [data.upList, 1],
      [data.downList, -1],
    ] as const) {
      list.splice(0, isNewBar ? 2 : 3, ...fractalsOf(bars, direction).slice(0, 3))
    }
    if (isNewBar) data.end = (data.end ?? 0) + 1
    delete objSelAssistMap[obj.name]
  },
}

indexModules.register([T.INDEX_WILLIAMS_FRACTALS], index_williams_fractals)
