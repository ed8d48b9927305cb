/** The price axis of a panel: a label at each grid row, then the price lines and the tags of levels and drawings. */
import { getValueByY } from '../axes/priceScale'
import { setContext } from '../paint/lineStyle'
import { axisFont } from '../paint/text'
import { _webchart_panel_maxYaxis_width } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { page } from '../vocabulary/page'
import { getYaxisTextByprecision, setAxisWidth } from './axisWidth'
import { gridRows, isOnFoot } from './grid'
import { drawNewestValueTags, webchart_horizontalLine_text_in_yaxis } from './objectTags'
import { findPanelObjects, type PanelObjects } from './panelObjects'
import { drawNewPriceList } from './priceLines'
import { _set_mainPanel_some_default_options } from './styleDefaults'

type Context = CanvasRenderingContext2D

interface Label {
  y: number
  text: string
}

/** Half the height of a label's digits, px. */
const halfTextOf = ({ y_axis }: _PanelParam): number => (Number.parseInt(y_axis.fontSize, 10) - 2) / 2

/** `objects` are those that the same redraw has found, when there is one. */
export function _drawYaxisInPanel(ctx: Context, panel: _PanelParam, objects?: PanelObjects): void {
  if (!panel.y_axis.visibility) return
  const mainPanel = _set_mainPanel_some_default_options(panel)
  if (!mainPanel) return

  const zero = (0).toFixed(panel.y_axis.precision)
  const labels: Label[] = []
  let widest = 0
  const halfText = halfTextOf(panel)
  for (const y of gridRows(panel)) {
    // Above, the panel's edge would cut the label in half.
    if (y < halfText) break
    const price = getValueByY(y, panel)
    widest = Math.max(widest, getYaxisTextByprecision(ctx, price, panel.y_axis).tw ?? 0)
    if (!isOnFoot(y, panel)) labels.push({ y, text: Number(price) ? price : zero })
  }
  if (widest > _webchart_panel_maxYaxis_width[mainPanel.name]) {
    widenAxis(mainPanel, widest)
    // The legend places its separators anew, once this redraw is over.
    setTimeout(() => page.webchart_resize_setPannelListLine?.(panel.name))
    return
  }
  drawAxis(ctx, panel, mainPanel, labels)
  const { tagged } = objects ?? findPanelObjects(panel)
  drawNewestValueTags(ctx, panel, tagged)
  drawNewPriceList(ctx, panel)
  webchart_horizontalLine_text_in_yaxis(ctx, panel, tagged)
}

/** Gives every panel of a chart the room that a new label needs, and paints their axes anew. */
function widenAxis(mainPanel: _PanelParam, width: number): void {
  setAxisWidth(mainPanel, width)
  for (const panel of [mainPanel, ...mainPanel.child]) {
    const ctx = panel.offscreenCanvas.getContext('2d')
    if (ctx) _drawYaxisInPanel(ctx, panel)
  }
}

function drawAxis(ctx: Context, panel: _PanelParam, mainPanel: _PanelParam, labels: readonly Label[]): void {
  const { y_axis, width, height } = panel
  const left = width - y_axis.width
  const halfText = halfTextOf(panel)
  ctx.clearRect(left, 0, y_axis.width, height)
  setContext(ctx, {
    font: axisFont(y_axis),
    textBaseline: 'top',
    textAlign: 'left',
    fillStyle: mainPanel._themeOption.foregroundColor,
  })
  for (const { y, text } of labels) ctx.fillText(text, left + y_axis.wPtTag + y_axis.font_x_offset, y - halfText)
}
