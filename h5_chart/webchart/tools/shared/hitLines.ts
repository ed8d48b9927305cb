/**
 * Records the lines by which a touch can hit a drawing. Used by some subclasses of the base class in
 * `classTool.ts`. A touch hits a line within the line's width plus a tolerance, which is 10 px by default.
 *
 * Each paint must record the lines again, or an empty list if nothing is visible, so that a touch can only
 * hit visible lines.
 */
import { _tool_drawData_cache } from '../../objects/toolCache'
import { _check_isMouseOnLine } from '../../paint/hit'
import type { ChartObject, Drawing, Point } from '../../state/records'
import { Chart_DrawTools_common_channel } from './classTool'
import type { StyledLine } from './levels'

type HitLine = readonly [from: Point, to: Point, width: number | null | undefined]

export function recordHitLines({ name }: ChartObject, lines: readonly StyledLine[]): void {
  // The points are copied, because the points of the drawing may move before the next touch.
  const mouseList: HitLine[] = lines.map(({ line: [from, to], style }) => [{ ...from }, { ...to }, style.lineWidth])
  _tool_drawData_cache[name] = { mouseList }
}

/**
 * Returns whether a touch hits a recorded line. If so, sets `edit_status` to "move", as a drag then
 * moves the whole drawing.
 */
export function hitTestLines(x: number, y: number, drawing: ChartObject, tolerance?: number): boolean {
  const isHit = hitLinesOf(drawing).some(([from, to, width]) =>
    _check_isMouseOnLine(x, y, from.x, from.y, to.x, to.y, width ?? 1, tolerance),
  )
  if (isHit) drawing.edit_status = 'move'
  return isHit
}

/** Returns the recorded lines. Empty if the drawing hasn't been painted yet. */
export function hitLinesOf({ name }: ChartObject): readonly HitLine[] {
  const cachedData = _tool_drawData_cache[name] as { mouseList?: readonly HitLine[] } | undefined
  return cachedData?.mouseList ?? []
}

/** The base class of tools that a touch can hit only by their handles and by their recorded lines. */
export abstract class LineTool<Options> extends Chart_DrawTools_common_channel<Options> {
  isMouseIn(x: number, y: number, drawing: Drawing<Options>): boolean {
    return this.mouse_isIn_point(x, y, drawing) || hitTestLines(x, y, drawing)
  }
}
