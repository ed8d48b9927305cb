/**
 * Finds the panel at a point, and which part of the panel it is: the plot area, the price axis or the time axis. Used
 * for every touch.
 */
import { engine, parentBoxInfoMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { type WorkAreaType, webChartWorkAreaType } from '../vocabulary/enumerations'

/** A panel and the part of it that was touched. */
interface PanelAt {
  e: _PanelParam | undefined
  t: WorkAreaType
}

/**
 * Returns the panel at a point, and the part of the panel. `x` and `y` are relative to the display canvas, or with
 * `relativeToPage` to the web page.
 */
export function webChart_GetPanelParamByCoordinate(x: number, y: number, relativeToPage = false): PanelAt {
  if (relativeToPage) {
    const canvasRect = engine._displayCanvas?.getBoundingClientRect()
    const canvasLeft = (canvasRect?.left ?? 0) + window.scrollX
    const canvasTop = (canvasRect?.top ?? 0) + window.scrollY
    return webChart_GetPanelParamByCoordinate(x - canvasLeft, y - canvasTop)
  }
  const panel = panelsFrontToBack().find((candidate) => isInPanel(x, y, candidate))
  if (!panel) return { e: undefined, t: webChartWorkAreaType.DRAW_AREA }
  return { e: panel, t: areaAt(panel, x - panel.x, y - panel.y) }
}

/** Whether a point of the display canvas lies in a panel or on its border. */
export const isInPanel = (x: number, y: number, panel: _PanelParam): boolean =>
  x >= panel.x && x <= panel.x + panel.width && y >= panel.y && y <= panel.y + panel.height

/**
 * Returns the panels of all charts, beginning with the chart in front. Each main panel comes before its additional
 * price axes: they lie on top of it, but the main panel must receive the touches.
 */
function panelsFrontToBack(): _PanelParam[] {
  const boxes = Object.values(parentBoxInfoMap).sort((a, b) => b.zIndex - a.zIndex)
  return boxes.flatMap(({ panelName }) => {
    const mainPanel = webChart_GetPanelParamByName(panelName)
    return mainPanel ? [mainPanel, ...mainPanel.child] : []
  })
}

/** Returns which part of a panel lies at a point. The corner between the axes belongs to the price axis. */
function areaAt({ width, height, x_axis, y_axis }: _PanelParam, x: number, y: number): WorkAreaType {
  if (y_axis.visibility && x > width - y_axis.width) return webChartWorkAreaType.Y_AREA
  if (x_axis.visibility && y > height - x_axis.height) return webChartWorkAreaType.X_AREA
  return webChartWorkAreaType.DRAW_AREA
}
