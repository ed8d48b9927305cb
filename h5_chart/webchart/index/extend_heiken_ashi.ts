/** Heiken Ashi: smoothed candles over the bars. Each candle opens in the middle of the previous one's body. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { includeInRange } from '../bars/valueRange'
import { indexModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { _PanelParam, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recursiveSeries } from './shared/averages'
import { indicator, type Plot, type View } from './shared/indicator'
import { slotsBetweenHandles } from './shared/painters'
import { legendValue } from './shared/series'

interface Candle {
  /** Index of the candle's bar. */
  readonly x: number
  readonly o: number
  readonly h: number
  readonly l: number
  readonly c: number
}

function candlesInView({ data, firstIndex, lastIndex }: View): Candle[] {
  const { begin = 0, opens, highs, lows, closes } = data
  const from = Math.max(firstIndex - begin, 0)
  return opens.slice(from, Math.max(lastIndex + 1 - begin, 0)).map((o: number, i: number) => {
    const k = from + i
    return { x: begin + k, o, h: highs[k], l: lows[k], c: closes[k] }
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
  for (const { x: index, o, h, l, c } of candles) {
    const x = getXValueByIdx(index, panel)
    const [open, high, low, close] = [o, h, l, c].map((price) => getYaxisValue(price, yAxisPanel))
    ctx.fillRect(x - 0.5, high, 1, low - high)
    if (width !== 1) ctx.fillRect(x - width / 2, Math.min(open, close), width, Math.max(Math.abs(open - close), 1))
    if (index % interval === 0) handles.push({ x, y: (open + close) / 2 })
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
    const handles = [
      ...drawCandle(
        ctx,
        visibleCandles.filter(({ o, c }) => o < c),
        styles.up.lineColor,
        panel,
        yAxisPanel,
      ),
      ...drawCandle(
        ctx,
        visibleCandles.filter(({ o, c }) => o >= c),
        styles.down.lineColor,
        panel,
        yAxisPanel,
      ),
    ]
    if (obj.status !== webChart_DrawObjStatus.be_selected) return
    for (const { x, y } of handles) _draw_single_inflection_point(ctx, obj, x, y)
  },

  hitShapes(view, yAxisPanel) {
    const { wItemRect: width } = view.panel
    return candlesInView(view).map(({ x, h, l }) => {
      const [high, low] = [h, l].map((price) => getYaxisValue(price, yAxisPanel))
      return { x: getXValueByIdx(x, view.panel) - width / 2, y: high, width, height: low - high }
    })
  },

  legend: ({ obj, data, styles }, index) =>
    [
      ['opens', 'up'],
      ['highs', 'up'],
      ['lows', 'down'],
      ['closes', 'down'],
    ].map(([series, style]) => legendValue(obj, data[series]?.[index - (data.begin ?? 0)], styles[style].lineColor)),
}

export const index_extend_heiken_ashi = indicator({
  compute(bars, _settings: object, previous) {
    // The opens and closes of the candles are averages. Only the oldest candle has those of its bar.
    const oldestIndex = previous ? -1 : bars.length - 1
    const closes = bars.map(({ o, h, l, c }, k) => (k === oldestIndex ? c : (o + h + l + c) / 4))
    const opens = recursiveSeries(
      bars.length,
      (k, lastOpen) => (lastOpen === undefined ? bars[k].o : (lastOpen + (previous?.closes ?? closes[k + 1])) / 2),
      previous?.opens,
    )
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
