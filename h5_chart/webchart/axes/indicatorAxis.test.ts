/*
 * Calls `initYAxis` directly on a main panel and its sub-panel, and checks both the panel it
 * returns and the scale it leaves behind.
 */
import { afterEach, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { initYAxis } from './indicatorAxis'

afterEach(clearCharts)

test('the price scale of a sub-panel adapts to its indicator, but the scale of the bars never does', () => {
  const main = addPanel('A', makeBars(50))
  const child = addPanel('A_1', [], { belong: 'A', panel_type: webChartPanelType.w_child })
  const indicator = createNewDrawingObj(webChart_ToolType.INDEX_SHOCK_RSI)
  // A copy, because comparing `main.y_axis` with itself would pass even after a change.
  const mainScale = { ...main.y_axis }

  indicator.y_control = 'A'
  expect(initYAxis(indicator, main, 9999, 0)).toBe(main)
  expect(main.y_axis).toEqual(mainScale)

  indicator.y_control = 'A_1'
  // The scale follows `y_control`, not the painted panel, so both passes must fit `child`.
  for (const paintedPanel of [main, child]) {
    // Without this reset, the second pass could succeed with the 80 left by the first.
    child._yMaxPrice = undefined
    expect(initYAxis(indicator, paintedPanel, 80, 20)).toBe(child)
    expect([child._yMaxPrice, child._yMinPrice]).toEqual([80, 20])
  }
})
