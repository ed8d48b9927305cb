/**
 * The rectangle. Its points are two opposite corners. It has a handle at each corner and in the middle of each side.
 */
import { drawToolModules } from '../objects/kinds'
import { crispPen } from '../paint/crispLines'
import { changeOnePoint } from '../paint/dragStep'
import { middleOf } from '../paint/geometry'
import { isOnShape } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { createShapeTool, pathThrough } from './shared/shapeTool'
import { polygonSides, setPen } from './shared/strokes'

/** For each handle, the index of the point whose x moves with the handle, and of the point whose y moves with it. */
const movedPointsByHandle: readonly { indexForX?: 0 | 1; indexForY?: 0 | 1 }[] = [
  // The corners. The second one has the x of point 2 and the y of point 1, the fourth one the reverse.
  { indexForX: 0, indexForY: 0 },
  { indexForX: 1, indexForY: 0 },
  { indexForX: 1, indexForY: 1 },
  { indexForX: 0, indexForY: 1 },
  // The sides: top, right, bottom and left, if point 1 is the top left corner.
  { indexForY: 0 },
  { indexForX: 1 },
  { indexForY: 1 },
  { indexForX: 0 },
]

/** Returns the corners in the order of the sides, beginning with point 1. */
const cornersOf = ([p1, p2]: readonly Point[]): Point[] => [p1, { x: p2.x, y: p1.y }, p2, { x: p1.x, y: p2.y }]

const rectangle = createShapeTool({
  geometryOf({ points }) {
    const corners = cornersOf(points)
    const sides = polygonSides(corners)
    const sideHandles = sides.map(([from, to]) => ({ ...middleOf(from, to), isSquare: true }))
    return {
      outline: pathThrough(corners),
      handles: [...corners, ...sideHandles],
      isOnOutline: (x, y) => sides.some((side) => isOnShape(x, y, side)),
    }
  },
  drag({ edit_status: draggedHandle, points }, panel, xOffset, yOffset) {
    const { indexForX, indexForY } = movedPointsByHandle[Number(draggedHandle)]
    for (const [i, point] of points.entries()) {
      const { x, y } = point
      const movesX = i === indexForX
      const movesY = i === indexForY
      changeOnePoint(point, panel, movesX ? xOffset : 0, movesY ? yOffset : 0, 'change')
      // The magnet and the slots may also have moved the point along the other axis.
      if (!movesX) point.x = x
      if (!movesY) point.y = y
    }
  },
  paint(ctx, drawing) {
    const [p1, p2] = drawing.points
    const { lineCentre, lineWidth } = crispPen(ctx, drawing.lineWidth ?? 1)
    const x = lineCentre(p1.x)
    const y = lineCentre(p1.y)
    const width = lineCentre(p2.x) - x
    const height = lineCentre(p2.y) - y
    if (drawing.showBg) {
      setContext(ctx, { fillStyle: drawing.fillColor })
      ctx.fillRect(x, y, width, height)
    }
    setPen(ctx, { ...drawing, lineWidth })
    ctx.strokeRect(x, y, width, height)
  },
})

drawToolModules.register([webChart_ToolType.RECTANGLE], rectangle)
