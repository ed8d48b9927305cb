/** The candle forecast: a path into the future that the user sketches, with candles around it as if the market had taken it. */
import { panelScale } from '../axes/panelScale'
import { getValueByY } from '../axes/priceScale'
import { getXaxisIdx } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { drawToolModules } from '../objects/kinds'
import { colorFrom16toRgba, webchart_getColorOpacity } from '../paint/colours'
import { _check_isMouseOnLine, type HitRect, isOnShape, isTaken, recordHits } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { placedPoints } from '../paint/primitives'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfTimes } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { type ForecastCandle, type ForecastLeg, fitLeg } from './shared/forecastCandles'
import { legsOf, strokePath } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface ForecastOptions {
  riseSolidColor: string
  riseFrameColor: string
  fallSolidColor: string
  fallFrameColor: string
  middleLineColor: string
  /** Percent, on top of each colour's own. */
  opacity: number
  /** The candles, and the period for which they were made. A stored leg within one slot may have none. */
  kLineStep?: Partial<ForecastLeg>[]
  period?: string
}

type Forecast = Drawing<ForecastOptions>

/** The mean height of the newest bars. */
function sizeOfBars(panel: _PanelParam): number {
  const bars = barsOfPanel(panel).slice(0, 100)
  return bars.reduce((sum, { h, l }) => sum + h - l, 0) / Math.max(bars.length, 1)
}

const hasCandles = (leg: Partial<ForecastLeg> | undefined): leg is ForecastLeg => leg?.kLineArr !== undefined
/** Charts from before legs were stored whole have no line. */
const isWhole = ({ a, kLineArr }: ForecastLeg): boolean => a !== undefined && kLineArr[0]?.bo !== undefined

/** The legs as the points lie now. Those that haven't moved stay the same. */
function bringUpToDate(drawing: Forecast, path: readonly DrawPoint[], panel: _PanelParam): ForecastLeg[] {
  const { period } = webChart_GetMainPanelByPanel(panel) ?? panel
  const known = drawing.period === period ? drawing.kLineStep : undefined
  const priceAt = ({ y }: Point) => Number(getValueByY(y, panel))
  const legs = path.slice(1).map((to, i) => {
    const from = path[i]
    const n = Math.round(Math.abs(to.x - from.x) / panel.wItem) + 1
    const place = { n, startYprice: priceAt(from), endYprice: priceAt(to) }
    const stored = known?.[i]
    if (hasCandles(stored) && isWhole(stored) && stored.kLineArr.length === n - 1) {
      if (stored.startYprice === place.startYprice && stored.endYprice === place.endYprice) return stored
    }
    const leg = hasCandles(stored) ? stored : { ...place, kLineArr: [], Bh: sizeOfBars(panel) }
    const xIdx = getXaxisIdx(from.x, panel).idx
    return fitLeg(leg, { ...place, start: { ...from, xIdx }, end: { ...to }, endIndex: i + 1 }, Math.random)
  })
  Object.assign(drawing, { kLineStep: legs, period })
  return legs
}

interface PlacedCandle {
  readonly candle: ForecastCandle
  readonly x: number
  /** Rows of the high, of the body's ends, and of the low. */
  readonly rows: readonly [high: number, top: number, bottom: number, low: number]
}

function placeCandles(legs: readonly ForecastLeg[], path: readonly Point[], panel: _PanelParam): PlacedCandle[] {
  const { y } = panelScale(panel)
  const { wItem, width } = panel
  const candles = legs.flatMap(({ kLineArr }, i) => {
    const step = path[i + 1].x < path[i].x ? -wItem : wItem
    return kLineArr.map((candle, k): PlacedCandle => {
      const { o, h, l, c } = candle
      return { candle, x: path[i].x + k * step, rows: [y(h), y(Math.max(o, c)), y(Math.min(o, c)), y(l)] }
    })
  })
  return candles.filter(({ x }) => x > -wItem && x < width + wItem)
}

function paintCandles(ctx: Context, drawing: Forecast, bodyWidth: number, candles: readonly PlacedCandle[]): void {
  const fade = (colour: string) =>
    colorFrom16toRgba(colour, (webchart_getColorOpacity(colour) * Number(drawing.opacity)) / 100)
  const { riseSolidColor, riseFrameColor, fallSolidColor, fallFrameColor, middleLineColor } = drawing
  const isRising = ({ candle: { o, c } }: PlacedCandle) => c > o
  const groups = [
    { bars: candles.filter(isRising), solid: riseSolidColor, frame: riseFrameColor },
    { bars: candles.filter((candle) => !isRising(candle)), solid: fallSolidColor, frame: fallFrameColor },
  ]
  ctx.setLineDash([])
  for (const { bars, solid, frame } of groups) {
    setContext(ctx, { fillStyle: fade(solid), strokeStyle: fade(frame), lineWidth: 1 })
    for (const { x, rows } of bars) {
      const [, top, bottom] = rows
      ctx.fillRect(x - bodyWidth / 2, top, bodyWidth, bottom - top)
      ctx.strokeRect(x - bodyWidth / 2, top, bodyWidth, bottom - top)
    }
  }
  setContext(ctx, { fillStyle: fade(middleLineColor) })
  for (const { x, rows } of candles) {
    const [high, top, bottom, low] = rows
    ctx.fillRect(x - 0.5, high, 1, top - high)
    ctx.fillRect(x - 0.5, bottom, 1, low - bottom)
  }
}

/** px to either side of a wick. */
const wickReach = 3

export class DrawTools_kLineForecast extends Chart_DrawTools_common_channel<ForecastOptions> {
  readonly bounds = boundsOfTimes

  protected render(ctx: Context, drawing: Forecast, panel: _PanelParam): void {
    const path = placedPoints(drawing)
    const candles = placeCandles(bringUpToDate(drawing, path, panel), path, panel)
    paintCandles(ctx, drawing, panel.wItemRect, candles)
    strokePath(ctx, { lineColor: '#787b86', lineWidth: 1, lineStyle: drawing.lineStyle }, path)
    this.drawTools_create_channel_point(path)
    const half = panel.wItemRect
    recordHits(
      drawing,
      candles.flatMap(({ x, rows: [high, top, bottom, low] }): HitRect[] => [
        { x: x - half, y: top, width: 2 * half, height: bottom - top },
        { x: x - wickReach, y: high, width: 2 * wickReach, height: low - high },
      ]),
    )
  }

  isMouseIn(x: number, y: number, drawing: Forecast): boolean {
    const { points, assistSelect, lineWidth } = drawing
    const isOnBody = () =>
      legsOf(points).some(([p1, p2]) => _check_isMouseOnLine(x, y, p1.x, p1.y, p2.x, p2.y, lineWidth ?? 0, 2)) ||
      (assistSelect as HitRect[]).some((part) => isOnShape(x, y, part))
    return this.mouse_isIn_point(x, y, drawing) || isTaken(x, y, drawing, [], isOnBody)
  }
}

export const drawTools_kLineForecast = new DrawTools_kLineForecast()
drawToolModules.register([webChart_ToolType.GHOST_FEED], drawTools_kLineForecast)
