/** Cyclic lines: upright lines that go on from point 1 in the direction of point 2, always as far apart as the two. */
import { type Bounds, drawToolModules } from '../objects/kinds'
import type { HitSegment } from '../paint/hit'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { isOnRecordedLine, type MouseLine, recordLines } from './shared/hitLines'
import { strokeSegments } from './shared/strokes'

interface CyclicOptions {
  /** The dash of the line that joins the points. */
  linkLineStyle: number
}

/** Where the visible lines stand. The distance is a whole number of slots. */
export function cyclicPlaces(from: number, to: number, slot: number, width: number): number[] {
  const distance = Math.max(Math.round(Math.abs(to - from) / slot), 1) * slot
  const step = to > from ? distance : -distance
  // Without a walk from an anchor that may lie years away.
  const first = Math.max(Math.ceil((to > from ? -from : width - from) / step), 0)
  const last = Math.floor((to > from ? width - from : -from) / step)
  return Array.from({ length: Math.max(last - first + 1, 0) }, (_, i) => from + (first + i) * step)
}

/** px around a point. */
const handle = 50

export class DrawTools_cyclicLines_channel extends Chart_DrawTools_common_channel<CyclicOptions> {
  bounds(_drawing: Drawing, [start, end]: readonly Point[]): Bounds {
    const goesRight = end?.x > start.x
    return {
      left: goesRight ? start.x - handle : Number.NEGATIVE_INFINITY,
      top: Number.NEGATIVE_INFINITY,
      right: goesRight ? Number.POSITIVE_INFINITY : start.x + handle,
      bottom: Number.POSITIVE_INFINITY,
    }
  }

  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<CyclicOptions>, panel: _PanelParam): void {
    const { points, lineColor, lineWidth, linkLineStyle } = drawing
    const [p1, p2] = points
    const { wItem, width, height } = panel
    const places = p1.x === p2.x ? [p1.x] : cyclicPlaces(p1.x, p2.x, wItem, width)
    const lines = places.map(
      (x): HitSegment => [
        { x, y: 0 },
        { x, y: height },
      ],
    )
    strokeSegments(ctx, drawing, lines)
    const link: HitSegment[] = p1.x === p2.x || lines.length === 0 ? [] : [[p1, p2]]
    strokeSegments(ctx, { lineColor, lineWidth, lineStyle: linkLineStyle }, link)
    recordLines(
      drawing,
      [...link, ...lines].map((line): MouseLine => [...line, lineWidth]),
    )
    this.drawTools_create_channel_point(points)
  }

  isMouseIn(x: number, y: number, drawing: Drawing<CyclicOptions>): boolean {
    return this.mouse_isIn_point(x, y, drawing) || isOnRecordedLine(x, y, drawing)
  }
}

export const drawTools_cyclicLines_channel = new DrawTools_cyclicLines_channel()
drawToolModules.register([webChart_ToolType.CYCLIC_PERIODIC_LINE], drawTools_cyclicLines_channel)
