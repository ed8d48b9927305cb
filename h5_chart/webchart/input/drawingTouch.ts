/**
 * Draws with the active tool. A tap places the next point when the finger lifts. Until then, a second finger starts a
 * pinch, so that the user can zoom in to hit a price without placing a point. A brush draws along the path of the
 * finger.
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

/** A brush starts to draw when the finger's horizontal plus vertical movement is more than this many px. */
const strokeThreshold = 5

export class DrawingTouch implements Gesture {
  /** Whether a brush has begun to draw along the path of the finger. */
  private hasBegunStroke = false
  /** The last point of the drawing in progress, as it was before this touch moved it. */
  private readonly originalLastPoint: DrawPoint | undefined

  constructor(
    private readonly panel: _PanelParam,
    private readonly start: ChartTouch,
  ) {
    const drawing = engine._curDrawingObj
    const drawingPanel = webChart_GetPanelParamByName(drawing?.belong)
    const { offsetX, offsetY } = start
    if (!drawing || !drawingPanel || !isXyInPanelDrawArea(offsetX, offsetY, drawingPanel)) return
    this.originalLastPoint = { ...drawing.points[drawing.points.length - 1] }
    // Moves the last point to the finger, to show the drawing as it will be after the tap.
    setDrawingLastPoint(drawing, drawingPanel, offsetX, offsetY)
    paintDrawingInProgress()
  }

  move({ clientX, clientY, offsetX, offsetY }: ChartTouch): boolean {
    const { start } = this
    // Only a brush draws while the finger moves.
    if (!isBrushStroke({ type: engine._curDrawingToolType })) return true
    if (!this.hasBegunStroke) {
      const movement = Math.abs(clientX - start.clientX) + Math.abs(clientY - start.clientY)
      if (movement <= strokeThreshold) return true
      this.hasBegunStroke = true
      this.placePoint()
    }
    const drawing = engine._curDrawingObj
    const panel = webChart_GetPanelParamByName(drawing?.belong)
    if (drawing && panel && isXyInPanelDrawArea(offsetX, offsetY, panel)) {
      setDrawingLastPoint(drawing, panel, offsetX, offsetY)
      paintDrawingInProgress()
    }
    return true
  }

  ignoresNewFinger(): boolean {
    return this.hasBegunStroke
  }

  /** Places a point where the finger came down. It may be the first point of a drawing, or the last. */
  private placePoint(): void {
    const { panel, start } = this
    dotToolsPointIsDrawingObj(engine._displayCtx, panel, start.offsetX, start.offsetY)
    // The drawing may be new, or finished by this point.
    const drawing = engine._curDrawingObj
    if (drawing?.status !== webChart_DrawObjStatus.new_one) return
    if (panel.name !== drawing.belong) webChart_sendMsg(webChart_msgType.CROSS_AREA_DRAW)
    paintDrawingInProgress()
  }

  end({ fingers, panel }: ChartTouch): void {
    const isTap = !this.hasBegunStroke
    // Buttons ignore such taps, too.
    const isCancelled = isTap && (fingers.length > 1 || !panel)
    if (isCancelled) {
      this.restoreLastPoint()
      return
    }
    if (isTap) this.placePoint()

    const drawing = engine._curDrawingObj
    const drawingPanel = webChart_GetPanelParamByName(drawing?.belong)
    if (!drawing || !drawingPanel) return
    // A brush finishes its drawing with each touch, even with a tap. All others are finished by their last point.
    if (isBrushStroke(drawing) && !drawing.drawFinishStatus) finishDrawingObj(drawing, drawingPanel)
    if (drawing.drawFinishStatus) engine._curDrawingObj = null
  }

  private restoreLastPoint(): void {
    const lastPoint = engine._curDrawingObj?.points.at(-1)
    if (lastPoint && this.originalLastPoint) Object.assign(lastPoint, this.originalLastPoint)
    paintDrawingInProgress()
  }
}
