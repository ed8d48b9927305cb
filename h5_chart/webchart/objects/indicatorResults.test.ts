/*
 * Checks when the results of indicators are computed, extended, deleted and painted. Mock
 * indicators are registered under two type codes: one counts its calls and stores results in
 * `indexDataMap`, the other throws. The tests put bars and indicators into the shared engine
 * state, call the calculation functions, and then read the call counts and the stored results. The
 * order of steps within a test matters, because stored results decide whether the next step
 * computes everything again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { _drawObjArray, indexDataMap, objSelAssistMap, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { drawHideType, indexNewDataType, webChart_KLineType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { createNewDrawingObj } from './drawObj'
import {
  isIndexNeedDraw,
  shock_cache_data_begin,
  shock_cache_data_end,
  webChart_CalcAllIndexData,
  webChart_CalcIndexData,
  webChart_ClearIndexData,
} from './indicatorResults'
import { calcIndexNewData } from './indicatorUpdates'
import { indexModules, kLineRenderers } from './kinds'

// Type codes that the engine doesn't use.
const averageType = T.INDEX_ORV_AR
const brokenType = T.INDEX_ORV_AROON

/**
 * Mock of an average over 5 bars. Its results contain the computed range of bars, and no values if
 * there are fewer than 5 bars.
 */
const calc = vi.fn((obj: DrawObj, firstIndex: number, width: number) => {
  // The slice stops at the last loaded bar, so `end` can be lower than the requested end. Four
  // bars give an empty `array`, and five give one value.
  const begin = shock_cache_data_begin(firstIndex, width)
  const bars = panelPointsMap[obj.belong ?? ''].slice(begin, shock_cache_data_end(begin, width))
  indexDataMap[obj.name] = { begin, end: begin + bars.length, array: bars.length < 5 ? [] : bars.slice(4) }
})
const calcNewData = vi.fn()
indexModules.register([averageType], { calc, calcNewData, draw: vi.fn() })
indexModules.register([brokenType], {
  calc: () => {
    throw new Error('broken')
  },
  draw: vi.fn(),
})

/**
 * The indicator must be in `_drawObjArray`, because functions that get only a panel or its name
 * find it there.
 */
function addIndicator(type: number, panel: _PanelParam): DrawObj {
  const obj = createNewDrawingObj(type, panel)
  obj.strandOption = { option: [{ name: 'period', value: '5' }] }
  _drawObjArray.push(obj)
  return obj
}

/**
 * The canvas width matters for the scrolling test: it is the distance, in bars, that the view must
 * keep from the ends of the computed range.
 */
function addChart(barCount: number): _PanelParam {
  const panel = addPanel('main', makeBars(barCount))
  panel.offscreenCanvas.width = 1170
  return panel
}

// Clears only the recorded calls. The mocks are registered once for all tests, and `calc` keeps
// its implementation.
beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(clearCharts)

test('scrolling recomputes an indicator only when the view comes close to an end of the computed bars', () => {
  const panel = addChart(20_000)
  const obj = addIndicator(averageType, panel)
  // Counts the calls of this step alone, but the results of earlier steps stay in `indexDataMap`.
  // After the call, `calc.mock.calls[0]` is therefore the first call of the latest step.
  const countCallsAt = (first: number, last: number) => {
    calc.mockClear()
    Object.assign(panel, { first_element_idx: first, last_element_idx: last })
    webChart_CalcIndexData(obj, panel)
    return calc.mock.calls.length
  }
  expect(countCallsAt(5000, 5100)).toBe(1)
  expect(indexDataMap[obj.name]).toMatchObject({ begin: 1000, end: 11_000 })
  // With bars 1000 to 11,000 computed and a margin of 1170, the view may begin at 2170 (1000 +
  // 1170) and end at 9830 (11,000 - 1170). One bar further, at 2169, the margin is too small, and
  // the indicator is computed again.
  expect([countCallsAt(2170, 2270), countCallsAt(9730, 9830), countCallsAt(2169, 2269)]).toEqual([0, 0, 1])

  delete indexDataMap[obj.name]
  expect(countCallsAt(5000, 5100), 'without results').toBe(1)
  // While future slots are visible, the computed range begins at the newest bar.
  expect([countCallsAt(-5, 40), calc.mock.calls[0][1]]).toEqual([1, 0])
})

test('a live bar updates the bar display and every indicator, even if one indicator is broken', () => {
  const panel = addChart(4)
  const calculator = { name: 'mainOwn', calc: vi.fn(), calcNewData: vi.fn() }
  kLineRenderers.register([webChart_KLineType.INSTANTANEOUS], {
    draw: vi.fn(),
    isMouseIn: () => false,
    calculator: () => calculator,
  })
  // The display type selects the renderer registered above, so its calculator takes part in the
  // updates alongside the indicators.
  panel.k_line_type = webChart_KLineType.INSTANTANEOUS
  const objects = [addIndicator(averageType, panel), addIndicator(brokenType, panel), addIndicator(averageType, panel)]
  webChart_CalcAllIndexData('main', true)
  expect([calc, calculator.calc].map((mock) => mock.mock.calls.length)).toEqual([2, 1])
  // The mock calculator stores nothing itself, so its results are added by hand. They have no
  // `array`, and unlike the empty arrays of the indicators, they don't hold back `calcNewData`.
  indexDataMap[calculator.name] = {}
  // The broken indicator has no values yet. With the fifth bar, it is computed again, and throws.
  indexDataMap[objects[1].name] = { array: [] }

  const detail = { point: makeBars(1)[0] }
  calcIndexNewData(panel, indexNewDataType.UPDATE, detail)
  expect([calc.mock.calls.length, calcNewData.mock.calls.length], 'four bars are too few for a value').toEqual([2, 0])
  // The newest bar comes first, so it is added at the front. This must precede the call below,
  // since `calc` reads the bars from this map. An empty result is then computed in full instead of
  // being extended.
  panelPointsMap.main.unshift(makeBars(1)[0])
  calcIndexNewData(panel, indexNewDataType.ADD, detail)
  expect([calc.mock.calls.length, calcNewData.mock.calls.length], 'the fifth bar gives the first value').toEqual([4, 0])
  calcIndexNewData(panel, indexNewDataType.UPDATE, detail)
  expect(calcNewData.mock.calls).toEqual([objects[0], objects[2]].map((obj) => [obj, indexNewDataType.UPDATE, detail]))
  // Once for each of the two updates and the added bar, even while the indicators had too few
  // bars.
  expect(calculator.calcNewData).toHaveBeenCalledTimes(3)
})

// The second call finds no results any more, so it must neither throw nor run the clean-up again.
test('clearing an indicator runs the clean-up of its results once, and deletes them', () => {
  const obj = addIndicator(averageType, addChart(10))
  const destroyed = vi.fn()
  indexDataMap[obj.name] = { destroyed }
  objSelAssistMap[obj.name] = { list: [], begin: 0, end: 1 }
  webChart_ClearIndexData(obj)
  webChart_ClearIndexData(obj)
  expect(destroyed.mock.calls).toEqual([[obj]])
  expect([indexDataMap, objSelAssistMap].map((map) => obj.name in map)).toEqual([false, false])
})

// The columns after the title are the indicator type, the panel it is drawn in (empty for the main
// panel), what the chart hides, and whether the indicator is painted.
test.each<[string, number, string, number, boolean]>([
  ['paints an indicator over its bars', averageType, '', drawHideType.NONE, true],
  ['doesn’t paint an indicator of a sub-panel', averageType, 'subPanel', drawHideType.NONE, false],
  ['doesn’t paint hidden indicators', averageType, '', drawHideType.INDEX, false],
  ['always paints its own volume bars', T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM, '', drawHideType.ALL, true],
])('the main panel %s', (_title, type, draw_where, hideType, isPainted) => {
  const panel = addChart(10)
  Object.assign(panel, { hide_type: hideType })
  // `draw_where` is set after creation, so that the value from the table replaces the one the new
  // object got.
  expect(isIndexNeedDraw(Object.assign(addIndicator(type, panel), { draw_where }), panel)).toBe(isPainted)
})
