/**
 * A drawing that a finger holds: it leaves its panel for the display canvas and goes with the finger, as a whole or by one
 * of its points. Letting it go records the change for undo.
 */
import { _h_filterDifferentValue, HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { drawToolsInEditMode, webchart_drawg_tool_axisMsg } from '../objects/dispatch'
import { anchorBrushStroke } from '../objects/drawObj'
import { isXyInPanelDrawArea } from '../objects/hitTest'
import { contentOf } from '../objects/passing'
import { clearOuterAreaOfPanel } from '../render/displayCanvas'
import { webChart_refresh_now } from '../render/frameLoop'
import { clearDisplayCanvas } from '../state/canvas'
import { engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { finishEditDrawObj } from '../tools/shared/lifeCycle'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { factsOf, isBrushStroke } from '../vocabulary/toolFacts'
import type { ChartTouch, Gesture } from './gesture'
import { closeMiniWindow, createMiniWindow, updateMiniWindow } from './miniWindow'

/** px that a finger may go in a tap: in each direction to open the text editor, in both together to leave nothing to undo. */
const tapReach = 3

const placesOf = ({ points }: DrawObj): Point[] => points.map(({ x, y }) => ({ x, y }))

export class HeldDrawing implements Gesture {
  private readonly before: ReturnType<typeof contentOf>
  private readonly placesBefore: Point[]
  /** The step up to which the drawing has followed. */
  private last: ChartTouch

  constructor(
    private readonly drawing: DrawObj,
    private readonly panel: _PanelParam,
    private readonly start: ChartTouch,
    /** A tap opens the text editor. */
    private readonly opensEditor: boolean,
  ) {
    engine._curEditDrawObj = drawing
    this.last = start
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
    if (!this.isHeld()) {
      closeMiniWindow()
      return true
    }
    engine.webchart_current_editObj_isDrag = true
    this.drawing._isDraging = true
    if (isXyInPanelDrawArea(touch.offsetX, touch.offsetY, this.panel)) this.follow(touch)
    updateMiniWindow(touch, this.panel)
    return true
  }

  /** The drawing or the chart's bars may have gone meanwhile. */
  private isHeld(): boolean {
    return engine._curEditDrawObj === this.drawing
  }

  end(touch: ChartTouch): void {
    const { drawing, panel } = this
    drawing._isDraging = false
    drawing._isMouseDowning = false
    if (!this.isHeld()) {
      // It stays where the finger took it.
      drawing.points.forEach((point, i) => {
        Object.assign(point, this.before.points[i])
      })
      engine.webchart_current_editObj_isDrag = false
      return
    }
    setTimeout(() => webChart_sendMsg(webChart_msgType.TOOL_DRAW_OBJ_SELECTED, drawing))
    if (this.opensEditor && touch.panel && this.isNearStart(touch) && !drawing.isEditing) {
      webChart_sendMsg(webChart_msgType.DISPLAY_TEXT_INPUT, drawing)
    }
    const places = placesOf(drawing)
    finishEditDrawObj(drawing, panel)
    this.keepAnchors(places)
    this.record(touch)
    engine._curEditDrawObj = null
    engine.webchart_current_editObj_isDrag = false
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
  private keepAnchors(places: readonly Point[]): void {
    const { drawing, panel, before, placesBefore } = this
    drawing.points.forEach((point, i) => {
      const hasMoved = places[i].x !== placesBefore[i]?.x || places[i].y !== placesBefore[i].y
      if (!hasMoved || !engine.webchart_current_editObj_isDrag) Object.assign(point, before.points[i])
    })
    if (isBrushStroke(drawing)) anchorBrushStroke(drawing, panel)
  }

  private record({ offsetX, offsetY }: ChartTouch): void {
    const { drawing, start, before } = this
    if (Math.abs(offsetX - start.offsetX) + Math.abs(offsetY - start.offsetY) <= tapReach) return
    const difference = _h_filterDifferentValue(before, contentOf(drawing))
    if (difference) webchart_history_center.set(drawing.belong, drawing.name, HISTORY_EVENTS.CHANGE, difference)
  }
}
