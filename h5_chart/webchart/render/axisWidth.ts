/**
 * Sets the width of the price axes. In all panels of a chart, the price axis is as wide as the widest label so far, so
 * that the plots stay aligned.
 *
 * Each additional price axis has a column to the right of the main panel's own labels. The width of such an axis
 * includes its own column and all columns to the right of it.
 */
import { scrollBackToNewestBar } from '../axes/viewport'
import { setContext } from '../paint/lineStyle'
import { axisFont, textWidth } from '../paint/text'
import { _webchart_panel_maxYaxis_width, engine } from '../state/engine'
import { extraAxisPanelsOf, stackedPanelsOf, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, YAxis } from '../state/records'
import { services } from '../state/services'
import { changeBtnPosition } from './boxButtons'

/** Returns the total space to the left and right of a label. */
const labelMargin = ({ wPtTag, font_x_offset }: YAxis): number => 2 * wPtTag + 2 * font_x_offset

/** Returns the text of a price on the axis, and the width in px that its label needs. */
export function getYaxisTextByprecision(
  ctx: CanvasRenderingContext2D,
  value: number | string | null | undefined,
  y_axis: YAxis,
): { text?: string; tw?: number } {
  if (value === undefined || value === null) return {}
  setContext(ctx, { font: axisFont(y_axis) })
  const text = Number(value) === 0 ? '0' : Number(value).toFixed(y_axis.precision)
  return { text, tw: Math.round(textWidth(ctx, text) + labelMargin(y_axis)) }
}

interface WidthRequest {
  /** The requested width in px. Doesn't include the margin of the label, unless `isOnlyTextWidth` is false. */
  toWidth?: number
  isOnlyTextWidth?: boolean
  /** Resets the width to 50 px. The redraw then widens the axis again if its labels need more space. */
  onlyToReset?: boolean
  /** Uses the width of `text` instead of `toWidth`. */
  computeTextWidth?: boolean
  text?: string
}

/**
 * Widens the price axis in all panels of a chart if the requested width is larger. Only a request with `onlyToReset`
 * can make the axis narrower.
 */
export function webchart_changePanel_yAxisWidth(panel: _PanelParam, request: WidthRequest = {}): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return
  if (request.onlyToReset) {
    setAxisColumnWidth(mainPanel, 50)
    services.refreshNow(mainPanel)
    return
  }
  const { isOnlyTextWidth = true } = request
  const margin = isOnlyTextWidth ? labelMargin(mainPanel.y_axis) : 0
  // In whole pixels, with 1 to 2 px to spare.
  const width = Math.trunc(requestedWidth(panel, mainPanel.y_axis, request) + margin) + 2
  if (width > axisColumnWidth(mainPanel)) setAxisColumnWidth(mainPanel, width)
}

function requestedWidth({ offscreenCanvas }: _PanelParam, y_axis: YAxis, request: WidthRequest): number {
  const { toWidth = 0, computeTextWidth, text } = request
  const ctx = offscreenCanvas.getContext('2d')
  if (!computeTextWidth || !text || !ctx) return toWidth
  setContext(ctx, { font: axisFont(y_axis) })
  return textWidth(ctx, text)
}

/**
 * Returns the width of one column of a chart's price axis. Before the first redraw, this is the initial width of the
 * axis.
 */
export const axisColumnWidth = ({ name, y_axis }: _PanelParam): number =>
  _webchart_panel_maxYaxis_width[name] || y_axis.width

/**
 * Sets the width of each column of a chart's price axis. Requests a redraw, because the plots were painted for the old
 * width.
 */
export function setAxisColumnWidth(mainPanel: _PanelParam, width: number): void {
  _webchart_panel_maxYaxis_width[mainPanel.name] = width
  // From left to right. An axis reaches from its own column to the right edge of the chart.
  const extraAxes = extraAxisPanelsOf(mainPanel)
  for (const panel of stackedPanelsOf(mainPanel)) panel.y_axis.width = width * (extraAxes.length + 1)
  for (const [i, { y_axis }] of extraAxes.entries()) y_axis.width = width * (extraAxes.length - i)
  scrollBackToNewestBar(mainPanel)
  changeBtnPosition(mainPanel)
  engine.need_refresh = true
}
