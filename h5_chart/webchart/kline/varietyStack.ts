/**
 * Paints the bars of an overlaid symbol, in the main panel or in a sub-panel. Each bar is painted at the chart's bar
 * with the same index, even if their times differ.
 */
import { _reCalcCurDisplayParam } from '../axes/priceScale'
import { getElementArrayByIndex, getFirstElementIdx, getLastElementIdx } from '../bars/barStore'
import { type IndexModule, indexModules, kLineRenderers } from '../objects/kinds'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import { webChart_KLineType, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'

const { CANDLESTICKS, BARCHART, LINECHART, AREACHART } = webChart_KLineType
const supportedDisplays: readonly number[] = [CANDLESTICKS, BARCHART, LINECHART, AREACHART]

export const special_index_varietyStack: IndexModule = {
  draw(ctx, panelParam, drawObj) {
    const mainPanel = webChart_GetMainPanelByPanel(panelParam)
    if (drawObj.draw_where !== panelParam.name || !mainPanel) return
    const firstIndex = getFirstElementIdx(mainPanel)
    const lastIndex = getLastElementIdx(mainPanel)
    // If only future slots are visible, both indices are negative. The newest bar then determines the price range.
    const visible = getElementArrayByIndex(mainPanel, Math.max(firstIndex, 0), Math.max(lastIndex, 0), drawObj)
    // In the main panel, the overlaid symbol uses the price scale of the chart's bars. A sub-panel has no such bars, so
    // its scale is fitted to this symbol.
    if (panelParam.panel_type === webChartPanelType.w_child) {
      panelParam.first_element_idx = firstIndex
      panelParam.last_element_idx = lastIndex
      _reCalcCurDisplayParam(panelParam, { max: visible.yMax, min: visible.yMin })
    }
    if (supportedDisplays.includes(drawObj.lineType)) {
      kLineRenderers.find(drawObj.lineType)?.draw(ctx, panelParam, visible.array, drawObj)
    }
  },

  /** An overlaid symbol can't be hit and has no values in the legend. */
  isMouseIn: () => false,
  calcCurrentMouseItem() {},
}
indexModules.register([webChart_ToolType.SUPERPOSITION], special_index_varietyStack)
