/** The zoom box: the chart goes to the bars and prices within it, and back again one box at a time. */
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
import { setPen } from './shared/strokes'

/** Fits the price scale to a range, and leaves it in the hands of the user or of the visible bars. */
function showPrices(panel: _PanelParam, range: ValueRange, followsBars: boolean): void {
  panel.yOffset = 0
  panel.yOffset_prev = 0
  panel.y_axis.fixed = true
  _reCalcCurDisplayParam(panel, range)
  panel.y_axis.fixed = followsBars
}

export const zoomIn: DrawTool<{ fillColor: string }> = {
  draw(ctx, drawing) {
    const [{ x, y }, end = drawing.points[0]] = drawing.points
    const box = [x, y, end.x - x, end.y - y] as const
    setContext(ctx, { fillStyle: drawing.fillColor })
    ctx.fillRect(...box)
    setPen(ctx, drawing)
    ctx.strokeRect(...box)
  },
  /** The points are display pixels here: the box is never stored, and never gets times and prices. */
  drawFinish(drawing, panel) {
    const main = webChart_GetMainPanelByPanel(panel)
    const [first, second] = drawing.points.map(({ x, y }) => ({
      idx: getXaxisIdx(x - panel.x, panel).idx,
      price: Number(getValueByY(y - panel.y, panel)),
    }))
    if (!main || first.idx === second.idx) return
    drawing.status = webChart_DrawObjStatus.normal
    const { name, _yMaxPrice: yMaxPrice = 0, _yMinPrice: yMinPrice = 0 } = panel
    const { rateLevel, xOffset } = main
    main.zoomInList.push({ panelName: name, rateLevel, xOffset, yMaxPrice, yMinPrice, fixed: panel.y_axis.fixed })
    webChart_sendMsg(webChart_msgType.AREA_ZOOM, main)

    const bars = Math.abs(first.idx - second.idx) + 1
    const room = (main.width - main.y_axis.width) / bars
    const level = webchart_rateLevel_range.filter(({ wItem }) => wItem < room).at(-1)
    if (!level) return
    webChart_ChangePanelRateLevel(main, true, -1, level)
    // The newest bar of the box is the last one that shows as a whole.
    webChart_SetMainPanelXOffset(main, (Math.min(first.idx, second.idx) - 0.5) * main.wItem)
    const prices = [first.price, second.price]
    showPrices(panel, { max: Math.max(...prices), min: Math.min(...prices) }, false)
    engine.need_refresh = true
  },
}

/** Takes back the newest zoom by box. */
export function webChart_ZoomOutKLine(mainPanel: _PanelParam): void {
  const view = mainPanel.zoomInList.pop()
  if (!view) return
  webChart_ChangePanelRateLevel(mainPanel, false, -1, view)
  webChart_SetMainPanelXOffset(mainPanel, view.xOffset)
  // The panel may have been closed since.
  const panel = webChart_GetPanelParamByName(view.panelName)
  if (panel) showPrices(panel, { max: view.yMaxPrice, min: view.yMinPrice }, view.fixed)
  webChart_sendMsg(webChart_msgType.AREA_ZOOM, mainPanel)
  engine.need_refresh = true
}

drawToolModules.register([webChart_ToolType.ZOOMIN], zoomIn)
