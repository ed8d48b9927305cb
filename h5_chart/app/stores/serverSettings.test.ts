import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiError, noAnswer } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { useChartStore } from './chart'
import { useMainStore } from './main'

type Config = Awaited<ReturnType<typeof quotesApi.getUseChartConfig>>

/** What the server has of each user. */
let server: Record<string, Config>
const ask = vi.spyOn(quotesApi, 'getUseChartConfig')
const post = vi.spyOn(quotesApi, 'postUserChartConfig')
const user = () => String(useMainStore().uid)
const takePosts = () =>
  post
    .mockReset()
    .mockImplementation(async (config) => void Object.assign(server[user()], JSON.parse(JSON.stringify(config))))

beforeEach(() => {
  // The chart's frames go on by themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  localStorage.clear()
  server = { 7: { drawTool: [6, 7], indicator: [208] }, 8: {} }
  ask.mockReset().mockImplementation(async () => structuredClone(server[user()]))
  takePosts()
})
afterEach(() => {
  vi.useRealTimers()
  localStorage.clear()
})

/** As the page does when it starts, or when somebody else has it. */
function signIn(uid = ''): void {
  useMainStore().uid = uid
  useChartStore().openUserFavourites()
  useChartStore().getUserCollect()
}
function start(uid?: string): void {
  setActivePinia(createPinia())
  signIn(uid)
}
const tools = () => useChartStore().collectDrawList
const change = (given: Parameters<ReturnType<typeof useChartStore>['changeFavourites']>[1]) =>
  useChartStore().changeFavourites('collectDrawList', given)
const pass = (ms = 100_000) => vi.advanceTimersByTimeAsync(ms)

test('the server’s settings replace those of the device, but none that the user has changed while they were asked for', async () => {
  ask.mockRejectedValueOnce(noAnswer())
  // The last one is of a user who never had it.
  Object.assign(server[7], { kLineTime: 1, ohlcDisplay: 3, quickTradePos: null })
  start('7')
  useChartStore().modifyChartSetting({ kLineTime: 2 })
  await pass()
  expect(useChartStore().setting).toMatchObject({ kLineTime: 2, ohlcDisplay: 3, quickTradePos: 2 })
  expect([tools(), useChartStore().collectIndexList]).toEqual([[6, 7], [208]])
  expect([ask.mock.calls.length, post.mock.calls.length]).toEqual([2, 0])
})

test('a setting for all devices that was chosen without a line outlives the next user and a restart', async () => {
  const choose = (showDrawTool: number) => useChartStore().modifyChartSetting({ showDrawTool }, true)
  const shown = () => useChartStore().setting.showDrawTool
  Object.assign(server, { 7: { showDrawTool: 1 }, 8: { showDrawTool: 1 } })
  start('7')
  await pass()
  post.mockRejectedValue(noAnswer())
  choose(0)
  await pass()
  signIn('8')
  await pass()
  expect(shown()).toBe(1)
  choose(2)
  takePosts()
  await pass()
  start('7')
  await pass()
  expect([shown(), server[7]?.showDrawTool, server[8]?.showDrawTool]).toEqual([0, 0, 2])

  // Another device has the last word from then on.
  server[7]!.showDrawTool = 2
  start('7')
  await pass()
  expect(shown()).toBe(2)
})

test.each([{ showDrawTool: 2 }, { kLineTime: 1 }])(
  '%o, chosen while the settings before are on their way, arrives after them',
  async (next) => {
    const choose = (values: object) => useChartStore().modifyChartSetting(values, true)
    start('7')
    await pass()
    post.mockImplementationOnce(async (config) => {
      choose(next)
      Object.assign(server[7]!, config)
    })
    for (const before of [{ ohlcDisplay: 3 }, { showDrawTool: 1 }]) choose(before)
    await pass()
    const all = { ohlcDisplay: 3, showDrawTool: 1, ...next }
    expect([server[7], useChartStore().setting]).toMatchObject([all, all])
  },
)

test.each([
  ['refuses', undefined],
  ['fails at', 500],
])('what the server %s stays here, and holds up nothing else', async (_, status) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  start('7')
  await pass()
  post.mockImplementation(async (config) => {
    if ('showDrawTool' in config || 'indicator' in config) throw new ApiError('500', '', '', status)
    Object.assign(server[7]!, config)
  })
  useChartStore().modifyChartSetting({ showDrawTool: 2 }, true)
  useChartStore().changeFavourites('collectIndexList', { add: 203 })
  change({ add: 50 })
  await pass()
  expect(server[7]).toEqual({ drawTool: [6, 7, 50], indicator: [208] })
  takePosts()
  // The next user is no reason to give them up.
  signIn('8')
  await pass()
  ask.mockRejectedValueOnce(noAnswer())
  useChartStore().modifyChartSetting({ showDrawTool: 1 })
  signIn('7')
  expect([useChartStore().setting.showDrawTool, useChartStore().collectIndexList]).toEqual([2, [208, 203]])
  await pass()
  expect(server[7]).toEqual({ drawTool: [6, 7, 50], indicator: [208, 203], showDrawTool: 2 })
})

test('a star that is set before the list is known shows at once, and is added to the list that the server has', async () => {
  ask.mockRejectedValue(noAnswer())
  start('7')
  change({ add: 50 })
  expect(tools()).toContain(50)
  await pass()
  expect(post).not.toHaveBeenCalled()
  ask.mockReset().mockImplementation(async () => structuredClone(server[7]))
  await pass()
  expect([tools(), server[7]?.drawTool]).toEqual([
    [6, 7, 50],
    [6, 7, 50],
  ])
  expect(post).toHaveBeenCalledOnce()
})

test.each([
  [{ add: 50 }, [6, 7, 99, 50]],
  [{ remove: 6 }, [7, 99]],
  [{ order: [7, 6] }, [7, 6, 99]],
  [{ clear: true } as const, []],
])('%o is done again to what another device has made of the list, also after a restart', async (given, expected) => {
  start('7')
  await pass()
  post.mockRejectedValue(noAnswer())
  change(given)
  const shown = tools()
  await pass(600)
  start('7')
  expect(tools()).toEqual(shown)
  server[7]!.drawTool = [6, 7, 99]
  await pass()
  post.mockReset().mockImplementation(async (config) => void Object.assign(server[7]!, config))
  await pass()
  expect([tools(), server[7]?.drawTool]).toEqual([expected, expected])
  const { length } = post.mock.calls
  await pass()
  expect(post).toHaveBeenCalledTimes(length)
})

test('a star that is set while the one before is on its way arrives after it', async () => {
  start('7')
  await pass()
  const arrive: (() => void)[] = []
  post.mockImplementation(
    (config) => new Promise((resolve) => arrive.push(() => resolve(void Object.assign(server[7]!, config)))),
  )
  change({ add: 50 })
  await pass()
  change({ remove: 50 })
  change({ add: 51 })
  await pass()
  expect(arrive).toHaveLength(1)
  arrive[0]()
  await pass()
  expect(tools()).toEqual([6, 7, 51])
  arrive[1]()
  await pass()
  expect(server[7]?.drawTool).toEqual([6, 7, 51])
})

test('each user has favourites of their own, and a guest too', async () => {
  start()
  change({ add: 50 })
  await pass()
  const ofGuest = tools()
  signIn('7')
  await pass()
  post.mockRejectedValue(noAnswer())
  change({ add: 51 })
  await pass(100)
  signIn()
  expect(tools()).toEqual(ofGuest)
  expect(ask).toHaveBeenCalledOnce()

  // New on the server, too: begins with what the device offers everybody.
  post.mockReset().mockImplementation(async (config) => void Object.assign(server[user()]!, config))
  signIn('8')
  await pass()
  expect([tools(), server[8]?.drawTool, server[7]?.drawTool]).toEqual([ofGuest, ofGuest, [6, 7]])
  signIn()
  signIn('7')
  expect(tools()).toEqual([6, 7, 51])
  await pass()
  expect(server[7]?.drawTool).toEqual([6, 7, 51])
})
