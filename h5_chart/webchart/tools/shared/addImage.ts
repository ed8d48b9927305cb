/** Adds images that the user has chosen to a chart. Used by the page's image screen. */
import { barsOfPanel } from '../../bars/barStore'
import { createNewDrawingObj } from '../../objects/drawObj'
import { webChartUnselectedAll } from '../../objects/selection'
import { isReplacingBars } from '../../panels/overlays'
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

/**
 * Adds an image to the middle of a panel, and selects the image. Returns false if the panel is closed or has no bars,
 * or if its bars are being replaced: a drawing needs the times and prices of bars.
 */
export function webChart_addImage(panelName: string, data: ChosenImage): boolean {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel || isReplacingBars(panel) || barsOfPanel(panel).length === 0) return false
  const drawing = createNewDrawingObj(webChart_ToolType.IMAGE, panel)
  Object.assign(drawing, data)
  webChartUnselectedAll()
  // The centre of the plot on the display canvas. Finishing the drawing computes its time and price.
  const centreX = panel.x + plotWidth(panel) / 2
  const centreY = panel.y + plotHeight(panel) / 2
  drawing.points.push({ x: centreX, y: centreY, ing: 1 })
  finishDrawingObj(drawing, panel)
  return true
}
