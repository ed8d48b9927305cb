/**
 * Drags a drawing with one finger, as a whole or by one of its points. During the drag, the drawing is painted on the
 * display canvas. The end of the drag records the change for undo.
 *
 * The drawing follows once the finger has moved too far for a tap. Until then, the touch is a tap that selects the
 * drawing, and a second finger starts a pinch.
 */
import { _h_filterDifferentValue, type Difference, HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { drawToolsInEditMode, webchart_drawg_tool_axisMsg } from '../objects/dispatch'
import { anchorBrushStroke } from '../objects/drawObj'
import { isXyInPanelDrawArea } from '../objects/hitTest'
import { notifySelectedLater, selectAgain, webChartUnselectedAll } from '../objects/selection'
import { isSameObject, undoableState } from '../objects/transientState'
import { clearOuterAreaOfPanel } from '../render/displayCanvas'
import { webChart_refresh_now } from '../render/frameLoop'
import { clearDisplayCanvas } from '../state/canvas'
import { engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { services } from '../state/services'
import { finishEditDrawObj } from '../tools/shared/lifeCycle'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { isBrushStroke, toolInfoOf } from '../vocabulary/toolFacts'
import { type ChartTouch, exceedsTapTolerance, type Gesture, tapTolerance } from './gesture'
import { closeMiniWindow, createMiniWindow, updateMiniWindow } from './miniWindow'

let activeDrag: DrawingDrag | undefined
services.cancelDrawingDrag = () => activeDrag?.cancel()

export class DrawingDrag implements Gesture {
  private readonly originalContent: ReturnType<typeof undoableState>
  /** The points' positions on the display canvas. Some tools paint a point elsewhere than at its time and price. */
  private readonly originalPositions: readonly Point[]
  /** Where the finger came down, on the display canvas. */
  private readonly start: Point
  /**
   * The current position of the part of the drawing that was touched. As long as the drawing is at its original
   * position, this is the same object as `start`.
   */
  private position: Point
  /** The distance at which `position` follows the finger. */
  private fingerOffset: Point = { x: 0, y: 0 }
  private isDragging = false

  constructor(
    private readonly drawing: DrawObj,
    private readonly panel: _PanelParam,
    touch: ChartTouch,
    private readonly tapOpensEditor: boolean,
    private readonly previousSelection: readonly DrawObj[],
  ) {
    engine._curEditDrawObj = drawing
    activeDrag = this
    this.start = { x: touch.offsetX, y: touch.offsetY }
    this.position = this.start
    this.originalContent = undoableState(drawing)
    this.originalPositions = drawing.points.map(({ x, y }) => ({ x: x + panel.x, y: y + panel.y }))
    createMiniWindow(touch, panel)
    drawing._isMouseDowning = true
    drawing.status = webChart_DrawObjStatus.edit_ing
    // Removes the drawing from the canvas of its panel. It is painted on the display canvas during the touch.
    webChart_refresh_now(panel)
    this.dragTo(this.start)
  }

  private dragTo(target: Point): void {
    const { drawing, panel } = this
    const ctx = engine._displayCtx
    if (!ctx) return
    clearDisplayCanvas()
    // The touch has just begun, or the finger has moved the drawing back.
    if (target === this.start) this.resetToStart()
    const { x, y } = target
    drawToolsInEditMode(ctx, drawing, panel, x - this.position.x, y - this.position.y, x, y)
    if (!toolInfoOf(drawing).hasTimeTag) {
      clearOuterAreaOfPanel(panel)
      // Paints the drawing's price tags again, which `clearOuterAreaOfPanel` has cleared.
      webchart_drawg_tool_axisMsg(ctx, drawing, panel)
    }
    this.position = target
  }

  /**
   * Restores the drawing as it was before the drag, without the effects of the magnet and of earlier movements. Its
   * points get their positions on the display canvas.
   */
  private resetToStart(): void {
    const { drawing, originalPositions } = this
    this.restoreOriginal()
    drawing.points.forEach((point, i) => {
      const { x, y } = originalPositions[i] ?? point
      Object.assign(point, { ing: 1, x, y, xEditing: x, yEditing: y })
    })
    this.position = this.start
  }

  move(touch: ChartTouch): boolean {
    if (!this.isActive()) return true
    const { panel } = this
    this.isDragging ||= this.tryStartDrag(touch)
    if (this.isDragging) {
      engine.webchart_current_editObj_isDrag = true
      this.drawing._isDraging = true
      const position = this.positionFor(touch)
      if (isXyInPanelDrawArea(position.x, position.y, panel)) this.dragTo(position)
    }
    updateMiniWindow(touch, panel)
    return true
  }

  /**
   * Returns the position to which a touch drags the drawing. Within half a px of `start`, returns `start` itself, which
   * counts as not moved.
   */
  private positionFor({ offsetX, offsetY }: ChartTouch): Point {
    const { start, fingerOffset } = this
    const x = offsetX - fingerOffset.x
    const y = offsetY - fingerOffset.y
    const isAtStart = Math.abs(x - start.x) < 0.5 && Math.abs(y - start.y) < 0.5
    return isAtStart ? start : { x, y }
  }

  /**
   * Starts the drag if the finger has moved too far for a tap. The drawing then stays behind the finger by the distance
   * that a tap may move, so that it doesn't jump to the finger. This distance is in whole px, so that the user can drag
   * the drawing back to exactly where it was.
   */
  private tryStartDrag({ offsetX, offsetY }: ChartTouch): boolean {
    const { position, fingerOffset } = this
    const dx = offsetX - fingerOffset.x - position.x
    const dy = offsetY - fingerOffset.y - position.y
    if (!exceedsTapTolerance(dx, dy)) return false
    const fraction = tapTolerance / Math.hypot(dx, dy)
    this.fingerOffset = {
      x: fingerOffset.x + Math.round(dx * fraction),
      y: fingerOffset.y + Math.round(dy * fraction),
    }
    return true
  }

  ignoresNewFinger(): boolean {
    return this.isDragging && this.isActive()
  }

  resumeFrom({ offsetX, offsetY }: ChartTouch): void {
    this.fingerOffset = { x: offsetX - this.position.x, y: offsetY - this.position.y }
  }

  /**
   * Whether this is still the active drag. It may have been cancelled, for example by undo, by a rotation of the phone,
   * or because the bars were replaced.
   */
  private isActive(): boolean {
    return activeDrag === this
  }

  private clearDragState(): void {
    const { drawing } = this
    activeDrag = undefined
    engine._curEditDrawObj = null
    engine.webchart_current_editObj_isDrag = false
    drawing._isDraging = false
    drawing._isMouseDowning = false
  }

  cancel(): void {
    const { drawing } = this
    this.restoreOriginal()
    this.clearDragState()
    drawing.status = webChart_DrawObjStatus.normal
    for (const point of drawing.points) point.ing = 0
    closeMiniWindow()
    clearDisplayCanvas()
  }

  end(touch: ChartTouch): void {
    if (!this.isActive()) return
    const { drawing, panel, isDragging } = this
    // True if a second finger has come down before the drag has started. A pinch then follows.
    const isPinch = !isDragging && touch.fingers.length > 1
    // The page is notified after this function, when `finishEditDrawObj` has selected the drawing.
    if (!isPinch) notifySelectedLater(drawing)
    // There is no panel if the touch was cancelled, or if the finger was lifted outside the panels.
    const isTap = !isDragging && !isPinch && touch.panel
    if (isTap && this.tapOpensEditor && !drawing.isEditing) {
      webChart_sendMsg(webChart_msgType.DISPLAY_TEXT_INPUT, drawing)
    }
    const isMoved = this.position !== this.start
    // With this flag, `finishEditDrawObj` would report a change to the page. `recordMove` does that if there is one.
    engine.webchart_current_editObj_isDrag = false
    // Copies the positions on the display canvas, because `finishEditDrawObj` converts them to panel pixels.
    const positions = drawing.points.map(({ x, y }) => ({ x, y }))
    finishEditDrawObj(drawing, panel)
    if (isMoved) this.recordMove(positions)
    else this.restoreOriginal()
    this.clearDragState()
    if (isPinch) this.restoreSelection(touch)
  }

  /**
   * Records the new position of the drawing for undo. Points that the finger hasn't moved keep their times and prices.
   * Computed from pixels, these would be wrong if live prices have changed the price scale or added a bar during the
   * drag. `positions` are the current positions of the points on the display canvas.
   */
  private recordMove(positions: readonly Point[]): void {
    const { drawing, panel, originalContent, originalPositions } = this
    drawing.points.forEach((point, i) => {
      const original = originalPositions[i]
      // A point that the tool has added during the drag has no original position, and counts as moved.
      const hasMoved = positions[i].x !== original?.x || positions[i].y !== original?.y
      if (!hasMoved) Object.assign(point, originalContent.points[i])
    })
    if (isBrushStroke(drawing)) anchorBrushStroke(drawing, panel)
    const difference = this.computeDifference()
    if (!difference) return
    // Fields that are computed from the points may be outdated until the next paint. Such a difference alone
    // isn't a change by the user.
    if (isSameObject(originalContent, undoableState(drawing))) return
    webchart_history_center.set(drawing.belong, drawing.name, HISTORY_EVENTS.CHANGE, difference)
  }

  private computeDifference(): Difference | undefined {
    return _h_filterDifferentValue(this.originalContent, undoableState(this.drawing))
  }

  /**
   * Restores the drawing as it was before the touch. If the drag hasn't started, restores only the points, so that
   * changes from the open settings are kept.
   */
  private restoreOriginal(): void {
    const { drawing, panel, originalContent } = this
    const { points } = drawing
    if (this.isDragging) Object.assign(drawing, this.computeDifference()?.from, { points })
    points.forEach((point, i) => {
      Object.assign(point, originalContent.points[i])
    })
    if (isBrushStroke(drawing)) anchorBrushStroke(drawing, panel)
  }

  /** Restores the selection from before the touch, because a pinch selects nothing. */
  private restoreSelection({ fingers }: ChartTouch): void {
    closeMiniWindow()
    webChartUnselectedAll({ targetTouches: fingers })
    for (const obj of this.previousSelection) selectAgain(obj)
  }
}
