/*
 * Checks that results cached per drawing are reused and dropped at the right moments, and that
 * level inputs are parsed and filtered. The cache test is one sequence: each expectation depends
 * on the result that the previous call left in the cache, so its steps can't be reordered.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../../objects/drawObj'
import { webChart_addPoints } from '../../panels/barBatches'
import { addPanel, clearCharts, makeBars } from '../../testing/fixtures'
import { webChart_ToolType } from '../../vocabulary/toolTypes'
import { type BarRange, cacheByBarRange } from './barRanges'
import { parseLevel, visibleLevels } from './levels'

afterEach(clearCharts)

test('cacheByBarRange repeats a computation only if a bar of the range or an argument has changed', () => {
  const bars = makeBars(50)
  const panel = addPanel('main', bars)
  const drawing = createNewDrawingObj(webChart_ToolType.DATE_RANGE, panel)
  const compute = vi.fn((series: typeof bars, { newest, oldest }: BarRange, field: 'h' | 'l') => {
    return series.slice(newest, oldest + 1).reduce((sum, bar) => sum + bar[field], 0)
  })
  const sumOf = cacheByBarRange<['h' | 'l'], number>((series, range, field) => compute([...series], range, field))
  // Tells whether the call ran `compute`. It also compares the result with a sum taken directly
  // from `bars`, so a stale cached value fails the test.
  const isComputedFor = (newest: number, oldest: number, field: 'h' | 'l' = 'h') => {
    compute.mockClear()
    const sum = bars.slice(newest, oldest + 1).reduce((total, bar) => total + bar[field], 0)
    expect(sumOf(drawing, panel, { newest, oldest }, field)).toBe(sum)
    return compute.mock.calls.length > 0
  }

  expect([isComputedFor(1, 20), isComputedFor(1, 20), isComputedFor(1, 20, 'l'), isComputedFor(1, 21, 'l')]).toEqual([
    true,
    false,
    true,
    true,
  ])
  // Bar 0 lies outside the range from 1 to 21, so replacing it leaves that result valid.
  bars[0] = { ...bars[0], l: 40 }
  expect([isComputedFor(1, 21, 'l'), isComputedFor(0, 21, 'l')]).toEqual([false, true])
  bars[0] = { ...bars[0], l: 30 }
  expect(isComputedFor(0, 21, 'l')).toBe(true)
  const [newestBar] = makeBars(1, bars[0].te)
  bars.unshift(newestBar)
  // The new bar moves the cached range from 0–21 to 1–22, but the bars at both ends are still the
  // same objects.
  expect(isComputedFor(1, 22, 'l')).toBe(false)
  // The server corrects a bar in the middle.
  webChart_addPoints(panel, [{ ...bars[9], l: 20 }], 1, bars[9].t)
  // Bar 9 is inside the range, so both end bars stay the same and only the series version reveals
  // the change.
  expect(isComputedFor(1, 22, 'l')).toBe(true)
})

test('visibleLevels returns the levels that are switched on and have a finite value', () => {
  expect(['1/8', ' 0.5', 2, '8/1', '1/0', 'a', ''].map(parseLevel)).toEqual([
    0.125,
    0.5,
    2,
    8,
    Number.POSITIVE_INFINITY,
    Number.NaN,
    Number.NaN,
  ])
  const style = { lineColor: '#ffffff' }
  const steps = [
    { ...style, select: true, val: '1/0' },
    { ...style, select: true, val: '2/1' },
    { ...style, select: false, val: 1 },
    { ...style, select: true, val: 0 },
  ]
  // "1/0" is dropped as infinite and 1 as switched off, while 0 stays although it is falsy.
  expect(visibleLevels(steps, 'select', 'val').map(({ ratio }) => ratio)).toEqual([2, 0])
})
