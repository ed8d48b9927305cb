/**
 * A drawing that a finger holds: it leaves its panel for the display canvas and, once the finger has gone farther than in a
 * tap, goes with it, as a whole or by one of its points. Letting it go records the change for undo. Until the drawing goes,
 * the touch is a tap that selects it, and a second finger makes it a pinch.
 */
import { _h_filterDifferentValue, type Difference, HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { drawToolsInEditMode, webchart_drawg_tool_axisMsg } from '../objects/dispatch'
import { anchorBrushStroke } from '../objects/drawObj'
import { isXyInPanelDrawArea } from '../objects/hitTest'
import { selectObject, tellSelectedLater, webChartUnselectedAll } from '../objects/selection'
import { contentOf, isSameObject } from '../objects/transientState'
import { clearOuterAreaOfPanel } from '../render/displayCanvas'
import { webChart_refresh_now } from '../render/frameLoop'
import { clearDisplayCanvas } from '../state/canvas'
import { engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { services } from '../state/services'
import { finishEditDrawObj } from '../tools/shared/lifeCycle'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { factsOf, isBrushStroke } from '../vocabulary/toolFacts'
import { isDrawType } from '../vocabulary/toolTypes'
import { type ChartTouch, type Gesture, isBeyondTap, tapReach } from './gesture'
import { closeMiniWindow, createMiniWindow, updateMiniWindow } from './miniWindow'

let inHand: HeldDrawing | undefined
services.letDrawingGo = () => inHand?.letGo()

const placesOf = ({ points }: DrawObj): Point[] => points.map(({ x, y }) => ({ x, y }))

export class HeldDrawing implements Gesture {
  private readonly before: ReturnType<typeof contentOf>
  /** Of its points. Some tools paint them where their times and prices aren't. */
  private readonly placesBefore: readonly Point[]
  /** Where on the display canvas the finger has taken the drawing, and where it has brought it. */
  private readonly start: Point
  private place: Point
  /** How far the finger is ahead of that. */
  private ahead: Point = { x: 0, y: 0 }
  private hasGone = false

  constructor(
    private readonly drawing: DrawObj,
    private readonly panel: _PanelParam,
    touch: ChartTouch,
    /** A tap opens the text editor. */
    private readonly opensEditor: boolean,
    /** Before the finger came down. */
    private readonly selected: readonly DrawObj[],
  ) {
    engine._curEditDrawObj = drawing
    inHand = this
    this.start = { x: touch.offsetX, y: touch.offsetY }
    this.place = this.start
    this.before = contentOf(drawing)
    this.placesBefore = drawing.points.map(({ x, y }) => ({ x: x + panel.x, y: y + panel.y }))
    createMiniWindow(touch, panel)
    drawing.status = webChart_DrawObjStatus.edit_ing
    webChart_refresh_now(panel)
    drawing._isMouseDowning = true
    this.bringTo(this.start)
  }

  private bringTo(place: Point): void {
    const { drawing, panel } = this
    const ctx = engine._displayCtx
    if (!ctx) return
    clearDisplayCanvas()
    if (place === this.start) this.takeAnew()
    const { x, y } = place
    drawToolsInEditMode(ctx, drawing, panel, x - this.place.x, y - this.place.y, x, y)
    if (!factsOf(drawing).tagsTime) {
      clearOuterAreaOfPanel(panel)
      // That has taken the price off the axis as well.
      webchart_drawg_tool_axisMsg(ctx, drawing, panel)
    }
    this.place = place
  }

  /** The drawing as it was, whatever the magnet and the way have made of it, with its points on the display canvas. */
  private takeAnew(): void {
    const { drawing, placesBefore } = this
    this.putBack()
    drawing.points.forEach((point, i) => {
      const { x, y } = placesBefore[i] ?? point
      Object.assign(point, { ing: 1, x, y, xEditing: x, yEditing: y })
    })
    this.place = this.start
  }

  move(touch: ChartTouch): boolean {
    if (!this.isHeld()) return true
    const { panel } = this
    this.hasGone ||= this.goes(touch)
    if (this.hasGone) {
      engine.webchart_current_editObj_isDrag = true
      this.drawing._isDraging = true
      const place = this.placeUnder(touch)
      if (isXyInPanelDrawArea(place.x, place.y, panel)) this.bringTo(place)
    }
    updateMiniWindow(touch, panel)
    return true
  }

  /** The start itself when the finger has brought the drawing back to the pixel. */
  private placeUnder({ offsetX, offsetY }: ChartTouch): Point {
    const { start, ahead } = this
    const [x, y] = [offsetX - ahead.x, offsetY - ahead.y]
    const isBack = Math.abs(x - start.x) < 0.5 && Math.abs(y - start.y) < 0.5
    return isBack ? start : { x, y }
  }

  /**
   * The first px of the way stay between the finger and the drawing, which so begins without a jump. They are whole ones, or
   * it could never be brought back to just where it was.
   */
  private goes({ offsetX, offsetY }: ChartTouch): boolean {
    const { place, ahead } = this
    const [x, y] = [offsetX - ahead.x - place.x, offsetY - ahead.y - place.y]
    if (!isBeyondTap(x, y)) return false
    const share = tapReach / Math.hypot(x, y)
    this.ahead = { x: ahead.x + Math.round(x * share), y: ahead.y + Math.round(y * share) }
    return true
  }

  isFirm(): boolean {
    return this.hasGone && this.isHeld()
  }

  wait({ offsetX, offsetY }: ChartTouch): void {
    this.ahead = { x: offsetX - this.place.x, y: offsetY - this.place.y }
  }

  /** Undo, other bars or a turned phone may have taken it out of the hand. */
  private isHeld(): boolean {
    return inHand === this
  }

  private release(): void {
    const { drawing } = this
    inHand = undefined
    engine._curEditDrawObj = null
    engine.webchart_current_editObj_isDrag = false
    drawing._isDraging = false
    drawing._isMouseDowning = false
  }

  letGo(): void {
    const { drawing } = this
    this.putBack()
    this.release()
    drawing.status = webChart_DrawObjStatus.normal
    for (const point of drawing.points) point.ing = 0
    closeMiniWindow()
    clearDisplayCanvas()
  }

  end(touch: ChartTouch): void {
    if (!this.isHeld()) return
    const { drawing, panel, hasGone } = this
    const isPinch = !hasGone && touch.fingers.length > 1
    if (!isPinch) tellSelectedLater(drawing)
    const isTap = !hasGone && !isPinch && touch.panel
    if (isTap && this.opensEditor && !drawing.isEditing) {
      webChart_sendMsg(webChart_msgType.DISPLAY_TEXT_INPUT, drawing)
    }
    const isMoved = this.place !== this.start
    // What the finger has changed is told with its step.
    engine.webchart_current_editObj_isDrag = false
    const places = placesOf(drawing)
    finishEditDrawObj(drawing, panel)
    if (isMoved) this.keepMove(places)
    else this.putBack()
    this.release()
    if (isPinch) this.selectAsBefore(touch)
  }

  /**
   * Live prices may have stretched the scale or added a bar under the held drawing: points that the finger didn't move stand
   * where they stood on the chart, not where they stood on the screen.
   */
  private keepMove(places: readonly Point[]): void {
    const { drawing, panel, before, placesBefore } = this
    drawing.points.forEach((point, i) => {
      const hasMoved = places[i].x !== placesBefore[i]?.x || places[i].y !== placesBefore[i].y
      if (!hasMoved) Object.assign(point, before.points[i])
    })
    if (isBrushStroke(drawing)) anchorBrushStroke(drawing, panel)
    const difference = this.difference()
    // What follows from its points may look changed until the next paint.
    if (!difference || isSameObject(before, contentOf(drawing))) return
    webchart_history_center.set(drawing.belong, drawing.name, HISTORY_EVENTS.CHANGE, difference)
  }

  private difference(): Difference | undefined {
    return _h_filterDifferentValue(this.before, contentOf(this.drawing))
  }

  /** As if no finger had taken it. What else has changed it meanwhile, such as its open settings, stays if it hasn't gone. */
  private putBack(): void {
    const { drawing, panel, before } = this
    const { points } = drawing
    if (this.hasGone) Object.assign(drawing, this.difference()?.from, { points })
    points.forEach((point, i) => {
      Object.assign(point, before.points[i])
    })
    if (isBrushStroke(drawing)) anchorBrushStroke(drawing, panel)
  }

  /** Who zooms has chosen nothing. */
  private selectAsBefore({ fingers }: ChartTouch): void {
    closeMiniWindow()
    webChartUnselectedAll({ targetTouches: fingers })
    for (const obj of this.selected) {
      if (isDrawType(obj)) webChart_sendMsg(webChart_msgType.TOUCH_DRAW_OBJ, obj)
      selectObject(obj)
    }
  }
}
