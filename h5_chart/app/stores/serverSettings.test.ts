/*
 * Checks how a user's settings and favourites are kept in step between the device and the server.
 * The object `server` plays the backend: the spied GET returns a copy of the current user's entry,
 * and the spied POST merges the sent fields into it. The tests sign users in, change something,
 * let the fake time run so that requests and retries happen, and then compare the store with
 * `server`. `localStorage` survives a new Pinia within a test, which is how a restart is imitated.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiError, noResponseError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import type { ChartTemplate } from '../records'
import { useChartStore } from './chart'
import { useMainStore } from './main'

type Config = Awaited<ReturnType<typeof quotesApi.getUseChartConfig>>

/** The settings and favourites on the server, by user. */
let server: Record<string, Config>
const getConfig = vi.spyOn(quotesApi, 'getUseChartConfig')
const postConfig = vi.spyOn(quotesApi, 'postUserChartConfig')
const currentUser = () => String(useMainStore().uid)
/**
 * Also discards earlier failures and recorded calls. The JSON round trip copies the data as a real
 * request would, so that the store and `server` never share an array. Fields that aren't in the
 * request keep their value on the server.
 */
const acceptPosts = () =>
  postConfig
    .mockReset()
    .mockImplementation(async (config) => void Object.assign(server[currentUser()], JSON.parse(JSON.stringify(config))))

beforeEach(() => {
  // Doesn't fake `requestAnimationFrame`, because the chart continues to draw.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  localStorage.clear()
  // User 7 already has favourites on the server, while user 8 has never stored anything.
  server = { 7: { drawTool: [6, 7], indicator: [208] }, 8: {} }
  // Without the copy, a change in the store could show up in `server` without any request.
  getConfig.mockReset().mockImplementation(async () => structuredClone(server[currentUser()]))
  acceptPosts()
})
afterEach(() => {
  vi.useRealTimers()
  localStorage.clear()
})

/** Does what the page does at its start, and after a sign-in or sign-out. */
function signIn(uid = ''): void {
  // Set before the loading calls, because `currentUser` picks the server entry by it.
  useMainStore().uid = uid
  useChartStore().loadUserFavourites()
  useChartStore().getUserCollect()
}
/**
 * A new Pinia forgets everything in memory, so what the page still knows afterwards comes from the
 * device or the server.
 */
function startPage(uid?: string): void {
  setActivePinia(createPinia())
  signIn(uid)
}
const tools = () => useChartStore().collectDrawList
const changeTools = (userChange: Parameters<ReturnType<typeof useChartStore>['changeFavourites']>[1]) =>
  useChartStore().changeFavourites('collectDrawList', userChange)
/**
 * The default of 100 seconds leaves time for the retries. The async variant also lets promises
 * settle between the timers.
 */
const wait = (ms = 100_000) => vi.advanceTimersByTimeAsync(ms)

test('the server’s settings replace those of the device, except those that the user has changed during the request', async () => {
  getConfig.mockRejectedValueOnce(noResponseError())
  // The server has null for the last one, because the user has never had that setting.
  Object.assign(server[7], { kLineTime: 1, ohlcDisplay: 3, quickTradePos: null })
  startPage('7')
  useChartStore().modifyChartSetting({ kLineTime: 2 })
  await wait()
  // 2 is the user's own change, 3 comes from the server, and the null leaves the device's value as
  // it was.
  expect(useChartStore().setting).toMatchObject({ kLineTime: 2, ohlcDisplay: 3, quickTradePos: 2 })
  expect([tools(), useChartStore().collectIndexList]).toEqual([[6, 7], [208]])
  // The failed request is repeated once. The change was made without the second argument `true`,
  // and nothing is posted.
  expect([getConfig.mock.calls.length, postConfig.mock.calls.length]).toEqual([2, 0])
})

test('a setting that the user changes offline is sent to the server later, even after another user’s session and a restart', async () => {
  const changeSetting = (showDrawTool: number) => useChartStore().modifyChartSetting({ showDrawTool }, true)
  const currentValue = () => useChartStore().setting.showDrawTool
  Object.assign(server, { 7: { showDrawTool: 1 }, 8: { showDrawTool: 1 } })
  startPage('7')
  await wait()
  postConfig.mockRejectedValue(noResponseError())
  changeSetting(0)
  await wait()
  signIn('8')
  await wait()
  // The unsent 0 of user 7 must not leak into the session of user 8, who gets 1 from the server.
  expect(currentValue()).toBe(1)
  changeSetting(2)
  acceptPosts()
  await wait()
  startPage('7')
  await wait()
  // For user 7, the unsent 0 wins over the 1 on the server and is then uploaded.
  expect([currentValue(), server[7]?.showDrawTool, server[8]?.showDrawTool]).toEqual([0, 0, 2])

  // Later, a change on another device replaces the setting.
  server[7]!.showDrawTool = 2
  startPage('7')
  await wait()
  expect(currentValue()).toBe(2)
})

test.each([{ showDrawTool: 2 }, { kLineTime: 1 }])(
  'a setting that is changed while earlier ones are being sent reaches the server after them: %o',
  async (newSetting) => {
    const changeSettings = (values: object) => useChartStore().modifyChartSetting(values, true)
    startPage('7')
    await wait()
    // Makes the new change in the middle of the first request. If its success marked everything as
    // sent, this change would be lost.
    postConfig.mockImplementationOnce(async (config) => {
      changeSettings(newSetting)
      Object.assign(server[7]!, config)
    })
    for (const earlierSetting of [{ ohlcDisplay: 3 }, { showDrawTool: 1 }]) changeSettings(earlierSetting)
    await wait()
    // The spread comes last, so in the first case 2 replaces the 1 that was on its way. The second
    // case changes a setting that isn't part of the earlier ones.
    const allSettings = { ohlcDisplay: 3, showDrawTool: 1, ...newSetting }
    expect([server[7], useChartStore().setting]).toMatchObject([allSettings, allSettings])
  },
)

test.each([
  ['refuses', undefined],
  ['fails to store', 500],
])('a setting that the server %s is kept on the device, and doesn’t block other settings', async (_, status) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  startPage('7')
  await wait()
  postConfig.mockImplementation(async (config) => {
    // Rejects the whole request if it contains either field, so the drawing tools only arrive if
    // they are also sent without them.
    if ('showDrawTool' in config || 'indicator' in config) throw new ApiError('500', '', '', status)
    Object.assign(server[7]!, config)
  })
  useChartStore().modifyChartSetting({ showDrawTool: 2 }, true)
  useChartStore().changeFavourites('collectIndexList', { add: 203 })
  changeTools({ add: 50 })
  await wait()
  expect(server[7]).toEqual({ drawTool: [6, 7, 50], indicator: [208] })
  acceptPosts()
  // Another user's session doesn't remove the unsent settings.
  signIn('8')
  await wait()
  getConfig.mockRejectedValueOnce(noResponseError())
  useChartStore().modifyChartSetting({ showDrawTool: 1 })
  signIn('7')
  // Checked before any response can arrive, so these values come from the device. The 1 that was
  // set in the session of user 8 doesn't appear.
  expect([useChartStore().setting.showDrawTool, useChartStore().collectIndexList]).toEqual([2, [208, 203]])
  await wait()
  expect(server[7]).toEqual({ drawTool: [6, 7, 50], indicator: [208, 203], showDrawTool: 2 })
})

test('a favourite that is added before the server’s list arrives is visible at once, and then added to that list', async () => {
  getConfig.mockRejectedValue(noResponseError())
  startPage('7')
  changeTools({ add: 50 })
  expect(tools()).toContain(50)
  await wait()
  // While the server's list is unknown, nothing may be posted, because a list without 6 and 7
  // could replace the one there.
  expect(postConfig).not.toHaveBeenCalled()
  getConfig.mockReset().mockImplementation(async () => structuredClone(server[7]))
  await wait()
  expect([tools(), server[7]?.drawTool]).toEqual([
    [6, 7, 50],
    [6, 7, 50],
  ])
  expect(postConfig).toHaveBeenCalledOnce()
})

// The user's list is [6, 7] at first, and another device then adds 99. What is kept is the change,
// not the resulting list: an order that doesn't mention 99 leaves it at the end, but clearing
// removes it too.
test.each([
  [{ add: 50 }, [6, 7, 99, 50]],
  [{ remove: 6 }, [7, 99]],
  [{ order: [7, 6] }, [7, 6, 99]],
  [{ clear: true } as const, []],
])(
  'the change %o is applied again to a list that another device has changed, also after a restart',
  async (userChange, expected) => {
    startPage('7')
    await wait()
    postConfig.mockRejectedValue(noResponseError())
    changeTools(userChange)
    const changedTools = tools()
    await wait(600)
    startPage('7')
    expect(tools()).toEqual(changedTools)
    server[7]!.drawTool = [6, 7, 99]
    await wait()
    postConfig.mockReset().mockImplementation(async (config) => void Object.assign(server[7]!, config))
    await wait()
    expect([tools(), server[7]?.drawTool]).toEqual([expected, expected])
    // Once the change has arrived it is no longer pending, so another 100 seconds bring no further
    // request.
    const { length } = postConfig.mock.calls
    await wait()
    expect(postConfig).toHaveBeenCalledTimes(length)
  },
)

test('a favourite that is changed while an earlier change is being sent reaches the server after the earlier one', async () => {
  startPage('7')
  await wait()
  const responses: (() => void)[] = []
  // Each request stays open until the test calls its entry in `responses`, and the server's list
  // changes only at that moment.
  postConfig.mockImplementation(
    (config) => new Promise((resolve) => responses.push(() => resolve(void Object.assign(server[7]!, config)))),
  )
  changeTools({ add: 50 })
  await wait()
  changeTools({ remove: 50 })
  changeTools({ add: 51 })
  await wait()
  // The two later changes wait for the open request. Sent in parallel, the older list could arrive
  // last and win.
  expect(responses).toHaveLength(1)
  responses[0]()
  await wait()
  expect(tools()).toEqual([6, 7, 51])
  responses[1]()
  await wait()
  expect(server[7]?.drawTool).toEqual([6, 7, 51])
})

test('a late list of templates replaces neither those of the next user nor a template that was saved meanwhile', async () => {
  const responses: ((templates: ChartTemplate[]) => void)[] = []
  vi.spyOn(quotesApi, 'getChartTemplate').mockImplementation(() => new Promise((resolve) => responses.push(resolve)))
  const createTemplate = (name: string) => ({ name }) as ChartTemplate
  setActivePinia(createPinia())
  const chart = useChartStore()
  for (const uid of ['7', '8']) {
    useMainStore().uid = uid
    chart.getChartTempList()
  }
  // User 8 is already current when this answer for user 7 arrives, so it must be ignored.
  responses[0]([createTemplate('of the previous user')])
  responses[1]([createTemplate('own')])
  await wait(0)
  expect(chart.chartTempList).toEqual([createTemplate('own')])

  chart.refreshChartTemplates()
  chart.chartTempList = [createTemplate('new'), createTemplate('own')]
  // This answer doesn't know the template that was added after the request, and taking it as it is
  // would remove that template.
  responses[2]([createTemplate('own')])
  await wait(0)
  expect(chart.chartTempList).toEqual([createTemplate('new'), createTemplate('own')])
})

test('each user has separate favourites, and so has a guest', async () => {
  startPage()
  changeTools({ add: 50 })
  await wait()
  const guestTools = tools()
  signIn('7')
  await wait()
  postConfig.mockRejectedValue(noResponseError())
  changeTools({ add: 51 })
  // Too short for the change to get through, so 51 is still unsent when the user signs out.
  await wait(100)
  signIn()
  expect(tools()).toEqual(guestTools)
  // The one request is that of user 7: a guest's favourites aren't requested from the server.
  expect(getConfig).toHaveBeenCalledOnce()

  // A user without favourites on the device and on the server starts with those of the guest.
  postConfig.mockReset().mockImplementation(async (config) => void Object.assign(server[currentUser()]!, config))
  signIn('8')
  await wait()
  // The list of user 7 is still [6, 7], because the unsent 51 isn't posted during the sessions of
  // others.
  expect([tools(), server[8]?.drawTool, server[7]?.drawTool]).toEqual([guestTools, guestTools, [6, 7]])
  signIn()
  signIn('7')
  // 51 is back at once from the device, and the wait below then delivers it.
  expect(tools()).toEqual([6, 7, 51])
  await wait()
  expect(server[7]?.drawTool).toEqual([6, 7, 51])
})
