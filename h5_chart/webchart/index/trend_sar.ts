/**
 * Parabolic SAR: a stop price that follows a trend faster and faster, and moves to the other side
 * when the price crosses it.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { getElementsFrom } from '../bars/barStore'
import { includeInRange } from '../bars/valueRange'
import { getValueFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import { indexDataMap } from '../state/engine'
import type { _PanelParam, KLinePoint } from '../state/records'
import { indexNewDataType, webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { indicator, type Plot, type View } from './shared/indicator'
import { slotsBetweenHandles } from './shared/painters'
import { legendValue } from './shared/series'

interface Settings {
  step: number
  maximum: number
}

/** Returns the stop price of each bar, newest first. The stop of the newest bar is projected from the bar before it. */
export function calcSAR(bars: readonly KLinePoint[], { step, maximum }: Settings): number[] {
  const oldestIndex = bars.length - 1
  if (oldestIndex < 0) return []
  const sar = new Array<number>(bars.length)
  sar[oldestIndex] = bars[oldestIndex].h
  if (oldestIndex === 0) return sar
  sar[oldestIndex - 1] = Math.max(bars[oldestIndex].h, bars[oldestIndex - 1].h)

  let isLong = false
  let factor = step
  let extreme = bars[oldestIndex - 1].l
  let lastTurnIndex = oldestIndex
  for (let i = oldestIndex - 1; i > 0; i--) {
    const { h, l } = bars[i]
    if (isLong ? sar[i] > l : sar[i] < h) {
      isLong = !isLong
      const trendBars = bars.slice(i, lastTurnIndex + 1)
      sar[i] = isLong ? Math.min(...trendBars.map((bar) => bar.l)) : Math.max(...trendBars.map((bar) => bar.h))
      extreme = isLong ? h : l
      factor = step
      lastTurnIndex = i
    } else if (isLong ? h > extreme : l < extreme) {
      extreme = isLong ? h : l
      factor = Math.min(factor + step, maximum)
    }
    const projected = sar[i] + factor * (extreme - sar[i])
    // The stop never enters the range of the last two bars.
    const previousBar = bars[i + 1]
    sar[i - 1] = isLong ? Math.min(projected, l, previousBar.l) : Math.max(projected, h, previousBar.h)
  }
  return sar
}

const dotRadius = ({ wItemRect }: _PanelParam) => Math.min(Math.max(wItemRect / 2, 1), 5)

function visiblePositions({ data, panel, firstIndex, lastIndex }: View, yAxisPanel: _PanelParam) {
  const { begin = 0, array: stopPrices } = data
  const from = Math.max(firstIndex, begin)
  const values: number[] = stopPrices.slice(from - begin, Math.max(lastIndex + 1 - begin, 0))
  return values.map((value, k) => ({
    index: from + k,
    x: getXValueByIdx(from + k, panel),
    y: getYaxisValue(value, yAxisPanel),
  }))
}

const circles: Plot<'array'> = {
  series: 'array',

  widen(range, { data, firstIndex, lastIndex }) {
    const { begin = 0, array: stopPrices } = data
    for (const value of stopPrices.slice(Math.max(firstIndex - begin, 0), Math.max(lastIndex + 1 - begin, 0))) {
      includeInRange(range, value)
    }
  },

  paint(ctx, view, yAxisPanel) {
    const { obj, panel, styles } = view
    const { lineColor, lineWidth = 1, lineStyle } = styles.line
    const radius = dotRadius(panel)
    const positions = visiblePositions(view, yAxisPanel)
    setContext(ctx, { strokeStyle: lineColor, lineWidth })
    setLineStyle(ctx, lineStyle, lineWidth)
    ctx.beginPath()
    for (const { x, y } of positions) {
      ctx.moveTo(x + radius, y)
      ctx.arc(x, y, radius, 0, 2 * Math.PI)
    }
    ctx.stroke()
    if (obj.status !== webChart_DrawObjStatus.be_selected) return
    const interval = slotsBetweenHandles(panel)
    for (const { index, x, y } of positions) if (index % interval === 0) _draw_single_inflection_point(ctx, obj, x, y)
  },

  hitShapes(view, yAxisPanel) {
    const radius = dotRadius(view.panel)
    // The smallest circles have a hit area that is larger than the circle.
    const size = radius === 1 ? 3 : 2 * radius
    return visiblePositions(view, yAxisPanel).map(({ x, y }) => ({
      x: x - radius,
      y: y - radius,
      width: size,
      height: size,
    }))
  },

  legend: ({ obj, data, styles }, index) => [
    legendValue(obj, data.array?.[index - (data.begin ?? 0)], styles.line.lineColor),
  ],
}

/** Number of newest bars from which a live update computes the stop prices. */
const barsPerUpdate = 100

const baseIndicator = indicator({
  compute: (bars, settings: Settings) => ({ array: calcSAR(bars, settings) }),
  barsPerUpdate: () => barsPerUpdate,
  title: ({ step, maximum }) => `SAR(${step},${maximum})`,
  plots: [circles],
})

export const index_trend_sar: IndexModule = {
  ...baseIndicator,
  calcNewData(obj, changeType, detail) {
    baseIndicator.calcNewData?.(obj, changeType, detail)
    const data = indexDataMap[obj.name]
    if (changeType !== indexNewDataType.ADD || !data || data.begin) return
    // The bar that has just closed may have reversed the trend. Its stop price is then on the other side of the price,
    // so it is computed again.
    const stops = calcSAR(
      getElementsFrom(obj.belong ?? '', 0, barsPerUpdate),
      getValueFromIndexObj<Settings>(obj) as Settings,
    )
    data.array.splice(1, 1, ...stops.slice(1, 2))
  },
}

indexModules.register([T.INDEX_TREND_SAR], index_trend_sar)
