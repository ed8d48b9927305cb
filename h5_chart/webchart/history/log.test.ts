/*
 * Checks the undo log against fake operations. `set` records a named change without data, and the
 * handler registered in `beforeEach` writes that name to `applied`, with a minus for an undo and a
 * plus for a redo, so tests can compare the order of calls. The log center is a single object
 * shared by the tests, so `afterEach` has to empty it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { addPanel, clearCharts } from '../testing/fixtures'
import { webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import {
  _h_filterDifferentValue,
  estimateMemorySize,
  HISTORY_EVENTS,
  undoAndRedo,
  webchart_history_center,
} from './log'

const applied: string[] = []
const set = (name: string, panel = 'main') =>
  webchart_history_center.set(panel, name, HISTORY_EVENTS.TO_ONLY_WINDOW, undefined)
const setButtons = vi.fn()

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  addPanel('main')
  addPanel('below', [], { panel_type: webChartPanelType.w_child, belong: 'main' })
  page.webchartSetUndoRedoStatus = setButtons
  webchart_history_center.methods[HISTORY_EVENTS.TO_ONLY_WINDOW] = undoAndRedo(({ objectName = '' }, side) => {
    if (objectName === 'broken') throw new Error('broken')
    applied.push(`${side === 'from' ? '-' : '+'}${objectName}`)
  })
})
afterEach(() => {
  clearCharts()
  // Logs outlive their panels. Without this, `main` in the next test would continue the old log.
  webchart_history_center.cleanAll()
  applied.length = 0
})

test('after an undo, a new change of the chart or its sub-panels replaces the undone changes', () => {
  set('a')
  set('b', 'below')
  set('c')
  webchart_history_center.cancel('main')
  webchart_history_center.cancel('main')
  expect(setButtons).toHaveBeenLastCalledWith({ undo: true, redo: true })
  webchart_history_center.redo('main')
  // The log holds a, b and c with `step` 1 here. Recording d cuts off c, so the redo that follows
  // finds no entry.
  set('d')
  webchart_history_center.redo('main')
  expect(setButtons).toHaveBeenLastCalledWith({ undo: true, redo: false })
  // Three entries are left, so the last two calls find nothing to undo and `step` stays at -1.
  for (let i = 0; i < 5; i++) webchart_history_center.cancel('main')
  expect(applied).toEqual(['-c', '-b', '+b', '-d', '-b', '-a'])
  expect(setButtons).toHaveBeenLastCalledWith({ undo: false, redo: true })
})

test('if the undo of a change fails, the next undo tries the same change again', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  set('a')
  set('broken')
  webchart_history_center.cancel('main')
  webchart_history_center.cancel('main')
  // The handler throws before `step` is lowered, so the second undo meets `broken` again and
  // doesn't reach a.
  expect([applied, webchart_history_center.data.main.step]).toEqual([[], 1])
})

test('the undo log keeps the latest 100 changes of a chart', () => {
  // Records 101 changes. The last one pushes out 0.
  for (let i = 0; i <= 100; i++) set(String(i))
  const { h, step } = webchart_history_center.data.main
  expect([h.length, h[0].objectName, step]).toEqual([100, '1', 99])
})

test('a replay in its own panel doesn’t change the undo log of the live chart', () => {
  set('a')
  webchart_history_center.changeToReplay('main', 'replay')
  expect(webchart_history_center.data).toEqual({})
  webchart_history_center.changeToReplay('replay')
  expect(webchart_history_center.data.main.h).toHaveLength(1)
})

// A numeric string counts as a number, but an empty string stays as it is. Functions and fields
// missing from the first object are ignored.
test.each([
  [{ a: 1, b: 'x' }, { a: '2', b: 'x', c: 3 }, undefined, { from: { a: 1 }, to: { a: 2 } }],
  [{ a: 1, b: 'x' }, { a: '2', b: 'x', c: 3 }, ['b'], undefined],
  [{ a: 1 }, { a: 1 }, undefined, undefined],
  [{ a: 1, fn: () => 1 }, { a: 'move', fn: () => 2 }, undefined, { from: { a: 1 }, to: { a: 'move' } }],
  [{ a: 1 }, { a: '' }, undefined, { from: { a: 1 }, to: { a: '' } }],
  [{ a: 1 }, null, undefined, undefined],
])('the undo log finds the changes from %o to %o in the fields %o', (before, after, keys, difference) => {
  expect(_h_filterDifferentValue(before, after, keys)).toEqual(difference)
})

// The array with `shared` twice needs 32 + 42 + 0 = 74 bytes. Counted objects are remembered per
// call, so `shared` counts in full again there.
test('estimateMemorySize counts an object once, even if the value contains it twice', () => {
  const shared = { a: 1 }
  expect(
    [shared, [1, 'ab'], [shared, shared], new Map([['a', true]]), null].map((value) => estimateMemorySize(value)),
  ).toEqual([42, 44, 74, 86, 8])
})
