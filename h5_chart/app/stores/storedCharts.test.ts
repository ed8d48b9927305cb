import { afterEach, expect, test, vi } from 'vitest'
import type { SyncRecord } from '../records'
import { readStoredCharts, storeCharts } from './storedCharts'

afterEach(() => {
  localStorage.clear()
  vi.restoreAllMocks()
})

test('on a full device every stored chart stays, and a change goes in that has room', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const chart = (name: string, size: number) => ({ name, panelInfo: {}, source: 'x'.repeat(size) }) as SyncRecord
  const stored = () => readStoredCharts().map(({ name, source }) => [name, source.length])
  const million = 1_000_000
  const [a, b, c] = [chart('a', 2 * million), chart('b', 2 * million), chart('c', 3 * million)]
  expect(storeCharts([a])).toBe(true)
  expect(storeCharts([b, a])).toBe(true)
  expect(storeCharts([c, b, a])).toBe(false)
  expect(stored()).toEqual([
    ['b', b.source.length],
    ['a', a.source.length],
  ])
  const grown = chart('a', 2 * million + 100)
  expect(storeCharts([grown, c, b])).toBe(true)
  expect(stored()).toEqual([
    ['a', grown.source.length],
    ['b', b.source.length],
  ])
})

test('damaged records are left out of the stored charts, so that the others can be opened', () => {
  const whole = { name: 'a', panelInfo: { period: 'M5' } }
  for (const [stored, shown] of [
    [[null, 'x', { name: 'b' }, { name: 'c', panelInfo: null }, whole], [whole]],
    [{ a: whole }, []],
  ]) {
    localStorage.setItem('localChartList', JSON.stringify(stored))
    expect(readStoredCharts()).toEqual(shown)
  }
})
