/*
 * Checks on which periods an object is visible, and which visibility rows new and restored objects
 * get. The tests build real rows with `getPeriodListByCreateDrawObj`, change them and compare the
 * outcome. Panels and the page's tick lists are shared state, so they are reset after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { webChart_initPanelParamConfig } from '../panels/panelParam'
import { webChartPanelArray } from '../state/engine'
import { peiodUnitType, webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import {
  checkPeriodVisible,
  compatiblePeriodListWithSyncDrawing,
  getPeriodListByCreateDrawObj,
} from './periodVisibility'

afterEach(() => {
  // Empties the shared array in place, as an imported binding can't be reassigned.
  webChartPanelArray.length = 0
  page.abledIndexInTick = undefined
  page.disabledDrawInTick = undefined
})

// Limits are inclusive, so M1440 passes and M1441 fails. They may be strings: with '5' to '30', M5
// is visible and M1 isn't.
test.each([
  ['M1440', undefined, true],
  ['M1441', undefined, false],
  ['H24', undefined, true],
  ['H25', undefined, false],
  ['D365', undefined, true],
  ['MN12', undefined, true],
  ['Tick', undefined, true],
  ['M5', { min: '5', max: '30' }, true],
  ['M1', { min: '5', max: '30' }, false],
  ['M5', { select: false }, false],
])(
  'on the period %s, an object with the visibility settings %o for minutes is visible: %s',
  (period, minuteRow, isVisible) => {
    const main = webChart_initPanelParamConfig('main', { period })
    // The sub-panel gets no period here. Its visibility follows the period of the main panel,
    // which is found only once both are in `webChartPanelArray`.
    const subPanel = webChart_initPanelParamConfig('subPanel', {
      panel_type: webChartPanelType.w_child,
      belong: 'main',
    })
    webChartPanelArray.push(main, subPanel)
    const periodList = getPeriodListByCreateDrawObj(T.SLASH)
    // Index 2 is the row for minutes. The rows are copies, so the shared defaults stay intact, and
    // an undefined `minuteRow` changes nothing.
    Object.assign(periodList[2], minuteRow)
    expect([main, subPanel].map((panel) => checkPeriodVisible({ periodList }, panel))).toEqual([isVisible, isVisible])
  },
)

test('a new object is hidden on tick charts if its type isn’t allowed there', () => {
  // The two lists work in opposite ways: indicators missing from the first are hidden, whereas
  // drawings are hidden only if they are in the second.
  page.abledIndexInTick = [T.INDEX_SHOCK_MACD]
  page.disabledDrawInTick = [T.BARS_PATTERN]
  const forbidden = { select: false, disabled: true }
  expect(getPeriodListByCreateDrawObj(T.BARS_PATTERN)[0]).toMatchObject(forbidden)
  expect(getPeriodListByCreateDrawObj(T.INDEX_TREND_ADX)[0]).toMatchObject(forbidden)
  for (const type of [T.SLASH, T.INDEX_SHOCK_MACD, T.KLINE]) {
    expect(getPeriodListByCreateDrawObj(type)[0]).toEqual({ min: 1, max: 1, select: true, unit: peiodUnitType.tick })
  }
})

test('an object that was stored without settings for tick charts gets them, and keeps its other visibility settings', () => {
  // Without the tick row, six of seven rows remain, and this difference in length triggers the
  // completion. Index 0 is now the row for seconds, whose changed maximum must survive.
  const stored = getPeriodListByCreateDrawObj(T.SLASH).slice(1)
  stored[0].max = 30
  const obj = { type: T.SLASH, periodList: [...stored] }
  compatiblePeriodListWithSyncDrawing(obj)
  expect(obj.periodList).toEqual([{ min: 1, max: 1, select: true, unit: peiodUnitType.tick }, ...stored])
})
