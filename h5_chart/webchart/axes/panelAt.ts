/** Which panel, and which part of it, lies under a point of the chart container. Every touch asks. */
import { engine, parentBoxInfoMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { type WorkAreaType, webChartWorkAreaType } from '../vocabulary/enumerations'

interface PanelAt {
  e: _PanelParam | undefined
  t: WorkAreaType
}

/** The point counts from the display canvas's corner, or with `relativeToPage` from the page's. */
export function webChart_GetPanelParamByCoordinate(x: number, y: number, relativeToPage = false): PanelAt {
  if (relativeToPage) {
    const canvas = engine._displayCanvas?.getBoundingClientRect()
    x -= (canvas?.left ?? 0) + window.scrollX
    y -= (canvas?.top ?? 0) + window.scrollY
  }
  const e = panelsFromTheFront().find(
    (panel) => x >= panel.x && x <= panel.x + panel.width && y >= panel.y && y <= panel.y + panel.height,
  )
  return { e, t: e ? areaAt(e, x - e.x, y - e.y) : webChartWorkAreaType.DRAW_AREA }
}

/** A main panel comes before the panels that belong to it: an extra price axis lies over it, and touches go through. */
function panelsFromTheFront(): _PanelParam[] {
  return Object.values(parentBoxInfoMap)
    .sort((a, b) => b.zIndex - a.zIndex)
    .flatMap((box) => webChart_GetPanelParamByName(box.panelName) ?? [])
    .flatMap((main) => [main, ...main.child])
}

/** The price axis wins in the corner where both axes meet. */
function areaAt({ width, height, x_axis, y_axis }: _PanelParam, x: number, y: number): WorkAreaType {
  if (y_axis.visibility && x > width - y_axis.width) return webChartWorkAreaType.Y_AREA
  if (x_axis.visibility && y > height - x_axis.height) return webChartWorkAreaType.X_AREA
  return webChartWorkAreaType.DRAW_AREA
}
