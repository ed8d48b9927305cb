/**
 * A touch with a drawing tool in hand. A tap places the next point when the finger lifts: until then a second finger makes it
 * a pinch, since who zooms in to hit a price exactly mustn't set a point by it. A brush draws along the finger's way.
 */
import { isXyInPanelDrawArea } from '../objects/hitTest'
import { paintDrawingInProgress } from '../render/displayCanvas'
import { engine } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawPoint } from '../state/records'
import { dotToolsPointIsDrawingObj, finishDrawingObj, setDrawingLastPoint } from '../tools/shared/lifeCycle'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { isBrushStroke } from '../vocabulary/toolFacts'
import type { ChartTouch, Gesture } from './gesture'

/** px, sideways and up or down together, that a finger goes before its way counts as a stroke. */
const strokeBegins = 5

export class DrawingTouch implements Gesture {
  private isStroke = false
  /** The point that waits for this tap, as it was before. */
  private readonly waiting: DrawPoint | undefined

  constructor(
    private readonly panel: _PanelParam,
    private readonly start: ChartTouch,
  ) {
    const drawing = engine._curDrawingObj
    const ownPanel = webChart_GetPanelParamByName(drawing?.belong)
    const { offsetX, offsetY } = start
    if (!drawing || !ownPanel || !isXyInPanelDrawArea(offsetX, offsetY, ownPanel)) return
    // The drawing already shows how it will be.
    this.waiting = { ...drawing.points[drawing.points.length - 1] }
    setDrawingLastPoint(drawing, ownPanel, offsetX, offsetY)
    paintDrawingInProgress()
  }

  move({ clientX, clientY, offsetX, offsetY }: ChartTouch): boolean {
    const { start } = this
    if (!isBrushStroke({ type: engine._curDrawingToolType })) return true
    if (!this.isStroke) {
      if (Math.abs(clientX - start.clientX) + Math.abs(clientY - start.clientY) <= strokeBegins) return true
      this.isStroke = true
      this.place()
    }
    const drawing = engine._curDrawingObj
    const panel = webChart_GetPanelParamByName(drawing?.belong)
    if (drawing && panel && isXyInPanelDrawArea(offsetX, offsetY, panel)) {
      setDrawingLastPoint(drawing, panel, offsetX, offsetY)
      paintDrawingInProgress()
    }
    return true
  }

  isFirm(): boolean {
    return this.isStroke
  }

  /** Gives the drawing its point where the finger came down. That may be its first, or its last. */
  private place(): void {
    const { panel, start } = this
    dotToolsPointIsDrawingObj(engine._displayCtx, panel, start.offsetX, start.offsetY)
    const drawing = engine._curDrawingObj
    if (drawing?.status !== webChart_DrawObjStatus.new_one) return
    if (panel.name !== drawing.belong) webChart_sendMsg(webChart_msgType.CROSS_AREA_DRAW)
    paintDrawingInProgress()
  }

  end({ fingers, panel }: ChartTouch): void {
    if (!this.isStroke) {
      // Who leaves the chart with the finger takes the tap back, as with a button.
      if (fingers.length > 1 || !panel) {
        this.takeBack()
        return
      }
      this.place()
    }
    const drawing = engine._curDrawingObj
    const ownPanel = webChart_GetPanelParamByName(drawing?.belong)
    if (!drawing || !ownPanel) return
    if (!drawing.drawFinishStatus && isBrushStroke(drawing)) finishDrawingObj(drawing, ownPanel)
    if (drawing.drawFinishStatus) engine._curDrawingObj = null
  }

  private takeBack(): void {
    const last = engine._curDrawingObj?.points.at(-1)
    if (last && this.waiting) Object.assign(last, this.waiting)
    paintDrawingInProgress()
  }
}
