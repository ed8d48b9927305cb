/**
 * The Gann fan: rays from point 1, each with a ratio of time to price. The ray "1/4" covers the price difference
 * between the two points in a quarter of their time difference, the ray "3/1" in three times their time difference.
 */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import type { StepLevel } from './gann_box'
import { boundsOfFan } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { isInWedge, paintFan } from './shared/fans'
import { type HitLine, hitTestLines, recordHitLines } from './shared/hitLines'
import { visibleLevels } from './shared/levels'
import { opacityFraction } from './shared/strokes'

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

export class DrawTools_gann_fan extends Chart_DrawTools_common_channel<FanOptions> {
  /** Horizontal distance in px between a label and its point on the ray. */
  readonly textOffset = 4

  bounds({ steps }: Drawing<FanOptions>, positions: readonly Point[], panelWidth: number): Bounds | undefined {
    const ratios = visibleLevels(steps ?? [], 'select', 'val').map(({ value }) => value)
    const [minRatio, maxRatio] = [Math.min(...ratios), Math.max(...ratios)]
    return minRatio > 0 ? boundsOfFan(positions, 1 / maxRatio, 1 / minRatio, panelWidth) : undefined
  }

  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<FanOptions>, panel: _PanelParam): void {
    const { points, steps, showBg, showLabel, opacity } = drawing
    if (points.length < 2) return
    const levels = visibleLevels(steps, 'select', 'val')
      .filter(({ value }) => value !== 0)
      .sort((a, b) => a.value - b.value)
    const styles = levels.map(({ style }) => style)
    const targets = levels.map(({ value }) => rayTarget(points, value))
    // A wedge has the colour of its flatter ray. If both of its rays are steeper than the ray "1/1", it has the
    // colour of the steeper one.
    const wedgeStyles = showBg ? levels.slice(1).map(({ value, style }, i) => (value < 1 ? styles[i] : style)) : []
    drawing.assistEraser = []
    const fan = { start: points[0], targets, rayStyles: styles, wedgeStyles, alpha: opacityFraction(opacity) }
    const rays = paintFan(ctx, drawing, fan, plotArea(panel))
    if (showLabel) {
      levels.forEach(({ value, style }, i) => {
        const { x, y } = targets[i]
        setContext(ctx, {
          font: `${this.fontSize} ${this.fontFamily}`,
          fillStyle: style.lineColor ?? '',
          textAlign: 'left',
          textBaseline: value < 1 ? 'middle' : 'bottom',
        })
        ctx.fillText(`${style.val}`, x + this.textOffset, value < 1 ? y - this.textOffset : y + 6)
      })
    }
    recordHitLines(
      drawing,
      rays.map((ray, i): HitLine => [...ray, styles[i].lineWidth]),
    )
    this.drawTools_create_channel_point(points)
  }

  isMouseIn(x: number, y: number, drawing: Drawing<FanOptions>): boolean {
    return this.mouse_isIn_point(x, y, drawing) || hitTestLines(x, y, drawing)
  }

  isEraserIn(x: number, y: number, drawing: Drawing<FanOptions>): boolean {
    return this.isMouseIn(x, y, drawing) || (drawing.showBg && isInWedge(x, y, drawing))
  }
}

export const drawTools_gann_fan = new DrawTools_gann_fan()
drawToolModules.register([webChart_ToolType.GANN_ANGLE_LINE], drawTools_gann_fan)
