/** The drawing tool that the user has chosen, from the tap on its name until the engine has put it away. */
import { chooseTool, type DrawOverType, type MsgType, webChart_msgType, webChart_ToolType } from '../../webchart/engine'
import { openSheet } from '../sheets'
import { currentPanel, useChartStore } from '../stores/chart'

/** Takes a tool; the one in hand is put away. An icon is chosen in a sheet of its own, which gives it to the engine. */
export function tapTool(tool: number): void {
  const chart = useChartStore()
  if (tool === webChart_ToolType.ICON) {
    chart.currentTool = undefined
    openSheet(() => import('./iconPop.vue'), {})
    return
  }
  chart.currentTool = chart.currentTool === tool ? undefined : tool
  chooseTool(chart.currentTool)
}

/** The end of a drawing, as the engine tells it. */
export interface DrawingOver {
  readonly toolType?: number
  /** Why the drawing was given up; none, or 0, when it was finished. */
  readonly drawOverType?: DrawOverType
}

/** A pen stays in the hand for the next stroke; every other tool only as long as the user stays in drawing mode. */
export function followTool(type: MsgType, data?: unknown): void {
  if (type !== webChart_msgType.TOOL_DRAW_OVER) return
  const chart = useChartStore()
  const { toolType, drawOverType } = data as DrawingOver
  const isPen = toolType === webChart_ToolType.FREE_LINE_DRAWING || toolType === webChart_ToolType.HIGHLIGHTER
  const stays = isPen || currentPanel()?.continuousDraw
  if (drawOverType || !stays) chart.currentTool = undefined
}
