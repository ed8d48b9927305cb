/**
 * The picture of one panel, on the panel's own canvas: grid, period separators, objects in their layers, orders, and the
 * axes last, which wipe what reached into their bands.
 */
import { _reCalcCurDisplayParam } from '../axes/priceScale'
import {
  getElementArrayByIndex,
  getFirstElementIdx,
  getLastElementIdx,
  webChart_GetPanelParamKLineTypeByPanelName,
  webChart_GetPanelPoints,
} from '../bars/barStore'
import { drawTools } from '../objects/dispatch'
import { convertPanelIdxPrice2PanelXy } from '../objects/drawObj'
import { paintLayer } from '../objects/guard'
import { drawIndexs } from '../objects/indicatorUpdates'
import { kLineRenderers } from '../objects/kinds'
import { forgetHits } from '../objects/toolCache'
import { _webchart_panel_maxYaxis_width, engine } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj, VisibleBar } from '../state/records'
import { fullScreenMode, webChart_KLineType, webChartPanelType } from '../vocabulary/enumerations'
import { isKLineDrawObj, isKLineEvent, isPlacedAsIndicator } from '../vocabulary/toolTypes'
import { changeBtnPosition } from './boxButtons'
import { drawGrid, type GridColumn, gridColumns } from './grid'
import { findPanelObjects, type PanelObjects } from './panelObjects'
import { draw_timeDivisionLine } from './periodSeparators'
import { _drawYaxisInPanel } from './priceAxis'
import { _set_mainPanel_some_default_options } from './styleDefaults'
import { _drawXaxisInPanel } from './timeAxis'

type Context = CanvasRenderingContext2D

/** The painter of the user's orders; it puts itself here when it loads. */
export const orderPainter: {
  draw?: (ctx: Context, panel: _PanelParam) => void
  orderfixedToChart?: (ctx: Context, panel: _PanelParam) => void
} = {}

/** What the parts of one redraw share. */
interface PanelView {
  readonly bars: readonly VisibleBar[]
  readonly first: number
  readonly last: number
  readonly columns: readonly GridColumn[]
  readonly objects: PanelObjects
}

export function webChart_RedrawPanel(panel: _PanelParam | undefined): void {
  const mainPanel = panel && _set_mainPanel_some_default_options(panel)
  const ctx = panel?.offscreenCanvas?.getContext('2d')
  if (!mainPanel || !ctx) return
  ctx.clearRect(0, 0, panel.width, panel.height)
  if (webChart_GetPanelPoints(mainPanel.name).length === 0) return
  if (panel.panel_type === webChartPanelType.h_child) {
    _drawYaxisInPanel(ctx, panel)
    return
  }
  takeSharedAxisWidth(panel, mainPanel)

  const [first, last] = [getFirstElementIdx(panel), getLastElementIdx(panel)]
  panel.first_element_idx = first
  panel.last_element_idx = last
  const { array: bars, yMax: max, yMin: min } = getElementArrayByIndex(panel, first, last)
  _reCalcCurDisplayParam(panel, { max, min })
  const columns = gridColumns(panel, first, last, mainPanel.new_data_count)
  const objects = findPanelObjects(panel)
  _drawElementInPanel(ctx, panel, { bars, first, last, columns, objects })
  _drawYaxisInPanel(ctx, panel, objects)
  _drawXaxisInPanel(ctx, panel, columns)
  orderPainter.orderfixedToChart?.(ctx, panel)
}

/** All panels of a chart have a price axis of the same width, so that their plots stay aligned. */
function takeSharedAxisWidth(panel: _PanelParam, mainPanel: _PanelParam): void {
  const widestLabel = _webchart_panel_maxYaxis_width[mainPanel.name]
  if (!widestLabel) _webchart_panel_maxYaxis_width[mainPanel.name] = panel.y_axis.width
  // A countdown may have widened the main panel before this panel was added.
  const shared = Math.max(widestLabel || 0, mainPanel.y_axis.width)
  if (shared > panel.y_axis.width) {
    panel.y_axis.width = shared
    changeBtnPosition(panel)
  }
}

export function _drawElementInPanel(ctx: Context, panel: _PanelParam, view: PanelView): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return
  const isFullScreen = engine._chartFullScreen !== fullScreenMode.NONE
  if (mainPanel.coodGrid_visibility) {
    drawGrid(ctx, panel, view.columns, mainPanel._themeOption.coordGridLineColor)
  }
  if (isFullScreen) draw_timeDivisionLine(ctx, panel)
  for (const layer of view.objects.layers) {
    paintLayer(ctx, () => {
      for (const obj of layer) drawObject(ctx, panel, obj, view)
    })
  }
  if (isFullScreen) orderPainter.draw?.(ctx, panel)
}

function drawObject(ctx: Context, panel: _PanelParam, obj: DrawObj, { bars, first, last }: PanelView): void {
  if (isKLineDrawObj(obj)) drawSeries(ctx, panel, bars, obj)
  else if (isPlacedAsIndicator(obj) || isKLineEvent(obj)) drawIndexs(ctx, panel, obj, first, last)
  else if (convertPanelIdxPrice2PanelXy(obj, panel)) drawTools(ctx, obj, panel)
  else forgetHits(obj)
}

/** Paints the bars in the way that the panel shows them. */
export function drawSeries(ctx: Context, panel: _PanelParam, bars: readonly VisibleBar[], obj: DrawObj): void {
  const kind = webChart_GetPanelParamKLineTypeByPanelName(panel.name, panel)
  // The footprint comes behind the first candles.
  const renderer = kLineRenderers.find(kind) ?? kLineRenderers.find(webChart_KLineType.CANDLESTICKS)
  renderer?.draw(ctx, panel, bars, obj)
  // The footprint loads data of its own. A tick chart keeps them: the user's choice is still the footprint.
  if (panel.k_line_type !== webChart_KLineType.VOLUMEFOOT) {
    kLineRenderers.find(webChart_KLineType.VOLUMEFOOT)?.destroyed?.(panel)
  }
}
