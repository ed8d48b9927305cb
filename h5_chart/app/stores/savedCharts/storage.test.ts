/*
 * Tests how the local storage and the database together keep the charts of several users and of a
 * guest. Restarts are simulated within one page: `restoreFromDisk` sets the local storage to an
 * earlier state, and `loadAs` then loads the charts as a starting page would. The module's own
 * variables, such as the current user and the known database keys, live on between these steps and
 * between tests. A save belongs to the user of the last load, so each `storeCharts` relies on the
 * `loadAs` before it.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { SyncRecord } from '../../records'
import { removeStorage } from '../../storage'
import { loadAllCharts, loadLocallyStoredCharts, readStoredCharts, storeCharts } from './storage'
import { syncStatesOf } from './syncStates'

/** Deletes all charts. `loadAllCharts` also empties the database, because it finds the local storage empty. */
async function deleteAllCharts(): Promise<void> {
  restoreFromDisk({})
  loadLocallyStoredCharts('')
  await loadAllCharts()
}
// The previous test file may have left charts, if its last save was still pending.
beforeAll(deleteAllCharts)
afterEach(async () => {
  // Comes first, because a mock that still refuses transactions or writes would keep the charts
  // from being deleted.
  vi.restoreAllMocks()
  await deleteAllCharts()
})

const chart = (name: string, updateTime = 1, size = 0) =>
  ({ name, panelInfo: {}, source: 'x'.repeat(size), updateTime }) as SyncRecord

/** Loads all charts of a user on this device, like a page that starts. The user takes over the charts of a guest. */
async function loadAs(uid: string): Promise<SyncRecord[]> {
  loadLocallyStoredCharts(uid)
  const charts = (await loadAllCharts()) ?? []
  // Sorts by name, so that the expected lists don't depend on the update times.
  return charts.sort((a, b) => (a.name < b.name ? -1 : 1))
}
const names = (list: readonly SyncRecord[]) => list.map(({ name }) => name)

/** Resets the local storage to what was on the disk when the app ended, as the next page will find it. */
function restoreFromDisk(disk: Record<string, string>): void {
  // Needed besides `clear`, because after a save that didn't fit, the page still finds charts that
  // the local storage lacks. A new page wouldn't have them.
  removeStorage('localChartList')
  localStorage.clear()
  for (const [key, text] of Object.entries(disk)) localStorage.setItem(key, text)
}

test('without a database, a chart that doesn’t fit into the local storage never replaces a stored chart', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // `loadAllCharts` catches this error and leaves `isDatabaseRead` false, so the saves below use
  // the local storage alone and return its result.
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('Refused')
  })
  await loadAs('')
  // `readStoredCharts` reads the local storage itself, so this shows what was really written.
  const sizes = () => readStoredCharts().map(({ name, source }) => [name, source.length])
  const million = 1_000_000
  const [a, b, c] = [chart('a', 1, 2 * million), chart('b', 2, 2 * million), chart('c', 3, 3 * million)]
  // The saves need about 2, 4 and 7 million letters. When the third fails, the fallback combines
  // the new `c` with the stored `b` and `a`, which is 7 million again, so the earlier text stays.
  expect([await storeCharts([a]), await storeCharts([b, a]), await storeCharts([c, b, a])]).toEqual([true, true, false])
  expect(sizes()).toEqual([
    ['b', 2 * million],
    ['a', 2 * million],
  ])
  // All three would need 7 million letters. The fallback writes the new `a` and the stored `b`,
  // about 4 million, and leaves out `c`, which has no stored version.
  expect(await storeCharts([chart('a', 4, 2 * million + 100), c, b])).toBe(true)
  expect(sizes()).toEqual([
    ['a', 2 * million + 100],
    ['b', 2 * million],
  ])
  // The arguments are evaluated first, so user 1 is already the current user when the list is
  // saved. Even the fallback with `d` and the stored `a` and `b` would need 6 million letters.
  expect(await storeCharts([chart('d', 5, 2 * million), ...(await loadAs('1'))]), 'a chart that doesn’t fit').toBe(
    false,
  )
  expect(names(await loadAs('1')), 'the page still has all charts').toEqual(['a', 'b', 'c', 'd'])
  restoreFromDisk({ ...localStorage })
  expect(names(await loadAs('1')), 'the next page has those that fit').toEqual(['a', 'b'])
  await loadAs('')
  syncStatesOf('').markVersionDeleted(b)
  // The new `a` is too long even alone, so its stored version stays. `b` is left out when reading,
  // because its version is marked as deleted.
  expect(await storeCharts([chart('a', 5, 6 * million), c]), 'b was deleted').toBe(false)
  expect(names(readStoredCharts())).toEqual(['a'])
})

test('charts that didn’t fit into the local storage are loaded whenever the page opens, also when there is space again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // With 0, no text except an empty one can be written. With 20, short texts still fit, but no
  // chart does.
  for (const maxLength of [0, 20]) {
    restoreFromDisk({})
    const { setItem } = Storage.prototype
    const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
      if (text.length > maxLength) throw new DOMException('Full', 'QuotaExceededError')
      setItem.call(this, key, text)
    })
    await loadAs('')
    // True although the local storage refuses the chart, because the database takes it.
    expect(await storeCharts([chart('a')])).toBe(true)
    restoreFromDisk({ ...localStorage })
    expect([maxLength, names(await loadAs(''))]).toEqual([maxLength, ['a']])
    full.mockRestore()
    // The local storage is empty here as well, but the chart was saved while nothing fitted, so it
    // has to come back from the database.
    restoreFromDisk({})
    for (const time of ['first', 'second']) {
      const list = await loadAs('')
      expect([maxLength, names(list)], `the ${time} start with space`).toEqual([maxLength, ['a']])
      await storeCharts(list)
    }
    // This time the list was saved while there was space, so an empty local storage means that the
    // charts are to be deleted.
    restoreFromDisk({})
    expect(await loadAs(''), 'after the user has cleared the storage').toEqual([])
  }
})

test('the newest charts are available immediately, even if a hundred large ones are stored', async () => {
  const all = Array.from({ length: 100 }, (_, i) => chart(`chart ${100 + i}`, 200 - i, 60_000))
  // An older release without a database has left some charts.
  localStorage.setItem('localChartList', JSON.stringify(all.slice(80)))
  expect(await loadAs('')).toEqual(all.slice(80))
  expect(await storeCharts(all)).toBe(true)
  expect(localStorage.getItem('localChartList')!.length).toBeLessThan(1_200_000)
  // The newest chart isn't counted, and the next 16 have about 960,000 letters. One more would
  // exceed 1,000,000, so 17 charts remain.
  expect(names(loadLocallyStoredCharts(''))).toEqual(names(all.slice(0, 17)))
  expect(await loadAs('')).toEqual(all)

  // An old chart is changed, and another one is deleted, right before the page is closed.
  const changed = chart('chart 190', 300, 60_000)
  const next = [changed, ...all.filter(({ name }) => name !== changed.name && name !== 'chart 195')]
  // The mark keeps this chart out of the result even if its database row is read before it is
  // deleted.
  syncStatesOf('').markVersionDeleted(all[95])
  // Not awaited, because a closing page can't wait either. The local storage is written before the
  // first `await` in `storeCharts`.
  storeCharts(next)
  expect(names(loadLocallyStoredCharts(''))).toContain(changed.name)
  expect(await loadAs('')).toEqual([...next].sort((a, b) => (a.name < b.name ? -1 : 1)))
})

test('damaged records among the stored charts don’t prevent the other charts from opening', () => {
  const valid = { name: 'a', panelInfo: { period: 'M5', stock: { symbolId: '5625' } }, updateTime: 2 }
  // The expected result has a text as the symbol's id, and the time 2, one more than that of
  // `unsyncedState`.
  const withoutTime = { name: 'a', panelInfo: { period: 'M5', stock: { symbolId: 5625 } } }
  for (const [stored, shown] of [
    [[null, 'x', { name: 'b', panelInfo: 5 }, { name: 'c', panelInfo: null }, valid], [valid]],
    [{ a: valid }, []],
    [[withoutTime], [valid]],
  ]) {
    localStorage.setItem('localChartList', JSON.stringify(stored))
    expect(readStoredCharts()).toEqual(shown)
  }
})

test('each user gets only their own charts, even if the app ends before the local storage is written to the disk', async () => {
  const disks: Record<string, string>[] = []
  const step = async (uid: string, ...list: SyncRecord[]) => {
    // Takes a copy before and after each step, so the five steps give ten possible states of the
    // disk.
    disks.push({ ...localStorage })
    await loadAs(uid)
    await storeCharts(list)
    disks.push({ ...localStorage })
  }
  localStorage.setItem('localChartList', JSON.stringify([chart('of an older page')]))
  expect(names(await loadAs('1'))).toEqual(['of an older page'])
  await step('1', chart('a', 2, 700_000), chart('b', 1, 700_000), chart('of an older page'))
  // User 2 has a chart with the same name as one of user 1. The owner in the row key keeps them
  // apart.
  await step('2', chart('a', 5), chart('c', 2))
  await step('', chart('guest', 3))
  expect(names(await loadAs('1'))).toEqual(['a', 'b', 'guest', 'of an older page'])
  await step('1', chart('a', 4, 700_000), chart('b', 1, 700_000), chart('guest', 3), chart('of an older page'))
  await step('3')
  // Combines each old disk with the final database. The loads save nothing, so all disks meet the
  // same rows. A disk with version 2 of user 1's `a`, for example, must still lead to version 4.
  for (const [i, disk] of disks.entries()) {
    restoreFromDisk(disk)
    expect([i, names(await loadAs('3'))]).toEqual([i, []])
    expect([i, (await loadAs('2')).map(({ name, updateTime }) => [name, updateTime])]).toEqual([
      i,
      [
        ['a', 5],
        ['c', 2],
      ],
    ])
    expect([i, (await loadAs('1')).map(({ name, updateTime }) => [name, updateTime])]).toEqual([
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

test('a chart that was drawn as a guest and deleted after the sign-in stays deleted, even if the local storage still has the guest’s list', async () => {
  await loadAs('')
  await storeCharts([chart('guest')])
  const disk = localStorage.localChartList
  // The first save takes the chart over for user 1 and marks it as deleted for the guest. The
  // second one, with an empty list, deletes it.
  for (const list of [await loadAs('1'), []]) await storeCharts(list)
  for (const uid of ['1', '2', '']) {
    localStorage.localChartList = disk
    // No row names an owner of the chart any more, so it is the guest's deletion mark that keeps
    // it away from all three.
    expect([uid, await loadAs(uid)]).toEqual([uid, []])
  }
})

test('a guest’s chart that was merged into the user’s own one isn’t restored by a late response of the database', async () => {
  await loadAs('')
  await storeCharts([chart('guest')])
  const [guest] = loadLocallyStoredCharts('1')
  syncStatesOf('1').markVersionDeleted(guest)
  // The database hasn't been read for user 1 yet, so this save leaves the guest's row in place,
  // and the next load finds it.
  storeCharts([chart('own')])
  expect(names((await loadAllCharts()) ?? [])).toEqual(['own'])
})

test('only one user takes over a guest’s chart, even if the database fails at the sign-in, or a guest changes the chart again', async () => {
  await loadAs('')
  await storeCharts([chart('guest')])
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const refusal = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('Refused')
  })
  // User 1 takes the chart over in the local storage alone, while the database still has it as the
  // guest's.
  await storeCharts(await loadAs('1'))
  refusal.mockRestore()
  expect(await loadAs('2')).toEqual([])
  // Saves nothing for user 2, but moves user 1's chart from the local storage to the database.
  await storeCharts([])
  await storeCharts(await loadAs('1'))

  localStorage.setItem('localChartList', JSON.stringify([chart('guest', 2)]))
  for (const [uid, versions] of [
    ['2', []],
    ['', []],
    ['1', [2]],
  ] as const) {
    const list = await loadAs(uid)
    expect([uid, list.map(({ updateTime }) => updateTime)]).toEqual([uid, versions])
    // The saves of user 2 and of the guest must not drop version 2. It is kept among the charts of
    // others until user 1 gets it.
    await storeCharts(list)
  }
})
