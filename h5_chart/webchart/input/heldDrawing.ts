/**
 * A drawing that a finger holds: it leaves its panel for the display canvas and goes with the finger, as a whole or by one
 * of its points. Letting it go records the change for undo. No finger rests quite still: a touch that ends where it began
 * leaves the drawing as it was, and until the drawing goes, a second finger makes it a pinch.
 */
import { _h_filterDifferentValue, type Difference, HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { drawToolsInEditMode, webchart_drawg_tool_axisMsg } from '../objects/dispatch'
import { anchorBrushStroke } from '../objects/drawObj'
import { isXyInPanelDrawArea } from '../objects/hitTest'
import { contentOf } from '../objects/passing'
import { selectObject, tellSelectedLater, webChartUnselectedAll } from '../objects/selection'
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
import type { ChartTouch, Gesture } from './gesture'
import { closeMiniWindow, createMiniWindow, updateMiniWindow } from './miniWindow'

/** px that a finger may go in a tap: in each direction to open the text editor, in both together to move nothing. */
const tapReach = 3

let inHand: HeldDrawing | undefined
services.letDrawingGo = () => inHand?.letGo()

const placesOf = ({ points }: DrawObj): Point[] => points.map(({ x, y }) => ({ x, y }))

export class HeldDrawing implements Gesture {
  private readonly before: ReturnType<typeof contentOf>
  private readonly placesBefore: Point[]
  /** The step up to which the drawing has followed, and where the way began that it follows. */
  private last: ChartTouch
  private origin: Point
  private hasGone = false

  constructor(
    private readonly drawing: DrawObj,
    private readonly panel: _PanelParam,
    private readonly start: ChartTouch,
    /** A tap opens the text editor. */
    private readonly opensEditor: boolean,
    /** Before the finger came down. */
    private readonly selected: readonly DrawObj[],
  ) {
    engine._curEditDrawObj = drawing
    inHand = this
    this.last = start
    this.origin = { x: start.offsetX, y: start.offsetY }
    this.before = contentOf(drawing)
    createMiniWindow(start, panel)
    drawing.status = webChart_DrawObjStatus.edit_ing
    for (const point of drawing.points) {
      const [x, y] = [point.x + panel.x, point.y + panel.y]
      Object.assign(point, { ing: 1, x, y, xEditing: x, yEditing: y })
    }
    this.placesBefore = placesOf(drawing)
    webChart_refresh_now(panel)
    drawing._isMouseDowning = true
    this.follow(start)
  }

  private follow(touch: ChartTouch): void {
    const { drawing, panel, last } = this
    const { offsetX: x, offsetY: y } = touch
    const ctx = engine._displayCtx
    if (!ctx) return
    clearDisplayCanvas()
    drawToolsInEditMode(ctx, drawing, panel, x - last.offsetX, y - last.offsetY, x, y)
    if (!factsOf(drawing).tagsTime) {
      clearOuterAreaOfPanel(panel)
      // That has taken the price off the axis as well.
      webchart_drawg_tool_axisMsg(ctx, drawing, panel)
    }
    this.last = touch
  }

  move(touch: ChartTouch): boolean {
    if (!this.isHeld()) return true
    this.hasGone ||= this.isAway(touch)
    if (this.hasGone) {
      engine.webchart_current_editObj_isDrag = true
      this.drawing._isDraging = true
      if (isXyInPanelDrawArea(touch.offsetX, touch.offsetY, this.panel)) this.follow(touch)
    }
    updateMiniWindow(touch, this.panel)
    return true
  }

  private isAway({ offsetX, offsetY }: ChartTouch): boolean {
    return Math.abs(offsetX - this.origin.x) + Math.abs(offsetY - this.origin.y) > tapReach
  }

  isFirm(): boolean {
    return this.hasGone && this.isHeld()
  }

  wait(touch: ChartTouch): void {
    const { origin, last } = this
    this.origin = { x: origin.x + touch.offsetX - last.offsetX, y: origin.y + touch.offsetY - last.offsetY }
    this.last = touch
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
    const { drawing, panel } = this
    const isPinch = !this.hasGone && touch.fingers.length > 1
    if (!isPinch) tellSelectedLater(drawing)
    if (!isPinch && this.opensEditor && touch.panel && this.isNearStart(touch) && !drawing.isEditing) {
      webChart_sendMsg(webChart_msgType.DISPLAY_TEXT_INPUT, drawing)
    }
    const isMoved = this.hasGone && this.isAway(touch)
    // What the finger has changed is told with its step.
    engine.webchart_current_editObj_isDrag = false
    const places = placesOf(drawing)
    finishEditDrawObj(drawing, panel)
    if (isMoved) this.keepMove(places)
    else this.putBack()
    this.release()
    if (isPinch) this.selectAsBefore(touch)
  }

  private isNearStart({ clientX, clientY }: ChartTouch): boolean {
    const { start } = this
    const way = (to: number, from: number) => Math.abs(Math.floor(to) - Math.floor(from))
    return way(clientX, start.clientX) <= tapReach && way(clientY, start.clientY) <= tapReach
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
    if (difference) webchart_history_center.set(drawing.belong, drawing.name, HISTORY_EVENTS.CHANGE, difference)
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
