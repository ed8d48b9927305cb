/** The candle forecast: a line that the user draws into the future, with random candles along the line. */
import { panelScale } from '../axes/panelScale'
import { getValueByY } from '../axes/priceScale'
import { getXaxisIdx } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { drawToolModules } from '../objects/kinds'
import { colorFrom16toRgba, webchart_getColorOpacity } from '../paint/colours'
import { type HitRect, hitTestObject, isOnShape, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { placedPoints } from '../paint/primitives'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfTimeRange } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { type ForecastLeg, fitLeg, type LegShape } from './shared/forecastCandles'
import { isNearPolyline, neighbours, strokePath } from './shared/strokes'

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

/** Returns the average difference between the high and the low of the newest 100 bars. */
function averageBarRange(panel: _PanelParam): number {
  const bars = barsOfPanel(panel).slice(0, 100)
  return bars.reduce((sum, { h, l }) => sum + h - l, 0) / Math.max(bars.length, 1)
}

/** Fits the legs to the current points, and stores them in the drawing. */
function updateLegs(drawing: Forecast, legPoints: readonly DrawPoint[], panel: _PanelParam): ForecastLeg[] {
  const { period } = webChart_GetMainPanelByPanel(panel) ?? panel
  // Candles that were created for another period don't fit the bars.
  const storedLegs = drawing.period === period ? drawing.kLineStep : undefined
  const legs = neighbours(legPoints).map(([start, end], i) =>
    updateLeg(legWithCandles(storedLegs?.[i]), { start, end, endIndex: i + 1 }, panel),
  )
  Object.assign(drawing, { kLineStep: legs, period })
  return legs
}

type LegPoints = Pick<ForecastLeg, 'start' | 'end' | 'endIndex'>

/** Returns the leg between two points: the stored leg if its length and prices haven't changed, otherwise a new one. */
function updateLeg(storedLeg: ForecastLeg | undefined, legPoints: LegPoints, panel: _PanelParam): ForecastLeg {
  const { start, end, endIndex } = legPoints
  const shape = legShapeBetween(start, end, panel)
  if (storedLeg && hasShape(storedLeg, shape)) return storedLeg

  // `xIdx` is the slot of the start, and `endIndex` the index of the end among the points of the drawing.
  const { idx: xIdx } = getXaxisIdx(start.x, panel)
  const position = { ...shape, start: { ...start, xIdx }, end: { ...end }, endIndex }
  return fitLeg(storedLeg ?? emptyLeg(shape, panel), position, Math.random)
}

function legShapeBetween(start: Point, end: Point, panel: _PanelParam): LegShape {
  const slotDistance = Math.round(Math.abs(end.x - start.x) / panel.wItem)
  const startYprice = Number(getValueByY(start.y, panel))
  const endYprice = Number(getValueByY(end.y, panel))
  return { n: slotDistance + 1, startYprice, endYprice }
}

const legWithCandles = (leg?: Partial<ForecastLeg>): ForecastLeg | undefined =>
  leg?.kLineArr === undefined ? undefined : (leg as ForecastLeg)

/** Returns a leg without candles, so that `fitLeg` creates all of them. `Bh` is the size of a candle. */
const emptyLeg = (shape: LegShape, panel: _PanelParam) => ({ ...shape, kLineArr: [], Bh: averageBarRange(panel) })

function hasShape(leg: ForecastLeg, { n: slotCount, startYprice, endYprice }: LegShape): boolean {
  // Some fields are missing in charts that were saved by older releases.
  const isComplete = leg.a !== undefined && leg.kLineArr[0]?.bo !== undefined
  // The last slot of a leg has no candle.
  const hasSameLength = leg.kLineArr.length === slotCount - 1
  return isComplete && hasSameLength && leg.startYprice === startYprice && leg.endYprice === endYprice
}

/** The position of a candle in px. */
interface PlacedCandle {
  readonly isRising: boolean
  readonly x: number
  readonly highY: number
  readonly bodyTop: number
  readonly bodyBottom: number
  readonly lowY: number
}

/** Returns the positions of the visible candles. */
function placeCandles(legs: readonly ForecastLeg[], legPoints: readonly Point[], panel: _PanelParam): PlacedCandle[] {
  const { y: yOfPrice } = panelScale(panel)
  const { wItem, width } = panel
  const placedCandles: PlacedCandle[] = []
  for (const [i, { kLineArr: candles }] of legs.entries()) {
    const startX = legPoints[i].x
    const xStep = legPoints[i + 1].x < startX ? -wItem : wItem
    for (const [k, { o, h, l, c }] of candles.entries()) {
      const x = startX + k * xStep
      const isVisible = x > -wItem && x < width + wItem
      if (!isVisible) continue
      const bodyTop = yOfPrice(Math.max(o, c))
      const bodyBottom = yOfPrice(Math.min(o, c))
      placedCandles.push({ isRising: c > o, x, highY: yOfPrice(h), bodyTop, bodyBottom, lowY: yOfPrice(l) })
    }
  }
  return placedCandles
}

function paintCandles(ctx: Context, drawing: Forecast, bodyWidth: number, candles: readonly PlacedCandle[]): void {
  const withOpacity = (colour: string) =>
    colorFrom16toRgba(colour, (webchart_getColorOpacity(colour) * Number(drawing.opacity)) / 100)
  const paintBodies = (bodies: readonly PlacedCandle[], fillColour: string, frameColour: string) => {
    setContext(ctx, { fillStyle: withOpacity(fillColour), strokeStyle: withOpacity(frameColour), lineWidth: 1 })
    for (const { x, bodyTop, bodyBottom } of bodies) {
      ctx.fillRect(x - bodyWidth / 2, bodyTop, bodyWidth, bodyBottom - bodyTop)
      ctx.strokeRect(x - bodyWidth / 2, bodyTop, bodyWidth, bodyBottom - bodyTop)
    }
  }

  ctx.setLineDash([])
  const risingCandles = candles.filter(({ isRising }) => isRising)
  const otherCandles = candles.filter(({ isRising }) => !isRising)
  paintBodies(risingCandles, drawing.riseSolidColor, drawing.riseFrameColor)
  paintBodies(otherCandles, drawing.fallSolidColor, drawing.fallFrameColor)

  setContext(ctx, { fillStyle: withOpacity(drawing.middleLineColor) })
  for (const { x, highY, bodyTop, bodyBottom, lowY } of candles) {
    ctx.fillRect(x - 0.5, highY, 1, bodyTop - highY)
    ctx.fillRect(x - 0.5, bodyBottom, 1, lowY - bodyBottom)
  }
}

/** Legs with more candles are painted as a line. On a period much shorter than their own, they would have millions. */
const maxCandles = 5000

const isAnyLegTooLong = (legPoints: readonly Point[], { wItem }: _PanelParam): boolean =>
  neighbours(legPoints).some(([start, end]) => Math.abs(end.x - start.x) > maxCandles * wItem)

/** Maximum horizontal distance in px at which a touch hits a wick. */
const wickTolerance = 3

export class DrawTools_kLineForecast extends Chart_DrawTools_common_channel<ForecastOptions> {
  readonly bounds = boundsOfTimeRange

  protected render(ctx: Context, drawing: Forecast, panel: _PanelParam): void {
    const legPoints = placedPoints(drawing)
    const legs = isAnyLegTooLong(legPoints, panel) ? [] : updateLegs(drawing, legPoints, panel)
    const candles = placeCandles(legs, legPoints, panel)
    paintCandles(ctx, drawing, panel.wItemRect, candles)
    strokePath(ctx, { lineColor: '#787b86', lineWidth: 1, lineStyle: drawing.lineStyle }, legPoints)
    this.drawTools_create_channel_point(legPoints)

    // Measured from the centre of a candle, so that a touch hits a body within twice its width.
    const bodyTolerance = panel.wItemRect
    const hitRects = candles.flatMap(({ x, highY, bodyTop, bodyBottom, lowY }): HitRect[] => [
      { x: x - bodyTolerance, y: bodyTop, width: 2 * bodyTolerance, height: bodyBottom - bodyTop },
      { x: x - wickTolerance, y: highY, width: 2 * wickTolerance, height: lowY - highY },
    ])
    setHitShapes(drawing, hitRects)
  }

  isMouseIn(x: number, y: number, drawing: Forecast): boolean {
    if (this.mouse_isIn_point(x, y, drawing)) return true
    const isOnLine = () => isNearPolyline(x, y, drawing.points, (drawing.lineWidth ?? 0) + 2)
    const isOnCandle = () => (drawing.assistSelect as HitRect[]).some((rect) => isOnShape(x, y, rect))
    // Without handles (`[]`), because they have been tested above. After a hit, a drag moves the whole drawing.
    return hitTestObject(x, y, drawing, [], () => isOnLine() || isOnCandle())
  }
}

export const drawTools_kLineForecast = new DrawTools_kLineForecast()
drawToolModules.register([webChart_ToolType.GHOST_FEED], drawTools_kLineForecast)
