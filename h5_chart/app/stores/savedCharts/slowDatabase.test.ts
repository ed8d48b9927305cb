import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive, ref } from 'vue'
import { quotesApi } from '../../net/quotesApi'
import type { SyncRecord } from '../../records'
import { FullType } from '../../tables/chartSettings'
import { useMainStore } from '../main'
import { loadNearCharts, readOlderCharts, readStoredCharts, storeCharts } from './storage'
import { useUserCharts } from './userCharts'

const chart = (name: string, updateTime = 1) =>
  ({ name, panelInfo: {}, source: 'x'.repeat(700_000), updateTime }) as SyncRecord
const openPage = () => reactive(useUserCharts(ref(FullType.NONE)))
const names = (list: readonly SyncRecord[]) => list.map(({ name }) => name)

/** From now on the database answers nobody, until the test lets it. */
function silenceDatabase(): () => void {
  const { getAllKeys } = IDBObjectStore.prototype
  const answers: (() => void)[] = []
  let isSilent = true
  const silence = vi.spyOn(IDBObjectStore.prototype, 'getAllKeys').mockImplementation(function (this: IDBObjectStore) {
    const request = getAllKeys.call(this)
    request.addEventListener('success', (event) => {
      if (!isSilent) return
      event.stopImmediatePropagation()
      answers.push(() => request.onsuccess?.(event))
    })
    return request
  })
  return () => {
    isSilent = false
    silence.mockRestore()
    for (const answer of answers) answer()
  }
}

beforeEach(() => {
  vi.spyOn(quotesApi, 'getUserSyncChart').mockResolvedValue({ enabled: false, userSyncLineList: [] })
  localStorage.clear()
  setActivePinia(createPinia())
})

test('a slow database holds up no start and loses nothing, and its charts come when it answers', async () => {
  loadNearCharts('')
  await readOlderCharts()
  await storeCharts([chart('a', 3), chart('b', 2), chart('c')])
  const answer = silenceDatabase()
  const page = openPage()
  await page.loadUserCharts()
  expect(names(page.panelList)).toEqual(['a', 'b'])
  page.setPanelList([chart('new', 4), ...page.panelList])
  expect(names(readStoredCharts())).toContain('new')
  answer()
  await expect.poll(() => names(page.panelList)).toEqual(['new', 'a', 'b', 'c'])
})

test('while the database is silent, nobody sees the charts of others, and a guest’s find their user later', async () => {
  loadNearCharts('')
  await readOlderCharts()
  await storeCharts([chart('taken along')])
  const disk = { ...localStorage }
  loadNearCharts('1')
  await readOlderCharts()
  await storeCharts([chart('of 1', 2), chart('taken along')])
  // The phone ends the app before the local storage has reached the disk.
  localStorage.setItem('localChartList', disk.localChartList)
  const answer = silenceDatabase()
  const page = openPage()
  Object.assign(useMainStore(), { uid: '2', token: 't' })
  await page.loadUserCharts()
  expect(names(page.panelList)).toEqual([])
  page.setPanelList([chart('of 2', 3)])
  answer()
  // By then, the page has had its answer, too.
  await readOlderCharts()
  expect(names(page.panelList)).toEqual(['of 2'])
  Object.assign(useMainStore(), { uid: '1' })
  await page.loadUserCharts()
  expect(names(page.panelList)).toEqual(['of 1', 'taken along'])
})

test('a new chart goes up at once, though the database is silent', async () => {
  silenceDatabase()
  // Of a new user, nothing would be asked there.
  localStorage.setItem('localChartList', '[]')
  vi.spyOn(quotesApi, 'getUserSyncChart').mockResolvedValue({ enabled: true, userSyncLineList: [] })
  const upload = vi.spyOn(quotesApi, 'syncUserChart').mockResolvedValue('')
  Object.assign(useMainStore(), { uid: '1', token: 't' })
  const page = openPage()
  page.loadUserCharts()
  page.setPanelList([{ ...chart('new'), panelInfo: { stock: { symbolId: '5625' } }, begunFor: '5625' } as SyncRecord])
  page.exchange.sendChanges()
  await expect.poll(() => upload.mock.calls.length).toBe(1)
})
