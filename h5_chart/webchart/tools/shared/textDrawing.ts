/** What drawings with a text share: the words that they show, the look of their box, and a place on the screen. */
import type { Bounds, DrawTool } from '../../objects/kinds'
import { placeholderColour } from '../../paint/colours'
import { changeOnePoint, editGraph } from '../../paint/dragStep'
import { plotArea } from '../../paint/geometry'
import { type HitShape, isOnShape, isTaken } from '../../paint/hit'
import { setContext } from '../../paint/lineStyle'
import type { TextStyle } from '../../paint/textBox'
import type { _PanelParam, Drawing, Point } from '../../state/records'
import { page } from '../../vocabulary/page'
import { boundsAround } from './bounds'

type Context = CanvasRenderingContext2D

/** A text in a box of its own. */
export interface BoxedText extends TextStyle {
  showBg: boolean
  fillColor: string
  /** top left, top right, bottom right, bottom left */
  borderRadiusList?: number[]
}

export interface TextOptions extends BoxedText {
  value: string
  /** Catalog key of what stands there as long as nothing is written. */
  placeHolder: string
  isEditing?: boolean
}

export const hintOf = ({ placeHolder }: Pick<TextOptions, 'placeHolder'>): string => page.t?.(placeHolder) ?? ''

/** A text that shows nothing gives way to its placeholder, once it is written. */
export function shownText(drawing: TextOptions): { text: string; colour: string | undefined } {
  const { value, textColor, isEditing } = drawing
  const hasText = isEditing ? value : value.trim()
  return hasText ? { text: value, colour: textColor } : { text: hintOf(drawing), colour: placeholderColour(textColor) }
}

/** Letters of a placeholder. */
const hintLength = 40

/** px around a text: it is no wider or higher than its letters side by side, or under each other. */
export const textRoom = (text: string | undefined, letterSize: number): number =>
  150 + 1.5 * (text?.trim().length || hintLength) * letterSize

export function boundsOfText(drawing: Drawing<Partial<TextOptions>>, places: readonly Point[]): Bounds | undefined {
  const { value, fontSize = 12, lineSpace = 0, fixed, isEditing } = drawing
  if (fixed || isEditing) return undefined
  const around = textRoom(value, fontSize + lineSpace)
  return boundsAround(places, around, around)
}

/** px beside the widest box: a price axis, which grows and shrinks while the chart scrolls. A text keeps its lines then. */
const besideText = 88

/** A text's style on this chart: on a phone, a long line would never be seen as a whole. */
export function styleOn(panel: _PanelParam, drawing: Drawing<TextOptions>): TextStyle {
  const room = panel.width - besideText
  return { ...drawing, maxWidth: Math.min(Number(drawing.maxWidth) || room, room) }
}

/** Fills and strokes the path that was traced. */
export function paintBox(
  ctx: Context,
  { showBg, fillColor, showBorder, lineColor, lineWidth }: Drawing<BoxedText>,
): void {
  if (showBg) {
    setContext(ctx, { fillStyle: fillColor })
    ctx.fill()
  }
  if (showBorder) {
    setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: lineWidth || 1 })
    ctx.stroke()
  }
}

/** px of a fixed drawing that stay in the plot when the chart gets smaller, to take hold of it. */
const grip = 24

/**
 * Where a drawing of one point stands: at its bar and price, or, fixed to the screen, at the pixels of the panel that it
 * was given. Those are kept as they are, for the day when the chart is as large again.
 */
export function placeOf(drawing: Drawing, panel: _PanelParam): Point {
  const [point] = drawing.points
  if (!drawing.fixed) return point
  if (!drawing.absolutePoints?.length) drawing.absolutePoints = [{ x: point.x, y: point.y }]
  const [{ x, y }] = drawing.absolutePoints
  const { right, bottom } = plotArea(panel)
  return { x: Math.min(x, right - grip), y: Math.min(y, bottom - grip) }
}

/** The left end of a box over `x`. Near the border it moves back into the plot, as long as `x` stays under it. */
export function besideBorder(x: number, width: number, panel: _PanelParam): number {
  const inPlot = Math.max(Math.min(x - width / 2, plotArea(panel).right - width), 0)
  return Math.max(Math.min(inPlot, x), x - width)
}

const isOnBody = (x: number, y: number, shapes: readonly unknown[]): boolean =>
  shapes.some((shape) => isOnShape(x, y, shape as HitShape))

/** For drawings that are moved as a whole and have no handle to take. */
export const isBodyTaken: DrawTool['isMouseIn'] = (x, y, drawing) =>
  isTaken(x, y, drawing, [], () => isOnBody(x, y, drawing.assistSelect))

/** One fixed to the screen goes with the finger by single pixels, any other by bars. */
export function movePlaced(tool: Pick<DrawTool, 'draw'>): DrawTool['drawInEditMode'] {
  return (ctx, drawing, panel, xOffset, yOffset) => {
    const isMoved = xOffset !== 0 || yOffset !== 0
    if (drawing.fixed && isMoved) {
      const { x, y } = placeOf(drawing, panel)
      drawing.absolutePoints = [{ x: x + xOffset, y: y + yOffset }]
    }
    editGraph(ctx, drawing, panel, xOffset, yOffset, (...paint) => tool.draw(...paint))
  }
}

/** For drawings whose second point carries a box, the first shape that they record: a finger on the box moves it alone. */
export function takenByBox(tool: Pick<DrawTool, 'draw'>): Pick<DrawTool, 'isMouseIn' | 'drawInEditMode'> {
  return {
    isMouseIn(x, y, drawing) {
      const { assistSelect, points } = drawing
      if (!isTaken(x, y, drawing, points, () => isOnBody(x, y, assistSelect))) return false
      if (drawing.edit_status === 'move' && isOnBody(x, y, assistSelect.slice(0, 1))) drawing.edit_status = 1
      return true
    },
    drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
      if (drawing.edit_status !== 1) {
        editGraph(ctx, drawing, panel, xOffset, yOffset, (...paint) => tool.draw(...paint))
        return
      }
      // Prices attract only what points at them.
      changeOnePoint(drawing.points[1], panel, xOffset, yOffset)
      tool.draw(ctx, drawing, panel)
    },
  }
}
