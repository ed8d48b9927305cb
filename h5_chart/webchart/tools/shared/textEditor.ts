/**
 * The text editor for drawings: a text field on the chart. Messages of the engine open and close the field. Each paint
 * of the drawing places the field over the drawing's box again, so that the field moves with the chart when prices
 * change or the keyboard covers half the screen.
 */
import { reportChangeSoon } from '../../history/changeHook'
import { selectObject } from '../../objects/selection'
import { getPlaceholderColour } from '../../paint/colours'
import { plotArea } from '../../paint/geometry'
import type { HitRect } from '../../paint/hit'
import { getPaddingSize, layOutText, lineSizes } from '../../paint/textBox'
import { webChart_refresh_now } from '../../render/frameLoop'
import { engine } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import { webChart_registerMsgHandler } from '../../state/messages'
import type { _PanelParam, Drawing, DrawObj, Point } from '../../state/records'
import { webChart_DrawObjStatus, webChart_msgType } from '../../vocabulary/enumerations'
import { anchorAt } from './anchors'
import { clamp } from './bounds'
import { isDrawingToolActive } from './lifeCycle'
import { placeholderOf, positionOf, styleForPanel, type TextOptions } from './textDrawing'

const maxLength = 4096
/** Time in ms until the tap that opened the field has had all its effects. */
const tapEffectsMs = 30

interface OpenEditor {
  readonly drawing: Drawing<TextOptions>
  /** Offset in px that moves the field into the plot, if a part of the field would be outside. */
  shift: Point
  /** The sizes of the text and the panel for which `shift` was computed. */
  sizes?: string
  /** Hides the parts of the field that are outside the plot. */
  readonly frame: HTMLElement
  readonly field: HTMLTextAreaElement
  /** True from the tap that opens the field until the next touch. */
  isOpening: boolean
}
let editor: OpenEditor | undefined

/** Opens the text field for a drawing. The next paint moves the field to its position. */
export function createdEditText(drawing: Drawing<TextOptions>): HTMLTextAreaElement {
  removeEditText()
  const frame = document.createElement('div')
  frame.className = 'edit-div-box'
  const field = createField(drawing)
  frame.append(field)
  engine._parentDiv?.append(frame)

  editor = { drawing, frame, field, shift: { x: 0, y: 0 }, isOpening: true }
  drawing.isEditing = true
  engine.need_refresh = true
  // The page must not scroll to the field, which isn't at its position yet.
  field.focus({ preventScroll: true })
  setTimeout(() => {
    if (editor?.field === field) moveCursorToEnd(field)
  }, tapEffectsMs)
  return field
}

/** Creates a field that writes its text into the drawing. */
function createField(drawing: Drawing<TextOptions>): HTMLTextAreaElement {
  const field = document.createElement('textarea')
  field.className = 'edit-div-layer'
  field.dir = 'auto'
  field.maxLength = maxLength
  field.placeholder = placeholderOf(drawing)
  field.value = drawing.value
  field.addEventListener('input', () => {
    drawing.value = field.value
    repaintPanel(drawing)
    // Saves the text while the user types, because the system may end the app at any time. No undo step is needed,
    // because undo removes the text with its drawing.
    reportChangeSoon()
  })
  field.addEventListener('blur', finishEditing)
  // A touch in the field moves the caret. It must not scroll the chart below.
  field.addEventListener('touchstart', (event) => event.stopPropagation(), { passive: true })
  return field
}

function moveCursorToEnd(field: HTMLTextAreaElement): void {
  field.focus()
  field.setSelectionRange(field.value.length, field.value.length)
}

/**
 * Moves a drawing to where its text field was, so that a text that was completely visible in the field stays visible.
 */
function moveDrawingToTextField(drawing: Drawing<TextOptions>, shift: Point): void {
  const panel = webChart_GetPanelParamByName(drawing.belong)
  if (!panel) return
  if (drawing.fixed) {
    const { x, y } = positionOf(drawing, panel)
    drawing.absolutePoints = [{ x: x + shift.x, y: y + shift.y }]
    return
  }
  // The last point carries the text, so it moves with the text field.
  const textPoint = drawing.points[drawing.points.length - 1]
  // `anchorAt` rounds to the nearest slot. With half a slot more, the text moves at least as far as its field did.
  // Otherwise, its end could be outside the plot again.
  const halfSlot = (Math.sign(shift.x) * panel.wItem) / 2
  const newPosition = { x: textPoint.x + shift.x + halfSlot, y: textPoint.y + shift.y }
  Object.assign(textPoint, anchorAt(newPosition, panel))
}

const repaintPanel = ({ belong }: DrawObj): void => webChart_refresh_now(webChart_GetPanelParamByName(belong))

/** Closes the text field. Then selects the drawing, like any finished drawing, unless a drawing tool is active. */
function finishEditing(): void {
  const drawing = editor?.drawing
  removeEditText()
  if (!drawing || isDrawingToolActive()) return
  selectObject(drawing)
  engine.need_refresh = true
}

/** Closes the text field, if one is open. */
export function removeEditText(): void {
  if (!editor) return
  const { drawing, frame, shift } = editor
  const wasMoved = shift.x !== 0 || shift.y !== 0
  editor = undefined
  if (wasMoved) moveDrawingToTextField(drawing, shift)
  drawing.isEditing = false
  drawing.status = webChart_DrawObjStatus.normal
  for (const point of drawing.points) point.ing = 0
  // The page hides its edit bar for the selected drawing until it gets this report, so the report is sent even if
  // the text hasn't changed.
  reportChangeSoon()
  frame.remove()
  repaintPanel(drawing)
}

const px = (length: number): string => `${length}px`

interface FieldOptions {
  /** Whether the drawing paints its box itself. The field then shows only the text. */
  readonly isBoxPainted?: boolean
  /**
   * Whether the box must stay at its position. Otherwise, the box is moved into the plot area, so that the
   * end of the text is visible.
   */
  readonly isPositionFixed?: boolean
}

/**
 * Places the open text field over the text box of its drawing. `corner` is the top left corner of this box. Returns the
 * corner at which to paint the box during editing.
 */
export function placeFieldOver(
  drawing: Drawing<TextOptions>,
  panel: _PanelParam,
  corner: Point,
  { isBoxPainted = false, isPositionFixed = false }: FieldOptions = {},
): Point {
  if (editor?.drawing !== drawing) return corner
  const { frame, field } = editor
  const borderWidth = drawing.showBorder ? drawing.lineWidth || 1 : 0
  // The border belongs to the field, or the drawing paints it around the field.
  const fieldBorder = isBoxPainted ? 0 : borderWidth
  const paintedBorder = isBoxPainted ? borderWidth : 0
  const fieldBox = fieldBoxAt(corner, drawing, panel, fieldBorder)
  // Moves the field into the plot, together with the painted border.
  const shift = isPositionFixed ? editor.shift : updateShift(editor, fieldBox, panel, paintedBorder)

  placeOverPlot(frame, panel)
  const { x, y, width, height } = fieldBox
  Object.assign(field.style, { left: px(x + shift.x), top: px(y + shift.y), width: px(width), height: px(height) })
  styleField(field, drawing, fieldBorder, isBoxPainted)
  return { x: corner.x + shift.x, y: corner.y + shift.y }
}

/** Places the frame of the field over the plot. */
function placeOverPlot(frame: HTMLElement, panel: _PanelParam): void {
  const { right, bottom } = plotArea(panel)
  Object.assign(frame.style, { left: px(panel.x), top: px(panel.y) })
  frame.style.setProperty('--width', px(right))
  frame.style.setProperty('--height', px(bottom))
}

/** Returns the box of the field, including its padding and its border. The border lies around the drawing's box. */
function fieldBoxAt(corner: Point, drawing: Drawing<TextOptions>, panel: _PanelParam, fieldBorder: number): HitRect {
  const { paddingX, paddingY } = getPaddingSize(drawing.paddingSize)
  const textBlock = layOutText(drawing.value || placeholderOf(drawing), styleForPanel(panel, drawing))
  return {
    x: corner.x - fieldBorder,
    y: corner.y - fieldBorder,
    width: textBlock.width + 2 * (paddingX + fieldBorder),
    height: textBlock.height + 2 * (paddingY + fieldBorder),
  }
}

/**
 * Returns the offset that moves the field into the plot. Computes a new one only after the size of the text or the
 * panel has changed, so that the field stays at its bar while the chart scrolls.
 */
function updateShift(openEditor: OpenEditor, fieldBox: HitRect, panel: _PanelParam, paintedBorder: number): Point {
  const { x, y, width, height } = fieldBox
  const sizes = [width, height, panel.width, panel.height].join()
  if (sizes === openEditor.sizes) return openEditor.shift
  const { right, bottom } = plotArea(panel)
  // A border that the drawing paints itself needs space, too.
  const maxX = right - width - 2 * paintedBorder
  const maxY = bottom - height - 2 * paintedBorder
  openEditor.shift = { x: clamp(x, 0, maxX) - x, y: clamp(y, 0, maxY) - y }
  openEditor.sizes = sizes
  return openEditor.shift
}

/**
 * Returns the factor by which the phone enlarges the texts of the page. Android does so with all texts, but not with
 * those on a canvas.
 */
function getTextEnlargement(field: HTMLElement): number {
  field.style.fontSize = '100px'
  return Number.parseFloat(getComputedStyle(field).fontSize) / 100
}

/** Gives the field the look of the drawing's text, and of its box unless the drawing paints the box itself. */
function styleField(field: HTMLElement, drawing: Drawing<TextOptions>, border: number, isBoxPainted: boolean): void {
  const { textColor = '' } = drawing
  const { fontSize, lineHeight } = lineSizes(drawing)
  const enlargement = getTextEnlargement(field)
  // Sets each CSS property by itself, so that a value from a saved or shared chart can't contain other properties.
  Object.assign(field.style, {
    padding: getPaddingSize(drawing.paddingSize).css,
    fontSize: px(fontSize / enlargement),
    lineHeight: px(lineHeight / enlargement),
    fontWeight: drawing.Bold ? 'bold' : 'normal',
    fontStyle: drawing.Italic ? 'italic' : 'normal',
    textDecoration: drawing.Underline ? 'underline' : 'none',
    color: textColor,
    ...(isBoxPainted ? invisibleBox : boxStyleOf(drawing, border)),
  })
  field.style.setProperty('--placeHolder', getPlaceholderColour(textColor))
}

const invisibleBox = { background: 'none', border: 'none', borderRadius: '0' }

function boxStyleOf({ showBg, fillColor, lineColor, borderRadiusList }: Drawing<TextOptions>, border: number) {
  return {
    background: showBg ? fillColor : 'none',
    border: border ? `${px(border)} solid ${lineColor}` : 'none',
    borderRadius: borderRadiusList?.map(px).join(' ') ?? '',
  }
}

/**
 * Keeps the keyboard open after the tap that opened the text field. For this tap, the browser also sends a mouse event,
 * which may lie beside the field or on the new keyboard, and would close the keyboard. Later touches may close it.
 */
document.addEventListener('mousedown', (event) => {
  if (editor?.isOpening && event.target !== editor.field) event.preventDefault()
})
function endOpening(): void {
  if (editor) editor.isOpening = false
}
document.addEventListener('touchstart', endOpening, { capture: true, passive: true })
document.addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') finishEditing()
})
webChart_registerMsgHandler('textEditor', (type, data) => {
  if (type === webChart_msgType.DISPLAY_TEXT_INPUT) createdEditText(data as Drawing<TextOptions>)
  if (type === webChart_msgType.CLICK_BLANK_SPACE) removeEditText()
})
