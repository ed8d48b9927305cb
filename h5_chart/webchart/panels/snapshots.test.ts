/*
 * Checks stepping through stored snapshots, the limit on their number, and overlapping calls. The
 * tests share one `instance`, so each starts with `reset`, which leaves a single snapshot at index
 * 0.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { _drawObjArray, panelPointsMap } from '../state/engine'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { webChart_NewIndexType } from './addIndicator'
import { webChart_CreatePanelParam } from './boxes'
import { instance } from './snapshots'

beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  startChartPage()
})
afterAll(clearCharts)

test('undo and redo restore complete states of the chart', async () => {
  const main = webChart_CreatePanelParam('A')
  panelPointsMap.A = makeBars(200)
  const state = () => [
    _drawObjArray.map(({ type }) => type),
    main.child.length,
    main.canvasWrap.parentElement?.querySelectorAll('.web-chart-canvas').length,
  ]
  await instance.reset()
  for (const type of [webChart_ToolType.INDEX_TREND_MA, webChart_ToolType.INDEX_SHOCK_RSI]) {
    webChart_NewIndexType(createNewDrawingObj(type), main, true, false)
    await instance.add()
  }
  // Set after the last `add`, so restoring has to take this value from the live panel.
  main.xOffset = 77
  const states = [
    [[], 0, 1],
    [[208], 0, 1],
    [[208, 310], 1, 2],
  ]
  const restoredStates = []
  // Starts at index 2. The third undo finds index 0 and restores nothing, while the third redo
  // stays at index 2.
  for (const method of ['undo', 'undo', 'undo', 'redo', 'redo', 'redo'] as const) {
    await instance[method]()
    restoredStates.push(state())
  }
  expect(restoredStates).toEqual([1, 0, 0, 1, 2, 2].map((i) => states[i]))
  expect(main.xOffset, 'undo keeps the scroll position').toBe(77)
})

test('the chart keeps its latest 100 states for undo', async () => {
  await instance.reset()
  // With the snapshot from `reset` these make 101, so the oldest is dropped.
  for (let i = 0; i < 100; i++) await instance.add()
  expect([instance.snapshotIndex, instance.snapshotData_length]).toEqual([99, 100])
})

test('the chart ignores an undo while another one is running', async () => {
  await instance.reset()
  for (let i = 0; i < 3; i++) await instance.add()
  const lastIndex = instance.snapshotIndex
  // The first call sets `forbidHandleStatus` before it awaits anything, so the second returns at
  // once: index 3 becomes 2, not 1.
  await Promise.all([instance.undo(), instance.undo()])
  expect(instance.snapshotIndex).toBe(lastIndex - 1)
})
