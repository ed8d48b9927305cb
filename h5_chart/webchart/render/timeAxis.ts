/** Paints the time axis at the bottom of a chart: a label under each grid column, and the time tags of drawings. */
import { getElement } from '../bars/barStore'
import { getTimestampInPanel } from '../bars/futureSlots'
import { crispPen } from '../paint/crispLines'
import { setContext } from '../paint/lineStyle'
import { axisFont, textWidth } from '../paint/text'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { axisX_time_text_format, displayedTime } from '../time/axisText'
import { webChartPanelType } from '../vocabulary/enumerations'
import type { GridColumn } from './grid'
import { webchart_drawTimeMsg_in_xaxis } from './objectTags'
import { _set_mainPanel_some_default_options } from './styleDefaults'

type Context = CanvasRenderingContext2D

export function _drawXaxisInPanel(ctx: Context, panel: _PanelParam, columns: readonly GridColumn[]): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return
  _set_mainPanel_some_default_options(mainPanel)
  const { x_axis, y_axis, width } = panel
  const isOnlyPanel = !panel.child.some((child) => child.panel_type === webChartPanelType.w_child)
  // Without sub-panels, the main panel is the lowest one, which shows the time axis.
  if (panel === mainPanel && isOnlyPanel) {
    x_axis.visibility = true
    panel.axisXY_rightBottom_cross_visibility = true
  }
  if (!x_axis.visibility) return

  const top = panel.height - x_axis.height
  ctx.clearRect(0, top, width, x_axis.height)
  drawLabels(ctx, panel, mainPanel, columns)
  webchart_drawTimeMsg_in_xaxis(ctx, panel)
  // Labels near the right edge may extend into the corner below the price axis.
  ctx.clearRect(width - y_axis.width, top, y_axis.width, x_axis.height)
}

function drawLabels(ctx: Context, panel: _PanelParam, mainPanel: _PanelParam, columns: readonly GridColumn[]): void {
  const { x_axis, height } = panel
  const { period, cur_utc: offsetHours, _themeOption } = mainPanel
  const font = axisFont(x_axis)
  setContext(ctx, { font, textBaseline: 'top', textAlign: 'left', fillStyle: _themeOption.foregroundColor })
  const { snapToPixel } = crispPen(ctx, 1)
  const labelTop = snapToPixel(height - x_axis.height + x_axis.hPtTag + x_axis.font_y_offset)
  // Labels are written from left to right, because a label leaves out its date if the label to its left has the same
  // date. `axisX_time_text_format` stores the date of each call for the next one, and forgets it if `i` is 0.
  const columnsFromLeft = [...columns].reverse()
  columnsFromLeft.forEach(({ x, xIdx }, i) => {
    const slot = getTimestampInPanel(xIdx, mainPanel, getElement(xIdx, mainPanel))
    const time = displayedTime(slot)
    const text = axisX_time_text_format({ time, period, offsetHours, i, panelParam: mainPanel })
    ctx.fillText(text, snapToPixel(x - textWidth(ctx, text) / 2), labelTop)
  })
}
