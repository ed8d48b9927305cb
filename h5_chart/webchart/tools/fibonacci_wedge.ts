/**
 * The Fibonacci wedge: arcs around point 1, between the lines to points 2 and 3. Points 2 and 3 have the same distance
 * from point 1: if the user drags one of them, the other one follows.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import {
  type Arc,
  type HitRect,
  hitTestObject,
  isMouseInArc,
  isOnShape,
  lineTolerance,
  setHitShapes,
} from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  boundsOfCircles,
  type FibonacciOptions,
  labelWidth,
  paintTrendLine,
  type TrendLineOptions,
  visibleLevelsOf,
  writeLabel,
} from './shared/fibonacci'
import { fillCurve, strokeCurve } from './shared/strokes'

interface WedgeOptions extends FibonacciOptions, TrendLineOptions {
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
  const slotCount = Math.round((radius * Math.cos(angle)) / slotWidth)
  // The nearest slot may be outside the circle. In that case, the next slot towards the centre is used.
  const dx = slotWidth * (Math.abs(slotCount * slotWidth) > radius ? slotCount - Math.sign(slotCount) : slotCount)
  const dy = Math.sqrt(Math.max(radius ** 2 - dx ** 2, 0))
  return { x: centre.x + dx, y: centre.y + (Math.sin(angle) > 0 ? dy : -dy) }
}

/** Returns the position to which a point was dragged, before it was moved to the centre of a slot and onto the arc. */
const draggedPosition = ({ x, y, xEditing = x, yEditing = y }: DrawPoint): Point => ({ x: xEditing, y: yEditing })

/**
 * Moves point 3 so that points 2 and 3 have the same distance from point 1. While the user drags point
 * 3, moves point 2 instead.
 */
function equalizeDistances({ points, status, edit_status }: Drawing, { wItem }: _PanelParam): void {
  const [centre, p2, p3] = points
  if (!p3) return
  const isDragged = status === webChart_DrawObjStatus.edit_ing
  const [fixedPoint, movedPoint] = isDragged && edit_status === 2 ? [p3, p2] : [p2, p3]
  const target = isDragged ? draggedPosition(movedPoint) : movedPoint
  Object.assign(movedPoint, circlePointAtSlot(centre, distanceOf(centre, fixedPoint), target, wItem))
}

/**
 * Returns an arc whose radius is `ratio` times the distance between points 1 and 2. It runs from the direction of point
 * 2 to that of point 3, along the smaller angle.
 */
export function wedgeArc([centre, p2, p3]: readonly Point[], ratio: number): Arc {
  const startAngle = angleOf(centre, p2)
  const turn = angleOf(centre, p3) - startAngle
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

const arcsOf = (drawing: Drawing<WedgeOptions>): Arc[] =>
  drawing.points.length < 3 ? [] : visibleLevelsOf(drawing).map(({ value }) => wedgeArc(drawing.points, value))

function isOnWedge(x: number, y: number, drawing: Drawing<WedgeOptions>): boolean {
  const { points, showTendency } = drawing
  const [centre, ...ends] = points
  const isOnBody = () =>
    (drawing.assistSelect as HitRect[]).some((label) => isOnShape(x, y, label)) ||
    (showTendency && ends.some((end) => isOnShape(x, y, [centre, end]))) ||
    arcsOf(drawing).some((arc) => isMouseInArc({ xm: x, ym: y }, arc, lineTolerance).isOnLine)
  return hitTestObject(x, y, drawing, points, isOnBody)
}

export const fibonacci_wedge: DrawTool<WedgeOptions> = {
  bounds: boundsOfCircles,
  draw(ctx, drawing, panel) {
    equalizeDistances(drawing, panel)
    const [centre, ...ends] = drawing.points
    for (const end of ends) paintTrendLine(ctx, { ...drawing, points: [centre, end] })
    const arcs = arcsOf(drawing)
    const levels = arcs.length > 0 ? visibleLevelsOf(drawing) : []
    const filledLevels = drawing.showBg ? levels : []
    filledLevels.forEach(({ style }, i) => {
      const { x, y, r, startAngle, endAngle, angleState } = arcs[i]
      fillCurve(ctx, style, drawing.fillAlpha / 100, () => {
        ctx.arc(x, y, r, startAngle, endAngle, angleState)
        ctx.arc(x, y, arcs[i - 1]?.r ?? 0, endAngle, startAngle, !angleState)
      })
    })
    const labels = levels.map(({ style }, i) => {
      const { x, y, r, startAngle, endAngle, angleState } = arcs[i]
      strokeCurve(ctx, style, () => ctx.arc(x, y, r, startAngle, endAngle, angleState))
      if (!drawing.showHorizontalPosition) return []
      const text = `${style.ratio}`
      const labelRadius = r - labelWidth(ctx, drawing, text) - labelGap
      const middleAngle = (startAngle + endAngle) / 2
      const labelPosition = { x: x + labelRadius * Math.cos(middleAngle), y: y + labelRadius * Math.sin(middleAngle) }
      return [writeLabel(ctx, drawing, style, text, labelPosition, 'left')]
    })
    setHitShapes(drawing, labels.flat())
    _draw_all_inflextion_point(ctx, drawing)
  },
  drawFinish: equalizeDistances,
  isMouseIn: isOnWedge,
  isEraserIn: (x, y, drawing) =>
    isOnWedge(x, y, drawing) ||
    (drawing.showBg && arcsOf(drawing).some((arc) => isMouseInArc({ xm: x, ym: y }, arc).isInSide)),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_WEDGE], fibonacci_wedge)
