/**
 * The Fibonacci wedge: arcs around point 1, between the lines to points 2 and 3. Points 2 and 3 have the same distance
 * from point 1: if the user drags one of them, the other one follows.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Arc, type HitRect, isMouseIn, isMouseInArc, lineTolerance, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  boundsOfCircles,
  type FibonacciOptions,
  labelWidth,
  paintTrendLine,
  visibleLevelsOf,
  writeLabel,
} from './shared/fibonacci'
import type { Level } from './shared/levels'
import { fillCurve, strokeCurve } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface WedgeOptions extends FibonacciOptions {
  /** Whether each arc is labelled with its ratio. */
  showHorizontalPosition: boolean
}

/** Space in px between an arc and its label. */
const labelGap = 5

const angleOf = (centre: Point, { x, y }: Point): number => Math.atan2(y - centre.y, x - centre.x)
const distanceOf = (centre: Point, { x, y }: Point): number => Math.hypot(x - centre.x, y - centre.y)

/**
 * Returns the point of a circle in the direction of `target`. The point is moved along the circle so that its x is at
 * the centre of the nearest slot. The centre of the circle must be at the centre of a slot, too.
 */
export function circlePointAtSlot(centre: Point, radius: number, target: Point, slotWidth: number): Point {
  const angle = angleOf(centre, target)
  // The number of slots from the centre of the circle. Negative to the left.
  let slotCount = Math.round((radius * Math.cos(angle)) / slotWidth)
  // The nearest slot may be outside the circle. In that case, the next slot towards the centre is used.
  if (Math.abs(slotCount * slotWidth) > radius) slotCount -= Math.sign(slotCount)

  const dx = slotWidth * slotCount
  const dy = Math.sqrt(radius ** 2 - dx ** 2)
  return { x: centre.x + dx, y: Math.sin(angle) > 0 ? centre.y + dy : centre.y - dy }
}

/**
 * Moves point 3 so that points 2 and 3 have the same distance from point 1. While the user drags point
 * 3, moves point 2 instead.
 */
function equalizeDistances({ points, status, edit_status: draggedHandle }: Drawing, { wItem }: _PanelParam): void {
  const [centre, p2, p3] = points
  if (!p3) return
  const isDragged = status === webChart_DrawObjStatus.edit_ing
  const isPoint3Dragged = isDragged && draggedHandle === 2
  const fixedPoint = isPoint3Dragged ? p3 : p2
  const movedPoint = isPoint3Dragged ? p2 : p3
  const radius = distanceOf(centre, fixedPoint)
  // Each step of a drag rounds the point to a slot. If the next step started from there, the wedge would slowly turn.
  const directionPoint = isDragged ? exactPosition(movedPoint) : movedPoint
  Object.assign(movedPoint, circlePointAtSlot(centre, radius, directionPoint, wItem))
}

/** Returns the position that a point had during a drag before it was rounded to a slot. */
const exactPosition = ({ x, y, xEditing = x, yEditing = y }: DrawPoint): Point => ({ x: xEditing, y: yEditing })

/**
 * Returns an arc whose radius is `ratio` times the distance between points 1 and 2. It runs from the direction of point
 * 2 to that of point 3, along the smaller angle.
 */
export function wedgeArc([centre, p2, p3]: readonly Point[], ratio: number): Arc {
  const startAngle = angleOf(centre, p2)
  const turn = angleOf(centre, p3) - startAngle
  // Removes a full turn if there is one, so that the result lies between -π and π.
  const smallerTurn = turn - 2 * Math.PI * Math.round(turn / (2 * Math.PI))
  return {
    x: centre.x,
    y: centre.y,
    r: Math.abs(ratio) * distanceOf(centre, p2),
    startAngle,
    endAngle: startAngle + smallerTurn,
    angleState: smallerTurn < 0,
  }
}

type WedgeLevel = Level & { readonly arc: Arc }

function wedgeLevels(drawing: Drawing<WedgeOptions>): WedgeLevel[] {
  const { points } = drawing
  if (points.length < 3) return []
  return visibleLevelsOf(drawing).map((level) => ({ ...level, arc: wedgeArc(points, level.ratio) }))
}

function isOnWedge(x: number, y: number, drawing: Drawing<WedgeOptions>): boolean {
  // Tests the handles, the lines between the points and the labels.
  if (isMouseIn(x, y, drawing)) return true
  const isOnArc = wedgeLevels(drawing).some(({ arc }) => isMouseInArc({ xm: x, ym: y }, arc, lineTolerance).isOnLine)
  // A drag of an arc moves the whole drawing.
  if (isOnArc) drawing.edit_status = 'move'
  return isOnArc
}

/** Fills the area between each arc and the one before it in the colour of the level. */
function fillBands(ctx: Context, { fillAlpha }: FibonacciOptions, levels: readonly WedgeLevel[]): void {
  levels.forEach(({ style, arc }, i) => {
    const { x, y, r, startAngle, endAngle, angleState } = arc
    const innerRadius = i > 0 ? levels[i - 1].arc.r : 0
    fillCurve(ctx, style, fillAlpha / 100, () => {
      ctx.arc(x, y, r, startAngle, endAngle, angleState)
      // Back to the start along the inner arc.
      ctx.arc(x, y, innerRadius, endAngle, startAngle, !angleState)
    })
  })
}

/** Writes the label of a level inside its arc, in the middle of the wedge. Returns the label's box. */
function paintLabel(ctx: Context, drawing: Drawing<WedgeOptions>, level: WedgeLevel) {
  const { text, arc } = level
  const distance = arc.r - labelWidth(ctx, drawing, text) - labelGap
  const middleAngle = (arc.startAngle + arc.endAngle) / 2
  const position = { x: arc.x + distance * Math.cos(middleAngle), y: arc.y + distance * Math.sin(middleAngle) }
  return writeLabel(ctx, drawing, level, position, 'left')
}

export const fibonacci_wedge: DrawTool<WedgeOptions> = {
  bounds: boundsOfCircles,
  draw(ctx, drawing, panel) {
    equalizeDistances(drawing, panel)
    const [centre, ...ends] = drawing.points
    const trendLines = ends.flatMap((end) => paintTrendLine(ctx, { ...drawing, points: [centre, end] }))

    const levels = wedgeLevels(drawing)
    if (drawing.showBg) fillBands(ctx, drawing, levels)
    const labels: HitRect[] = []
    for (const level of levels) {
      const { x, y, r, startAngle, endAngle, angleState } = level.arc
      strokeCurve(ctx, level.style, drawing.points, () => ctx.arc(x, y, r, startAngle, endAngle, angleState))
      if (drawing.showHorizontalPosition) labels.push(paintLabel(ctx, drawing, level))
    }

    setHitShapes(drawing, [...trendLines, ...labels])
    _draw_all_inflextion_point(ctx, drawing)
  },
  drawFinish: equalizeDistances,
  isMouseIn: isOnWedge,
  isEraserIn(x, y, drawing) {
    if (isOnWedge(x, y, drawing)) return true
    return drawing.showBg && wedgeLevels(drawing).some(({ arc }) => isMouseInArc({ xm: x, ym: y }, arc).isInSide)
  },
}

drawToolModules.register([webChart_ToolType.FIBONACCI_WEDGE], fibonacci_wedge)
