/**
 * A test drawing for developers, which users can't choose: two pairs of circles that show how
 * overlapping shapes are filled.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { isMouseOnLine } from '../paint/hit'
import type { DrawObj } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'

const radius = 50

const figures: readonly { centreXs: readonly number[]; color: string; rule: CanvasFillRule }[] = [
  { centreXs: [100, 150], color: 'blue', rule: 'nonzero' },
  { centreXs: [300, 350], color: 'red', rule: 'evenodd' },
]

export const drawTools_test_three_points_to_line: DrawTool['draw'] = (ctx) => {
  for (const { centreXs, color, rule } of figures) {
    ctx.beginPath()
    for (const x of centreXs) {
      ctx.moveTo(x + radius, 100)
      ctx.arc(x, 100, radius, 0, 2 * Math.PI)
    }
    ctx.fillStyle = color
    ctx.fill(rule)
  }
}

/** Whether a position is on a line between neighbouring points of the drawing. */
export function isXyOnTestThreePointsToLine(x: number, y: number, { points }: DrawObj): boolean {
  return points.slice(1).some((to, i) => isMouseOnLine(x, y, points[i].x, points[i].y, to.x, to.y, 10))
}

drawToolModules.register([webChart_ToolType.TEST_THREE_POINTS_TO_LINE], {
  draw: drawTools_test_three_points_to_line,
  isMouseIn: isXyOnTestThreePointsToLine,
})
