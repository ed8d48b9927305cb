/** The rectangle: two opposite corners, and a handle at every corner and side. */
import { drawToolModules } from '../objects/kinds'
import { crispPen } from '../paint/crispLines'
import { changeOnePoint } from '../paint/dragStep'
import { middleOf } from '../paint/geometry'
import { isOnShape } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, DrawPoint, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { figureTool, pathThrough } from './shared/shapeTool'
import { legsOf, setPen } from './shared/strokes'

/** Which coordinates of the two points each handle moves. */
const movedBy: readonly (readonly [first: string, second: string])[] = [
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

function moveCoordinates(point: DrawPoint, moved: string, panel: _PanelParam, xOffset: number, yOffset: number): void {
  const { x, y } = point
  changeOnePoint(point, panel, moved.includes('x') ? xOffset : 0, moved.includes('y') ? yOffset : 0, 'change')
  if (!moved.includes('x')) point.x = x
  if (!moved.includes('y')) point.y = y
}

const rectangle = figureTool({
  figureOf({ points }) {
    const corners = cornersOf(points)
    const sides = legsOf([...corners, corners[0]])
    return {
      outline: pathThrough(corners),
      handles: [...corners, ...sides.map(([from, to]) => middleOf(from, to))],
      isOnOutline: (x, y) => sides.some((side) => isOnShape(x, y, side)),
    }
  },
  roundHandles: 4,
  drag({ edit_status: held, points }, panel, xOffset, yOffset) {
    for (const [i, point] of points.entries()) {
      if (held === 'move') changeOnePoint(point, panel, xOffset, yOffset)
      else moveCoordinates(point, movedBy[Number(held)][i], panel, xOffset, yOffset)
    }
  },
  paint(ctx, drawing) {
    const [p1, p2] = drawing.points
    const { at, lineWidth } = crispPen(ctx, drawing.lineWidth ?? 1)
    const [left, top] = [at(p1.x), at(p1.y)]
    const box = [left, top, at(p2.x) - left, at(p2.y) - top] as const
    if (drawing.showBg) {
      setContext(ctx, { fillStyle: drawing.fillColor })
      ctx.fillRect(...box)
    }
    setPen(ctx, { ...drawing, lineWidth })
    ctx.strokeRect(...box)
  },
})

drawToolModules.register([webChart_ToolType.RECTANGLE], rectangle)
