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
  /** The current position of the part of the drawing that was touched. */
  private position: Point
  /** The distance from `position` to the finger, which the drawing keeps when it follows the finger. */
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
    this.moveToStart()
  }

  /** Moves the touched part of the drawing to a position. */
  private moveTo(target: Point): void {
    const { x, y } = this.position
    this.position = target
    this.paintMoved(target.x - x, target.y - y)
  }

  /** Moves the drawing by a distance in px, and paints it on the display canvas. */
  private paintMoved(dx: number, dy: number): void {
    const { drawing, panel, position } = this
    const ctx = engine._displayCtx
    if (!ctx) return
    clearDisplayCanvas()
    drawToolsInEditMode(ctx, drawing, panel, dx, dy, position.x, position.y)
    // A time tag may lie on the time axis of another panel, which would be cleared.
    if (toolInfoOf(drawing).hasTimeTag) return
    clearOuterAreaOfPanel(panel)
    // Paints the price tags again, which lie in the cleared area.
    webchart_drawg_tool_axisMsg(ctx, drawing, panel)
  }

  /** Restores the drawing as it was before the drag, without the effects of the magnet and of earlier movements. */
  private moveToStart(): void {
    const { drawing, originalPositions } = this
    this.restoreOriginal()
    drawing.points.forEach((point, i) => {
      const { x, y } = originalPositions[i] ?? point
      Object.assign(point, { ing: 1, x, y, xEditing: x, yEditing: y })
    })
    this.position = this.start
    this.paintMoved(0, 0)
  }

  /** Whether a position of the touched part is its original one, within half a px. */
  private isAtStart({ x, y }: Point): boolean {
    return Math.abs(x - this.start.x) < 0.5 && Math.abs(y - this.start.y) < 0.5
  }

  move(touch: ChartTouch): boolean {
    if (!this.isActive()) return true
    const { panel } = this
    this.isDragging ||= this.tryStartDrag(touch)
    if (this.isDragging) {
      engine.webchart_current_editObj_isDrag = true
      this.drawing._isDraging = true
      const target = this.positionFor(touch)
      if (isXyInPanelDrawArea(target.x, target.y, panel)) {
        if (this.isAtStart(target)) this.moveToStart()
        else this.moveTo(target)
      }
    }
    updateMiniWindow(touch, panel)
    return true
  }

  /** Returns the `position` that follows the finger. */
  private positionFor({ offsetX, offsetY }: ChartTouch): Point {
    return { x: offsetX - this.fingerOffset.x, y: offsetY - this.fingerOffset.y }
  }

  /** Starts the drag if the finger has moved too far for a tap. */
  private tryStartDrag(touch: ChartTouch): boolean {
    const { position, fingerOffset } = this
    const target = this.positionFor(touch)
    const dx = target.x - position.x
    const dy = target.y - position.y
    if (!exceedsTapTolerance(dx, dy)) return false
    // The finger gets ahead of the drawing by the distance that a tap may move, so that the drawing doesn't jump. The
    // lead is in whole px, so that the user can drag the drawing back to exactly where it was.
    const leadFraction = tapTolerance / Math.hypot(dx, dy)
    const leadX = Math.round(dx * leadFraction)
    const leadY = Math.round(dy * leadFraction)
    this.fingerOffset = { x: fingerOffset.x + leadX, y: fingerOffset.y + leadY }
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
    const { drawing, isDragging } = this
    // A second finger has come down before the drag has started.
    const isPinch = !isDragging && touch.fingers.length > 1
    if (isPinch) {
      this.finish()
      this.restoreSelection(touch)
      return
    }
    // Notifies the page after this function. By then, `finish` has selected the drawing.
    notifySelectedLater(drawing)
    // There is no panel if the touch was cancelled, or if the finger was lifted outside the panels.
    const isTap = !isDragging && touch.panel
    if (isTap && this.tapOpensEditor && !drawing.isEditing) {
      webChart_sendMsg(webChart_msgType.DISPLAY_TEXT_INPUT, drawing)
    }
    this.finish()
  }

  /** Selects the drawing, and records its new position if it has moved. */
  private finish(): void {
    const { drawing, panel } = this
    // With this flag, `finishEditDrawObj` would report a change to the page. `recordMove` does that if there is one.
    engine.webchart_current_editObj_isDrag = false
    // Copies the positions on the display canvas, because `finishEditDrawObj` converts them to panel pixels.
    const positions = drawing.points.map(({ x, y }) => ({ x, y }))
    finishEditDrawObj(drawing, panel)
    if (this.isAtStart(this.position)) this.restoreOriginal()
    else this.recordMove(positions)
    this.clearDragState()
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
    const changes = this.changesByUser()
    if (changes) webchart_history_center.set(drawing.belong, drawing.name, HISTORY_EVENTS.CHANGE, changes)
  }

  private changesByUser(): Difference | undefined {
    const content = undoableState(this.drawing)
    // `isSameObject` ignores fields that are computed from the points. They may be outdated until the next paint.
    const hasChanged = !isSameObject(this.originalContent, content)
    return hasChanged ? _h_filterDifferentValue(this.originalContent, content) : undefined
  }

  /**
   * Restores the drawing as it was before the touch. If the drag hasn't started, restores only the points, so that
   * changes from the open settings are kept.
   */
  private restoreOriginal(): void {
    const { drawing, panel } = this
    const { points: originalPoints, ...originalFields } = this.originalContent
    if (this.isDragging) {
      const changes = _h_filterDifferentValue(originalFields, undoableState(drawing))
      Object.assign(drawing, changes?.from)
    }
    drawing.points.forEach((point, i) => {
      Object.assign(point, originalPoints[i])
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
