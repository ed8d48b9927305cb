/** Details of the symbols that the page has passed to the engine: type, contract and currency. */
import { webchart_symbolTypeList } from '../vocabulary/symbolTexts'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from './lookups'
import type { _PanelParam } from './records'

export interface StockDetail {
  symbolId: string
  /** A code of `webchart_symbolTypeList`. */
  symbolType?: number | string
  profitCurrency?: string
  /** A code of `webchart_stop_calculation`. */
  calculation?: number
  contractSize?: number | string
  tickPrice?: number | string
  tickSize?: number | string
  [field: string]: unknown
}

export const webchart_stock_detail_msg: Record<string, StockDetail> = {}

/** Replaces the details of the given symbols. With `clear`, removes all others. */
export function set_webchart_stock_detail_msg(stockMap: Record<string, StockDetail> = {}, clear = false): void {
  if (clear) {
    for (const id of Object.keys(webchart_stock_detail_msg)) delete webchart_stock_detail_msg[id]
  }
  Object.assign(webchart_stock_detail_msg, stockMap)
}

/** Returns the details of a chart's symbol. `panel` is any panel of the chart, or its name. */
export function get_webchart_stock_detail_msg(panel: _PanelParam | string): StockDetail | undefined {
  const panelParam = typeof panel === 'string' ? webChart_GetPanelParamByName(panel) : panel
  const symbolId = webChart_GetMainPanelByPanel(panelParam)?.stock?.symbolId
  return symbolId === undefined ? undefined : webchart_stock_detail_msg[symbolId]
}

export function webchart_check_stock_isSymbolType(
  panel: _PanelParam | string,
  symbolType: number | string = webchart_symbolTypeList.stock,
): boolean {
  const detail = get_webchart_stock_detail_msg(panel)
  return detail !== undefined && Number(detail.symbolType) === Number(symbolType)
}

/** Returns the currency in which profits and losses of the chart's symbol are calculated. */
export function webchart_getStockUnit_byPanel(panel: _PanelParam | string): string | undefined {
  return get_webchart_stock_detail_msg(panel)?.profitCurrency
}
