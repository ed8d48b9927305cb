/** Marks in one colour: the wide arrow between two points, the small arrows above and below a price, and the flag. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { isPointInPolygon } from '../paint/geometry'
import { isMouseIn, isNear, isTaken, keyPointSize, recordHits } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point, _draw_single_inflection_point } from '../paint/primitives'
import { engine } from '../state/engine'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { fillBetween } from './shared/strokes'

interface MarkOptions {
  fillColor: string
}

const between = (value: number, low: number, high: number): number => Math.max(Math.min(value, high), low)

/** The outline of an arrow that widens from its tail to the barbs. Its head grows with it, within bounds. */
export function wideArrow(tail: Point, tip: Point): Point[] {
  const length = Math.hypot(tip.x - tail.x, tip.y - tail.y)
  if (length === 0) return []
  const [stepX, stepY] = [(tip.x - tail.x) / length, (tip.y - tail.y) / length]
  /** A place so far back from the tip, and so far to the side. */
  const at = (back: number, side: number): Point => ({
    x: tip.x - back * stepX - side * stepY,
    y: tip.y - back * stepY + side * stepX,
  })
  const neck = between(0.2 * length, 20, 90)
  const barb = between(0.22 * length, 22, 95)
  const half = between(length / 12, 8, 25)
  return [tail, at(neck, half), at(barb, 2 * half), tip, at(barb, -2 * half), at(neck, -half)]
}

const arrowMarker: DrawTool<MarkOptions> = {
  draw(ctx, drawing) {
    const [tail, tip = tail] = drawing.points
    fillBetween(ctx, drawing.fillColor, wideArrow(tail, tip))
    _draw_all_inflextion_point(ctx, drawing)
  },
  isMouseIn(x, y, drawing) {
    const { points } = drawing
    return isTaken(x, y, drawing, points, () => isPointInPolygon(x, y, wideArrow(points[0], points[1])))
  },
}

/** An arrow up from below its point, in px from there. */
const smallArrow: readonly (readonly [x: number, y: number])[] = [
  [0, 0],
  [-10, 10],
  [-5, 10],
  [-5, 20],
  [5, 20],
  [5, 10],
  [10, 10],
]

/** Before its tip: on the arrow, the handle would hide it. */
function handleOf({ type, points: [{ x, y }] }: Drawing): Point {
  return { x, y: y + ((type === T.ARROW_MARK_DOWN ? 1 : -1) * keyPointSize) / 2 }
}

const arrowMark: DrawTool<MarkOptions> = {
  draw(ctx, drawing) {
    const [{ x, y, ing }] = drawing.points
    const isDown = drawing.type === T.ARROW_MARK_DOWN
    const outline = smallArrow.map(([dx, dy]) => ({ x: x + dx, y: isDown ? y - dy : y + dy }))
    fillBetween(ctx, drawing.fillColor, outline)
    if (ing === 1) _draw_single_inflection_point(ctx, drawing, x, handleOf(drawing).y)
    recordHits(drawing, [{ x: x - 10, y: isDown ? y - 20 : y, width: 21, height: 21 }])
  },
  isMouseIn(x, y, drawing) {
    const isOnHandle = drawing.points[0].ing === 1 && isNear(x, y, handleOf(drawing), keyPointSize / 2)
    if (isOnHandle) drawing.edit_status = 0
    return isOnHandle || isMouseIn(x, y, drawing)
  },
}

/** A waving flag with a straight left edge, 22 × 18 px. */
const flag = new Path2D('M0 1.6C3.6-.6 7.4-.4 11 1.6s7.4 2.2 11 0v14.8c-3.6 2.2-7.4 2-11 0s-7.4-2.2-11 0z')
const flagHeight = 33

const flagMark: DrawTool<MarkOptions> = {
  draw(ctx, drawing) {
    const [{ x, y }] = drawing.points
    recordHits(drawing, [{ x, y: y - flagHeight, width: 24, height: 25 }])
    ctx.save()
    setContext(ctx, { strokeStyle: engine.global_webchart_is_darkTheme ? '#ffffff' : '#1f2533', lineWidth: 2 })
    ctx.lineCap = 'round'
    ctx.beginPath()
    ctx.moveTo(x, y - flagHeight + 1)
    ctx.lineTo(x, y - 7)
    ctx.stroke()
    ctx.translate(x + 1, y - flagHeight)
    setContext(ctx, { fillStyle: drawing.fillColor })
    ctx.fill(flag)
    ctx.restore()
    _draw_all_inflextion_point(ctx, drawing)
  },
}

drawToolModules.register([T.ARROW_MARKER], arrowMarker)
drawToolModules.register([T.ARROW_MARK_UP, T.ARROW_MARK_DOWN], arrowMark)
drawToolModules.register([T.FLAG_MARK], flagMark)
