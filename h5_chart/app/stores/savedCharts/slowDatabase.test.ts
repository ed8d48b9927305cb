/*
 * Checks what a page shows, stores and uploads while the database holds back its list of keys, and
 * what is added once the list arrives. Two of the tests first fill the database through
 * `storage.ts`, then call `blockDatabase` and open a page, which has to start from the local
 * storage. The block comes after these saves, because `loadAllCharts` waits for the same keys.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive, ref } from 'vue'
import { quotesApi } from '../../net/quotesApi'
import type { SyncRecord } from '../../records'
import { FullType } from '../../tables/chartSettings'
import { useMainStore } from '../main'
import { loadAllCharts, loadLocallyStoredCharts, readStoredCharts, storeCharts } from './storage'
import { useUserCharts } from './userCharts'

/**
 * Two of these charts fit into the cache limit of `storage.ts`, but three don't. The newest isn't
 * counted, the second brings the total to about 700,000, and the third would bring it to
 * 1,400,000, which is above 1,000,000.
 */
const chart = (name: string, updateTime = 1) =>
  ({ name, panelInfo: {}, source: 'x'.repeat(700_000), updateTime }) as SyncRecord
const openPage = () => reactive(useUserCharts(ref(FullType.NONE)))
const names = (list: readonly SyncRecord[]) => list.map(({ name }) => name)

/** Blocks the database's responses with the keys of all charts. Returns a function that delivers them. */
function blockDatabase(): () => void {
  const { getAllKeys } = IDBObjectStore.prototype
  const blockedResponses: (() => void)[] = []
  let isBlocked = true
  const spy = vi.spyOn(IDBObjectStore.prototype, 'getAllKeys').mockImplementation(function (this: IDBObjectStore) {
    const request = getAllKeys.call(this)
    // Added before the caller receives the request, so this listener runs ahead of the caller's
    // `onsuccess` and can hold the event back from it.
    request.addEventListener('success', (event) => {
      // Requests that began during the block but succeed after it pass through normally.
      if (!isBlocked) return
      event.stopImmediatePropagation()
      // A stopped event isn't dispatched again, so the handler has to be called by hand later.
      blockedResponses.push(() => request.onsuccess?.(event))
    })
    return request
  })
  return () => {
    isBlocked = false
    spy.mockRestore()
    for (const deliver of blockedResponses) deliver()
  }
}

beforeEach(() => {
  vi.spyOn(quotesApi, 'getUserSyncChart').mockResolvedValue({ enabled: false, userSyncLineList: [] })
  localStorage.clear()
  // On a phone that has been used before, the page waits for the database.
  localStorage.setItem('usedBefore', '')
  setActivePinia(createPinia())
})

test('a slow database doesn’t delay the start, and its charts are added when it responds', async () => {
  loadLocallyStoredCharts('')
  await loadAllCharts()
  await storeCharts([chart('a', 3), chart('b', 2), chart('c')])
  const unblock = blockDatabase()
  const page = openPage()
  await page.loadUserCharts()
  expect(names(page.panelList)).toEqual(['a', 'b'])
  page.setCharts([chart('new', 4), ...page.panelList])
  expect(names(readStoredCharts())).toContain('new')
  unblock()
  await expect.poll(() => names(page.panelList)).toEqual(['new', 'a', 'b', 'c'])
})

test('while the database doesn’t respond, users don’t see the charts of others, and a chart that a user drew as a guest isn’t lost', async () => {
  loadLocallyStoredCharts('')
  await loadAllCharts()
  // Saving also deletes the rows that the previous test has left for the guest, because they
  // aren't in this list.
  await storeCharts([chart('taken along')])
  const storageOnDisk = { ...localStorage }
  loadLocallyStoredCharts('1')
  await loadAllCharts()
  await storeCharts([chart('of 1', 2), chart('taken along')])
  // The app ends before the latest changes of the local storage are on the disk.
  localStorage.setItem('localChartList', storageOnDisk.localChartList)
  const unblock = blockDatabase()
  const page = openPage()
  Object.assign(useMainStore(), { uid: '2', token: 't' })
  await page.loadUserCharts()
  // The restored list still names the guest as the owner of `taken along`. The known database keys
  // give this name to user 1, so user 2 doesn't get the chart.
  expect(names(page.panelList)).toEqual([])
  page.setCharts([chart('of 2', 3)])
  unblock()
  // When this call is done, the page's own request to the database is done, too.
  await loadAllCharts()
  expect(names(page.panelList)).toEqual(['of 2'])
  Object.assign(useMainStore(), { uid: '1' })
  await page.loadUserCharts()
  expect(names(page.panelList)).toEqual(['of 1', 'taken along'])
})

test('a new chart is uploaded at once, even if the database doesn’t respond', async () => {
  blockDatabase()
  // With Sync off, a chart that isn't shared wouldn't be uploaded at all.
  vi.spyOn(quotesApi, 'getUserSyncChart').mockResolvedValue({ enabled: true, userSyncLineList: [] })
  const upload = vi.spyOn(quotesApi, 'syncUserChart').mockResolvedValue('')
  Object.assign(useMainStore(), { uid: '1', token: 't' })
  const page = openPage()
  // Not awaited, because the upload has to start without the charts from the database.
  page.loadUserCharts()
  page.setCharts([{ ...chart('new'), panelInfo: { stock: { symbolId: '5625' } }, begunFor: '5625' } as SyncRecord])
  page.syncer.uploadChanges()
  await expect.poll(() => upload.mock.calls.length).toBe(1)
})
