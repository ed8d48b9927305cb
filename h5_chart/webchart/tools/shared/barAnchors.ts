/**
 * Places and drags anchors that belong to bars of the main panel, never to future slots. Used by the volume
 * profile and the anchored VWAP.
 */
import { getXValueByIdx } from '../../axes/viewport'
import { changeOnePoint } from '../../paint/dragStep'
import type { HitSegment } from '../../paint/hit'
import { engine } from '../../state/engine'
import { webChart_GetMainPanelByPanel } from '../../state/lookups'
import { plotHeight } from '../../state/plot'
import type { _PanelParam, ChartObject } from '../../state/records'
import { webChart_LineType } from '../../vocabulary/enumerations'
import { strokeSegments, verticalLine } from './strokes'

type Context = CanvasRenderingContext2D
type Anchored = Pick<ChartObject, 'points'>

const guideStyle = { lineColor: '#5B616E', lineWidth: 1, lineStyle: webChart_LineType.SOLID }

/**
 * Moves a finished drawing from a sub-panel to the main panel, which has the bars. Returns true if the drawing has
 * moved. Don't paint it then: the main panel paints it in the next frame.
 */
export function moveToMainPanel(drawing: ChartObject, panel: _PanelParam): boolean {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel || mainPanel === panel || !drawing.drawFinishStatus) return false
  Object.assign(drawing, { belong: mainPanel.name, belongIndex: undefined })
  engine.need_refresh = true
  return true
}

/**
 * Moves the points in future slots to the newest bar. Call when a new drawing is finished, while its
 * points are in display pixels.
 */
export function clampToNewestBar({ points }: Anchored, panel: _PanelParam): void {
  const newestX = getXValueByIdx(0, panel) + panel.x
  for (const point of points) point.x = Math.min(point.x, newestX)
}

/** Moves the dragged anchor by an offset in px, but not beyond the newest bar. Returns false if no anchor has moved. */
export function dragAnchor(drawing: ChartObject, panel: _PanelParam, xOffset: number, yOffset: number): boolean {
  // `edit_status` is the index of the dragged anchor, or "move", which is no index.
  const anchor = drawing.points[Number(drawing.edit_status)]
  if (!anchor || !(xOffset || yOffset)) return false
  changeOnePoint(anchor, panel, xOffset, yOffset, 'change')
  anchor.x = Math.min(anchor.x, getXValueByIdx(0, panel))
  return true
}

/** Paints a vertical line at each anchor, and a line between two anchors. Returns the vertical lines. */
export function drawLineAndPoint(ctx: Context, { points }: Anchored, panel: _PanelParam): HitSegment[] {
  const newestX = getXValueByIdx(0, panel)
  // While the user places an anchor, it may be in a future slot.
  const positions = points.map(({ x, y }) => ({ x: Math.min(x, newestX), y }))
  const verticalLines = positions.map(({ x }) => verticalLine(x, 0, plotHeight(panel)))
  strokeSegments(ctx, guideStyle, verticalLines)
  const [start, end] = positions
  if (end) strokeSegments(ctx, guideStyle, [[start, end]])
  return verticalLines
}
