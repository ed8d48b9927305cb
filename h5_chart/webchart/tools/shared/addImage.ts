/** Puts a picture that the user has chosen on a chart. The app's image screen calls this. */
import { createNewDrawingObj } from '../../objects/drawObj'
import { webChartUnselectedAll } from '../../objects/selection'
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

/** In the middle of the panel, and selected. */
export function webChart_addImage(panelName: string, data: ChosenImage): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) return
  const [width, height] = [plotWidth(panel), plotHeight(panel)]
  const drawing = Object.assign(createNewDrawingObj(webChart_ToolType.IMAGE, panel), data)
  webChartUnselectedAll()
  drawing.points.push({ x: panel.x + width / 2, y: panel.y + height / 2, ing: 1 })
  finishDrawingObj(drawing, panel)
}
