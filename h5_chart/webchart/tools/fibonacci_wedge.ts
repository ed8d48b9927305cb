/**
 * Fibonacci wedge: arcs about the first point, between the rays to the other two. The third point stands on a bar at the
 * second's distance from the centre; while the third is dragged, the second follows it.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Arc, type HitRect, isMouseInArc, isOnShape, isTaken, lineReach, recordHits } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  boundsOfCircles,
  type FibonacciOptions,
  labelWidth,
  levelsOf,
  paintTendency,
  type TendencyOptions,
  writeLabel,
} from './shared/fibonacci'
import { fillCurve, strokeCurve } from './shared/strokes'

interface WedgeOptions extends FibonacciOptions, TendencyOptions {
  /** Writes the ratios at the arcs. */
  showHorizontalPosition: boolean
}

/** px between an arc and its text. */
const labelGap = 5

const directionOf = (centre: Point, { x, y }: Point): number => Math.atan2(y - centre.y, x - centre.x)
const distanceOf = (centre: Point, { x, y }: Point): number => Math.hypot(x - centre.x, y - centre.y)

/** The place in the direction of `towards` that lies on a bar, and at a distance from the centre, which stands on a bar itself. */
export function placeOnBar(centre: Point, distance: number, towards: Point, slotWidth: number): Point {
  const direction = directionOf(centre, towards)
  const slots = Math.round((distance * Math.cos(direction)) / slotWidth)
  // The nearest bar may lie just beyond the arc.
  const dx = slotWidth * (Math.abs(slots * slotWidth) > distance ? slots - Math.sign(slots) : slots)
  const dy = Math.sqrt(Math.max(distance ** 2 - dx ** 2, 0))
  return { x: centre.x + dx, y: centre.y + (Math.sin(direction) > 0 ? dy : -dy) }
}

/** Where a drag has brought a point, before it was put on the arc. */
const exactPlace = ({ x, y, xEditing = x, yEditing = y }: DrawPoint): Point => ({ x: xEditing, y: yEditing })

function joinEnds({ points, status, edit_status }: Drawing, { wItem }: _PanelParam): void {
  const [centre, second, third] = points
  if (!third) return
  const isHeld = status === webChart_DrawObjStatus.edit_ing
  const [leading, following] = isHeld && edit_status === 2 ? [third, second] : [second, third]
  const towards = isHeld ? exactPlace(following) : following
  Object.assign(following, placeOnBar(centre, distanceOf(centre, leading), towards, wItem))
}

/** The arc of a ratio, the short way from the second point to the third. */
export function wedgeArc([centre, second, third]: readonly Point[], ratio: number): Arc {
  const startAngle = directionOf(centre, second)
  const turn = directionOf(centre, third) - startAngle
  const shortTurn = turn - 2 * Math.PI * Math.round(turn / (2 * Math.PI))
  return {
    x: centre.x,
    y: centre.y,
    r: Math.abs(ratio) * distanceOf(centre, second),
    startAngle,
    endAngle: startAngle + shortTurn,
    angleState: shortTurn < 0,
  }
}

const arcsOf = (drawing: Drawing<WedgeOptions>): Arc[] =>
  drawing.points.length < 3 ? [] : levelsOf(drawing).map(({ value }) => wedgeArc(drawing.points, value))

function isOnWedge(x: number, y: number, drawing: Drawing<WedgeOptions>): boolean {
  const { points, showTendency } = drawing
  const [centre, ...ends] = points
  const isOnBody = () =>
    (drawing.assistSelect as HitRect[]).some((label) => isOnShape(x, y, label)) ||
    (showTendency && ends.some((end) => isOnShape(x, y, [centre, end]))) ||
    arcsOf(drawing).some((arc) => isMouseInArc({ xm: x, ym: y }, arc, lineReach).isOnLine)
  return isTaken(x, y, drawing, points, isOnBody)
}

export const fibonacci_wedge: DrawTool<WedgeOptions> = {
  bounds: boundsOfCircles,
  draw(ctx, drawing, panel) {
    joinEnds(drawing, panel)
    const [centre, ...ends] = drawing.points
    for (const end of ends) paintTendency(ctx, { ...drawing, points: [centre, end] })
    const arcs = arcsOf(drawing)
    const levels = arcs.length > 0 ? levelsOf(drawing) : []
    const tinted = drawing.showBg ? levels : []
    tinted.forEach(({ style }, i) => {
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
      const distance = r - labelWidth(ctx, drawing, text) - labelGap
      const middle = (startAngle + endAngle) / 2
      const place = { x: x + distance * Math.cos(middle), y: y + distance * Math.sin(middle) }
      return [writeLabel(ctx, drawing, style, text, place, 'left')]
    })
    recordHits(drawing, labels.flat())
    _draw_all_inflextion_point(ctx, drawing)
  },
  drawFinish: joinEnds,
  isMouseIn: isOnWedge,
  isEraserIn: (x, y, drawing) =>
    isOnWedge(x, y, drawing) ||
    (drawing.showBg && arcsOf(drawing).some((arc) => isMouseInArc({ xm: x, ym: y }, arc).isInSide)),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_WEDGE], fibonacci_wedge)
