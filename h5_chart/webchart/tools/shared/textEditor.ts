/**
 * The field in which a drawing's text is written, right on the chart. The engine's messages open and close it. The drawing's
 * own paint lays the field over its box, so that it goes with the chart when prices move or the keyboard takes half of the
 * screen.
 */
import { noteChanged } from '../../history/changeHook'
import { selectObject } from '../../objects/selection'
import { placeholderColour } from '../../paint/colours'
import { plotArea } from '../../paint/geometry'
import { getPaddingSize, lineSizes, textBlock } from '../../paint/textBox'
import { webChart_refresh_now } from '../../render/frameLoop'
import { engine } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import { webChart_registerMsgHandler } from '../../state/messages'
import type { _PanelParam, Drawing, DrawObj, Point } from '../../state/records'
import { webChart_DrawObjStatus, webChart_msgType } from '../../vocabulary/enumerations'
import { webChart_ToolType } from '../../vocabulary/toolTypes'
import { anchorAt } from './anchors'
import { hintOf, placeOf, styleOn, type TextOptions } from './textDrawing'

const maxLength = 4096
/** ms after which the tap that opened the field has had all its effects. */
const tapTime = 30

interface Writing {
  readonly drawing: Drawing<TextOptions>
  /** Where a text that would leave the plot stands instead, px from its own place; and the sizes that this follows from. */
  shift: Point
  sizes?: string
  /** Cuts off what reaches beyond the plot. */
  readonly frame: HTMLElement
  readonly field: HTMLTextAreaElement
  /** As long as no other finger has come down. */
  isOpening: boolean
}
let writing: Writing | undefined

/** Opens the field for a drawing. It stands in its place after the next paint. */
export function createdEditText(drawing: Drawing<TextOptions>): HTMLTextAreaElement {
  removeEditText()
  const frame = document.createElement('div')
  frame.className = 'edit-div-box'
  const field = document.createElement('textarea')
  field.className = 'edit-div-layer'
  field.dir = 'auto'
  field.maxLength = maxLength
  field.placeholder = hintOf(drawing)
  field.value = drawing.value
  field.addEventListener('input', () => {
    drawing.value = field.value
    repaint(drawing)
    // The system may end the app in the middle of a sentence. No step for undo: the text goes with its drawing.
    noteChanged()
  })
  field.addEventListener('blur', finishWriting)
  // A finger in the field sets the caret; the chart under it stays where it is.
  field.addEventListener('touchstart', (event) => event.stopPropagation(), { passive: true })

  writing = { drawing, frame, field, shift: { x: 0, y: 0 }, isOpening: true }
  drawing.isEditing = true
  engine.need_refresh = true
  frame.append(field)
  engine._parentDiv?.append(frame)
  // It isn't in its place yet: the page must not scroll there.
  field.focus({ preventScroll: true })
  setTimeout(() => {
    if (writing?.field === field) moveCursorToEnd(field)
  }, tapTime)
  return field
}

function moveCursorToEnd(field: HTMLTextAreaElement): void {
  field.focus()
  field.setSelectionRange(field.value.length, field.value.length)
}

/** What was seen while it was written stays in sight: the text now belongs where the field stood. */
function keepInSight(drawing: Drawing<TextOptions>, shift: Point): void {
  const panel = webChart_GetPanelParamByName(drawing.belong)
  if (!panel) return
  if (drawing.fixed) {
    const { x, y } = placeOf(drawing, panel)
    drawing.absolutePoints = [{ x: x + shift.x, y: y + shift.y }]
    return
  }
  // The last point carries the text. Sideways it goes from bar to bar, and never less far than the field.
  const point = drawing.points[drawing.points.length - 1]
  const toNextBar = (Math.sign(shift.x) * panel.wItem) / 2
  Object.assign(point, anchorAt({ x: point.x + shift.x + toNextBar, y: point.y + shift.y }, panel))
}

const repaint = ({ belong }: DrawObj): void => webChart_refresh_now(webChart_GetPanelParamByName(belong))

/** The keyboard is put away: the text stays selected, like any finished drawing. A tool in hand is for the next one. */
function finishWriting(): void {
  const drawing = writing?.drawing
  removeEditText()
  if (!drawing || engine._curDrawingToolType >= webChart_ToolType.HORIZONTAL_LINE) return
  selectObject(drawing)
  engine.need_refresh = true
}

/** Does nothing when no text is being written. */
export function removeEditText(): void {
  if (!writing) return
  const { drawing, frame, shift } = writing
  const isMoved = shift.x !== 0 || shift.y !== 0
  writing = undefined
  if (isMoved) keepInSight(drawing, shift)
  drawing.isEditing = false
  drawing.status = webChart_DrawObjStatus.normal
  for (const point of drawing.points) point.ing = 0
  // The page's bar for the selected drawing waits for the end of the writing, also when nothing was written.
  noteChanged()
  frame.remove()
  repaint(drawing)
}

const px = (length: number): string => `${length}px`

interface FieldPlace {
  /** The drawing paints its box itself and needs only the letters. */
  readonly hasBox?: boolean
  /** The box can't go elsewhere. All others stay in the plot as a whole, so that their end can be seen. */
  readonly isBound?: boolean
}

/** Lays the field over the box whose corner is given. Gives the corner where the box stands while it is written. */
export function layFieldOver(
  drawing: Drawing<TextOptions>,
  panel: _PanelParam,
  corner: Point,
  { hasBox = false, isBound = false }: FieldPlace = {},
): Point {
  if (writing?.drawing !== drawing) return corner
  const { frame, field } = writing
  const { right, bottom } = plotArea(panel)
  Object.assign(frame.style, { left: px(panel.x), top: px(panel.y) })
  frame.style.setProperty('--width', px(right))
  frame.style.setProperty('--height', px(bottom))

  const { textColor = '' } = drawing
  const { fontSize, lineHeight } = lineSizes(drawing)
  const { paddingX, paddingY, css: padding } = getPaddingSize(drawing.paddingSize)
  const frameWidth = drawing.showBorder ? drawing.lineWidth || 1 : 0
  const border = hasBox ? 0 : frameWidth
  const block = textBlock(drawing.value || hintOf(drawing), styleOn(panel, drawing))
  const width = block.width + 2 * (paddingX + border)
  const height = block.height + 2 * (paddingY + border)
  const [x, y] = [corner.x - border, corner.y - border]
  // It moves for what is written and for the keyboard. When the chart scrolls, it goes along, and stays at its bar.
  const sizes = [width, height, panel.width, panel.height].join()
  if (!isBound && sizes !== writing.sizes) {
    const beyond = 2 * (frameWidth - border)
    const inPlot = (start: number, length: number, end: number) => Math.max(Math.min(start, end - length - beyond), 0)
    writing.shift = { x: inPlot(x, width, right) - x, y: inPlot(y, height, bottom) - y }
    writing.sizes = sizes
  }
  const { shift } = writing
  const [left, top] = [x + shift.x, y + shift.y]
  // One property at a time: a saved or shared chart can't set more than its text's own look.
  Object.assign(field.style, {
    left: px(left),
    top: px(top),
    width: px(width),
    height: px(height),
    padding,
    fontSize: px(fontSize),
    lineHeight: px(lineHeight),
    fontWeight: drawing.Bold ? 'bold' : 'normal',
    fontStyle: drawing.Italic ? 'italic' : 'normal',
    textDecoration: drawing.Underline ? 'underline' : 'none',
    color: textColor,
    background: !hasBox && drawing.showBg ? drawing.fillColor : 'none',
    border: border ? `${px(border)} solid ${drawing.lineColor}` : 'none',
    borderRadius: hasBox ? '0' : (drawing.borderRadiusList ?? []).map(px).join(' '),
  })
  field.style.setProperty('--placeHolder', placeholderColour(textColor))
  return { x: left + border, y: top + border }
}

/**
 * The tap that opens the field goes on as a click beside it, or where the keyboard has come up meanwhile. It must not take
 * the keyboard away again; the next touch may.
 */
document.addEventListener('mousedown', (event) => {
  if (writing?.isOpening && event.target !== writing.field) event.preventDefault()
})
document.addEventListener(
  'touchstart',
  () => {
    if (writing) writing.isOpening = false
  },
  { capture: true, passive: true },
)
document.addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') finishWriting()
})
webChart_registerMsgHandler('textEditor', (type, data) => {
  if (type === webChart_msgType.DISPLAY_TEXT_INPUT) createdEditText(data as Drawing<TextOptions>)
  if (type === webChart_msgType.CLICK_BLANK_SPACE) removeEditText()
})
