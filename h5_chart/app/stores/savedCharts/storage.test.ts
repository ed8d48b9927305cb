import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { SyncRecord } from '../../records'
import { removeStorage } from '../../storage'
import { loadNearCharts, readOlderCharts, readStoredCharts, storeCharts } from './storage'
import { servedOf } from './syncStates'

/** Whoever empties the local storage has nothing in the database either. */
async function forgetCharts(): Promise<void> {
  fallBackTo({})
  loadNearCharts('')
  await readOlderCharts()
}
// The file before this one may have left some: its last save was still on its way.
beforeAll(forgetCharts)
afterEach(async () => {
  vi.restoreAllMocks()
  await forgetCharts()
})

const chart = (name: string, updateTime = 1, size = 0) =>
  ({ name, panelInfo: {}, source: 'x'.repeat(size), updateTime }) as SyncRecord

/** All charts that a user has on this device, as after a start. Those of a guest go along. */
async function open(uid: string): Promise<SyncRecord[]> {
  loadNearCharts(uid)
  const charts = (await readOlderCharts()) ?? []
  return charts.sort((a, b) => (a.name < b.name ? -1 : 1))
}
const names = (list: readonly SyncRecord[]) => list.map(({ name }) => name)

/** What the disk had when the app ended. The next page knows nothing else. */
function fallBackTo(disk: Record<string, string>): void {
  removeStorage('localChartList')
  localStorage.clear()
  for (const [key, text] of Object.entries(disk)) localStorage.setItem(key, text)
}

test('a full device without a database keeps every stored chart, and takes a change that has room', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('Refused')
  })
  await open('')
  const sizes = () => readStoredCharts().map(({ name, source }) => [name, source.length])
  const million = 1_000_000
  const [a, b, c] = [chart('a', 1, 2 * million), chart('b', 2, 2 * million), chart('c', 3, 3 * million)]
  expect([await storeCharts([a]), await storeCharts([b, a]), await storeCharts([c, b, a])]).toEqual([true, true, false])
  expect(sizes()).toEqual([
    ['b', 2 * million],
    ['a', 2 * million],
  ])
  expect(await storeCharts([chart('a', 4, 2 * million + 100), c, b])).toBe(true)
  expect(sizes()).toEqual([
    ['a', 2 * million + 100],
    ['b', 2 * million],
  ])
  expect(await storeCharts([chart('d', 5, 2 * million), ...(await open('1'))]), 'their user goes on').toBe(false)
  expect(names(await open('1')), 'the page still has them').toEqual(['a', 'b', 'c', 'd'])
  fallBackTo({ ...localStorage })
  expect(names(await open('1')), 'the next one has what found room').toEqual(['a', 'b'])
  await open('')
  servedOf('').noteDeleted(b)
  expect(await storeCharts([chart('a', 5, 6 * million), c]), 'b was deleted').toBe(false)
  expect(names(readStoredCharts())).toEqual(['a'])
})

test('charts for which the local storage never had room are there at the next starts, also when it gets room', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const longest of [0, 20]) {
    fallBackTo({})
    const { setItem } = Storage.prototype
    const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
      if (text.length > longest) throw new DOMException('Full', 'QuotaExceededError')
      setItem.call(this, key, text)
    })
    await open('')
    expect(await storeCharts([chart('a')])).toBe(true)
    fallBackTo({ ...localStorage })
    expect([longest, names(await open(''))]).toEqual([longest, ['a']])
    full.mockRestore()
    fallBackTo({})
    for (const time of ['first', 'second']) {
      const list = await open('')
      expect([longest, names(list)], `the ${time} start with room`).toEqual([longest, ['a']])
      await storeCharts(list)
    }
    fallBackTo({})
    expect(await open(''), 'whoever empties it wants nothing back').toEqual([])
  }
})

test('a hundred full charts find room, and the newest are there at once', async () => {
  const all = Array.from({ length: 100 }, (_, i) => chart(`chart ${100 + i}`, 200 - i, 60_000))
  // A page that knows no database has left some.
  localStorage.setItem('localChartList', JSON.stringify(all.slice(80)))
  expect(await open('')).toEqual(all.slice(80))
  expect(await storeCharts(all)).toBe(true)
  expect(localStorage.getItem('localChartList')!.length).toBeLessThan(1_200_000)
  expect(names(loadNearCharts(''))).toEqual(names(all.slice(0, 17)))
  expect(await open('')).toEqual(all)

  // An old chart changes, and one is deleted, right before the page goes away.
  const changed = chart('chart 190', 300, 60_000)
  const next = [changed, ...all.filter(({ name }) => name !== changed.name && name !== 'chart 195')]
  servedOf('').noteDeleted(all[95])
  storeCharts(next)
  expect(names(loadNearCharts(''))).toContain(changed.name)
  expect(await open('')).toEqual([...next].sort((a, b) => (a.name < b.name ? -1 : 1)))
})

test('damaged records are left out of the stored charts, so that the others can be opened', () => {
  const whole = { name: 'a', panelInfo: { period: 'M5', stock: { symbolId: '5625' } }, updateTime: 1 }
  const old = { name: 'a', panelInfo: { period: 'M5', stock: { symbolId: 5625 } } }
  for (const [stored, shown] of [
    [[null, 'x', { name: 'b', panelInfo: 5 }, { name: 'c', panelInfo: null }, whole], [whole]],
    [{ a: whole }, []],
    [[old], [whole]],
  ]) {
    localStorage.setItem('localChartList', JSON.stringify(stored))
    expect(readStoredCharts()).toEqual(shown)
  }
})

test('each user has charts of their own, whenever the phone ends the app and however late the local storage reaches the disk', async () => {
  const disks: Record<string, string>[] = []
  const step = async (uid: string, ...list: SyncRecord[]) => {
    disks.push({ ...localStorage })
    await open(uid)
    await storeCharts(list)
    disks.push({ ...localStorage })
  }
  localStorage.setItem('localChartList', JSON.stringify([chart('of an older page')]))
  expect(names(await open('1'))).toEqual(['of an older page'])
  await step('1', chart('a', 2, 700_000), chart('b', 1, 700_000), chart('of an older page'))
  await step('2', chart('a', 5), chart('c', 2))
  await step('', chart('guest', 3))
  expect(names(await open('1'))).toEqual(['a', 'b', 'guest', 'of an older page'])
  await step('1', chart('a', 4, 700_000), chart('b', 1, 700_000), chart('guest', 3), chart('of an older page'))
  await step('3')
  for (const [i, disk] of disks.entries()) {
    fallBackTo(disk)
    expect([i, names(await open('3'))]).toEqual([i, []])
    expect([i, (await open('2')).map(({ name, updateTime }) => [name, updateTime])]).toEqual([
      i,
      [
        ['a', 5],
        ['c', 2],
      ],
    ])
    expect([i, (await open('1')).map(({ name, updateTime }) => [name, updateTime])]).toEqual([
      i,
      [
        ['a', 4],
        ['b', 1],
        ['guest', 3],
        ['of an older page', 1],
      ],
    ])
  }
})

test('a guest’s chart that its user has deleted stays gone, though the phone still has the guest’s list', async () => {
  await open('')
  await storeCharts([chart('guest')])
  const disk = localStorage.localChartList
  for (const list of [await open('1'), []]) await storeCharts(list)
  for (const uid of ['1', '2', '']) {
    localStorage.localChartList = disk
    expect([uid, await open(uid)]).toEqual([uid, []])
  }
})

test('a guest’s chart that has gone along to the user’s own one isn’t back when a slow database answers', async () => {
  await open('')
  await storeCharts([chart('guest')])
  const [guest] = loadNearCharts('1')
  servedOf('1').noteDeleted(guest)
  storeCharts([chart('own')])
  expect(names((await readOlderCharts()) ?? [])).toEqual(['own'])
})

test('a guest’s chart has one user, though the database has missed who that is, or a guest goes on with it', async () => {
  await open('')
  await storeCharts([chart('guest')])
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const refusal = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('Refused')
  })
  await storeCharts(await open('1'))
  refusal.mockRestore()
  expect(await open('2')).toEqual([])
  await storeCharts([])
  await storeCharts(await open('1'))

  localStorage.setItem('localChartList', JSON.stringify([chart('guest', 2)]))
  for (const [uid, versions] of [
    ['2', []],
    ['', []],
    ['1', [2]],
  ] as const) {
    const list = await open(uid)
    expect([uid, list.map(({ updateTime }) => updateTime)]).toEqual([uid, versions])
    await storeCharts(list)
  }
})
