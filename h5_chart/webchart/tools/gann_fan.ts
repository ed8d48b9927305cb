/** Gann fan: rays from the first point that share the way to the second as "1/4" or "3/1" of time to price. */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import type { StepLevel } from './gann_box'
import { boundsOfFan } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { isInWedge, paintFan } from './shared/fans'
import { isOnRecordedLine, type MouseLine, recordLines } from './shared/hitLines'
import { shownLevels } from './shared/levels'
import { alphaOf } from './shared/strokes'

interface FanOptions {
  steps: StepLevel[]
  showBg: boolean
  opacity: number
  showLabel: boolean
}

/** What the ray of a ratio runs through: a place at the height of the second point, or above or below it. */
export function ratioPoint([p1, p2]: readonly Point[], ratio: number): Point {
  return ratio < 1 ? { x: p1.x + (p2.x - p1.x) * ratio, y: p2.y } : { x: p2.x, y: p1.y + (p2.y - p1.y) / ratio }
}

export class DrawTools_gann_fan extends Chart_DrawTools_common_channel<FanOptions> {
  /** px between a ray's ratio point and its label. */
  readonly textOffset = 4

  bounds({ steps }: Drawing<FanOptions>, places: readonly Point[], width: number): Bounds | undefined {
    const ratios = shownLevels(steps ?? [], 'select', 'val').map(({ value }) => value)
    const [lowest, highest] = [Math.min(...ratios), Math.max(...ratios)]
    return lowest > 0 ? boundsOfFan(places, 1 / highest, 1 / lowest, width) : undefined
  }

  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<FanOptions>, panel: _PanelParam): void {
    const { points, steps, showBg, showLabel, opacity } = drawing
    if (points.length < 2) return
    const levels = shownLevels(steps, 'select', 'val')
      .filter(({ value }) => value !== 0)
      .sort((a, b) => a.value - b.value)
    const styles = levels.map(({ style }) => style)
    const targets = levels.map(({ value }) => ratioPoint(points, value))
    // A wedge has the colour of its flatter ray; one that lies wholly on the steep side of the diagonal, of its steeper ray.
    const wedgeStyles = showBg ? levels.slice(1).map(({ value, style }, i) => (value < 1 ? styles[i] : style)) : []
    drawing.assistEraser = []
    const fan = { start: points[0], targets, styles, wedgeStyles, alpha: alphaOf(opacity) }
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
    recordLines(
      drawing,
      rays.map((ray, i): MouseLine => [...ray, styles[i].lineWidth]),
    )
    this.drawTools_create_channel_point(points)
  }

  isMouseIn(x: number, y: number, drawing: Drawing<FanOptions>): boolean {
    return this.mouse_isIn_point(x, y, drawing) || isOnRecordedLine(x, y, drawing)
  }

  isEraserIn(x: number, y: number, drawing: Drawing<FanOptions>): boolean {
    return this.isMouseIn(x, y, drawing) || (drawing.showBg && isInWedge(x, y, drawing))
  }
}

export const drawTools_gann_fan = new DrawTools_gann_fan()
drawToolModules.register([webChart_ToolType.GANN_ANGLE_LINE], drawTools_gann_fan)
