/*
 * Plays a start of the page during which IndexedDB stays silent: charts are stored, database
 * events are held back, the store opens and saves, then the events are let through.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import type { SyncRecord } from '../../records'
import { useChartStore } from '../chart'
import { openCharts, readOlderCharts, readStoredCharts, storeCharts } from './storage'

test('a slow database holds up no start and loses nothing, and its charts come when it answers', async () => {
  const chart = (name: string) => ({ name, panelInfo: {}, source: 'x'.repeat(700_000), updateTime: 1 }) as SyncRecord
  openCharts('')
  await readOlderCharts()
  await storeCharts([chart('a'), chart('b'), chart('c')])
  expect(localStorage.getItem('olderCharts')).toBe('["c"]')

  const answers: (() => void)[] = []
  const listen = IDBRequest.prototype.addEventListener
  // Requests still run, but each event waits in `answers` until the test calls it.
  vi.spyOn(IDBRequest.prototype, 'addEventListener').mockImplementation(function (this: IDBRequest, type, listener) {
    const answer = listener as (event: unknown) => void
    listen.call(this, type, (event) => void answers.push(() => answer.call(this, event)))
  })
  setActivePinia(createPinia())
  const page = useChartStore()
  const names = () => page.panelList.map(({ name }) => name)
  // Returns although `olderCharts` is pending, because `openUserCharts` stops waiting after
  // `patience`.
  await page.openUserCharts()
  expect(names()).toEqual(['a', 'b'])
  page.setPanelList([{ ...chart('new'), updateTime: 2 }, ...page.panelList])
  expect(readStoredCharts().map(({ name }) => name)).toEqual(['new', 'a', 'b'])
  // Saving without `c` in `panelList` must not drop it from the list of older charts.
  expect(localStorage.getItem('olderCharts')).toBe('["c"]')

  // Restored first, so that listeners added while the answers run get their events directly.
  vi.mocked(IDBRequest.prototype.addEventListener).mockRestore()
  for (const answer of answers) answer()
  await page.olderCharts()
  expect(names()).toEqual(['new', 'a', 'b', 'c'])
  localStorage.clear()
})
