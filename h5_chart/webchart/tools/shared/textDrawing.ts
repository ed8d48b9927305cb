/**
 * Shared parts of the drawings with a text: which text they show, the style and position of their box, and
 * their hit tests and drags.
 */
import type { Bounds, DrawTool } from '../../objects/kinds'
import { getPlaceholderColour } from '../../paint/colours'
import { changeOnePoint, editGraph } from '../../paint/dragStep'
import { plotArea } from '../../paint/geometry'
import { type HitShape, hitTestObject, isOnShape } from '../../paint/hit'
import { setContext } from '../../paint/lineStyle'
import type { TextStyle } from '../../paint/textBox'
import type { _PanelParam, Drawing, Point } from '../../state/records'
import { page } from '../../vocabulary/page'
import { boundsAround, clamp } from './bounds'
import { type FillOptions, fillBackground } from './strokes'

type Context = CanvasRenderingContext2D

/** Options of a text in a box. */
export interface TextBoxOptions extends TextStyle, FillOptions {
  /** The radii of the top left, top right, bottom right and bottom left corner. */
  borderRadiusList?: number[]
}

export interface TextOptions extends TextBoxOptions {
  value: string
  /** Key of the placeholder, which is shown while the text is empty. */
  placeHolder: string
  isEditing?: boolean
}

export const placeholderOf = ({ placeHolder }: Pick<TextOptions, 'placeHolder'>): string => page.t?.(placeHolder) ?? ''

/**
 * Returns the text that a drawing shows, and its colour. The placeholder replaces an empty text. Outside the text
 * editor, a text of only white space counts as empty, too.
 */
export function displayedText(drawing: TextOptions): { text: string; colour: string | undefined } {
  const { value, textColor, isEditing } = drawing
  const textToCheck = isEditing ? value : value.trim()
  if (!textToCheck) return { text: placeholderOf(drawing), colour: getPlaceholderColour(textColor) }
  return { text: value, colour: textColor }
}

/** The maximum number of letters of a placeholder. */
const placeholderLength = 40
/** Space in px around a text for its box and the handles. */
const textMargin = 150

/**
 * Returns how far in px a text can extend from its point. The text is at most as wide as all its letters side by side,
 * and at most as high as all its letters below each other.
 */
export function maxTextExtent(text: string | undefined, fontSize: number): number {
  const letterCount = text?.trim().length || placeholderLength
  const maxLetterSize = 1.5 * fontSize
  return textMargin + letterCount * maxLetterSize
}

export function boundsOfText(drawing: Drawing<Partial<TextOptions>>, positions: readonly Point[]): Bounds | undefined {
  const { value, fontSize = 12, lineSpace = 0, fixed: isFixedToScreen, isEditing } = drawing
  if (isFixedToScreen || isEditing) return undefined
  const margin = maxTextExtent(value, fontSize + lineSpace)
  return boundsAround(positions, margin, margin)
}

/**
 * Space in px that texts leave for the price axis. It is constant, because the width of the axis changes while the
 * chart scrolls, and the line breaks of a text must not change with it.
 */
const reservedAxisWidth = 88

/**
 * Returns the style of a text with a maximum width that fits into the panel, so that long lines are
 * completely visible on a phone.
 */
export function styleForPanel(panel: _PanelParam, drawing: Drawing<TextOptions>): TextStyle {
  const availableWidth = panel.width - reservedAxisWidth
  // The drawing's maximum width may also be "auto" or undefined.
  const ownMaxWidth = Number(drawing.maxWidth) || availableWidth
  return { ...drawing, maxWidth: Math.min(ownMaxWidth, availableWidth) }
}

/** Fills the current path of the canvas if the drawing has a background, and strokes it if the drawing has a border. */
export function paintBox(ctx: Context, drawing: Drawing<TextBoxOptions>): void {
  fillBackground(ctx, drawing)
  if (!drawing.showBorder) return
  setContext(ctx, { strokeStyle: drawing.lineColor ?? '', lineWidth: drawing.lineWidth || 1 })
  ctx.stroke()
}

/**
 * Size in px of the part that stays in the plot when the chart gets smaller, for drawings that are fixed to the screen.
 * The user can still drag them by this part.
 */
const minVisibleSize = 24

/**
 * Returns the position of a drawing with one point. Normally, this is the position of its bar and price. A drawing that
 * is fixed to the screen keeps its pixels in the panel instead. While the panel is too small for these pixels, the
 * drawing is shown at the nearest position in the plot.
 */
export function positionOf(drawing: Drawing, panel: _PanelParam): Point {
  const [point] = drawing.points
  if (!drawing.fixed) return point
  // The first paint records where the drawing is on the screen.
  if (!drawing.absolutePoints?.length) drawing.absolutePoints = [{ x: point.x, y: point.y }]
  const [{ x, y }] = drawing.absolutePoints
  const { right, bottom } = plotArea(panel)
  return { x: Math.min(x, right - minVisibleSize), y: Math.min(y, bottom - minVisibleSize) }
}

/**
 * Returns the left edge of a box that is centred on x. Near the border of the plot, the box is moved inwards, at most
 * until one of its edges is at x.
 */
export function leftEdgeInPlot(x: number, width: number, panel: _PanelParam): number {
  const centredLeft = x - width / 2
  const leftInPlot = clamp(centredLeft, 0, plotArea(panel).right - width)
  // If x is outside the plot, the box still touches x.
  return clamp(leftInPlot, x - width, x)
}

const isOnAnyShape = (x: number, y: number, shapes: readonly unknown[]): boolean =>
  shapes.some((shape) => isOnShape(x, y, shape as HitShape))

/** Hit test of drawings that are only moved as a whole, and have no handle at their point. */
export const hitTestBody: DrawTool['isMouseIn'] = (x, y, drawing) =>
  hitTestObject(x, y, drawing, [], () => isOnAnyShape(x, y, drawing.assistSelect))

/**
 * Creates the function that drags a text drawing. Horizontally, a drawing that is fixed to the screen moves by single
 * pixels, any other by whole slots.
 */
export function createDragFunction(tool: Pick<DrawTool, 'draw'>): DrawTool['drawInEditMode'] {
  return (ctx, drawing, panel, xOffset, yOffset) => {
    const hasMoved = xOffset !== 0 || yOffset !== 0
    if (drawing.fixed && hasMoved) {
      const { x, y } = positionOf(drawing, panel)
      drawing.absolutePoints = [{ x: x + xOffset, y: y + yOffset }]
    }
    // Moves the point with the time and the price, which a fixed drawing doesn't use, and repaints the drawing.
    editGraph(ctx, drawing, panel, xOffset, yOffset, (...args) => tool.draw(...args))
  }
}

/**
 * Returns the hit test and the drag function for drawings whose second point has a text box. This point moves with the
 * box, whether the user drags the box or the point's handle. The drawing must record the box as its first hit shape.
 */
export function boxDragMethods(tool: Pick<DrawTool, 'draw'>): Pick<DrawTool, 'isMouseIn' | 'drawInEditMode'> {
  const boxPointIndex = 1
  return {
    isMouseIn(x, y, drawing) {
      const { assistSelect: shapes, points } = drawing
      if (!hitTestObject(x, y, drawing, points, () => isOnAnyShape(x, y, shapes))) return false
      // `hitTestObject` sets `edit_status` to the index of a handle, or to "move" if a shape is hit. A drag of the box
      // is the same as a drag of the handle at its point.
      const isShapeHit = drawing.edit_status === 'move'
      if (isShapeHit && isOnShape(x, y, shapes[0] as HitShape)) drawing.edit_status = boxPointIndex
      return true
    },
    drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
      if (drawing.edit_status === boxPointIndex) {
        // Without the magnet, because the box doesn't mark a price.
        changeOnePoint(drawing.points[boxPointIndex], panel, xOffset, yOffset)
        tool.draw(ctx, drawing, panel)
      } else {
        editGraph(ctx, drawing, panel, xOffset, yOffset, (...args) => tool.draw(...args))
      }
    },
  }
}
