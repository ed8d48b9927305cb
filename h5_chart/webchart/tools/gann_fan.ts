/**
 * The Gann fan: rays from point 1, each with a ratio of time to price. The ray "1/4" covers the price difference
 * between the two points in a quarter of their time difference, the ray "3/1" in three times their time difference.
 */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfFan } from './shared/bounds'
import { isInWedge, paintFan } from './shared/fans'
import { LineTool, recordHitLines } from './shared/hitLines'
import { type Level, type LineStyle, type StepLevel, visibleLevels } from './shared/levels'
import { opacityFraction } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface FanOptions {
  steps: StepLevel[]
  showBg: boolean
  opacity: number
  showLabel: boolean
}

/**
 * Returns the point where a ray leaves the box between points 1 and 2. `xPerY` is the ray's ratio of time to price: 1
 * for the ray through point 2, and less than 1 for steeper rays.
 */
export function rayTarget([p1, p2]: readonly Point[], xPerY: number): Point {
  return xPerY < 1 ? { x: p1.x + (p2.x - p1.x) * xPerY, y: p2.y } : { x: p2.x, y: p1.y + (p2.y - p1.y) / xPerY }
}

/**
 * Returns the style whose colour fills a wedge: that of its steeper ray if both rays are steeper than the ray "1/1".
 */
const wedgeStyleBetween = (steeperLevel: Level, flatterLevel: Level): LineStyle =>
  flatterLevel.ratio < 1 ? steeperLevel.style : flatterLevel.style

export class DrawTools_gann_fan extends LineTool<FanOptions> {
  /** Horizontal distance in px between a label and its point on the ray. */
  readonly textOffset = 4

  bounds({ steps }: Drawing<FanOptions>, positions: readonly Point[], panelWidth: number): Bounds | undefined {
    // Ratios are time per price, and slopes are price per time.
    const slopes = visibleLevels(steps ?? [], 'select', 'val').map(({ ratio }) => 1 / ratio)
    // Rays with negative slopes may lead anywhere.
    if (slopes.some((slope) => slope < 0)) return undefined
    return boundsOfFan(positions, Math.min(...slopes), Math.max(...slopes), panelWidth)
  }

  protected render(ctx: Context, drawing: Drawing<FanOptions>, panel: _PanelParam): void {
    const { points, steps, showBg, showLabel, opacity } = drawing
    if (points.length < 2) return
    // From the steepest ray to the flattest.
    const levels = visibleLevels(steps, 'select', 'val')
      .filter(({ ratio }) => ratio !== 0)
      .sort((a, b) => a.ratio - b.ratio)
      .map((level) => ({ ...level, target: rayTarget(points, level.ratio) }))
    const fanRays = levels.map((level, i) => {
      // A wedge lies between a ray and the one before it.
      const hasWedge = showBg && i > 0
      return { ...level, wedgeStyle: hasWedge ? wedgeStyleBetween(levels[i - 1], level) : undefined }
    })

    // `paintFan` adds the wedges that the eraser can hit.
    drawing.assistEraser = []
    const rays = paintFan(ctx, drawing, fanRays, opacityFraction(opacity), plotArea(panel))
    if (showLabel) for (const level of levels) this.renderLabel(ctx, level)
    recordHitLines(drawing, rays)
    this.drawTools_create_channel_point(points)
  }

  private renderLabel(ctx: Context, { ratio, text, style, target }: Level & { target: Point }): void {
    const font = `${this.fontSize} ${this.fontFamily}`
    const isSteep = ratio < 1
    const textBaseline = isSteep ? 'middle' : 'bottom'
    const y = isSteep ? target.y - this.textOffset : target.y + 6
    setContext(ctx, { font, fillStyle: style.lineColor ?? '', textAlign: 'left', textBaseline })
    ctx.fillText(text, target.x + this.textOffset, y)
  }

  isEraserIn(x: number, y: number, drawing: Drawing<FanOptions>): boolean {
    return this.isMouseIn(x, y, drawing) || (drawing.showBg && isInWedge(x, y, drawing))
  }
}

export const drawTools_gann_fan = new DrawTools_gann_fan()
drawToolModules.register([webChart_ToolType.GANN_ANGLE_LINE], drawTools_gann_fan)
