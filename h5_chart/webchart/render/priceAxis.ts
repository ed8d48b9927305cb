/**
 * Paints the price axis of a panel: a label for each grid row, then the price lines, and the tags of indicators and
 * drawings.
 */
import { getValueByY } from '../axes/priceScale'
import { setContext } from '../paint/lineStyle'
import { axisFont } from '../paint/text'
import { _webchart_panel_maxYaxis_width } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { page } from '../vocabulary/page'
import { getYaxisTextByprecision, setAxisColumnWidth } from './axisWidth'
import { gridLineYs, isAtPlotBottom } from './grid'
import { drawNewestValueTags, webchart_horizontalLine_text_in_yaxis } from './objectTags'
import { findPanelObjects, type PanelObjects } from './panelObjects'
import { drawNewPriceList } from './priceLines'
import { _set_mainPanel_some_default_options } from './styleDefaults'

type Context = CanvasRenderingContext2D

interface AxisLabel {
  readonly y: number
  readonly price: string
  readonly width: number
}

/** Returns half the height of a label's digits in px. */
const halfTextHeight = ({ y_axis }: _PanelParam): number => (Number.parseInt(y_axis.fontSize, 10) - 2) / 2

/** Paints the price axis. `objects` are the objects of the panel, if the current redraw has already collected them. */
export function _drawYaxisInPanel(ctx: Context, panel: _PanelParam, objects?: PanelObjects): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!panel.y_axis.visibility || !mainPanel) return
  _set_mainPanel_some_default_options(mainPanel)

  const labels = findLabels(ctx, panel)
  const maxWidth = labels.reduce((max, { width }) => Math.max(max, width), 0)
  if (maxWidth > _webchart_panel_maxYaxis_width[mainPanel.name]) {
    // Calls this function again for each panel of the chart. That paints this axis, too.
    widenAxis(mainPanel, maxWidth)
    // Lays out the legend for the new width, after this redraw.
    setTimeout(() => page.webchart_resize_setPannelListLine?.(panel.name))
    return
  }
  drawLabels(ctx, panel, mainPanel, labels)

  const { tagged } = objects ?? findPanelObjects(panel)
  drawNewestValueTags(ctx, panel, tagged)
  drawNewPriceList(ctx, panel)
  webchart_horizontalLine_text_in_yaxis(ctx, panel, tagged)
}

/** Returns the labels of the grid rows, from bottom to top. */
function findLabels(ctx: Context, panel: _PanelParam): AxisLabel[] {
  const labels: AxisLabel[] = []
  const halfHeight = halfTextHeight(panel)
  for (const y of gridLineYs(panel)) {
    // Further up, the edge of the panel would cut off the label.
    if (y < halfHeight) break
    const price = getValueByY(y, panel)
    const { tw: width = 0 } = getYaxisTextByprecision(ctx, price, panel.y_axis)
    labels.push({ y, price, width })
  }
  return labels
}

/** Widens the price axes of all panels of a chart, and paints these axes again. */
function widenAxis(mainPanel: _PanelParam, width: number): void {
  setAxisColumnWidth(mainPanel, width)
  for (const panel of [mainPanel, ...mainPanel.child]) {
    const ctx = panel.offscreenCanvas.getContext('2d')
    // If this panel has an even wider label, `_drawYaxisInPanel` calls `widenAxis` again, for all panels.
    if (ctx) _drawYaxisInPanel(ctx, panel)
  }
}

function drawLabels(ctx: Context, panel: _PanelParam, mainPanel: _PanelParam, labels: readonly AxisLabel[]): void {
  const { y_axis, width, height } = panel
  const axisLeft = width - y_axis.width
  const textLeft = axisLeft + y_axis.wPtTag + y_axis.font_x_offset
  const halfHeight = halfTextHeight(panel)
  ctx.clearRect(axisLeft, 0, y_axis.width, height)
  const fillStyle = mainPanel._themeOption.foregroundColor
  setContext(ctx, { font: axisFont(y_axis), textBaseline: 'top', textAlign: 'left', fillStyle })
  for (const { y, price } of labels) {
    if (isAtPlotBottom(y, panel)) continue
    // A negative price that is rounded to 0 would be "-0.00".
    const text = Number(price) ? price : (0).toFixed(y_axis.precision)
    ctx.fillText(text, textLeft, y - halfHeight)
  }
}
