import { afterEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../../objects/drawObj'
import { webChart_addPoints } from '../../panels/barBatches'
import { addPanel, clearCharts, makeBars } from '../../testing/fixtures'
import { webChart_ToolType } from '../../vocabulary/toolTypes'
import { rememberBySpan, type Span } from './barRanges'
import { levelValue, shownLevels } from './levels'

afterEach(clearCharts)

test('a span is read anew only when one of its bars, or the question, has changed', () => {
  const bars = makeBars(50)
  const panel = addPanel('main', bars)
  const drawing = createNewDrawingObj(webChart_ToolType.DATE_RANGE, panel)
  const read = vi.fn((series: typeof bars, { newest, oldest }: Span, field: 'h' | 'l') => {
    return series.slice(newest, oldest + 1).reduce((sum, bar) => sum + bar[field], 0)
  })
  const sumOf = rememberBySpan<['h' | 'l'], number>((series, span, field) => read([...series], span, field))
  const isReadFor = (newest: number, oldest: number, field: 'h' | 'l' = 'h') => {
    read.mockClear()
    const sum = bars.slice(newest, oldest + 1).reduce((total, bar) => total + bar[field], 0)
    expect(sumOf(drawing, panel, { newest, oldest }, field)).toBe(sum)
    return read.mock.calls.length > 0
  }

  expect([isReadFor(1, 20), isReadFor(1, 20), isReadFor(1, 20, 'l'), isReadFor(1, 21, 'l')]).toEqual([
    true,
    false,
    true,
    true,
  ])
  bars[0] = { ...bars[0], l: 40 }
  expect([isReadFor(1, 21, 'l'), isReadFor(0, 21, 'l')]).toEqual([false, true])
  bars[0] = { ...bars[0], l: 30 }
  expect(isReadFor(0, 21, 'l')).toBe(true)
  const [newest] = makeBars(1, bars[0].te)
  bars.unshift(newest)
  expect(isReadFor(1, 22, 'l')).toBe(false)
  // The server corrects a bar in the middle.
  webChart_addPoints(panel, [{ ...bars[9], l: 20 }], 1, 1)
  expect(isReadFor(1, 22, 'l')).toBe(true)
})

test('levels show when they are switched on and are numbers, typed or not', () => {
  expect(['1/8', ' 0.5', 2, '8/1', '1/0', 'a', ''].map(levelValue)).toEqual([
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
  expect(shownLevels(steps, 'select', 'val').map(({ value }) => value)).toEqual([2, 0])
})
