import { afterEach, expect, test, vi } from 'vitest'
import type { SyncRecord } from '../../records'
import { openCharts, readOlderCharts, readStoredCharts, storeCharts } from './storage'

afterEach(() => {
  localStorage.clear()
  openCharts('')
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
  expect(await storeCharts([c, b, a])).toBe(false)
  expect(stored()).toEqual([
    ['b', b.source.length],
    ['a', a.source.length],
  ])
  const grown = chart('a', 2 * million + 100)
  expect(await storeCharts([grown, c, b])).toBe(true)
  expect(stored()).toEqual([
    ['a', grown.source.length],
    ['b', b.source.length],
  ])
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
  storeCharts(next)
  expect(await restart()).toEqual(next)
})

test('damaged records are left out of the stored charts, so that the others can be opened', () => {
  const whole = { name: 'a', panelInfo: { period: 'M5', stock: { symbolId: '5625' } } }
  const old = { name: 'a', panelInfo: { period: 'M5', stock: { symbolId: 5625 } } }
  for (const [stored, shown] of [
    [[null, 'x', { name: 'b' }, { name: 'c', panelInfo: null }, whole], [whole]],
    [{ a: whole }, []],
    [[old], [whole]],
  ]) {
    localStorage.setItem('localChartList', JSON.stringify(stored))
    expect(readStoredCharts()).toEqual(shown)
  }
})

test('each user has charts of their own, and what nobody owns goes along with the next one who signs in', async () => {
  const chart = (name: string, source = '') => ({ name, panelInfo: {}, source, updateTime: 1 }) as SyncRecord
  const full = (name: string) => chart(name, 'x'.repeat(700_000))
  const open = async (uid: string) => {
    const near = openCharts(uid)
    const names = new Set([...near, ...(await readOlderCharts())].map(({ name }) => name))
    return [...names].sort()
  }
  localStorage.setItem('localChartList', JSON.stringify([chart('before')]))
  expect(await open('1')).toEqual(['before'])
  await storeCharts([full('a'), full('b'), full('c'), chart('before')])

  expect(await open('')).toEqual([])
  await storeCharts([full('d'), full('e'), full('f')])
  expect(await open('2')).toEqual(['d', 'e', 'f'])
  await storeCharts([full('d'), full('e'), full('f'), chart('a', 'of the same name')])

  // An older version of the page knows of no users.
  const list = readStoredCharts()
  localStorage.setItem('localChartList', JSON.stringify([chart('g'), ...list]))
  expect(await open('1')).toEqual(['a', 'b', 'before', 'c', 'g'])
  expect(readStoredCharts().find(({ name }) => name === 'a')?.source).toHaveLength(700_000)
  expect(await open('')).toEqual([])
  expect(await open('2')).toEqual(['a', 'd', 'e', 'f'])
  expect(await open('3')).toEqual([])
})

test('wherever the page ends, each user finds all of their charts again, and no other’s', () => {
  const chart = (name: string) => ({ name, panelInfo: {}, updateTime: 1 }) as SyncRecord
  const open = (uid: string) => new Set(openCharts(uid).map(({ name }) => name))
  const moments: Record<string, string>[] = []
  for (const change of ['setItem', 'removeItem'] as const) {
    const original = Storage.prototype[change] as (...given: string[]) => void
    vi.spyOn(Storage.prototype, change).mockImplementation(function (this: Storage, ...given: string[]) {
      original.apply(this, given)
      moments.push({ ...localStorage })
    })
  }
  openCharts('1')
  storeCharts([chart('a'), chart('b'), chart('gone')])
  openCharts('2')
  storeCharts([chart('c')])
  openCharts('')
  storeCharts([chart('guest')])
  openCharts('1')
  const signedOut = moments.length
  storeCharts([chart('a'), chart('b'), chart('guest')])
  openCharts('2')
  vi.restoreAllMocks()

  for (const [i, stored] of moments.entries()) {
    const after = (uid: string) => {
      localStorage.clear()
      for (const [key, text] of Object.entries(stored)) localStorage.setItem(key, text)
      return open(uid)
    }
    const [first, second] = [after('1'), after('2')]
    const knows = (name: string) => Object.values(stored).some((text) => text.includes(`{"name":"${name}"`))
    for (const name of ['a', 'b', 'gone']) {
      expect([i, name, first.has(name), second.has(name)]).toEqual([i, name, knows(name), false])
    }
    expect([i, first.has('c')]).toEqual([i, false])
    if (i >= signedOut) expect([i, [...second].filter((name) => name !== 'guest')]).toEqual([i, ['c']])
    if (i >= signedOut) expect([i, first.has('guest')]).toEqual([i, true])
  }
})

test('a chart from the database outlives its change, when the local storage hasn’t reached the disk yet', async () => {
  const chart = (name: string, updateTime: number) =>
    ({ name, panelInfo: {}, source: 'x'.repeat(700_000), updateTime }) as SyncRecord
  await readOlderCharts()
  const [a, b, c] = [chart('a', 3), chart('b', 2), chart('c', 1)]
  await storeCharts([a, b, c])
  const onDisk = { ...localStorage }
  await storeCharts([chart('c', 4), a, b])
  for (const [key, text] of Object.entries(onDisk)) localStorage.setItem(key, text)
  expect(openCharts('')).toEqual([a, b])
  expect(await readOlderCharts()).toEqual([c])
})
