import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj, type DrawObj, type KLinePoint, webChartPanelArray } from '../../webchart/engine'
import { addPanel, clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { ApiError, noAnswer } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { ReplaySummary } from '../records'
import type { ReplayArchive } from '../replayRecords'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { ReplayMode, ReplayState } from '../tables/replay'
import { loadArchive, saveArchive } from './archive'
import { completeArchive, moveToPanel } from './archiveRecord'
import { reopen } from './finishedReview'
import { HeldBar } from './partialBar'
import type { Player } from './player'
import { depositRow } from './registration'

const bars = makeBars(30)
const name = 'replay'
const [horizontalLine, average, strength] = [6, 208, 310]

let replay: ReturnType<typeof useReplayStore>
const reset = vi.fn()
const load = vi.fn(async (): Promise<KLinePoint | undefined> => bars[0])
let player: Pick<Player, 'training' | 'heldBar' | 'reset' | 'load'>
const question = () => document.querySelector('.van-dialog__message')

beforeEach(() => {
  setActivePinia(createPinia())
  addPanel(name, bars, { isReplay: true, stock: { symbolId: '7' } })
  useChartStore().panelData.panelName = name
  replay = useReplayStore()
  replay.setReplayMode(ReplayMode.DRILL)
  useVarietyStore().setReplayStock({ symbolId: '7', uniqueCode: 'Gold', name: 'Gold' })
  replay.replayState = ReplayState.PLAYING
  reset.mockReset()
  load.mockReset().mockResolvedValue(bars[0])
  vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockResolvedValue([])
  vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockImplementation(async () => ({}))
  player = { training: {}, heldBar: new HeldBar(async () => []), reset, load }
})
afterEach(() => {
  vi.restoreAllMocks()
  clearCharts()
})

test('drawings move to the panel that takes the archive, but for those on a panel below', () => {
  const object = (type: number, belong: string, drawWhere = ''): DrawObj => ({
    ...createNewDrawingObj(type),
    belong,
    draw_where: drawWhere,
    y_control: drawWhere,
  })
  const list = [
    object(horizontalLine, 'below'),
    object(horizontalLine, 'old'),
    object(average, 'old', 'old'),
    object(strength, 'old', 'below'),
  ]
  expect(moveToPanel(list, name).map(({ belong, draw_where }) => [belong, draw_where])).toEqual([
    ['below', ''],
    [name, ''],
    [name, name],
    [name, 'below'],
  ])
})

test('a replay is saved under one id, and goes on from there with its account and orders under a new review', async () => {
  const saved: ReplayArchive[] = []
  vi.spyOn(quotesApi, 'saveReplayInfo').mockImplementation(async (given) => {
    saved.push(JSON.parse(JSON.stringify(given)))
  })
  useOrderStore().updateOrderItem({ type: 'history', data: depositRow(replay.replayUserSetting, bars[0].te) })
  const terms = { spreadsId: 7, spreads: 50, leverage: 200, openPositionRatio: 30 }
  replay.updateAccountInfo({ balance: 321, reviewId: 5, ...terms })
  replay.duration = 60
  await saveArchive(player)
  await saveArchive(player)
  expect([saved[0].id === saved[1].id, replay.replayList.length, saved[0].replayTime]).toEqual([true, 1, bars[0].t])
  const [summary] = replay.replayList
  const late = saveArchive(player)
  useMainStore().uid = 'the next user'
  replay.replayList = []
  await late
  expect(replay.replayList).toEqual([])

  replay.replayState = ReplayState.FINISH
  replay.resetReplayData()
  replay.updateAccountInfo({ spreadsId: 2, spreads: 0 })
  load.mockImplementation(async () => {
    expect(replay.replayUserSetting).toMatchObject({ spreadsId: 7, spreads: 50 })
    return bars[0]
  })
  reset.mockImplementation(() => Object.assign(player, { training: {} }))
  vi.spyOn(quotesApi, 'getReplayInfo').mockResolvedValue({ ...saved[0], id: 7 })
  const register = vi.spyOn(tradeApi, 'getReplayIdFromLoadSave').mockResolvedValue(6)
  await loadArchive(player, summary)
  expect(reset).toHaveBeenCalledOnce()
  expect(register).toHaveBeenCalledWith(
    expect.objectContaining({
      symbolId: '7',
      lever: 200,
      stopOutLevel: 30,
      orderList: [expect.objectContaining({ orderId: '10000', checkFlag: 3 })],
    }),
  )
  expect(replay.replayUserSetting).toMatchObject({ balance: 321, reviewId: 6 })
  expect([replay.replayState, replay.duration]).toEqual([ReplayState.PAUSE, 60])
  expect(load).toHaveBeenCalledWith(bars[0].t)
  expect(useOrderStore().historyList).toHaveLength(1)
  await saveArchive(player)
  expect(saved.at(-1)?.id, 'saved again in its own place').toBe(7)
})

test('a finished replay opens with the account as it was at its end', async () => {
  const currencies = { profitLossCurrency: 'USD', commissionsCurrency: 'USD' }
  const attach = { balance: 1234.5, initFund: 1000, spreads: 12, lever: 200, stopOutLevel: 30, ...currencies }
  vi.spyOn(tradeApi, 'getOrderListByReviewId').mockResolvedValue({ pageDatas: [], attach })
  replay.replayState = ReplayState.FINISH
  const times = { startTime: bars[9].te, endTime: bars[0].te }
  await reopen(player, { stock: { symbolId: '7' }, reviewId: 3, reviewMode: ReplayMode.DRILL, ...times })
  expect(replay.replayUserSetting).toMatchObject({
    initAmount: 1000,
    leverage: 200,
    openPositionRatio: 30,
    spreads: 12,
  })
  expect(replay.replayUserSetting).toMatchObject({ balance: 1234.5, netWorth: 1234.5, remainMargin: 1234.5 })
})

test('within the bar of a longer period a replay is saved as it was in the shorter one, whose bars are over', async () => {
  const save = vi.spyOn(quotesApi, 'saveReplayInfo').mockResolvedValue()
  webChartPanelArray[0].period = 'M5'
  useChartStore().setPeriod('D1')
  replay.replayState = ReplayState.PAUSE
  player.heldBar.prepare('D1')
  replay.replayTime = bars[0].t + 300_000
  await saveArchive(player)
  expect(save).toHaveBeenCalledWith(
    expect.objectContaining({ period: expect.objectContaining({ name: 'M5' }), replayTime: bars[0].t + 299_999 }),
  )
})

/** As a replay in H1 that had begun with 1000 and holds no order. */
const saved = () => ({
  id: 7,
  stock: { symbolId: '7', uniqueCode: 'Gold' },
  period: useChartStore().getPeriodByName('H1'),
  saveTime: bars[0].te,
  startTime: bars[9].te,
  endTime: bars[0].te,
  replayTime: bars[5].t,
  schedule: 40,
  replayDuration: 9,
  setting: { ...replay.replayUserSetting, balance: 1000 },
  holdList: [],
  historyList: [],
  drawList: [],
})

test('the saved replays are asked for until they come or are refused, and anew when one was saved on the way', async () => {
  useMainStore().uid = '7'
  const hasAnswered: ((list: ReplaySummary[]) => void)[] = []
  const ask = vi.spyOn(quotesApi, 'getReplayList').mockRejectedValueOnce(noAnswer()).mockRejectedValueOnce(noAnswer())
  ask.mockImplementation(() => new Promise((resolve) => hasAnswered.push(resolve)))
  const ids = () => replay.replayList.map(({ id }) => id)
  replay.getReplayList()
  // A host may sign the same user in anew.
  replay.getReplayList()
  await expect.poll(() => hasAnswered.length, { timeout: 3000 }).toBe(1)
  replay.addReplayArchives({ ...saved(), id: 8 })
  hasAnswered[0]([saved()])
  await expect.poll(() => hasAnswered.length).toBe(2)
  expect(ids()).toEqual([8])
  hasAnswered[1]([{ ...saved(), id: 8 }, saved()])
  await expect.poll(ids).toEqual([8, 7])

  ask.mockReset().mockRejectedValue(new ApiError('1', '400', 'Refused'))
  await replay.getReplayList()
  expect([ask.mock.calls.length, ids()]).toEqual([1, [8, 7]])
})

test('an older archive opens without what it lacks, unless that is its symbol, its time or its money', () => {
  const without = (field: string) => completeArchive({ ...saved(), [field]: undefined })
  expect(without('drawList')).toMatchObject({ drawList: [], setting: { balance: 1000 } })
  expect(without('replayDuration')).toMatchObject({ replayDuration: 0, holdList: [] })
  expect(['stock', 'period', 'replayTime', 'setting'].map(without)).toEqual(Array(4).fill(undefined))
})

test.each(['review', 'bars'])(
  'an archive whose %s can’t be had doesn’t go on, and is never saved over',
  async (missing) => {
    vi.spyOn(quotesApi, 'getReplayInfo').mockResolvedValue(saved())
    const register = vi.spyOn(tradeApi, 'getReplayIdFromLoadSave')
    if (missing === 'review') register.mockRejectedValue(new ApiError('Error', '', ''))
    else {
      register.mockResolvedValue(6)
      load.mockImplementationOnce(async () => undefined)
    }
    replay.replayState = ReplayState.FINISH
    await loadArchive(player, saved())
    expect([replay.replayTime, player.training.archiveId, replay.replayUserSetting.reviewId]).toEqual([
      '',
      undefined,
      undefined,
    ])
  },
)

test('of two archives the one that was chosen last opens, and none for who plays on', async () => {
  replay.replayState = ReplayState.READY
  const answers: ((archive: ReplayArchive) => void)[] = []
  vi.spyOn(quotesApi, 'getReplayInfo').mockImplementation(() => new Promise((answer) => answers.push(answer)))
  const register = vi.spyOn(tradeApi, 'getReplayIdFromLoadSave').mockResolvedValue(6)
  const first = loadArchive(player, { ...saved(), id: 1 })
  await expect.poll(() => answers.length).toBe(1)
  const last = loadArchive(player, { ...saved(), id: 2 })
  await expect.poll(() => answers.length).toBe(2)
  answers[0](saved())
  await first
  expect(reset).not.toHaveBeenCalled()
  replay.replayState = ReplayState.PLAYING
  answers[1](saved())
  await last
  expect([reset.mock.calls.length, register.mock.calls.length]).toEqual([0, 0])
})

test('a replay that plays is only left after a question, and not for an archive that can’t be had', async () => {
  const fetched = vi
    .spyOn(quotesApi, 'getReplayInfo')
    .mockRejectedValue(new ApiError('Error', '1017801', 'This symbol is delisted.'))
  const times = { saveTime: 0, startTime: 0, endTime: 0 }
  const period = useChartStore().getPeriodByName('H1')
  const answer = async (button: string, schedule: number) => {
    const loaded = loadArchive(player, { ...times, id: 1, stock: { uniqueCode: '<img src=x>' }, period, schedule })
    await expect.poll(() => question()?.textContent).toContain(`<img src=x>, H1 (${schedule}%)`)
    document.querySelector<HTMLElement>(`.van-dialog__${button}`)?.click()
    await loaded
  }
  await answer('cancel', 40)
  expect(fetched).not.toHaveBeenCalled()
  await answer('confirm', 50)
  expect(fetched).toHaveBeenCalledOnce()
  expect([reset.mock.calls.length, replay.replayState]).toEqual([0, ReplayState.PLAYING])

  const stock = { uniqueCode: 'Silver' }
  const reopened = reopen(player, { stock, reviewId: 3, reviewMode: ReplayMode.EXAM, startTime: 0, endTime: 1 })
  await expect.poll(() => question()?.textContent).toContain('finished replay of Silver')
  document.querySelector<HTMLElement>('.van-dialog__cancel')?.click()
  await reopened
  expect([reset.mock.calls.length, replay.replayMode]).toEqual([0, ReplayMode.DRILL])
})
