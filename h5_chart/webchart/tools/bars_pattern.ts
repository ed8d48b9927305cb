/**
 * The bars pattern: a copy of a run of bars, which the user lays elsewhere on the chart, stretched, mirrored or flipped, to see a
 * past movement once more. Two taps choose the run; then the points are the corners of the copy, at its oldest and newest bar.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { crispPen } from '../paint/crispLines'
import { editGraph } from '../paint/dragStep'
import { plotArea } from '../paint/geometry'
import { type HitSegment, recordHits } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, DrawPoint, KLinePoint, Point } from '../state/records'
import { barsPatternMode as Mode } from '../vocabulary/drawToolOptions'
import { webChart_DrawObjStatus, webChart_LineType, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { spanBetween } from './shared/barRanges'
import { boundsOfTimes } from './shared/bounds'
import { uprightAt } from './shared/rangeParts'
import { legsOf, strokePath, strokeSegments } from './shared/strokes'

type Prices = Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'>

/** The place of a copied bar between the corners: 0 at the first, 1 at the second. */
interface CopiedBar {
  readonly xRatio: number
  readonly yTopR: number
  readonly yBottomR: number
  /** px where it was when the copy was taken, for other readers of stored charts. */
  x?: number
  yTop?: number
  yBottom?: number
}

interface PatternOptions {
  /** `barsPatternMode` */
  mode: number
  mirror: boolean
  overturn: boolean
  /** What of the two the corners already show. */
  alreadyMirror: boolean
  alreadyOverturn: boolean
  /** The chosen bars, newest first. They stay as they were. */
  kLineData?: KLinePoint[]
  /** Emptied when the mode changes. */
  barsInfo?: CopiedBar[]
}

type Pattern = Drawing<PatternOptions>

/** Which prices of a bar a mode copies. */
const ends: Readonly<Record<number, (bar: Prices) => readonly [top: number, bottom: number]>> = {
  [Mode.HIGH_LOW]: ({ h, l }) => [h, l],
  [Mode.OPEN_CLOSE]: ({ o, c }) => [o, c],
  [Mode.CLOSE]: ({ c }) => [c, c],
  [Mode.OPEN]: ({ o }) => [o, o],
  [Mode.HIGH]: ({ h }) => [h, h],
  [Mode.LOW]: ({ l }) => [l, l],
  [Mode.HALF_HIGH_LOW]: ({ h, l }) => [(h + l) / 2, (h + l) / 2],
}

/**
 * The shape of a run, newest bar first, and the change in price from its first corner to its second. The bars stand evenly
 * apart, also where the market was closed between them. What has no extent lies at the first corner.
 */
export function shapeOf(bars: readonly Prices[], mode: number): { change: number; shape: CopiedBar[] } {
  const pairs = bars.map(ends[mode] ?? ends[Mode.HIGH_LOW])
  const last = pairs.length - 1
  const [start] = pairs[last]
  const change = pairs[0][1] - start
  const share = (price: number) => (change === 0 ? 0 : (price - start) / change)
  const shape = pairs.map(([top, bottom], i) => ({
    xRatio: last === 0 ? 0 : 1 - i / last,
    yTopR: share(top),
    yBottomR: share(bottom),
  }))
  return { change, shape }
}

const guide = { lineColor: '#adb1b9', lineWidth: 1, lineStyle: webChart_LineType.SOLID }
/** px between the chosen bars and their copy. */
const raised = 40

/** The ends of the run that two points choose, oldest bar first, in the pixels of the panel. */
function runBetween([p1, p2]: readonly Point[], panel: _PanelParam) {
  const { newest, oldest } = spanBetween(p1, p2, panel) ?? { newest: 0, oldest: 0 }
  return [oldest, newest].map((index) => {
    const { h, l } = barsOfPanel(panel)[index]
    const [high, low] = [h, l].map((price) => getYaxisValue(price, panel) - raised)
    return { x: getXValueByIdx(index, panel), high, low }
  })
}

const isOnBars = ({ panel_type }: _PanelParam): boolean => panel_type === webChartPanelType.main

function paintChoice(ctx: CanvasRenderingContext2D, points: readonly Point[], panel: _PanelParam): void {
  const newest = getXValueByIdx(0, panel)
  const { bottom } = plotArea(panel)
  strokeSegments(
    ctx,
    guide,
    points.map(({ x }) => uprightAt(Math.min(x, newest), 0, bottom)),
  )
  if (!isOnBars(panel)) return
  const [left, right] = runBetween(points, panel)
  strokePath(ctx, guide, [
    { x: left.x, y: left.high },
    { x: right.x, y: right.high },
  ])
}

/** Measures the copy, and gives it the height that the run has on the chart. */
function takeShape(drawing: Pattern, panel: _PanelParam): CopiedBar[] {
  const [first, second] = drawing.points
  if (!drawing.kLineData?.length) {
    const { newest, oldest } = spanBetween(first, second, panel) ?? { newest: 0, oldest: 0 }
    drawing.kLineData = barsOfPanel(panel)
      .slice(newest, oldest + 1)
      .map((bar) => ({ ...bar }))
  }
  const { change, shape } = shapeOf(drawing.kLineData, drawing.mode)
  const price = Number(first.yPrice) + (drawing.alreadyMirror ? -change : change)
  Object.assign(second, { yPrice: price.toFixed(panel.y_axis.precision), y: getYaxisValue(price, panel) })
  drawing.barsInfo = shape
  return shape
}

/** Switching one of them on or off exchanges the corners once. */
function turnOver(drawing: Pattern): void {
  const { points, mirror, overturn } = drawing
  const exchange = (fields: readonly (keyof DrawPoint)[]) => {
    const [first, second] = points.map((point) => Object.fromEntries(fields.map((field) => [field, point[field]])))
    Object.assign(points[0], second)
    Object.assign(points[1], first)
  }
  if (mirror !== drawing.alreadyMirror) exchange(['y', 'yPrice'])
  if (overturn !== drawing.alreadyOverturn) exchange(['x', 't', 'xIdx'])
  Object.assign(drawing, { alreadyMirror: mirror, alreadyOverturn: overturn })
}

const placesOf = ([first, second]: readonly Point[], shape: readonly CopiedBar[]) => {
  const [width, height] = [second.x - first.x, second.y - first.y]
  return shape.map(({ xRatio, yTopR, yBottomR }) => ({
    x: first.x + xRatio * width,
    yTop: first.y + yTopR * height,
    yBottom: first.y + yBottomR * height,
  }))
}

/** The copied bars as strokes, or the line through them. */
function linesOf({ points, mode }: Pattern, shape: readonly CopiedBar[]): HitSegment[] {
  const strokes = placesOf(points, shape).map(({ x, yTop, yBottom }) =>
    // A bar that closed where it opened still shows.
    uprightAt(x, yTop, Math.abs(yBottom - yTop) < 1 ? yTop + 1 : yBottom),
  )
  const isLine = mode !== Mode.HIGH_LOW && mode !== Mode.OPEN_CLOSE && strokes.length > 1
  return isLine ? legsOf(strokes.map(([top]) => top)) : strokes
}

export const bars_pattern: DrawTool<PatternOptions> = {
  bounds: boundsOfTimes,
  draw(ctx, drawing, panel) {
    const { points, status, lineColor } = drawing
    recordHits(drawing, [])
    if (status === webChart_DrawObjStatus.new_one) {
      paintChoice(ctx, points, panel)
    } else if (isOnBars(panel)) {
      const shape = drawing.barsInfo?.length ? drawing.barsInfo : takeShape(drawing, panel)
      turnOver(drawing)
      if (shape[0]?.yTop === undefined) {
        for (const [i, place] of placesOf(points, shape).entries()) Object.assign(shape[i], place)
      }
      const lines = linesOf(drawing, shape)
      const pen = crispPen(ctx, 3)
      setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: pen.lineWidth })
      ctx.beginPath()
      for (const [from, to] of lines) {
        const isUpright = from.x === to.x
        ctx.moveTo(isUpright ? pen.at(from.x) : from.x, from.y)
        ctx.lineTo(isUpright ? pen.at(to.x) : to.x, to.y)
      }
      ctx.stroke()
      recordHits(drawing, lines)
    }
    _draw_all_inflextion_point(ctx, drawing)
  },

  /** A corner that is dragged stays on its side of the other one. */
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
    const { points, edit_status: held, overturn } = drawing
    editGraph(ctx, drawing, panel, xOffset, yOffset, () => {
      const [first, second] = points
      const slot = overturn ? -panel.wItem : panel.wItem
      const isMoved = xOffset !== 0 || yOffset !== 0
      if (isMoved && (second.x - first.x) / slot < 1) {
        if (held === 0) first.x = second.x - slot
        if (held === 1) second.x = first.x + slot
      }
      this.draw(ctx, drawing, panel)
    })
  },

  /** The copy begins above the run. Points are display pixels here. */
  drawFinish(drawing, panel) {
    if (!isOnBars(panel)) return
    const places = drawing.points.map(({ x, y }) => ({ x: x - panel.x, y }))
    const [left, right] = runBetween(places, panel)
    const corners = [
      { x: left.x, y: left.high },
      { x: right.x, y: right.low },
    ]
    drawing.points = corners.map(({ x, y }) => ({ x: x + panel.x, y: y + panel.y, ing: 1 }))
  },
}

drawToolModules.register([webChart_ToolType.BARS_PATTERN], bars_pattern)
