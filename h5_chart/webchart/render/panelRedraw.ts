/**
 * Paints one panel on the panel's own canvas: the grid, period separators, chart objects layer by layer, and orders.
 * The axes are painted after these, because they clear whatever was painted in their areas.
 */
import { _reCalcCurDisplayParam } from '../axes/priceScale'
import {
  getElementArrayByIndex,
  getFirstElementIdx,
  getLastElementIdx,
  webChart_GetPanelParamKLineTypeByPanelName,
  webChart_GetPanelPoints,
} from '../bars/barStore'
import { includeInRange } from '../bars/valueRange'
import { drawTools } from '../objects/dispatch'
import { convertPanelIdxPrice2PanelXy } from '../objects/drawObj'
import { paintWithSavedState } from '../objects/guard'
import { drawIndexs } from '../objects/indicatorUpdates'
import { kLineRenderers } from '../objects/kinds'
import { clearHitAreas } from '../objects/toolCache'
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

/** Paints the user's orders. `orders.ts` sets the functions when it loads. */
export const orderPainter: {
  draw?: (ctx: Context, panel: _PanelParam) => void
  orderfixedToChart?: (ctx: Context, panel: _PanelParam) => void
} = {}

/** The visible bars, slots and objects of a panel, collected once for each redraw. */
interface PanelView {
  readonly bars: readonly VisibleBar[]
  readonly firstIndex: number
  readonly lastIndex: number
  readonly columns: readonly GridColumn[]
  readonly objects: PanelObjects
}

export function webChart_RedrawPanel(panel: _PanelParam | undefined): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!panel || !mainPanel) return
  _set_mainPanel_some_default_options(mainPanel)
  const ctx = panel.offscreenCanvas?.getContext('2d')
  if (!ctx) return

  ctx.clearRect(0, 0, panel.width, panel.height)
  if (webChart_GetPanelPoints(mainPanel.name).length === 0) return
  // The panel of an additional price axis contains nothing else.
  if (panel.panel_type === webChartPanelType.h_child) {
    _drawYaxisInPanel(ctx, panel)
    return
  }
  applySharedAxisWidth(panel, mainPanel)

  const firstIndex = getFirstElementIdx(panel)
  const lastIndex = getLastElementIdx(panel)
  panel.first_element_idx = firstIndex
  panel.last_element_idx = lastIndex
  const { array: bars, yMax, yMin } = getElementArrayByIndex(panel, firstIndex, lastIndex)
  const range = { max: yMax, min: yMin }
  const isNewestBarVisible = bars[0]?.x === 0
  if (isNewestBarVisible) includeInRange(range, priceInBreak(panel))
  _reCalcCurDisplayParam(panel, range)

  // Each new bar raises this number by 1, like the index of every older bar. So it stays at the same bar.
  const anchorBarIndex = mainPanel.new_data_count
  const columns = gridColumns(panel, firstIndex, lastIndex, anchorBarIndex)
  const objects = findPanelObjects(panel)
  _drawElementInPanel(ctx, panel, { bars, firstIndex, lastIndex, columns, objects })
  _drawYaxisInPanel(ctx, panel, objects)
  _drawXaxisInPanel(ctx, panel, columns)
  orderPainter.orderfixedToChart?.(ctx, panel)
}

/**
 * Returns the current price if its line is visible and it is from a break in trading, for example from before the
 * opening. The bars may not contain this price.
 */
function priceInBreak({ _newPrice_obj: price, newPrice_visibility }: _PanelParam): number | undefined {
  return newPrice_visibility && price?.isInBreak ? price.c : undefined
}

/** Makes the panel's price axis as wide as those of the chart's other panels, so that the plots stay aligned. */
function applySharedAxisWidth(panel: _PanelParam, mainPanel: _PanelParam): void {
  // The first panel that is painted determines the initial width.
  _webchart_panel_maxYaxis_width[mainPanel.name] ||= panel.y_axis.width
  // The axis may have been widened before this panel was added, for example for the countdown to the end of the bar.
  const sharedWidth = Math.max(_webchart_panel_maxYaxis_width[mainPanel.name], mainPanel.y_axis.width)
  if (sharedWidth > panel.y_axis.width) {
    panel.y_axis.width = sharedWidth
    changeBtnPosition(panel)
  }
}

/** Paints the grid, the period separators, the objects and the orders of a panel. */
export function _drawElementInPanel(ctx: Context, panel: _PanelParam, view: PanelView): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return
  const isFullScreen = engine._chartFullScreen !== fullScreenMode.NONE
  if (mainPanel.coodGrid_visibility) {
    drawGrid(ctx, panel, view.columns, mainPanel._themeOption.coordGridLineColor)
  }
  if (isFullScreen) draw_timeDivisionLine(ctx, panel)
  for (const layer of view.objects.layers) {
    paintWithSavedState(ctx, () => {
      for (const obj of layer) drawObject(ctx, panel, obj, view)
    })
  }
  if (isFullScreen) orderPainter.draw?.(ctx, panel)
}

function drawObject(ctx: Context, panel: _PanelParam, obj: DrawObj, { bars, firstIndex, lastIndex }: PanelView): void {
  if (isKLineDrawObj(obj)) drawSeries(ctx, panel, bars, obj)
  else if (isPlacedAsIndicator(obj) || isKLineEvent(obj)) drawIndexs(ctx, panel, obj, firstIndex, lastIndex)
  else {
    const isPaintable = convertPanelIdxPrice2PanelXy(obj, panel)
    if (isPaintable) drawTools(ctx, obj, panel)
    else clearHitAreas(obj)
  }
}

/** Paints the bars in the bar display that the user has chosen, such as candlesticks. */
export function drawSeries(ctx: Context, panel: _PanelParam, bars: readonly VisibleBar[], obj: DrawObj): void {
  const displayType = webChart_GetPanelParamKLineTypeByPanelName(panel.name, panel)
  // The footprint display is lazy-loaded. Until it is there, candlesticks replace it.
  const renderer = kLineRenderers.find(displayType) ?? kLineRenderers.find(webChart_KLineType.CANDLESTICKS)
  renderer?.draw(ctx, panel, bars, obj)
  deleteUnusedFootprint(panel)
}

/** Deletes the data of the footprint display when the user has chosen another display. */
function deleteUnusedFootprint(panel: _PanelParam): void {
  // The user's choice. A tick chart has its own display, but keeps this choice and the data for the other periods.
  const isFootprintChosen = panel.k_line_type === webChart_KLineType.VOLUMEFOOT
  if (!isFootprintChosen) kLineRenderers.find(webChart_KLineType.VOLUMEFOOT)?.destroyed?.(panel)
}
