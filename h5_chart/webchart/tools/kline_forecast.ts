/** The candle forecast: a line that the user draws into the future, with random candles along the line. */
import { panelScale } from '../axes/panelScale'
import { getValueByY } from '../axes/priceScale'
import { getXaxisIdx } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { drawToolModules } from '../objects/kinds'
import { colorFrom16toRgba, webchart_getColorOpacity } from '../paint/colours'
import { _check_isMouseOnLine, type HitRect, hitTestObject, isOnShape, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { placedPoints } from '../paint/primitives'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfTimeRange } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { type ForecastCandle, type ForecastLeg, fitLeg } from './shared/forecastCandles'
import { polylineSegments, strokePath } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface ForecastOptions {
  riseSolidColor: string
  riseFrameColor: string
  fallSolidColor: string
  fallFrameColor: string
  middleLineColor: string
  /** The opacity of the candles in percent. It is multiplied by the opacity of each colour. */
  opacity: number
  /**
   * The legs of the line, with their candles. A saved leg that begins and ends in the same time
   * slot may have no candles.
   */
  kLineStep?: Partial<ForecastLeg>[]
  /** The period for which the candles were created. */
  period?: string
}

type Forecast = Drawing<ForecastOptions>

/** Returns the average difference between the high and the low of the newest bars. */
function averageBarRange(panel: _PanelParam): number {
  const bars = barsOfPanel(panel).slice(0, 100)
  return bars.reduce((sum, { h, l }) => sum + h - l, 0) / Math.max(bars.length, 1)
}

const hasCandles = (leg: Partial<ForecastLeg> | undefined): leg is ForecastLeg => leg?.kLineArr !== undefined
/** Whether a leg has all its fields. Some are missing in charts that were saved by older releases. */
const isComplete = ({ a, kLineArr }: ForecastLeg): boolean => a !== undefined && kLineArr[0]?.bo !== undefined

/**
 * Fits the legs to the current points, and stores them in the drawing. Reuses stored legs whose length
 * and prices haven't changed.
 */
function updateLegs(drawing: Forecast, legPoints: readonly DrawPoint[], panel: _PanelParam): ForecastLeg[] {
  const { period } = webChart_GetMainPanelByPanel(panel) ?? panel
  const storedLegs = drawing.period === period ? drawing.kLineStep : undefined
  const priceAt = ({ y }: Point) => Number(getValueByY(y, panel))
  const legs = legPoints.slice(1).map((legEnd, i) => {
    const legStart = legPoints[i]
    const slotCount = Math.round(Math.abs(legEnd.x - legStart.x) / panel.wItem) + 1
    const legShape = { n: slotCount, startYprice: priceAt(legStart), endYprice: priceAt(legEnd) }
    const storedLeg = storedLegs?.[i]
    if (hasCandles(storedLeg) && isComplete(storedLeg) && storedLeg.kLineArr.length === slotCount - 1) {
      if (storedLeg.startYprice === legShape.startYprice && storedLeg.endYprice === legShape.endYprice) return storedLeg
    }
    const previousLeg = hasCandles(storedLeg) ? storedLeg : { ...legShape, kLineArr: [], Bh: averageBarRange(panel) }
    const xIdx = getXaxisIdx(legStart.x, panel).idx
    return fitLeg(
      previousLeg,
      { ...legShape, start: { ...legStart, xIdx }, end: { ...legEnd }, endIndex: i + 1 },
      Math.random,
    )
  })
  Object.assign(drawing, { kLineStep: legs, period })
  return legs
}

interface PlacedCandle {
  readonly candle: ForecastCandle
  readonly x: number
  /** The y positions of the high, of the top and the bottom of the body, and of the low. */
  readonly yPositions: readonly [high: number, top: number, bottom: number, low: number]
}

/** Returns the visible candles with their positions in px. */
function placeCandles(legs: readonly ForecastLeg[], legPoints: readonly Point[], panel: _PanelParam): PlacedCandle[] {
  const { y } = panelScale(panel)
  const { wItem, width } = panel
  const candles = legs.flatMap(({ kLineArr }, i) => {
    const xStep = legPoints[i + 1].x < legPoints[i].x ? -wItem : wItem
    return kLineArr.map((candle, k): PlacedCandle => {
      const { o, h, l, c } = candle
      return { candle, x: legPoints[i].x + k * xStep, yPositions: [y(h), y(Math.max(o, c)), y(Math.min(o, c)), y(l)] }
    })
  })
  return candles.filter(({ x }) => x > -wItem && x < width + wItem)
}

function paintCandles(ctx: Context, drawing: Forecast, bodyWidth: number, candles: readonly PlacedCandle[]): void {
  const withOpacity = (colour: string) =>
    colorFrom16toRgba(colour, (webchart_getColorOpacity(colour) * Number(drawing.opacity)) / 100)
  const { riseSolidColor, riseFrameColor, fallSolidColor, fallFrameColor, middleLineColor } = drawing
  const isRising = ({ candle: { o, c } }: PlacedCandle) => c > o
  const candleGroups = [
    { bars: candles.filter(isRising), solid: riseSolidColor, frame: riseFrameColor },
    { bars: candles.filter((candle) => !isRising(candle)), solid: fallSolidColor, frame: fallFrameColor },
  ]
  ctx.setLineDash([])
  for (const { bars, solid, frame } of candleGroups) {
    setContext(ctx, { fillStyle: withOpacity(solid), strokeStyle: withOpacity(frame), lineWidth: 1 })
    for (const { x, yPositions } of bars) {
      const [, top, bottom] = yPositions
      ctx.fillRect(x - bodyWidth / 2, top, bodyWidth, bottom - top)
      ctx.strokeRect(x - bodyWidth / 2, top, bodyWidth, bottom - top)
    }
  }
  setContext(ctx, { fillStyle: withOpacity(middleLineColor) })
  for (const { x, yPositions } of candles) {
    const [high, top, bottom, low] = yPositions
    ctx.fillRect(x - 0.5, high, 1, top - high)
    ctx.fillRect(x - 0.5, bottom, 1, low - bottom)
  }
}

/** Maximum horizontal distance in px at which a touch hits a wick. */
const wickTolerance = 3

export class DrawTools_kLineForecast extends Chart_DrawTools_common_channel<ForecastOptions> {
  readonly bounds = boundsOfTimeRange

  protected render(ctx: Context, drawing: Forecast, panel: _PanelParam): void {
    const legPoints = placedPoints(drawing)
    const candles = placeCandles(updateLegs(drawing, legPoints, panel), legPoints, panel)
    paintCandles(ctx, drawing, panel.wItemRect, candles)
    strokePath(ctx, { lineColor: '#787b86', lineWidth: 1, lineStyle: drawing.lineStyle }, legPoints)
    this.drawTools_create_channel_point(legPoints)
    const bodyTolerance = panel.wItemRect
    setHitShapes(
      drawing,
      candles.flatMap(({ x, yPositions: [high, top, bottom, low] }): HitRect[] => [
        { x: x - bodyTolerance, y: top, width: 2 * bodyTolerance, height: bottom - top },
        { x: x - wickTolerance, y: high, width: 2 * wickTolerance, height: low - high },
      ]),
    )
  }

  isMouseIn(x: number, y: number, drawing: Forecast): boolean {
    const { points, assistSelect, lineWidth } = drawing
    const isOnBody = () =>
      polylineSegments(points).some(([p1, p2]) =>
        _check_isMouseOnLine(x, y, p1.x, p1.y, p2.x, p2.y, lineWidth ?? 0, 2),
      ) || (assistSelect as HitRect[]).some((part) => isOnShape(x, y, part))
    return this.mouse_isIn_point(x, y, drawing) || hitTestObject(x, y, drawing, [], isOnBody)
  }
}

export const drawTools_kLineForecast = new DrawTools_kLineForecast()
drawToolModules.register([webChart_ToolType.GHOST_FEED], drawTools_kLineForecast)
