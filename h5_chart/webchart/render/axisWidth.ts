/**
 * The width of the price axis. All panels of a chart share it, so that their plots stay aligned, and it follows the widest
 * label that any of them has needed. Additional axes stand in columns right of the main panel's own labels: a panel's axis
 * begins with its own column and reaches to the chart's edge.
 */
import { setContext } from '../paint/lineStyle'
import { axisFont, textWidth } from '../paint/text'
import { _webchart_panel_maxYaxis_width, engine } from '../state/engine'
import { extraPriceAxes, stackOf, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, YAxis } from '../state/records'
import { services } from '../state/services'
import { changeBtnPosition } from './boxButtons'

type Context = CanvasRenderingContext2D

/** The room beside a label: its distance from the plot and from the edge. */
const labelMargin = ({ wPtTag, font_x_offset }: YAxis): number => 2 * wPtTag + 2 * font_x_offset

/** A price as it stands on the axis, and the width that the axis needs for it. */
export function getYaxisTextByprecision(
  ctx: Context,
  value: number | string | null | undefined,
  y_axis: YAxis,
): { text?: string; tw?: number } {
  if (value === undefined || value === null) return {}
  setContext(ctx, { font: axisFont(y_axis) })
  const text = Number(value) === 0 ? '0' : Number(value).toFixed(y_axis.precision)
  return { text, tw: Math.round(textWidth(ctx, text) + labelMargin(y_axis)) }
}

interface WidthRequest {
  /** The width wanted: of a text, unless `isOnlyTextWidth` is false. */
  toWidth?: number
  isOnlyTextWidth?: boolean
  /** Back to a plain width; the redraw widens it to the labels again. */
  onlyToReset?: boolean
  /** Measures `text` in place of `toWidth`. */
  computeTextWidth?: boolean
  text?: string
}

/** Widens the price axis of a whole chart; it never narrows it. */
export function webchart_changePanel_yAxisWidth(panel: _PanelParam, request: WidthRequest = {}): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return
  const { isOnlyTextWidth = true, text = '' } = request
  const { y_axis } = mainPanel
  if (request.onlyToReset) {
    setAxisWidth(mainPanel, 50)
    services.refreshNow(mainPanel)
    return
  }
  let toWidth = request.toWidth ?? 0
  const ctx = panel.offscreenCanvas.getContext('2d')
  if (request.computeTextWidth && text && ctx) {
    setContext(ctx, { font: axisFont(y_axis) })
    toWidth = textWidth(ctx, text)
  }
  const width = Math.trunc(toWidth + (isOnlyTextWidth ? labelMargin(y_axis) : 0)) + 2
  if (width > columnWidth(mainPanel)) setAxisWidth(mainPanel, width)
}

/** The room for a label, before the first redraw that of a new panel. */
export const columnWidth = ({ name, y_axis }: _PanelParam): number =>
  _webchart_panel_maxYaxis_width[name] || y_axis.width

/** Gives each column this width. The plots have been painted for the old one, so they are drawn again with the next frame. */
export function setAxisWidth(mainPanel: _PanelParam, width: number): void {
  _webchart_panel_maxYaxis_width[mainPanel.name] = width
  const extraAxes = extraPriceAxes(mainPanel)
  for (const panel of stackOf(mainPanel)) panel.y_axis.width = width * (extraAxes.length + 1)
  for (const [i, { y_axis }] of extraAxes.entries()) y_axis.width = width * (extraAxes.length - i)
  changeBtnPosition(mainPanel)
  engine.need_refresh = true
}
