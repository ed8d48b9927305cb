/** A touch while a drawing is being made. Taps give it its points, one by one; a brush stroke follows the finger. */
import { isXyInPanelDrawArea } from '../objects/hitTest'
import { paintDrawingInProgress } from '../render/displayCanvas'
import { engine } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { DrawObj } from '../state/records'
import { isBrushStroke } from '../state/toolFacts'
import { finishDrawingObj, setDrawingLastPoint } from '../tools/lifeCycle'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import type { ChartTouch, Gesture } from './gesture'

/** px, sideways and up or down together, that a finger goes before its way counts as a stroke. */
const strokeBegins = 5

export class DrawingInProgress implements Gesture {
  private isStroke = false

  /** The touch-down has already given the drawing its point, which may have been its last. */
  constructor(
    private readonly drawing: DrawObj,
    private readonly start: ChartTouch,
  ) {
    if (drawing.status !== webChart_DrawObjStatus.new_one) return
    if (start.panel?.name !== drawing.belong) webChart_sendMsg(webChart_msgType.CROSS_AREA_DRAW)
    paintDrawingInProgress()
  }

  move({ clientX, clientY, offsetX, offsetY }: ChartTouch): boolean {
    const { drawing, start } = this
    const panel = webChart_GetPanelParamByName(drawing.belong)
    if (!isBrushStroke(drawing) || !panel || !isXyInPanelDrawArea(offsetX, offsetY, panel)) return true
    this.isStroke ||= Math.abs(clientX - start.clientX) + Math.abs(clientY - start.clientY) > strokeBegins
    if (this.isStroke) {
      setDrawingLastPoint(drawing, panel, offsetX, offsetY)
      paintDrawingInProgress()
    }
    return true
  }

  end(): void {
    const { drawing, start } = this
    // It may have been given up meanwhile.
    if (engine._curDrawingObj !== drawing) return
    const panel = webChart_GetPanelParamByName(drawing.belong)
    if (drawing.drawFinishStatus) {
      const isSelected = drawing.status === webChart_DrawObjStatus.be_selected
      if (isSelected && !webChart_GetMainPanelByPanel(start.panel)?.continuousDraw)
        setTimeout(() => webChart_sendMsg(webChart_msgType.TOOL_DRAW_OBJ_SELECTED, drawing))
    } else if (isBrushStroke(drawing) && panel) {
      finishDrawingObj(drawing, panel)
    } else {
      return
    }
    engine._curDrawingObj = null
  }
}
