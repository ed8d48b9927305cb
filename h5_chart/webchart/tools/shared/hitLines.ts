/**
 * The lines by which a finger takes a drawing whose tool hosts know as a class: each within its width and a tolerance, 10 px
 * for most. Every paint records them anew, and none when it shows nothing: what isn't on the screen is never hit.
 */
import { _tool_drawData_cache } from '../../objects/toolCache'
import { _check_isMouseOnLine } from '../../paint/hit'
import type { ChartObject, Point } from '../../state/records'

export type MouseLine = readonly [from: Point, to: Point, width: number | null | undefined]

export function recordLines({ name }: ChartObject, lines: readonly MouseLine[]): void {
  // Copies: the points of a drawing move on before the next touch.
  const mouseList = lines.map(([from, to, width]): MouseLine => [{ ...from }, { ...to }, width])
  _tool_drawData_cache[name] = { mouseList }
}

/** A hit tells in `edit_status` that a drag moves the whole drawing. */
export function isOnRecordedLine(x: number, y: number, drawing: ChartObject, tolerance?: number): boolean {
  const isHit = recordedLines(drawing).some(([p1, p2, width]) =>
    _check_isMouseOnLine(x, y, p1.x, p1.y, p2.x, p2.y, width ?? 1, tolerance),
  )
  if (isHit) drawing.edit_status = 'move'
  return isHit
}

export function recordedLines({ name }: ChartObject): readonly MouseLine[] {
  const record = _tool_drawData_cache[name]
  return hasLines(record) ? record.mouseList : []
}

const hasLines = (record: unknown): record is { mouseList: readonly MouseLine[] } =>
  typeof record === 'object' && record !== null && 'mouseList' in record
