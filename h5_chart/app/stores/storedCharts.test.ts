/*
 * Saves lists of charts and reads them back, to pin down what survives a full local storage, a
 * move to the database, edits by an older version and damaged records. The length of `source` sets
 * the size of a chart. The module's `shelf` outlives each test, so the first one must run before
 * `readOlderCharts` is called: with `older` unset, nothing moves to the database.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { SyncRecord } from '../records'
import { readOlderCharts, readStoredCharts, storeCharts } from './storedCharts'

afterEach(() => {
  localStorage.clear()
  vi.restoreAllMocks()
})

test('on a full device every stored chart stays, and a change goes in that has room', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const chart = (name: string, size: number) => ({ name, panelInfo: {}, source: 'x'.repeat(size) }) as SyncRecord
  const stored = () => readStoredCharts().map(({ name, source }) => [name, source.length])
  const million = 1_000_000
  const [a, b, c] = [chart('a', 2 * million), chart('b', 2 * million), chart('c', 3 * million)]
  expect(await storeCharts([a])).toBe(true)
  expect(await storeCharts([b, a])).toBe(true)
  // Four million letters fit, seven don't: `c` is left out and the two stored charts stay.
  expect(await storeCharts([c, b, a])).toBe(false)
  expect(stored()).toEqual([
    ['b', b.source.length],
    ['a', a.source.length],
  ])
  const grown = chart('a', 2 * million + 100)
  // `c` was never stored, so the second try writes only `grown` and `b`.
  expect(await storeCharts([grown, c, b])).toBe(true)
  expect(stored()).toEqual([
    ['a', grown.source.length],
    ['b', b.source.length],
  ])
  // Neither try fits, yet the list is written once more without `b`, from the stored `a`.
  expect(await storeCharts([chart('a', 6 * million), c]), 'b was deleted').toBe(false)
  expect(stored()).toEqual([['a', grown.source.length]])
})

test('a hundred full charts find room; an older version of the page knows the newest and harms none', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const chart = (i: number, source = 'x'.repeat(60_000)) =>
    ({ name: `chart ${i}`, panelInfo: {}, source, updateTime: 100 - i }) as SyncRecord
  const names = (list: SyncRecord[]) => list.map(({ name }) => name)
  const restart = async () => {
    const near = readStoredCharts()
    const older = (await readOlderCharts()).filter(({ name }) => !names(near).includes(name))
    return [...near, ...older].sort((a, b) => b.updateTime - a.updateTime)
  }

  const all = Array.from({ length: 100 }, (_, i) => chart(i))
  localStorage.setItem('localChartList', JSON.stringify(all.slice(80)))
  expect(await restart()).toEqual(all.slice(80))
  expect(await storeCharts(all)).toBe(true)
  // At about 60,070 letters each, 16 charts besides the newest stay within `room`; the other 83 go
  // to the database.
  expect(localStorage.getItem('localChartList')!.length).toBeLessThan(1_200_000)
  expect(await restart()).toEqual(all)

  // The older version changes one that it knows, and deletes another.
  const [first, , ...others] = readStoredCharts()
  localStorage.setItem('localChartList', JSON.stringify([{ ...first, source: 'changed' }, ...others]))
  const left = [chart(0, 'changed'), ...all.slice(2)]
  expect(await restart()).toEqual(left)

  // A chart from the database changes, and one is deleted, right before the page goes away.
  const changed = { ...left[90], source: 'changed, too', updateTime: 200 }
  const next = [changed, ...left.filter((_, i) => i !== 90 && i !== 95)]
  // Not awaited: before its first wait, the call has put chart 91 into the local storage and
  // struck chart 96 from `olderCharts`, though the database still holds both.
  storeCharts(next)
  expect(await restart()).toEqual(next)
})

test('damaged records are left out of the stored charts, so that the others can be opened', () => {
  const whole = { name: 'a', panelInfo: { period: 'M5' } }
  // An object in place of the list gives no charts.
  for (const [stored, shown] of [
    [[null, 'x', { name: 'b' }, { name: 'c', panelInfo: null }, whole], [whole]],
    [{ a: whole }, []],
  ]) {
    localStorage.setItem('localChartList', JSON.stringify(stored))
    expect(readStoredCharts()).toEqual(shown)
  }
})
