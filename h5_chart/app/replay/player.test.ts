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
import { noAnswer } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import { useChartStore } from '../stores/chart'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { ReplayMode, ReplayState } from '../tables/replay'
import { createPlayer, type Player } from './player'
import { changeStart, startAnywhere } from './startReplay'
import { barSoFar } from './times'

const [minute, hour] = [60_000, 3_600_000]
const noon = Date.UTC(2024, 0, 10, 12)
const name = 'replay'

let player: Player
let replay: ReturnType<typeof useReplayStore>
/** Held back until the test lets the bars come, or go missing. */
let isSlow: Promise<void> | undefined

/** The market: bars of any time, newest first. */
const lengths: Readonly<Record<string, number>> = { M5: 5 * minute, H1: hour, D1: 24 * hour, W1: 168 * hour }
const lengthOf = (period = useChartStore().currentPeriod.name) => lengths[period]
const barsUpTo = (time: number, count = 20, length = lengthOf()) =>
  makeBars(count, Math.floor(time / length) * length, length)

const loader: KLineLoader = {
  async getStockData(_type, handle) {
    const { panelData, currentPeriod } = useChartStore()
    const bars = barsUpTo(panelData.lastTime)
    try {
      await isSlow
    } catch (missing) {
      panelPointsMap[name] = []
      throw missing
    }
    handle?.('front', bars, 0)
    webChartPanelArray[0].period = currentPeriod.name
    panelPointsMap[name] = [...bars]
    return bars
  },
  barsSince: async (from, { name }) => barsUpTo(from + 9 * lengthOf(name), 10, lengthOf(name)),
  fillGap: async () => true,
}

const shown = () => panelPointsMap[name][0]
const choosePeriod = (period: string) => {
  useChartStore().setPeriod(period)
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  setActivePinia(createPinia())
  isSlow = undefined
  addPanel(name, [], { isReplay: true, period: 'M5', stock: { symbolId: '7' } })
  useChartStore().panelData.panelName = name
  choosePeriod('M5')
  vi.spyOn(tradeApi, 'getReplayId').mockResolvedValue(5)
  vi.spyOn(tradeApi, 'reviewCloseOrder').mockResolvedValue()
  replay = useReplayStore()
  player = createPlayer(loader)
  replay.setReplayMode(ReplayMode.DRILL)
  useVarietyStore().setReplayStock({ symbolId: '7', digits: 2 })
  player.reset()
  Object.assign(replay, { startTime: noon, replayTime: noon, endTime: noon + 2 * hour })
  await player.reload()
})
afterEach(() => {
  player.reset()
  vi.restoreAllMocks()
  vi.useRealTimers()
  clearCharts()
})

test('each tick shows one bar, after the account has its price; at the end everything is closed and told', async () => {
  const calls: string[] = []
  const sweep = vi.spyOn(replay, 'calcForcedCloseOrder').mockImplementation(() => {
    calls.push(`price ${replay.currentPrice.startTime === shown().t ? 'shown' : 'ahead'}`)
  })
  vi.spyOn(useOrderStore(), 'closeOrDelectAll').mockImplementation(async () => {
    calls.push(`close all in state ${replay.replayState}`)
    // After a stop the rest of the bars may be there before the orders are known to be closed.
    replay.updateCurrentPrice({ ...replay.currentPrice, endTime: noon + 9 * hour })
    return { succCount: 0 }
  })
  const finished = vi.fn(() => calls.push('finished'))
  eventBus.once('replay_finish', finished)
  await player.startReplay()
  expect(shown().te).toBe(noon)
  await vi.advanceTimersByTimeAsync(1000)
  expect([shown().te, replay.replayTime, replay.percent]).toEqual([noon + 5 * minute, noon + 5 * minute, 4])
  player.changeSpeed(100)
  await vi.advanceTimersByTimeAsync(5000)
  expect([shown().te, replay.replayState, replay.percent]).toEqual([noon + 2 * hour, ReplayState.FINISH, 100])
  expect(new Set(calls.slice(0, -2))).toEqual(new Set(['price ahead']))
  expect(sweep).toHaveBeenCalledTimes(24)
  expect(calls.slice(-2)).toEqual([`close all in state ${ReplayState.FINISH}`, 'finished'])
  expect(finished).toHaveBeenCalledWith(expect.objectContaining({ closeEndTime: noon + 2 * hour, examDuration: null }))
})

test('a start registers one review; a change of period keeps it, a reset drops it', async () => {
  let answer: (id: number) => void = () => {}
  const register = vi.spyOn(tradeApi, 'getReplayId').mockImplementation(() => new Promise((done) => (answer = done)))
  player.startReplay()
  player.startReplay()
  choosePeriod('H1')
  await player.reload()
  answer(8)
  await vi.advanceTimersByTimeAsync(0)
  expect([register.mock.calls.length, replay.replayState]).toEqual([1, ReplayState.PLAYING])
  expect(replay.replayUserSetting.reviewId).toBe(8)
  expect(useOrderStore().historyList).toMatchObject([{ orderId: '10000', profit: 100_000 }])

  player.reset()
  replay.replayState = ReplayState.READY
  player.startReplay()
  player.reset()
  answer(9)
  const before = shown()
  await vi.advanceTimersByTimeAsync(5000)
  expect([replay.replayUserSetting.reviewId, replay.replayState]).toEqual(['', ReplayState.NOT_START])
  expect(shown()).toBe(before)

  // The page is hidden, or a sheet is opened, before the review is there.
  replay.replayState = ReplayState.READY
  player.startReplay()
  const answerTooLate = answer
  player.pauseReplay()
  answerTooLate(10)
  await vi.advanceTimersByTimeAsync(5000)
  expect([replay.replayUserSetting.reviewId, replay.replayState]).toEqual(['', ReplayState.READY])
  expect(shown()).toBe(before)

  // The next start doesn't wait for the one before: its account may be another one.
  player.startReplay()
  player.pauseReplay()
  player.startReplay()
  answer(12)
  await vi.advanceTimersByTimeAsync(0)
  expect([replay.replayUserSetting.reviewId, replay.replayState]).toEqual([12, ReplayState.PLAYING])
})

test('a spread that is chosen before the start holds from the first order on', async () => {
  replay.updateAccountInfo({ spreads: 50 })
  await player.startReplay()
  const { buy, sell } = replay.currentPrice
  expect(buy - sell).toBeCloseTo(0.5, 9)
  expect(useVarietyStore().replayStock.bidPrice).toBe(buy)
})

test('a replay that plays goes on in another period once its bars are there, unless it is paused meanwhile', async () => {
  await player.startReplay()
  let arrive: () => void = () => {}
  const change = (period: string) => {
    isSlow = new Promise((done) => (arrive = done))
    choosePeriod(period)
    return player.reload()
  }
  change('H1')
  const before = shown()
  await vi.advanceTimersByTimeAsync(3000)
  expect(shown()).toBe(before)
  arrive()
  await vi.advanceTimersByTimeAsync(299)
  expect([shown().te - shown().t, replay.replayState]).toEqual([hour, ReplayState.PAUSE])
  await vi.advanceTimersByTimeAsync(1)
  expect(replay.replayState).toBe(ReplayState.PLAYING)

  change('M5')
  player.pauseReplay()
  arrive()
  await vi.advanceTimersByTimeAsync(5000)
  expect(replay.replayState).toBe(ReplayState.PAUSE)
})

test('a longer period that is chosen before the start or in a pause hides how its newest bar ends until the replay goes on', async () => {
  for (const period of ['D1', 'M5']) {
    player.heldBar.prepare(period)
    choosePeriod(period)
    await player.reload()
    expect([replay.currentPrice.endTime, replay.replayTime, replay.percent]).toEqual([noon, noon, 0])
  }
  await player.startReplay()
  await vi.advanceTimersByTimeAsync(3000)
  player.pauseReplay()
  const price = replay.currentPrice.sell
  player.heldBar.prepare('H1')
  choosePeriod('H1')
  await player.reload()
  const close = (bar: KLinePoint) => barsUpTo(bar.t)[0].c
  const quote = () => webChart_GetPanelParamByName(name)?._newPrice_obj
  expect([shown().t, shown().c, replay.currentPrice.sell, quote()?.c]).toEqual([noon, price, price, price])
  await player.startReplay()
  expect(quote()).toMatchObject({ c: close(shown()), sell: close(shown()) })
  expect([shown().c, replay.currentPrice.sell, replay.replayTime]).toEqual([
    close(shown()),
    close(shown()),
    noon + hour,
  ])
})

test('a start waits for the bars of another period, and asks again for those that are missing', async () => {
  await player.startReplay()
  player.pauseReplay()
  const wait = () => vi.advanceTimersByTimeAsync(300)
  let [arrive, fail] = [() => {}, () => {}]
  const change = (period: string) => {
    isSlow = new Promise((done, miss) => ([arrive, fail] = [done, miss]))
    player.heldBar.prepare(period)
    choosePeriod(period)
    player.reload()
  }
  change('H1')
  player.startReplay()
  await wait()
  expect(replay.replayState).toBe(ReplayState.PAUSE)
  arrive()
  await wait()
  // What the account trades at, what is shown and what time it is belong together.
  const { endTime } = replay.currentPrice
  expect([replay.replayState, replay.replayTime, shown().te]).toEqual([ReplayState.PLAYING, endTime, endTime])

  player.pauseReplay()
  change('D1')
  fail()
  await wait()
  expect(panelPointsMap[name]).toEqual([])
  isSlow = undefined
  player.startReplay()
  await wait()
  expect([replay.replayState, panelPointsMap[name].length]).toEqual([ReplayState.PLAYING, 20])
})

test('a week or a day that isn’t over shows what has happened since its beginning, and an hour after that its own minutes', async () => {
  await player.startReplay()
  player.pauseReplay()
  const minutes = [...panelPointsMap[name]]
  const { sell } = replay.currentPrice
  const change = async (to: string) => {
    player.heldBar.prepare(to)
    choosePeriod(to)
    await player.reload()
    await vi.advanceTimersByTimeAsync(0)
    return barsUpTo(noon - 100)[0]
  }
  const midnight = noon - 12 * hour
  const hours = makeBars(10, midnight + 9 * hour, hour)
  const week = await change('W1')
  const days = makeBars(10, Date.UTC(2024, 0, 13), 24 * hour).filter(({ te }) => te <= midnight)
  expect(shown()).toEqual(barSoFar(week, [...minutes, ...hours, ...days], sell))
  const day = await change('D1')
  expect(minutes.at(-1)?.t).toBeGreaterThan(hours[0].te)
  expect(shown()).toEqual(barSoFar(day, [...minutes, ...hours], sell))
  const newestHour = await change('H1')
  expect(shown()).toEqual(barSoFar(newestHour, minutes, sell))
})

test('after a look at another replay the next one has the account that the trader chose, and its own time’s spread', async () => {
  vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockResolvedValue([])
  vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockResolvedValue({ spreadVal: 7 })
  Object.assign(replay.drillUserSetting, { leverage: 100, initAmount: 5000 })
  const before = replay.drillUserSetting.accountNum
  replay.setReplayMode(ReplayMode.EXAM)
  replay.updateAccountInfo({ accountNum: 10_000, leverage: 500, balance: 1, reviewId: 3 })
  await changeStart(player, { startTime: noon, endTime: noon + hour, mode: ReplayMode.DRILL })
  const own = { accountNum: before, leverage: 100, balance: 5000, reviewId: '', spreads: 7 }
  expect(replay.replayUserSetting).toMatchObject(own)
  // It can be taken again from the same bar on.
  expect([replay.replayState, replay.startTime]).toEqual([ReplayState.READY, noon])

  replay.updateAccountInfo({ accountNum: 10_000, leverage: 500, balance: 1, reviewId: 3 })
  await changeStart(player, { startTime: noon, endTime: noon + hour })
  expect(replay.replayUserSetting).toMatchObject(own)
})

test('a replay that may begin anywhere does so as soon as the service tells where there are bars', async () => {
  player.reset()
  const ask = vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockRejectedValueOnce(noAnswer())
  ask.mockResolvedValue([{ period: 'M5', firstTime: noon, lastTime: noon }])
  vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockResolvedValue({})
  const start = startAnywhere(player)
  await vi.advanceTimersByTimeAsync(500)
  expect([replay.replayState, replay.isAwaited]).toEqual([ReplayState.NOT_START, true])
  await vi.advanceTimersByTimeAsync(1000)
  await start
  expect([replay.replayState, replay.isAwaited, replay.startTime]).toEqual([
    ReplayState.READY,
    false,
    noon + 5 * minute,
  ])
})
