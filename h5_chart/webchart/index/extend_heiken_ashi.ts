/** Heiken Ashi: smoothed candles over the bars. Each opens in the middle of the one before. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { widenRange } from '../bars/valueRange'
import { indexModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { _PanelParam, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recurrence } from './shared/averages'
import { indicator, type Plot, type View } from './shared/indicator'
import { handleStep } from './shared/painters'
import { legendValue } from './shared/series'

interface Candle {
  /** The index of its bar. */
  readonly x: number
  readonly o: number
  readonly h: number
  readonly l: number
  readonly c: number
}

function visibleCandles({ data, firstIndex, lastIndex }: View): Candle[] {
  const { begin = 0, opens, highs, lows, closes } = data
  const from = Math.max(firstIndex - begin, 0)
  return opens.slice(from, Math.max(lastIndex + 1 - begin, 0)).map((o: number, i: number) => {
    const k = from + i
    return { x: begin + k, o, h: highs[k], l: lows[k], c: closes[k] }
  })
}

/** Paints candles in one colour and returns the places of the selection's handles. */
export function drawCandle(
  ctx: CanvasRenderingContext2D,
  list: readonly Candle[],
  colour: string,
  panel: _PanelParam,
  scalePanel: _PanelParam,
): Point[] {
  const width = panel.wItemRect
  const step = handleStep(panel)
  const handles: Point[] = []
  setContext(ctx, { fillStyle: colour })
  for (const { x: index, o, h, l, c } of list) {
    const x = getXValueByIdx(index, panel)
    const [open, high, low, close] = [o, h, l, c].map((price) => getYaxisValue(price, scalePanel))
    ctx.fillRect(x - 0.5, high, 1, low - high)
    if (width !== 1) ctx.fillRect(x - width / 2, Math.min(open, close), width, Math.max(Math.abs(open - close), 1))
    if (index % step === 0) handles.push({ x, y: (open + close) / 2 })
  }
  return handles
}

const candles: Plot<'opens'> = {
  series: 'opens',

  widen(range, view) {
    for (const { h, l } of visibleCandles(view)) {
      widenRange(range, h)
      widenRange(range, l)
    }
  },

  paint(ctx, view, scalePanel) {
    const { obj, panel, styles } = view
    const all = visibleCandles(view)
    const handles = [
      ...drawCandle(
        ctx,
        all.filter(({ o, c }) => o < c),
        styles.up.lineColor,
        panel,
        scalePanel,
      ),
      ...drawCandle(
        ctx,
        all.filter(({ o, c }) => o >= c),
        styles.down.lineColor,
        panel,
        scalePanel,
      ),
    ]
    if (obj.status !== webChart_DrawObjStatus.be_selected) return
    for (const { x, y } of handles) _draw_single_inflection_point(ctx, obj, x, y)
  },

  shapes(view, scalePanel) {
    const { wItemRect: width } = view.panel
    return visibleCandles(view).map(({ x, h, l }) => {
      const [high, low] = [h, l].map((price) => getYaxisValue(price, scalePanel))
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
    // The oldest candle is the bar itself.
    const oldest = previous ? -1 : bars.length - 1
    const closes = bars.map(({ o, h, l, c }, k) => (k === oldest ? c : (o + h + l + c) / 4))
    const opens = recurrence(
      bars.length,
      (k, before) => (before === undefined ? bars[k].o : (before + (previous?.closes ?? closes[k + 1])) / 2),
      previous?.opens,
    )
    return {
      opens,
      highs: opens.map((open, k) => Math.max(bars[k].h, open, closes[k])),
      lows: opens.map((open, k) => Math.min(bars[k].l, open, closes[k])),
      closes,
    }
  },
  reach: () => 1,
  title: () => 'HA',
  plots: [candles],
})

indexModules.register([T.INDEX_EXTEND_HEIKEN_ASHI], index_extend_heiken_ashi)
