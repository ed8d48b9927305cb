/** Heiken Ashi: smoothed candles over the bars. Each candle opens in the middle of the previous one's body. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { includeInRange } from '../bars/valueRange'
import { indexModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, KLinePoint, Point } from '../state/records'
import type { IndexStyleItem } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { previousValuesOf, recursiveSeries } from './shared/averages'
import { indicator, type Plot, type View } from './shared/indicator'
import { paintIndicatorHandles, slotsBetweenHandles } from './shared/painters'
import { barsInRange, legendValue, valueAtBar } from './shared/series'

interface Candle extends Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'> {
  /** Index of the candle's bar. */
  readonly x: number
}

function candlesInView(view: View): Candle[] {
  const { begin = 0, highs, lows, closes } = view.data
  return barsInRange(view, 'opens').map(({ x, y: open }) => {
    const k = x - begin
    return { x, o: open, h: highs[k], l: lows[k], c: closes[k] }
  })
}

/** Paints candles in one colour. Returns the positions of the handles that a selected indicator shows. */
export function drawCandle(
  ctx: CanvasRenderingContext2D,
  candles: readonly Candle[],
  colour: string,
  panel: _PanelParam,
  yAxisPanel: _PanelParam,
): Point[] {
  const width = panel.wItemRect
  const interval = slotsBetweenHandles(panel)
  const handles: Point[] = []
  setContext(ctx, { fillStyle: colour })
  for (const candle of candles) {
    const x = getXValueByIdx(candle.x, panel)
    const high = getYaxisValue(candle.h, yAxisPanel)
    const low = getYaxisValue(candle.l, yAxisPanel)
    // In pixels, y increases downwards, so `low` is greater than `high`.
    ctx.fillRect(x - 0.5, high, 1, low - high)

    const open = getYaxisValue(candle.o, yAxisPanel)
    const close = getYaxisValue(candle.c, yAxisPanel)
    const bodyHeight = Math.max(Math.abs(open - close), 1)
    // A candle that is 1 px wide has no room for a body that is wider than its wick.
    if (width !== 1) ctx.fillRect(x - width / 2, Math.min(open, close), width, bodyHeight)
    if (candle.x % interval === 0) handles.push({ x, y: (open + close) / 2 })
  }
  return handles
}

const candles: Plot<'opens'> = {
  series: 'opens',

  widen(range, view) {
    for (const { h, l } of candlesInView(view)) {
      includeInRange(range, h)
      includeInRange(range, l)
    }
  },

  paint(ctx, view, yAxisPanel) {
    const { obj, panel, styles } = view
    const visibleCandles = candlesInView(view)
    const rising = visibleCandles.filter(({ o, c }) => o < c)
    const falling = visibleCandles.filter(({ o, c }) => o >= c)
    const risingHandles = drawCandle(ctx, rising, styles.up.lineColor, panel, yAxisPanel)
    const fallingHandles = drawCandle(ctx, falling, styles.down.lineColor, panel, yAxisPanel)
    paintIndicatorHandles(ctx, obj, [...risingHandles, ...fallingHandles])
  },

  hitShapes(view, yAxisPanel) {
    const width = view.panel.wItemRect
    return candlesInView(view).map(({ x, h, l }) => {
      const high = getYaxisValue(h, yAxisPanel)
      const low = getYaxisValue(l, yAxisPanel)
      return { x: getXValueByIdx(x, view.panel) - width / 2, y: high, width, height: low - high }
    })
  },

  legend({ obj, data, styles }, barIndex) {
    const entry = (seriesName: string, { lineColor }: IndexStyleItem) =>
      legendValue(obj, valueAtBar(data, seriesName, barIndex), lineColor)
    const { up, down } = styles
    return [entry('opens', up), entry('highs', up), entry('lows', down), entry('closes', down)]
  },
}

export const index_extend_heiken_ashi = indicator({
  compute(bars, _settings: object, candleBeforeBars) {
    // All lists are newest first. `candleBeforeBars` is only given for a live update, where `bars` is the newest bar.
    const closes = bars.map(({ o, h, l, c }, k) => {
      // The oldest candle has the open and the close of its bar.
      const isOldestCandle = !candleBeforeBars && k === bars.length - 1
      return isOldestCandle ? c : (o + h + l + c) / 4
    })
    // For each candle, the close of the candle before it.
    const previousCloses = previousValuesOf(closes, candleBeforeBars?.closes)
    const openAt = (k: number, previousOpen: number | undefined) =>
      previousOpen === undefined ? bars[k].o : (previousOpen + previousCloses[k]) / 2
    const opens = recursiveSeries(bars.length, openAt, candleBeforeBars?.opens)
    return {
      opens,
      highs: opens.map((open, k) => Math.max(bars[k].h, open, closes[k])),
      lows: opens.map((open, k) => Math.min(bars[k].l, open, closes[k])),
      closes,
    }
  },
  barsPerUpdate: () => 1,
  title: () => 'HA',
  plots: [candles],
})

indexModules.register([T.INDEX_EXTEND_HEIKEN_ASHI], index_extend_heiken_ashi)
