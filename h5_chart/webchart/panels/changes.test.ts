/*
 * Checks what happens to a chart's panels when its decimals or its symbol change. The panels come
 * from addPanel, so the first test links sub-panels and indicators itself:
 * webChart_PanelChangePrecision goes through the main panel's `child` list and finds each
 * indicator by its `draw_where`. The charts live in shared module state, which clearCharts resets
 * after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { _drawObjArray } from '../state/engine'
import type { DrawObj } from '../state/records'
import { addPanel, clearCharts } from '../testing/fixtures'
import { adjustment, webChartPanelType } from '../vocabulary/enumerations'
import { digitsType } from '../vocabulary/indexOptions'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { webChart_PanelChangePrecision, webChart_PanelChangeStock } from './changes'

afterEach(clearCharts)

test('new price decimals also change the decimals of sub-panels, and reset the width of the price axis', () => {
  const panel = addPanel('A')
  const subPanels = [digitsType.FIXED_ONE, digitsType.ADD_ONE].map((type, i) => {
    const child = addPanel(`A_${i}`, [], { belong: 'A', panel_type: webChartPanelType.w_child })
    const indicator: DrawObj = createNewDrawingObj(webChart_ToolType.INDEX_SHOCK_RSI)
    Object.assign(indicator, { draw_where: child.name, strandOption: { digitsType: type } })
    _drawObjArray.push(indicator)
    return child
  })
  const priceAxis = addPanel('A_2', [], { belong: 'A', panel_type: webChartPanelType.h_child })
  panel.child.push(...subPanels, priceAxis)
  webChart_PanelChangePrecision('A', 3)
  expect(panel.y_axis).toMatchObject({ precision: 3, width: 0 })
  // FIXED_ONE gives 1 whatever the chart has, and ADD_ONE gives 3 + 1 = 4. No indicator is drawn
  // in A_2, so it keeps its 2.
  expect(panel.child.map((child) => child.y_axis.precision)).toEqual([1, 4, 2])
})

test.each([['text'], [-1], [400], [1.5], [null], [{}]])('the chart ignores %s as a number of decimals', (invalid) => {
  const panel = addPanel('A')
  // A numeric string is valid and sets 3, which the invalid value must then leave alone.
  // Number(null) would be 0, so parseDecimals has to exclude null explicitly.
  webChart_PanelChangePrecision('A', '3')
  webChart_PanelChangePrecision('A', invalid)
  expect(panel.y_axis.precision).toBe(3)
})

test('another symbol removes the price adjustment, unless resetAdjust is false', () => {
  const panel = addPanel('A', [], { adjustment: adjustment.FORWARD })
  webChart_PanelChangeStock('A', { symbolId: '8' }, false)
  expect([panel.stock?.symbolId, panel.adjustment]).toEqual(['8', adjustment.FORWARD])
  webChart_PanelChangeStock('A', { symbolId: '9' })
  expect(panel.adjustment).toBe(adjustment.NONE)
})
