/** What the app has told the engine of the symbols: their kind, their contract and their currency. */
import { webchart_symbolTypeList } from '../vocabulary/symbolTexts'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from './lookups'
import type { _PanelParam } from './records'

export interface StockDetail {
  symbolId: string
  /** `webchart_symbolTypeList`. */
  symbolType?: number | string
  profitCurrency?: string
  /** `webchart_stop_calculation`. */
  calculation?: number
  contractSize?: number | string
  tickPrice?: number | string
  tickSize?: number | string
  [field: string]: unknown
}

export const webchart_stock_detail_msg: Record<string, StockDetail> = {}

/** Takes over the records of some symbols, each whole. With `clear`, all others are forgotten. */
export function set_webchart_stock_detail_msg(stockMap: Record<string, StockDetail> = {}, clear = false): void {
  if (clear) for (const id of Object.keys(webchart_stock_detail_msg)) delete webchart_stock_detail_msg[id]
  Object.assign(webchart_stock_detail_msg, stockMap)
}

/** The record of a chart's symbol, from any of its panels or their names. */
export function get_webchart_stock_detail_msg(panel: _PanelParam | string): StockDetail | undefined {
  const record = typeof panel === 'string' ? webChart_GetPanelParamByName(panel) : panel
  const symbolId = webChart_GetMainPanelByPanel(record)?.stock?.symbolId
  return symbolId === undefined ? undefined : webchart_stock_detail_msg[symbolId]
}

export function webchart_check_stock_isSymbolType(
  panel: _PanelParam | string,
  symbolType: number | string = webchart_symbolTypeList.stock,
): boolean {
  const detail = get_webchart_stock_detail_msg(panel)
  return detail !== undefined && Number(detail.symbolType) === Number(symbolType)
}

/** The currency in which profit and loss of a chart's symbol are counted. */
export function webchart_getStockUnit_byPanel(panel: _PanelParam | string): string | undefined {
  return get_webchart_stock_detail_msg(panel)?.profitCurrency
}
