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

// Codes of kinds that the engine doesn't have.
const average = T.INDEX_ORV_AR
const broken = T.INDEX_ORV_AROON

/** Computes the window that it is asked for; a mean of five bars needs five. */
const calc = vi.fn((obj: DrawObj, firstIndex: number, width: number) => {
  const begin = shock_cache_data_begin(firstIndex, width)
  const bars = panelPointsMap[obj.belong ?? ''].slice(begin, shock_cache_data_end(begin, width))
  indexDataMap[obj.name] = { begin, end: begin + bars.length, array: bars.length < 5 ? [] : bars.slice(4) }
})
const calcNewData = vi.fn()
indexModules.register([average], { calc, calcNewData, draw: vi.fn() })
indexModules.register([broken], {
  calc: () => {
    throw new Error('broken')
  },
  draw: vi.fn(),
})

function add(type: number, panel: _PanelParam): DrawObj {
  const obj = createNewDrawingObj(type, panel)
  obj.strandOption = { option: [{ name: 'period', value: '5' }] }
  _drawObjArray.push(obj)
  return obj
}

function addChart(barCount: number): _PanelParam {
  const panel = addPanel('main', makeBars(barCount))
  panel.offscreenCanvas.width = 1170
  return panel
}

beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(clearCharts)

test('scrolling computes anew only near the ends of the window', () => {
  const panel = addChart(20_000)
  const obj = add(average, panel)
  const calcAt = (first: number, last: number) => {
    calc.mockClear()
    Object.assign(panel, { first_element_idx: first, last_element_idx: last })
    webChart_CalcIndexData(obj, panel)
    return calc.mock.calls.length
  }
  expect(calcAt(5000, 5100)).toBe(1)
  expect(indexDataMap[obj.name]).toMatchObject({ begin: 1000, end: 11_000 })
  expect([calcAt(2170, 2270), calcAt(9730, 9830), calcAt(2169, 2269)]).toEqual([0, 0, 1])

  delete indexDataMap[obj.name]
  expect(calcAt(5000, 5100), 'without results').toBe(1)
  // Future slots in view: the newest bar counts.
  expect([calcAt(-5, 40), calc.mock.calls[0][1]]).toEqual([1, 0])
})

test('a live bar goes to every indicator, a broken one included, and to the display of the bars', () => {
  const panel = addChart(4)
  const display = { name: 'mainOwn', calc: vi.fn(), calcNewData: vi.fn() }
  kLineRenderers.register([webChart_KLineType.INSTANTANEOUS], {
    draw: vi.fn(),
    isMouseIn: () => false,
    results: () => display,
  })
  panel.k_line_type = webChart_KLineType.INSTANTANEOUS
  const objects = [add(average, panel), add(broken, panel), add(average, panel)]
  webChart_CalcAllIndexData('main', true)
  expect([calc, display.calc].map((mock) => mock.mock.calls.length)).toEqual([2, 1])
  indexDataMap[display.name] = {}
  // What it computed is damaged in a way that its module trips over.
  indexDataMap[objects[1].name] = { array: [] }

  const detail = { point: makeBars(1)[0] }
  calcIndexNewData(panel, indexNewDataType.UPDATE, detail)
  expect([calc.mock.calls.length, calcNewData.mock.calls.length], 'four bars are too few').toEqual([2, 0])
  panelPointsMap.main.unshift(makeBars(1)[0])
  calcIndexNewData(panel, indexNewDataType.ADD, detail)
  expect([calc.mock.calls.length, calcNewData.mock.calls.length], 'the fifth is enough').toEqual([4, 0])
  calcIndexNewData(panel, indexNewDataType.UPDATE, detail)
  expect(calcNewData.mock.calls).toEqual([objects[0], objects[2]].map((obj) => [obj, indexNewDataType.UPDATE, detail]))
  expect(display.calcNewData).toHaveBeenCalledTimes(3)
})

test('clearing runs the clean-up of the results once and forgets them', () => {
  const obj = add(average, addChart(10))
  const destroyed = vi.fn()
  indexDataMap[obj.name] = { destroyed }
  objSelAssistMap[obj.name] = { list: [], begin: 0, end: 1 }
  webChart_ClearIndexData(obj)
  webChart_ClearIndexData(obj)
  expect(destroyed.mock.calls).toEqual([[obj]])
  expect([indexDataMap, objSelAssistMap].map((map) => obj.name in map)).toEqual([false, false])
})

test.each<[string, number, string, number, boolean]>([
  ['painted among the bars', average, '', drawHideType.NONE, true],
  ['painted in a panel below', average, 'below', drawHideType.NONE, false],
  ['hidden with the indicators', average, '', drawHideType.INDEX, false],
  ['the volume bars at the foot when all is hidden', T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM, '', drawHideType.ALL, true],
])('on the main panel: %s', (_what, type, draw_where, hideType, shows) => {
  const panel = addChart(10)
  Object.assign(panel, { hide_type: hideType })
  expect(isIndexNeedDraw(Object.assign(add(type, panel), { draw_where }), panel)).toBe(shows)
})
