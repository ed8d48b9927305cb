/*
 * Checks how a symbol's details are looked up through the panels of a chart. The records live in
 * one object shared by the module, keyed by symbol id, so the steps build on each other and their
 * order matters.
 */
import { afterEach, expect, test } from 'vitest'
import { addPanel, clearCharts } from '../testing/fixtures'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webchart_symbolTypeList } from '../vocabulary/symbolTexts'
import {
  get_webchart_stock_detail_msg,
  set_webchart_stock_detail_msg,
  webchart_check_stock_isSymbolType,
  webchart_getStockUnit_byPanel,
} from './stockDetail'

afterEach(clearCharts)

test('all panels of a chart share the details of its symbol, and new details replace the old ones completely', () => {
  addPanel('A', [], { stock: { symbolId: '7' } })
  const child = addPanel('A_1', [], { belong: 'A', panel_type: webChartPanelType.w_child })
  set_webchart_stock_detail_msg({ 7: { symbolId: '7', symbolType: '5', profitCurrency: 'USD' } })
  expect(webchart_getStockUnit_byPanel(child)).toBe('USD')
  expect(webchart_check_stock_isSymbolType('A')).toBe(true)
  // The stored type is the string '5'; both sides go through `Number`, so text and numeric codes
  // compare equal.
  expect(webchart_check_stock_isSymbolType('A', webchart_symbolTypeList.forex)).toBe(false)

  // `Object.assign` swaps the whole record under key 7 and merges no fields, so the earlier
  // currency disappears.
  set_webchart_stock_detail_msg({ 7: { symbolId: '7' } })
  expect(webchart_getStockUnit_byPanel('A')).toBeUndefined()
  // Clearing drops symbol 7 while the chart still refers to it.
  set_webchart_stock_detail_msg({ 8: { symbolId: '8' } }, true)
  expect(get_webchart_stock_detail_msg('A')).toBeUndefined()
  expect(webchart_check_stock_isSymbolType('A')).toBe(false)
})
