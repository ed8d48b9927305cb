/** Puts a picture that the user has chosen on a chart. The app's image screen calls this. */
import { barsOfPanel } from '../../bars/barStore'
import { createNewDrawingObj } from '../../objects/drawObj'
import { webChartUnselectedAll } from '../../objects/selection'
import { isFaded } from '../../panels/overlays'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import { plotHeight, plotWidth } from '../../state/plot'
import { webChart_ToolType } from '../../vocabulary/toolTypes'
import { finishDrawingObj } from './lifeCycle'

interface ChosenImage {
  readonly imgUrl: string
  readonly width: number
  readonly height: number
  readonly ratio: number
  readonly alpha?: number
}

/** In the middle of the panel, and selected. False while the chart has no bars of its own, and with them no time and price for it. */
export function webChart_addImage(panelName: string, data: ChosenImage): boolean {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel || isFaded(panel) || barsOfPanel(panel).length === 0) return false
  const [width, height] = [plotWidth(panel), plotHeight(panel)]
  const drawing = Object.assign(createNewDrawingObj(webChart_ToolType.IMAGE, panel), data)
  webChartUnselectedAll()
  drawing.points.push({ x: panel.x + width / 2, y: panel.y + height / 2, ing: 1 })
  finishDrawingObj(drawing, panel)
  return true
}
