/** Activates the drawing tool that the user chooses, and deactivates it at the end of a drawing. */
import { chooseTool, type DrawOverType, type MsgType, webChart_msgType, webChart_ToolType } from '../../webchart/engine'
import { openSheet } from '../sheets'
import { currentPanel, useChartStore } from '../stores/chart'

/**
 * Activates a drawing tool, or deactivates it if it is active. The icon tool opens a sheet instead, where
 * the user chooses an icon.
 */
export function toggleTool(tool: number): void {
  const chart = useChartStore()
  if (tool === webChart_ToolType.ICON) {
    chart.currentTool = undefined
    openSheet(() => import('./iconPop.vue'), {})
    return
  }
  chart.currentTool = chart.currentTool === tool ? undefined : tool
  chooseTool(chart.currentTool)
}

/** The engine's message about the end of a drawing. */
export interface DrawingEnd {
  readonly toolType?: number
  /** Why the drawing was cancelled. 0 or undefined if the drawing was finished. */
  readonly drawOverType?: DrawOverType
}

export const wasCancelled = ({ drawOverType }: DrawingEnd): boolean => Boolean(drawOverType)

/**
 * Deactivates the drawing tool at the end of a drawing. Pens stay active after a finished drawing, and so do all tools
 * in continuous drawing mode.
 */
export function deactivateAfterDrawing(type: MsgType, data?: unknown): void {
  if (type !== webChart_msgType.TOOL_DRAW_OVER) return
  const drawingEnd = data as DrawingEnd
  const { toolType } = drawingEnd
  const isPen = toolType === webChart_ToolType.FREE_LINE_DRAWING || toolType === webChart_ToolType.HIGHLIGHTER
  const staysActive = isPen || currentPanel()?.continuousDraw
  if (wasCancelled(drawingEnd) || !staysActive) useChartStore().currentTool = undefined
}
