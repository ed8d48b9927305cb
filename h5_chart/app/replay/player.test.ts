/*
 * Plays replays against generated bars and mocked services, from registration to finish. Before
 * each test, a replay of M5 bars is loaded that starts at noon and lasts two hours. The loader
 * takes the period and end time from the chart store, and `responseDelay` decides when its bars
 * reach the chart. Since the timers are fake, a test moves the replay by advancing them, and then
 * compares the newest bar, the account's prices and the replay state. Tests in which the newest
 * bar must be cut call `preparePeriodSwitch` before `setPeriod` and `reload`, because it has to
 * copy the shorter bars first.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  type KLinePoint,
  panelPointsMap,
  webChart_GetPanelParamByName,
  webChartPanelArray,
} from '../../webchart/engine'
import { addPanel, clearCharts, makeBars } from '../../webchart/testing/fixtures'
import type { KLineLoader } from '../chart/historyLoader'
import { eventBus } from '../eventBus'
import { noResponseError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import { useChartStore } from '../stores/chart'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { ReplayMode, ReplayState } from '../tables/replay'
import type { ReplayOrder } from '../trading/records'
import { createPlayer, type Player } from './player'
import { startAtRandomTime, startReplayInRange } from './startReplay'
import { truncateBar } from './times'

const [minute, hour] = [60_000, 3_600_000]
/**
 * Noon is a boundary of M5 and H1 bars, but lies in the middle of a daily bar. A change to D1 at
 * this time therefore has a bar to cut.
 */
const noon = Date.UTC(2024, 0, 10, 12)
const name = 'replay'

let player: Player
let replay: ReturnType<typeof useReplayStore>
/** Responses with bars wait for this promise, and fail if it is rejected. */
let responseDelay: Promise<void> | undefined

/** The length of a bar in ms, by period. The market of these tests never closes. */
const barLengths: Readonly<Record<string, number>> = { M5: 5 * minute, H1: hour, D1: 24 * hour, W1: 168 * hour }
const barLength = (period = useChartStore().currentPeriod.name) => barLengths[period]
/** Returns bars up to a time, newest first. */
const barsUpTo = (time: number, count = 20, length = barLength()) =>
  makeBars(count, Math.floor(time / length) * length, length)

const loader: KLineLoader = {
  async getStockData(_type, handle) {
    // Reads the period and the end time before the wait. A late response thus still has the bars
    // that were requested, even if the period has changed since.
    const { panelData, currentPeriod } = useChartStore()
    const bars = barsUpTo(panelData.lastTime)
    try {
      await responseDelay
    } catch (error) {
      // A failed request leaves the chart without bars, so a later start has nothing to play until
      // it requests them again.
      panelPointsMap[name] = []
      throw error
    }
    // Passes on the bars while the chart still has its previous ones. The panel gets its new
    // period and bars only afterwards.
    handle?.('front', bars, 0)
    webChartPanelArray[0].period = currentPeriod.name
    // A copy, so that bars added to the chart's list don't also appear in the returned one.
    panelPointsMap[name] = [...bars]
    return bars
  },
  // Returns the ten bars that begin with the one at `from`. For daily bars from 4 January, the
  // newest begins on 13 January, which is after the replay time, so the caller has to filter out
  // the future ones.
  loadBarsSince: async (from, { name }) => barsUpTo(from + 9 * barLength(name), 10, barLength(name)),
  tryFillGap: async () => true,
}

const newestBar = () => panelPointsMap[name][0]
const setPeriod = (period: string) => {
  useChartStore().setPeriod(period)
}

beforeEach(async () => {
  // Replaces only the timers. `Date` stays real, and promises still settle without advancing the
  // clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  setActivePinia(createPinia())
  responseDelay = undefined
  addPanel(name, [], { isReplay: true, period: 'M5', stock: { symbolId: '7' } })
  useChartStore().panelData.panelName = name
  setPeriod('M5')
  vi.spyOn(tradeApi, 'getReplayId').mockResolvedValue(5)
  vi.spyOn(tradeApi, 'reviewCloseOrder').mockResolvedValue()
  replay = useReplayStore()
  player = createPlayer(loader)
  replay.setReplayMode(ReplayMode.DRILL)
  useVarietyStore().setReplayStock({ symbolId: '7', digits: 2 })
  player.reset()
  // Marks the contract terms as present, because a replay can't start without them. Comes after
  // `reset`, so that it applies to the training that the test will play.
  player.training.hasContractTerms = true
  Object.assign(replay, { startTime: noon, replayTime: noon, endTime: noon + 2 * hour })
  await player.reload()
})
afterEach(() => {
  // Resets the player while the fake timers are still installed, so that no timer of this replay
  // is left for the next test.
  player.reset()
  vi.restoreAllMocks()
  vi.useRealTimers()
  clearCharts()
})

test('a replay updates its account with the price of each bar before the chart shows the bar, and closes all orders after the last one', async () => {
  const calls: string[] = []
  // The account gets the price first, so its start time must still differ from that of the chart's
  // newest bar. If they are equal, the chart was updated too early.
  const updateOrders = vi.spyOn(replay, 'calcForcedCloseOrder').mockImplementation(() => {
    calls.push(`price ${replay.currentPrice.startTime === newestBar().t ? 'after the bar' : 'before the bar'}`)
  })
  vi.spyOn(useOrderStore(), 'closeOrDelectAll').mockImplementation(async () => {
    calls.push(`close all in state ${replay.replayState}`)
    // After a stop, the remaining bars may load before the orders are closed.
    replay.updateCurrentPrice({ ...replay.currentPrice, endTime: noon + 9 * hour })
    return { succCount: 0 }
  })
  const onFinish = vi.fn(() => calls.push('finished'))
  eventBus.once('replay_finish', onFinish)
  await player.startReplay()
  expect(newestBar().te).toBe(noon)
  await vi.advanceTimersByTimeAsync(1000)
  // One bar has been played: 5 of 120 minutes are 4.17 percent, shown as 4.
  expect([newestBar().te, replay.replayTime, replay.percent]).toEqual([noon + 5 * minute, noon + 5 * minute, 4])
  player.changeSpeed(100)
  await vi.advanceTimersByTimeAsync(5000)
  expect([newestBar().te, replay.replayState, replay.percent]).toEqual([noon + 2 * hour, ReplayState.FINISH, 100])
  expect(new Set(calls.slice(0, -2))).toEqual(new Set(['price before the bar']))
  // Two hours contain 24 bars of five minutes, and the orders must be updated exactly once for
  // each of them.
  expect(updateOrders).toHaveBeenCalledTimes(24)
  expect(calls.slice(-2)).toEqual([`close all in state ${ReplayState.FINISH}`, 'finished'])
  // The end time must be that of the replay, although closing the orders has moved the end of the
  // current price to nine hours after noon.
  expect(onFinish).toHaveBeenCalledWith(expect.objectContaining({ closeEndTime: noon + 2 * hour, examDuration: null }))
})

/** Delays registrations of replays. Returns a function for each request, which responds with an id. */
function delayRegistrations() {
  const responses: ((id: number) => void)[] = []
  // Collects the `resolve` function of each request in order, so `responses[1]` answers the second
  // registration while the first stays open.
  vi.spyOn(tradeApi, 'getReplayId').mockImplementation(() => new Promise((resolve) => responses.push(resolve)))
  return responses
}

test('a replay is registered once with the review service, even if its period changes', async () => {
  const responses = delayRegistrations()
  player.startReplay()
  player.startReplay()
  setPeriod('H1')
  await player.reload()
  responses[0](8)
  await vi.advanceTimersByTimeAsync(0)
  expect([responses.length, replay.replayState]).toEqual([1, ReplayState.PLAYING])
  expect(replay.replayUserSetting.reviewId).toBe(8)
  // The match also checks the length of the list, so a second registration that added another
  // entry would fail here.
  expect(useOrderStore().historyList).toMatchObject([{ orderId: '10000', profit: 100_000 }])
})

test('resetting a replay cancels its pending registration with the review service', async () => {
  const responses = delayRegistrations()
  player.startReplay()
  player.reset()
  // The response arrives after the reset. Its id must not get into the new account settings, nor
  // start the replay.
  responses[0](9)
  const previousBar = newestBar()
  await vi.advanceTimersByTimeAsync(5000)
  expect([replay.replayUserSetting.reviewId, replay.replayState]).toEqual(['', ReplayState.NOT_START])
  expect(newestBar()).toBe(previousBar)
})

test('pausing a replay cancels its pending registration with the review service', async () => {
  const [responses, previousBar] = [delayRegistrations(), newestBar()]
  // The page is hidden, or a sheet opens, before the review service has registered the replay.
  player.startReplay()
  player.pauseReplay()
  responses[0](10)
  await vi.advanceTimersByTimeAsync(5000)
  // The replay returns to READY and not to PAUSE, because it hadn't begun to play when it was
  // paused.
  expect([replay.replayUserSetting.reviewId, replay.replayState]).toEqual(['', ReplayState.READY])
  expect(newestBar()).toBe(previousBar)
})

test('a replay that starts again after a pause doesn’t wait for its previous registration with the review service', async () => {
  const responses = delayRegistrations()
  // The previous registration may have other account settings.
  player.startReplay()
  player.pauseReplay()
  player.startReplay()
  responses[1](12)
  await vi.advanceTimersByTimeAsync(0)
  expect([replay.replayUserSetting.reviewId, replay.replayState]).toEqual([12, ReplayState.PLAYING])
})

test('a replay starts with the spread and the commission that the user has chosen', async () => {
  const costs = { spreads: 50, commissions: 3 }
  replay.updateAccountInfo(costs)
  await player.startReplay()
  // The registered range includes the bar that begins at the end time.
  const settings = { ...costs, startTime: noon, endTime: noon + 2 * hour + 5 * minute }
  expect(tradeApi.getReplayId).toHaveBeenCalledWith(expect.objectContaining(settings), expect.anything())
  const { buy, sell } = replay.currentPrice
  // With two digits, a spread of 50 points is 50 / 100 = 0.5 in the price. The comparison allows
  // for rounding of floating-point numbers.
  expect(buy - sell).toBeCloseTo(0.5, 9)
  expect(useVarietyStore().replayStock.bidPrice).toBe(buy)
})

test('a playing replay continues in another period when its bars have loaded, unless it is paused meanwhile', async () => {
  await player.startReplay()
  let deliverBars: () => void = () => {}
  const changePeriod = (period: string) => {
    responseDelay = new Promise((resolve) => (deliverBars = resolve))
    setPeriod(period)
    return player.reload()
  }
  // Not awaited, because `reload` can't finish before `deliverBars` is called below.
  changePeriod('H1')
  const previousBar = newestBar()
  await vi.advanceTimersByTimeAsync(3000)
  expect(newestBar()).toBe(previousBar)
  deliverBars()
  await vi.advanceTimersByTimeAsync(299)
  // The hourly bars are already on the chart, but the replay goes on only 300 ms after their
  // arrival. The next step advances the last millisecond.
  expect([newestBar().te - newestBar().t, replay.replayState]).toEqual([hour, ReplayState.PAUSE])
  await vi.advanceTimersByTimeAsync(1)
  expect(replay.replayState).toBe(ReplayState.PLAYING)

  changePeriod('M5')
  // A pause while the bars load must also cancel the automatic continuation, so the replay stays
  // paused after they arrive.
  player.pauseReplay()
  deliverBars()
  await vi.advanceTimersByTimeAsync(5000)
  expect(replay.replayState).toBe(ReplayState.PAUSE)
})

test('a replay that is stopped while another period loads stays finished after further changes of its period', async () => {
  await player.startReplay()
  // The hourly bars never arrive, so the replay is stopped in the middle of a period change.
  responseDelay = new Promise(() => {})
  setPeriod('H1')
  player.reload()
  responseDelay = undefined
  player.stopReplay()
  await vi.advanceTimersByTimeAsync(1000)
  setPeriod('M5')
  await player.reload()
  await vi.advanceTimersByTimeAsync(1000)
  expect([replay.replayState, replay.replayTime]).toEqual([ReplayState.FINISH, ''])
})

test('after a change to a longer period, the newest bar is shown only up to the replay time, until the replay continues', async () => {
  // Changes to a longer period and back before the start. The daily bar lasts until midnight, but
  // the account's price must end at noon. Back in M5, the period is no longer than the original
  // one, so the bar is shown whole.
  for (const period of ['D1', 'M5']) {
    player.partialBar.preparePeriodSwitch(period)
    setPeriod(period)
    await player.reload()
    expect([replay.currentPrice.endTime, replay.replayTime, replay.percent]).toEqual([noon, noon, 0])
  }
  await player.startReplay()
  // Plays three bars, up to 12:15. The hourly bar from 12:00 to 13:00 is then only a quarter
  // complete, and must close at the price of 12:15.
  await vi.advanceTimersByTimeAsync(3000)
  player.pauseReplay()
  const price = replay.currentPrice.sell
  player.partialBar.preparePeriodSwitch('H1')
  setPeriod('H1')
  await player.reload()
  const closePriceOf = (bar: KLinePoint) => barsUpTo(bar.t)[0].c
  const shownPrice = () => webChart_GetPanelParamByName(name)?._newPrice_obj
  expect([newestBar().t, newestBar().c, replay.currentPrice.sell, shownPrice()?.c]).toEqual([noon, price, price, price])
  await player.startReplay()
  expect(shownPrice()).toMatchObject({ c: closePriceOf(newestBar()), sell: closePriceOf(newestBar()) })
  // Continuing completes the hourly bar at once, without advancing the timers, so the replay time
  // jumps from 12:15 to 13:00.
  expect([newestBar().c, replay.currentPrice.sell, replay.replayTime]).toEqual([
    closePriceOf(newestBar()),
    closePriceOf(newestBar()),
    noon + hour,
  ])
})

/** Pauses a replay and changes its period. The response with the new bars waits for `deliverBars` or `failRequest`. */
async function changePeriodInPause(period: string) {
  await player.startReplay()
  player.pauseReplay()
  // These do nothing until the promise below is created, which replaces both immediately. The test
  // can then choose whether the request succeeds or fails.
  let [deliverBars, failRequest] = [() => {}, () => {}]
  responseDelay = new Promise((resolve, reject) => ([deliverBars, failRequest] = [resolve, reject]))
  player.partialBar.preparePeriodSwitch(period)
  setPeriod(period)
  player.reload()
  return { deliverBars, failRequest }
}
/**
 * The same 300 ms that a replay waits after its bars have loaded.
 */
const waitForStart = () => vi.advanceTimersByTimeAsync(300)

test('starting a replay waits for pending bars', async () => {
  const { deliverBars } = await changePeriodInPause('H1')
  player.startReplay()
  await waitForStart()
  expect(replay.replayState).toBe(ReplayState.PAUSE)
  deliverBars()
  await waitForStart()
  // The price of the account, the newest bar and the replay time must belong together.
  const { endTime } = replay.currentPrice
  expect([replay.replayState, replay.replayTime, newestBar().te]).toEqual([ReplayState.PLAYING, endTime, endTime])
})

test('starting a replay requests bars again that failed to load', async () => {
  const { failRequest } = await changePeriodInPause('D1')
  failRequest()
  await waitForStart()
  expect(panelPointsMap[name]).toEqual([])
  responseDelay = undefined
  player.startReplay()
  await waitForStart()
  expect([replay.replayState, panelPointsMap[name].length]).toEqual([ReplayState.PLAYING, 20])
})

test('an incomplete weekly bar is calculated from daily, hourly and minute bars, a daily one from hourly and minute bars, and an hourly one from minute bars', async () => {
  await player.startReplay()
  player.pauseReplay()
  // A copy of the twenty M5 bars from 10:20 to 12:00, because each change of period replaces the
  // chart's list.
  const minutes = [...panelPointsMap[name]]
  const { sell } = replay.currentPrice
  const changePeriod = async (period: string) => {
    player.partialBar.preparePeriodSwitch(period)
    setPeriod(period)
    await player.reload()
    await vi.advanceTimersByTimeAsync(0)
    return barsUpTo(noon - 100)[0]
  }
  const midnight = noon - 12 * hour
  const hours = makeBars(10, midnight + 9 * hour, hour)
  const week = await changePeriod('W1')
  // Of the ten daily bars from 4 January, only the six that end by midnight before the replay time
  // may count. The hourly bars continue from there.
  const days = makeBars(10, Date.UTC(2024, 0, 13), 24 * hour).filter(({ te }) => te <= midnight)
  expect(newestBar()).toEqual(truncateBar(week, [...minutes, ...hours, ...days], sell))
  // D1 is shorter than W1 but longer than M5, so the bars from before the first change are still
  // used. The cut weekly bar must not become a source for the daily one.
  const day = await changePeriod('D1')
  // The hourly bars end at 10:00 and the minute bars begin at 10:20. As they don't overlap, the
  // expected bar can be calculated from the joined lists.
  expect(minutes.at(-1)?.t).toBeGreaterThan(hours[0].te)
  expect(newestBar()).toEqual(truncateBar(day, [...minutes, ...hours], sell))
  const newestHour = await changePeriod('H1')
  expect(newestBar()).toEqual(truncateBar(newestHour, minutes, sell))
})

test('a new training starts with the user’s account settings and the spread at its start time, not with the values and orders of the previous replay', async () => {
  vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockResolvedValue([])
  const loadTerms = vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockResolvedValue({ spreadVal: 7 })
  useOrderStore().updateOrderItem({ type: 'hold', data: { orderId: 10_001 } as ReplayOrder })
  Object.assign(replay.drillUserSetting, { leverage: 100, initAmount: 5000 })
  const userAccountNum = replay.drillUserSetting.accountNum
  // Changes the account in exam mode first, so the training must take its settings from
  // `drillUserSetting` and not from the account used last.
  replay.setReplayMode(ReplayMode.EXAM)
  replay.updateAccountInfo({ accountNum: 10_000, leverage: 500, balance: 1, reviewId: 3 })
  await startReplayInRange(player, { startTime: noon, endTime: noon + hour, mode: ReplayMode.DRILL })
  const expectedAccount = { accountNum: userAccountNum, leverage: 100, balance: 5000, reviewId: '', spreads: 7 }
  expect(replay.replayUserSetting).toMatchObject(expectedAccount)
  // The start time stays the same, so that the user can repeat the training from the same bar.
  expect([replay.replayState, replay.startTime]).toEqual([ReplayState.READY, noon])
  expect(useOrderStore().holdList).toEqual([])
  // The service expects the time in seconds.
  expect(loadTerms.mock.calls[0][0]).toMatchObject({ time: noon / 1000 })

  // Now changes the account of the training itself. Starting again without a mode must bring back
  // the user's own settings, with the balance at 5000 again.
  replay.updateAccountInfo({ accountNum: 10_000, leverage: 500, balance: 1, reviewId: 3 })
  await startReplayInRange(player, { startTime: noon, endTime: noon + hour })
  expect(replay.replayUserSetting).toMatchObject(expectedAccount)
})

test('a replay at a random time is ready as soon as the service has sent the time ranges of its bars', async () => {
  player.reset()
  const request = vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockRejectedValueOnce(noResponseError())
  // The first and last times are equal, so only the bar at noon can be chosen. The replay must
  // then start at its end, 12:05, whatever the random number is.
  request.mockResolvedValue([{ period: 'M5', firstTime: noon, lastTime: noon }])
  vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockResolvedValue({})
  // Not awaited yet, because the first request fails and the retry depends on the fake timers,
  // which are advanced below.
  const start = startAtRandomTime(player)
  await vi.advanceTimersByTimeAsync(500)
  expect([replay.replayState, replay.isWaiting]).toEqual([ReplayState.NOT_START, true])
  await vi.advanceTimersByTimeAsync(1000)
  await start
  expect([replay.replayState, replay.isWaiting, replay.startTime]).toEqual([
    ReplayState.READY,
    false,
    noon + 5 * minute,
  ])
})
