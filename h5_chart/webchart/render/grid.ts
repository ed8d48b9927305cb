/**
 * Paints the grid of a panel. The rows are horizontal lines with a distance of one price step. The columns are vertical
 * lines, and stay at their bars when new bars are added.
 */
import { getXValueByIdx } from '../axes/viewport'
import { crispPen, traceHorizontal, traceVertical } from '../paint/crispLines'
import { setContext } from '../paint/lineStyle'
import { plotHeight } from '../state/plot'
import type { _PanelParam } from '../state/records'
import { webChart_FrameParam } from '../state/themes'

type Context = CanvasRenderingContext2D

export interface GridColumn {
  x: number
  xIdx: number
}

/** Returns the y positions of the horizontal grid lines, from bottom to top. */
export function gridLineYs(panel: _PanelParam): number[] {
  const lineYs: number[] = []
  for (let y = panel._yCurBottomPixel ?? 0; y >= 0; y -= panel.hItemFixed) lineYs.push(y)
  return lineYs
}

/** Whether a grid row is at the bottom edge of the plot area, where neither the row nor its price label is painted. */
export const isAtPlotBottom = (y: number, panel: _PanelParam): boolean =>
  Math.trunc(y) === Math.trunc(plotHeight(panel))

/**
 * Returns the visible grid columns, newest first, at least `min_gird_width` px apart. Columns are counted from the same
 * bar each time, so that they stay at their bars when new bars are added. The index of this bar is `anchorBarIndex`.
 */
export function gridColumns(panel: _PanelParam, firstIndex: number, lastIndex: number, anchorBarIndex: number) {
  const { min_gird_width } = webChart_FrameParam
  // The number of slots from one column to the next.
  const step = panel.wItem < min_gird_width ? Math.floor(min_gird_width / panel.wItem) + 1 : 1
  const distanceToAnchor = anchorBarIndex - firstIndex
  // Negative if the anchor bar is further to the right than the first visible slot. The column is then one step on.
  const remainder = distanceToAnchor % step
  const firstColumn = firstIndex + (remainder < 0 ? remainder + step : remainder)
  const columns: GridColumn[] = []
  for (let xIdx = firstColumn; xIdx < lastIndex; xIdx += step) columns.push({ x: getXValueByIdx(xIdx, panel), xIdx })
  return columns
}

export function drawGrid(ctx: Context, panel: _PanelParam, columns: readonly GridColumn[], strokeStyle: string): void {
  const pen = crispPen(ctx, 0.5)
  setContext(ctx, { strokeStyle, lineWidth: pen.lineWidth })
  ctx.setLineDash([])
  ctx.beginPath()
  for (const lineY of gridLineYs(panel)) {
    if (!isAtPlotBottom(lineY, panel)) traceHorizontal(ctx, pen, lineY, panel.width)
  }
  for (const { x } of columns) traceVertical(ctx, pen, x, panel.height)
  ctx.stroke()
}
