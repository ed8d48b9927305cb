/*
 * Tests the sync of a whole page with a mocked server: charts that have lost their time, failed
 * uploads, and responses that come too late. Each test signs a user in through the main store,
 * loads the charts, and then drives `page.syncer`. Spies can outlive a test, so some are reset
 * before their calls are counted.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { reactive, ref } from 'vue'
import { quotesApi } from '../../net/quotesApi'
import type { SyncRecord } from '../../records'
import { FullType } from '../../tables/chartSettings'
import { useMainStore } from '../main'
import { useUserCharts } from './userCharts'

test('a chart without an `updateTime` is uploaded only once, and can be deleted', async () => {
  setActivePinia(createPinia())
  localStorage.setItem('localChartList', JSON.stringify([{ owner: '1', name: 'damaged', panelInfo: {} }]))
  vi.spyOn(quotesApi, 'getUserSyncChart').mockResolvedValue({ enabled: true, userSyncLineList: [] })
  const remove = vi.spyOn(quotesApi, 'closeUserChart').mockResolvedValue(undefined)
  // The short delay keeps the upload pending when the deletion is requested, so the deletion has
  // to wait in the queue.
  const upload = vi
    .spyOn(quotesApi, 'syncUserChart')
    .mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 1, '')))
  Object.assign(useMainStore(), { uid: '1', token: 't' })
  const page = reactive(useUserCharts(ref(FullType.NONE)))
  await page.loadUserCharts()
  page.syncer.uploadChanges()
  // The syncer may wait 1.5 s for a push connection before its first request, which is longer than
  // the default timeout of `waitFor`.
  await vi.waitFor(() => expect(upload).toHaveBeenCalled(), 10_000)
  await page.syncer.deleteEverywhere('damaged')
  expect([upload.mock.calls.length, remove.mock.calls.length]).toEqual([1, 1])
})

test('responses that arrive after a sign-out change neither the charts nor the Sync switch of the next user', async () => {
  setActivePinia(createPinia())
  let respond = () => {}
  const nextSignIn = new Promise<void>((resolve) => {
    respond = resolve
  })
  const userSyncLineList = [{ name: 'private', panelInfo: {}, updateTime: 9 }] as SyncRecord[]
  const request = vi.spyOn(quotesApi, 'getUserSyncChart').mockReset()
  // The list and the response to the Sync switch both depend on `nextSignIn`, so they arrive when
  // the next user is already there.
  request.mockReturnValue(nextSignIn.then(() => ({ enabled: true, userSyncLineList })))
  vi.spyOn(quotesApi, 'switchChartSync').mockReturnValue(nextSignIn)
  // New users, because the database also has the charts of other tests.
  const uid = Date.now()
  Object.assign(useMainStore(), { uid, token: 't' })
  const page = reactive(useUserCharts(ref(FullType.NONE)))
  await page.loadUserCharts()
  page.syncer.refreshCharts()
  await vi.waitFor(() => expect(request).toHaveBeenCalled(), 10_000)
  // Sync is still unknown here, so this asks the server to switch it on. The late success must not
  // do that for the next user.
  page.syncer.switchSync()
  useMainStore().uid = uid + 1
  await page.loadUserCharts()
  respond()
  // A timer runs after the pending promise callbacks, so the late responses have been handled by
  // then.
  await new Promise((resolve) => setTimeout(resolve))
  expect([page.panelList, page.syncer.chartSync]).toEqual([[], undefined])
})

test('a chart without an `updateTime` is uploaded again if its first upload fails, and isn’t deleted meanwhile', async () => {
  setActivePinia(createPinia())
  // A new user, because the database also has the charts of other tests.
  const uid = String(Date.now())
  localStorage.setItem('localChartList', JSON.stringify([{ owner: uid, name: 'damaged', panelInfo: {} }]))
  const userSyncLineList = [{ name: 'other', panelInfo: {}, updateTime: 9 }] as SyncRecord[]
  vi.spyOn(quotesApi, 'getUserSyncChart').mockResolvedValue({ enabled: true, userSyncLineList })
  const upload = vi.spyOn(quotesApi, 'syncUserChart').mockReset()
  upload.mockRejectedValueOnce(new Error('refused')).mockResolvedValue('')
  Object.assign(useMainStore(), { uid, token: 't' })
  const page = reactive(useUserCharts(ref(FullType.NONE)))
  await page.loadUserCharts()
  // Resolves after the first attempt although the upload has failed. The chart already counts as
  // possibly uploaded by then.
  await page.syncer.refreshCharts()
  // Loads the server's list again, which lacks `damaged`. This must not be taken for a deletion on
  // another device.
  await page.syncer.refreshCharts()
  // The newest chart comes first: `other` has the time 9, and `damaged` has the lowest time that a
  // chart can get.
  expect([upload.mock.calls.length, page.panelList.map(({ name }) => name)]).toEqual([2, ['other', 'damaged']])
})
