/** A second symbol's bars beside those of the chart, on their scale or in a panel below; bar by bar, not by time. */
import { _reCalcCurDisplayParam } from '../axes/priceScale'
import { getElementArrayByIndex, getFirstElementIdx, getLastElementIdx } from '../bars/barStore'
import { type IndexModule, indexModules, kLineRenderers } from '../objects/kinds'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import { webChart_KLineType, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'

const { CANDLESTICKS, BARCHART, LINECHART, AREACHART } = webChart_KLineType
const displays: readonly number[] = [CANDLESTICKS, BARCHART, LINECHART, AREACHART]

export const special_index_varietyStack: IndexModule = {
  draw(ctx, panelParam, drawObj) {
    const mainPanel = webChart_GetMainPanelByPanel(panelParam)
    if (drawObj.draw_where !== panelParam.name || !mainPanel) return
    const [first, last] = [getFirstElementIdx(mainPanel), getLastElementIdx(mainPanel)]
    const { array, yMax, yMin } = getElementArrayByIndex(mainPanel, Math.max(first, 0), Math.max(last, 0), drawObj)
    if (panelParam.panel_type === webChartPanelType.w_child) {
      Object.assign(panelParam, { first_element_idx: first, last_element_idx: last })
      _reCalcCurDisplayParam(panelParam, { max: yMax, min: yMin })
    }
    if (displays.includes(drawObj.lineType))
      kLineRenderers.find(drawObj.lineType)?.draw(ctx, panelParam, array, drawObj)
  },

  /** Never hit, and without values in the legend. */
  isMouseIn: () => false,
  calcCurrentMouseItem() {},
}
indexModules.register([webChart_ToolType.SUPERPOSITION], special_index_varietyStack)
