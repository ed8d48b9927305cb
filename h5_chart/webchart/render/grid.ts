/** The grid: rows at whole price steps, columns that stay with their bars while new ones arrive. */
import { getXValueByIdx } from '../axes/viewport'
import { crispPen } from '../paint/crispLines'
import { setContext } from '../paint/lineStyle'
import { plotHeight } from '../state/plot'
import type { _PanelParam } from '../state/records'
import { webChart_FrameParam } from '../state/themes'

export interface GridColumn {
  x: number
  xIdx: number
}

/** The heights of the price rows, from the lowest up. */
export function gridRows(panel: _PanelParam): number[] {
  const rows: number[] = []
  for (let y = panel._yCurBottomPixel ?? 0; y >= 0; y -= panel.hItemFixed) rows.push(y)
  return rows
}

/** Whether a row falls on the foot of the plot, where neither line nor label fits. */
export const isOnFoot = (y: number, panel: _PanelParam): boolean => Math.trunc(y) === Math.trunc(plotHeight(panel))

/** The columns of the visible slots, newest first; at least 100 px apart, and counted from the bar that was loaded first. */
export function gridColumns(panel: _PanelParam, firstIndex: number, lastIndex: number, newBars: number): GridColumn[] {
  const { min_gird_width } = webChart_FrameParam
  const step = panel.wItem < min_gird_width ? Math.floor(min_gird_width / panel.wItem) + 1 : 1
  const columns: GridColumn[] = []
  const begin = firstIndex + ((((newBars - firstIndex) % step) + step) % step)
  for (let xIdx = begin; xIdx < lastIndex; xIdx += step) columns.push({ x: getXValueByIdx(xIdx, panel), xIdx })
  return columns
}

export function drawGrid(
  ctx: CanvasRenderingContext2D,
  panel: _PanelParam,
  columns: readonly GridColumn[],
  strokeStyle: string,
): void {
  const pen = crispPen(ctx, 0.5)
  setContext(ctx, { strokeStyle, lineWidth: pen.lineWidth })
  ctx.setLineDash([])
  ctx.beginPath()
  for (const row of gridRows(panel)) {
    if (isOnFoot(row, panel)) continue
    const y = pen.at(row)
    ctx.moveTo(0, y)
    ctx.lineTo(panel.width, y)
  }
  for (const column of columns) {
    const x = pen.at(column.x)
    ctx.moveTo(x, 0)
    ctx.lineTo(x, panel.height)
  }
  ctx.stroke()
}
