/**
 * Parabolic SAR: a stop price that follows a trend faster and faster, and moves to the other side
 * when the price crosses it.
 */
import { getElementsFrom } from '../bars/barStore'
import { includeInRange } from '../bars/valueRange'
import { getValueFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { findHighAndLow } from '../profiles/barSpans'
import { indexDataMap } from '../state/engine'
import type { _PanelParam, KLinePoint, Point } from '../state/records'
import { indexNewDataType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { indicator, type Plot } from './shared/indicator'
import { paintIndicatorHandles, slotsBetweenHandles } from './shared/painters'
import { barsInRange, legendValue, positionOf, valueAtBar, valuesInRange } from './shared/series'

interface Settings {
  step: number
  maximum: number
}

interface Trend {
  readonly isUpward: boolean
  /** Index of the bar with which the trend began. */
  readonly startIndex: number
  /** The highest high of an upward trend, or the lowest low of a downward one. */
  extreme: number
  /** The part of the distance to the extreme by which the stop price moves with each bar. */
  factor: number
}

/** Returns the stop price for the bar after `bar`. It never enters the price range of `bar` and `previousBar`. */
function nextStop(stop: number, trend: Trend, bar: KLinePoint, previousBar: KLinePoint): number {
  const projected = stop + trend.factor * (trend.extreme - stop)
  return trend.isUpward ? Math.min(projected, bar.l, previousBar.l) : Math.max(projected, bar.h, previousBar.h)
}

/** Returns the stop price of each bar, newest first. The stop of the newest bar is projected from the bar before it. */
export function calcSAR(bars: readonly KLinePoint[], { step, maximum }: Settings): number[] {
  if (bars.length < 2) return bars.map(({ h }) => h)

  const oldestIndex = bars.length - 1
  const oldestBar = bars[oldestIndex]
  const secondBar = bars[oldestIndex - 1]
  const stops = new Array<number>(bars.length)
  stops[oldestIndex] = oldestBar.h
  // The oldest trend is assumed to be a downward one, with its stop price above the bars.
  let trend: Trend = { isUpward: false, startIndex: oldestIndex, extreme: secondBar.l, factor: step }
  // The stop price of the second bar.
  let stop = Math.max(oldestBar.h, secondBar.h)
  // From the second bar to the one before the newest.
  for (let i = oldestIndex - 1; i > 0; i--) {
    const bar = bars[i]
    const isReversed = trend.isUpward ? stop > bar.l : stop < bar.h
    const isNewExtreme = trend.isUpward ? bar.h > trend.extreme : bar.l < trend.extreme
    if (isReversed) {
      const isUpward = !trend.isUpward
      // The stop moves to the other side of the prices of the ended trend and this bar.
      const { high, low } = findHighAndLow(bars, i, trend.startIndex)
      stop = isUpward ? low : high
      trend = { isUpward, startIndex: i, extreme: isUpward ? bar.h : bar.l, factor: step }
    } else if (isNewExtreme) {
      trend.extreme = trend.isUpward ? bar.h : bar.l
      trend.factor = Math.min(trend.factor + step, maximum)
    }
    stops[i] = stop
    stop = nextStop(stop, trend, bar, bars[i + 1])
  }
  stops[0] = stop
  return stops
}

const dotRadius = ({ wItemRect }: _PanelParam) => Math.min(Math.max(wItemRect / 2, 1), 5)

const circles: Plot<'array'> = {
  series: 'array',

  widen(range, view) {
    for (const value of valuesInRange(view, 'array').values) includeInRange(range, value)
  },

  paint(ctx, view, yAxisPanel) {
    const { obj, styles, panel } = view
    const { lineColor, lineWidth = 1, lineStyle } = styles.line
    setContext(ctx, { strokeStyle: lineColor, lineWidth })
    setLineStyle(ctx, lineStyle, lineWidth)

    const radius = dotRadius(panel)
    const interval = slotsBetweenHandles(panel)
    const handles: Point[] = []
    ctx.beginPath()
    for (const bar of barsInRange(view, 'array')) {
      const { x: barIndex } = bar
      const centre = positionOf(bar, panel, yAxisPanel)
      ctx.moveTo(centre.x + radius, centre.y)
      ctx.arc(centre.x, centre.y, radius, 0, 2 * Math.PI)
      if (barIndex % interval === 0) handles.push(centre)
    }
    ctx.stroke()
    paintIndicatorHandles(ctx, obj, handles)
  },

  hitShapes(view, yAxisPanel) {
    const radius = dotRadius(view.panel)
    // The smallest circles have a hit area that is larger than the circle.
    const size = radius === 1 ? 3 : 2 * radius
    return barsInRange(view, 'array').map((bar) => {
      const { x, y } = positionOf(bar, view.panel, yAxisPanel)
      return { x: x - radius, y: y - radius, width: size, height: size }
    })
  },

  legend: ({ obj, data, styles }, barIndex) => [
    legendValue(obj, valueAtBar(data, 'array', barIndex), styles.line.lineColor),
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
    // With a `begin` above 0, the results don't include the newest bars.
    if (changeType !== indexNewDataType.ADD || !data || data.begin) return

    // The bar that has just closed may have reversed the trend. Its stop price is then on the other side of the price,
    // so it is computed again.
    const bars = getElementsFrom(obj.belong ?? '', 0, barsPerUpdate)
    const stops = calcSAR(bars, getValueFromIndexObj<Settings>(obj) as Settings)
    if (stops.length > 1) data.array[1] = stops[1]
  },
}

indexModules.register([T.INDEX_TREND_SAR], index_trend_sar)
