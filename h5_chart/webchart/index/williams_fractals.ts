/**
 * Fractals: an arrow at each bar whose high is above the highs of the two bars on each side, or whose
 * low is below their lows.
 */
import { getElementsFrom } from '../bars/barStore'
import { includeInRange } from '../bars/valueRange'
import { type IndexModule, indexModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { polylineSegments } from '../paint/segments'
import { indexDataMap, objSelAssistMap } from '../state/engine'
import type { _PanelParam, KLinePoint, Point } from '../state/records'
import { indexNewDataType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { indicator, type Plot, type View } from './shared/indicator'
import { paintIndicatorHandles } from './shared/painters'
import { barsInRange, type IndexBar, legendValue, positionOf, valueAtBar, valuesInRange } from './shared/series'

/** 1 for an arrow that points up, above a high. -1 for one that points down, below a low. */
type Direction = 1 | -1

/**
 * Returns the high or the low of each bar that stands out from its neighbours, and NaN for all other bars. A bar needs
 * two newer and two older bars to stand out.
 */
function fractalsOf(bars: readonly KLinePoint[], direction: Direction): number[] {
  const prices = bars.map(({ h, l }) => (direction === 1 ? h : l))
  return prices.map((price, k) => {
    const neighbours = [prices[k - 2], prices[k - 1], prices[k + 1], prices[k + 2]]
    // A comparison with a missing neighbour is false.
    const standsOut = neighbours.every((neighbour) => direction * price > direction * neighbour)
    return standsOut ? price : Number.NaN
  })
}

/** An arrow: two lines that meet at the tip. */
interface Arrow {
  readonly tip: Point
  readonly left: Point
  readonly right: Point
}

/** Returns the arrow in panel pixels, where y increases downwards. */
function createArrow(fractal: IndexBar, direction: Direction, panel: _PanelParam, yAxisPanel: _PanelParam): Arrow {
  const width = panel.wItemRect
  const distance = Math.max(width, 10)
  const height = Math.max(width / 2, 5)
  const { x, y } = positionOf(fractal, panel, yAxisPanel)
  const tip = { x, y: y - direction * distance }
  const baseY = tip.y + direction * height
  return { tip, left: { x: x - width / 2, y: baseY }, right: { x: x + width / 2, y: baseY } }
}

function arrowPlot<Name extends string>(seriesName: Name, styleName: string, direction: Direction): Plot<Name> {
  function visibleArrows(view: View, yAxisPanel: _PanelParam): Arrow[] {
    const fractals = barsInRange(view, seriesName).filter(({ y }) => Number.isFinite(y))
    return fractals.map((fractal) => createArrow(fractal, direction, view.panel, yAxisPanel))
  }

  return {
    series: seriesName,

    widen(range, view) {
      for (const value of valuesInRange(view, seriesName).values) includeInRange(range, value)
    },

    paint(ctx, view, yAxisPanel) {
      const width = view.panel.wItemRect
      const { lineColor, lineWidth = 1 } = view.styles[styleName]
      const arrows = visibleArrows(view, yAxisPanel)
      setContext(ctx, { strokeStyle: lineColor, lineWidth: Math.min(width, lineWidth) })
      ctx.beginPath()
      for (const { tip, left, right } of arrows) {
        if (width === 1) {
          // Bars that are 1 px wide are too narrow for an arrow.
          ctx.moveTo(tip.x, tip.y)
          ctx.lineTo(tip.x, tip.y + direction)
        } else {
          ctx.moveTo(left.x, left.y)
          ctx.lineTo(tip.x, tip.y)
          ctx.lineTo(right.x, right.y)
        }
      }
      ctx.stroke()
      const tips = arrows.map(({ tip }) => tip)
      paintIndicatorHandles(ctx, view.obj, tips)
    },

    hitShapes(view, yAxisPanel) {
      return visibleArrows(view, yAxisPanel).flatMap(({ tip, left, right }) => polylineSegments([left, tip, right]))
    },

    legend: ({ obj, data, styles }, barIndex) => [
      legendValue(obj, valueAtBar(data, seriesName, barIndex), styles[styleName].lineColor),
    ],
  }
}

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
    if (!data) return
    // `begin` is the index of the newest computed bar. The newest bar of the chart has the index 0.
    const includesNewestBar = !data.begin
    if (!includesNewestBar) {
      baseIndicator.calcNewData?.(obj, changeType, detail)
      return
    }

    if (changeType === indexNewDataType.ADD) {
      for (const series of [data.upList, data.downList]) series.unshift(Number.NaN)
      data.end = (data.end ?? 0) + 1
    }
    // A bar is compared with two bars on each side. So the newest bar can change its own value and the two before it,
    // and these need two older bars.
    const changedCount = 3
    const bars = getElementsFrom(obj.belong ?? '', 0, changedCount + 2)
    data.upList.splice(0, changedCount, ...fractalsOf(bars, 1).slice(0, changedCount))
    data.downList.splice(0, changedCount, ...fractalsOf(bars, -1).slice(0, changedCount))
    delete objSelAssistMap[obj.name]
  },
}

indexModules.register([T.INDEX_WILLIAMS_FRACTALS], index_williams_fractals)
