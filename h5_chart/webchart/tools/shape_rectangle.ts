/**
 * The rectangle. Its points are two opposite corners. It has a handle at each corner and in the middle of each side.
 */
import { drawToolModules } from '../objects/kinds'
import { crispPen } from '../paint/crispLines'
import { changeOnePoint } from '../paint/dragStep'
import { middleOf } from '../paint/geometry'
import { isOnShape } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, DrawPoint, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { createShapeTool, pathThrough } from './shared/shapeTool'
import { polylineSegments, setPen } from './shared/strokes'

/** For each handle, the axes along which a drag of the handle moves point 1, and those along which it moves point 2. */
const axesByHandle: readonly (readonly [first: string, second: string])[] = [
  ['xy', ''],
  ['y', 'x'],
  ['', 'xy'],
  ['x', 'y'],
  ['y', ''],
  ['', 'x'],
  ['', 'y'],
  ['x', ''],
]

function cornersOf([p1, p2]: readonly Point[]): Point[] {
  return [p1, { x: p2.x, y: p1.y }, p2, { x: p1.x, y: p2.y }]
}

function moveAlongAxes(point: DrawPoint, axes: string, panel: _PanelParam, xOffset: number, yOffset: number): void {
  const { x, y } = point
  changeOnePoint(point, panel, axes.includes('x') ? xOffset : 0, axes.includes('y') ? yOffset : 0, 'change')
  if (!axes.includes('x')) point.x = x
  if (!axes.includes('y')) point.y = y
}

const rectangle = createShapeTool({
  geometryOf({ points }) {
    const corners = cornersOf(points)
    const sides = polylineSegments([...corners, corners[0]])
    return {
      outline: pathThrough(corners),
      handles: [...corners, ...sides.map(([from, to]) => middleOf(from, to))],
      isOnOutline: (x, y) => sides.some((side) => isOnShape(x, y, side)),
    }
  },
  circularHandleCount: 4,
  drag({ edit_status: draggedHandle, points }, panel, xOffset, yOffset) {
    for (const [i, point] of points.entries()) {
      if (draggedHandle === 'move') changeOnePoint(point, panel, xOffset, yOffset)
      else moveAlongAxes(point, axesByHandle[Number(draggedHandle)][i], panel, xOffset, yOffset)
    }
  },
  paint(ctx, drawing) {
    const [p1, p2] = drawing.points
    const { lineCentre, lineWidth } = crispPen(ctx, drawing.lineWidth ?? 1)
    const [left, top] = [lineCentre(p1.x), lineCentre(p1.y)]
    const box = [left, top, lineCentre(p2.x) - left, lineCentre(p2.y) - top] as const
    if (drawing.showBg) {
      setContext(ctx, { fillStyle: drawing.fillColor })
      ctx.fillRect(...box)
    }
    setPen(ctx, { ...drawing, lineWidth })
    ctx.strokeRect(...box)
  },
})

drawToolModules.register([webChart_ToolType.RECTANGLE], rectangle)
