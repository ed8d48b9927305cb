/**
 * The zoom box: the user draws a box, and the chart zooms to its bars and prices. `webChart_ZoomOutKLine`
 * undoes these zooms one by one.
 */
import { _reCalcCurDisplayParam, getValueByY } from '../axes/priceScale'
import { getXaxisIdx, webChart_ChangePanelRateLevel, webChart_SetMainPanelXOffset } from '../axes/viewport'
import type { ValueRange } from '../bars/valueRange'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { engine } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam } from '../state/records'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { webchart_rateLevel_range } from '../vocabulary/zoomLevels'
import type { BarRange } from './shared/barRanges'
import { setPen } from './shared/strokes'

/** Fits the price scale to a price range. If `isAutomatic` is true, the scale then adapts to the visible bars again. */
function fitPriceScale(panel: _PanelParam, range: ValueRange, isAutomatic: boolean): void {
  panel.yOffset = 0
  panel.yOffset_prev = 0
  // Despite its name, `fixed` lets the scale adapt. While it is false, `_reCalcCurDisplayParam` ignores the range.
  panel.y_axis.fixed = true
  _reCalcCurDisplayParam(panel, range)
  panel.y_axis.fixed = isAutomatic
}

export const zoomIn: DrawTool<{ fillColor: string }> = {
  draw(ctx, drawing) {
    // While the user places the first corner, there is no second one yet.
    const [{ x, y }, oppositeCorner = drawing.points[0]] = drawing.points
    const box = [x, y, oppositeCorner.x - x, oppositeCorner.y - y] as const
    setContext(ctx, { fillStyle: drawing.fillColor })
    ctx.fillRect(...box)
    setPen(ctx, drawing)
    ctx.strokeRect(...box)
  },
  /** Zooms to the box. Its points are still in display pixels, because a zoom box is never stored. */
  drawFinish(drawing, panel) {
    const mainPanel = webChart_GetMainPanelByPanel(panel)
    const corners = drawing.points.map(({ x, y }) => ({ x: x - panel.x, y: y - panel.y }))
    const indices = corners.map(({ x }) => getXaxisIdx(x, panel).idx)
    const prices = corners.map(({ y }) => Number(getValueByY(y, panel)))
    const newest = Math.min(...indices)
    const oldest = Math.max(...indices)
    if (!mainPanel || newest === oldest) return

    drawing.status = webChart_DrawObjStatus.normal
    const { name, _yMaxPrice: yMaxPrice = 0, _yMinPrice: yMinPrice = 0 } = panel
    const { rateLevel, xOffset } = mainPanel
    // Stores the current view for `webChart_ZoomOutKLine`, even if the chart then can't zoom to the box.
    mainPanel.zoomInList.push({ panelName: name, rateLevel, xOffset, yMaxPrice, yMinPrice, fixed: panel.y_axis.fixed })
    webChart_sendMsg(webChart_msgType.AREA_ZOOM, mainPanel)

    const hasZoomed = zoomToBars(mainPanel, { newest, oldest })
    if (!hasZoomed) return
    // `false` keeps the scale as it is when the visible bars change.
    fitPriceScale(panel, { max: Math.max(...prices), min: Math.min(...prices) }, false)
    engine.need_refresh = true
  },
}

/** Zooms and scrolls to a range of slots. Returns false if the range is too long for the smallest zoom level. */
function zoomToBars(mainPanel: _PanelParam, { newest, oldest }: BarRange): boolean {
  const slotCount = oldest - newest + 1
  const maxSlotWidth = (mainPanel.width - mainPanel.y_axis.width) / slotCount
  // The levels are sorted by their slot width. The last one that fits shows the bars as wide as possible.
  const level = webchart_rateLevel_range.filter(({ wItem }) => wItem < maxSlotWidth).at(-1)
  if (!level) return false
  // With an offset of `newest` slots, the right edge of the plot would be in the middle of the newest bar of the range.
  // With half a slot less, this bar is completely visible.
  showView(mainPanel, level.rateLevel, (newest - 0.5) * level.wItem)
  return true
}

/** Sets the zoom level, and scrolls to an offset in px from the newest bar. */
function showView(mainPanel: _PanelParam, rateLevel: number, xOffset: number): void {
  // `false` would zoom out by one level, but has no effect if a level is given. -1 zooms around the right edge.
  webChart_ChangePanelRateLevel(mainPanel, false, -1, { rateLevel })
  webChart_SetMainPanelXOffset(mainPanel, xOffset)
}

/** Undoes the latest zoom to a box. */
export function webChart_ZoomOutKLine(mainPanel: _PanelParam): void {
  const previousView = mainPanel.zoomInList.pop()
  if (!previousView) return
  showView(mainPanel, previousView.rateLevel, previousView.xOffset)
  // The panel may have been closed since.
  const panel = webChart_GetPanelParamByName(previousView.panelName)
  if (panel) fitPriceScale(panel, { max: previousView.yMaxPrice, min: previousView.yMinPrice }, previousView.fixed)
  webChart_sendMsg(webChart_msgType.AREA_ZOOM, mainPanel)
  engine.need_refresh = true
}

drawToolModules.register([webChart_ToolType.ZOOMIN], zoomIn)
