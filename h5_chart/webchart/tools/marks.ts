/** The arrow marker between two points, the arrow marks above and below a price, and the flag mark. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { isPointInPolygon } from '../paint/geometry'
import { hitTestObject, isMouseIn as hitTestShapes, isNear, keyPointSize, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { engine } from '../state/engine'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { clamp } from './shared/bounds'
import { paintHandles } from './shared/handles'
import { type FillOptions, fillBetween, strokeLine } from './shared/strokes'

/**
 * Returns the outline of an arrow that becomes wider from its tail to its head. The size of the head depends on the
 * length of the arrow, within limits.
 */
export function wideArrow(tail: Point, tip: Point): Point[] {
  const length = Math.hypot(tip.x - tail.x, tip.y - tail.y)
  if (length === 0) return []
  const directionX = (tip.x - tail.x) / length
  const directionY = (tip.y - tail.y) / length
  /** Returns the point that is `tipDistance` px behind the tip, and `axisDistance` px beside the axis of the arrow. */
  const pointAt = (tipDistance: number, axisDistance: number): Point => ({
    x: tip.x - tipDistance * directionX - axisDistance * directionY,
    y: tip.y - tipDistance * directionY + axisDistance * directionX,
  })
  // The arrow widens from its tail to the neck, where the head begins. The barbs are the outer corners of the head, and
  // lie a little further back.
  const neckDistance = clamp(0.2 * length, 20, 90)
  const barbDistance = clamp(0.22 * length, 22, 95)
  const halfWidth = clamp(length / 12, 8, 25)
  return [
    tail,
    pointAt(neckDistance, halfWidth),
    pointAt(barbDistance, 2 * halfWidth),
    tip,
    pointAt(barbDistance, -2 * halfWidth),
    pointAt(neckDistance, -halfWidth),
  ]
}

const arrowMarker: DrawTool<FillOptions> = {
  draw(ctx, drawing) {
    const [tail, tip = tail] = drawing.points
    fillBetween(ctx, drawing.fillColor, wideArrow(tail, tip))
    _draw_all_inflextion_point(ctx, drawing)
  },
  isMouseIn(x, y, drawing) {
    const [tail, tip] = drawing.points
    return hitTestObject(x, y, drawing, drawing.points, () => isPointInPolygon(x, y, wideArrow(tail, tip)))
  },
}

/** The corners of an arrow that points up, in px relative to its tip. */
const arrowCorners: readonly Point[] = [
  { x: 0, y: 0 },
  { x: -10, y: 10 },
  { x: -5, y: 10 },
  { x: -5, y: 20 },
  { x: 5, y: 20 },
  { x: 5, y: 10 },
  { x: 10, y: 10 },
]

const pointsDown = ({ type }: Drawing): boolean => type === T.ARROW_MARK_DOWN

/** Returns the position of the handle: in front of the tip, because a handle on the arrow would cover it. */
function handleOf(drawing: Drawing): Point {
  const [{ x, y }] = drawing.points
  return { x, y: pointsDown(drawing) ? y + keyPointSize / 2 : y - keyPointSize / 2 }
}

const arrowMark: DrawTool<FillOptions> = {
  draw(ctx, drawing) {
    const [{ x, y }] = drawing.points
    const isDown = pointsDown(drawing)
    const outline = arrowCorners.map((corner) => ({ x: x + corner.x, y: isDown ? y - corner.y : y + corner.y }))
    fillBetween(ctx, drawing.fillColor, outline)
    paintHandles(ctx, drawing, [handleOf(drawing)])
    // The arrow is 20 px wide and high. A touch may be 1 px to the right of it or below it.
    const top = isDown ? y - 20 : y
    setHitShapes(drawing, [{ x: x - 10, y: top, width: 21, height: 21 }])
  },
  isMouseIn(x, y, drawing) {
    // `ing` is 1 while the handle is visible.
    const isOnHandle = drawing.points[0].ing === 1 && isNear(x, y, handleOf(drawing), keyPointSize / 2)
    if (!isOnHandle) return hitTestShapes(x, y, drawing)
    // The index of the point that a drag moves.
    drawing.edit_status = 0
    return true
  },
}

/** The outline of a waving flag, 22 px wide and 18 px high. */
const flagOutline = new Path2D('M0 1.6C3.6-.6 7.4-.4 11 1.6s7.4 2.2 11 0v14.8c-3.6 2.2-7.4 2-11 0s-7.4-2.2-11 0z')
const poleHeight = 33

const flagMark: DrawTool<FillOptions> = {
  draw(ctx, drawing) {
    const [{ x, y }] = drawing.points
    setHitShapes(drawing, [{ x, y: y - poleHeight, width: 24, height: 25 }])
    ctx.save()
    setContext(ctx, { strokeStyle: engine.global_webchart_is_darkTheme ? '#ffffff' : '#1f2533', lineWidth: 2 })
    ctx.lineCap = 'round'
    // The pole ends above the point. The flag begins at its right edge.
    strokeLine(ctx, x, y - poleHeight + 1, x, y - 7)
    ctx.translate(x + 1, y - poleHeight)
    setContext(ctx, { fillStyle: drawing.fillColor })
    ctx.fill(flagOutline)
    ctx.restore()
    _draw_all_inflextion_point(ctx, drawing)
  },
}

drawToolModules.register([T.ARROW_MARKER], arrowMarker)
drawToolModules.register([T.ARROW_MARK_UP, T.ARROW_MARK_DOWN], arrowMark)
drawToolModules.register([T.FLAG_MARK], flagMark)
