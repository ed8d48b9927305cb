/*
 * Tests how a replay is saved, continued later, and opened for review after its end. `saveReplay`
 * sends the state of the stores to a mocked service, while `loadSavedReplay` and `openReview` fill
 * the stores from responses. The stores are new for each test, and the player is a small object
 * whose `reset` and `load` are mocks. Several tests hold back a response or change the state
 * inside a mock, because a result may only be applied if the user hasn't done something else in
 * the meantime.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj, type DrawObj, type KLinePoint, webChartPanelArray } from '../../webchart/engine'
import { addPanel, clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { ApiError, noResponseError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { ReplaySummary } from '../records'
import type { ReplayArchive, ReviewOrders } from '../replayRecords'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { ReplayMode, ReplayState } from '../tables/replay'
import type { ReplayOrder } from '../trading/records'
import { loadSavedReplay, saveReplay } from './archive'
import { completeArchive, moveDrawingsToPanel } from './archiveRecord'
import { openReview } from './finishedReview'
import { PartialBar } from './partialBar'
import type { Player } from './player'
import { depositRow } from './registration'

/**
 * The newest bar comes first: the replays below start at `bars[9].te` and end at `bars[0].te`.
 */
const bars = makeBars(30)
const name = 'replay'
const [horizontalLine, average, strength] = [6, 208, 310]

let replay: ReturnType<typeof useReplayStore>
const reset = vi.fn()
/**
 * Resolves to a bar if loading succeeds. `undefined` means that the bars couldn't be loaded.
 */
const load = vi.fn(async (): Promise<KLinePoint | undefined> => bars[0])
let player: Pick<Player, 'training' | 'partialBar' | 'reset' | 'load'>
const question = () => document.querySelector('.van-dialog__message')

beforeEach(() => {
  setActivePinia(createPinia())
  addPanel(name, bars, { isReplay: true, stock: { symbolId: '7' } })
  useChartStore().panelData.panelName = name
  replay = useReplayStore()
  replay.setReplayMode(ReplayMode.DRILL)
  useVarietyStore().setReplayStock({ symbolId: '7', uniqueCode: 'Gold', name: 'Gold' })
  replay.replayState = ReplayState.PLAYING
  // The tests share these two mocks, so the calls and implementations of the previous test must be
  // removed.
  reset.mockReset()
  load.mockReset().mockResolvedValue(bars[0])
  vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockResolvedValue([])
  vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockImplementation(async () => ({}))
  // `training` holds the `archiveId` of the saved replay. With a new object, no test overwrites
  // the archive of another one.
  player = { training: {}, partialBar: new PartialBar(async () => []), reset, load }
})
afterEach(() => {
  vi.restoreAllMocks()
  clearCharts()
})

test('drawings of a saved replay move to the current main panel, except those of a sub-panel', () => {
  const createObject = (type: number, belong: string, drawWhere = ''): DrawObj => ({
    ...createNewDrawingObj(type),
    belong,
    draw_where: drawWhere,
    y_control: drawWhere,
  })
  // The strength indicator belongs to the main panel `old`, but is drawn on the sub-panel `below`.
  // The first line belongs to that sub-panel and keeps its place. In the other objects, `old`
  // becomes the name of the current panel, both in `belong` and in `draw_where`.
  const savedObjects = [
    createObject(horizontalLine, 'below'),
    createObject(horizontalLine, 'old'),
    createObject(average, 'old', 'old'),
    createObject(strength, 'old', 'below'),
  ]
  expect(moveDrawingsToPanel(savedObjects, name).map(({ belong, draw_where }) => [belong, draw_where])).toEqual([
    ['below', ''],
    [name, ''],
    [name, name],
    [name, 'below'],
  ])
})

test('a saved replay continues with its account and orders, and is overwritten when it is saved again', async () => {
  const saved: ReplayArchive[] = []
  vi.spyOn(quotesApi, 'saveReplayInfo').mockImplementation(async (archive) => {
    // Keeps a copy as JSON, like a service that receives the archive. Later changes in the stores
    // can't alter it.
    saved.push(JSON.parse(JSON.stringify(archive)))
  })
  useOrderStore().updateOrderItem({ type: 'history', data: depositRow(replay.replayUserSetting, bars[0].te) })
  const openOrder = { orderId: 10_001, orderStatus: 5, realOpenPrice: 9 } as ReplayOrder
  useOrderStore().updateOrderItem({ type: 'hold', data: openOrder })
  const accountSettings = { spreadsId: 7, spreads: 50, leverage: 200, openPositionRatio: 30 }
  replay.updateAccountInfo({ balance: 321, reviewId: 5, ...accountSettings })
  replay.duration = 60
  await saveReplay(player)
  // The second save must reuse the id of the first one, so the list still has a single entry.
  await saveReplay(player)
  expect([saved[0].id === saved[1].id, replay.replayList.length, saved[0].replayTime]).toEqual([true, 1, bars[0].t])
  const [summary] = replay.replayList
  // The user changes while this save is still running. Its summary must not get into the list of
  // the next user, which therefore stays empty.
  const pendingSave = saveReplay(player)
  useMainStore().uid = 'the next user'
  replay.replayList = []
  await pendingSave
  expect(replay.replayList).toEqual([])

  replay.replayState = ReplayState.FINISH
  await saveReplay(player)
  // The three archives are the two saves above and the one during the change of user. The finished
  // replay adds none.
  expect(saved.length, 'a finished replay doesn’t replace the saved one').toBe(3)
  // Clears the replay and chooses another spread, so that the expected values below can only come
  // from the archive.
  replay.resetReplayData()
  replay.updateAccountInfo({ spreadsId: 2, spreads: 0 })
  // The account settings must be restored before the bars are loaded. The check is inside the
  // mock, because after loading it couldn't show the order.
  load.mockImplementation(async () => {
    expect(replay.replayUserSetting).toMatchObject({ spreadsId: 7, spreads: 50 })
    return bars[0]
  })
  // Drops the `archiveId` of the earlier saves. The last save of this test can then only get the
  // id 7 from the loaded archive.
  reset.mockImplementation(() => Object.assign(player, { training: {} }))
  vi.spyOn(quotesApi, 'getReplayInfo').mockResolvedValue({ ...saved[0], id: 7 })
  // A continued replay is registered as a new review: its id 6 replaces the saved 5.
  const register = vi.spyOn(tradeApi, 'getReplayIdFromLoadSave').mockResolvedValue(6)
  await loadSavedReplay(player, summary)
  expect(reset).toHaveBeenCalledOnce()
  // The registration contains the deposit as a closed row and the open order as a held one, with
  // `realOpenPrice` sent as `openPrice`. The fund is the initial 100,000, although the balance is
  // 321 by now.
  expect(register).toHaveBeenCalledWith(
    expect.objectContaining({
      symbolId: '7',
      lever: 200,
      stopOutLevel: 30,
      initFund: 100_000,
      orderList: [
        expect.objectContaining({ orderId: '10000', checkFlag: 3 }),
        expect.objectContaining({ orderId: 10_001, checkFlag: 1, openPrice: 9 }),
      ],
    }),
  )
  expect(replay.replayUserSetting).toMatchObject({ balance: 321, reviewId: 6 })
  expect([replay.replayState, replay.duration]).toEqual([ReplayState.PAUSE, 60])
  // Loading begins at the saved `replayTime`, and the replay waits in pause until the user
  // continues it.
  expect(load).toHaveBeenCalledWith(bars[0].t)
  expect(useOrderStore()).toMatchObject({ holdList: [openOrder], historyList: [{ orderId: '10000' }] })
  await saveReplay(player)
  expect(saved.at(-1)?.id, 'overwrites the saved replay instead of adding one').toBe(7)
})

test('a finished replay opens with its closed orders, the newest first, and with the account that it had at its end', async () => {
  const currencies = { profitLossCurrency: 'USD', commissionsCurrency: 'USD' }
  const attach = { balance: 1234.5, initFund: 1000, spreads: 12, lever: 200, stopOutLevel: 30, ...currencies }
  // Values of `checkFlag` in the rows of a review.
  const [held, closed] = [1, 3]
  // Order 1 has two rows, one from its opening and one from its end. Only the closed row may reach
  // the history. Order 2 closed later, at 9 instead of 5, and comes first.
  const pageDatas = [
    { orderId: 1, checkFlag: held, closeTime: null },
    { orderId: 1, checkFlag: closed, closeTime: 5 },
    { orderId: 2, checkFlag: closed, closeTime: 9 },
  ] as object[] as ReviewOrders['pageDatas']
  vi.spyOn(tradeApi, 'getOrderListByReviewId').mockResolvedValue({ pageDatas, attach })
  replay.replayState = ReplayState.FINISH
  const times = { startTime: bars[9].te, endTime: bars[0].te }
  await openReview(player, { stock: { symbolId: '7' }, reviewId: 3, reviewMode: ReplayMode.DRILL, ...times })
  expect(replay.replayUserSetting).toMatchObject({
    initAmount: 1000,
    leverage: 200,
    openPositionRatio: 30,
    spreads: 12,
  })
  // No order is open at the end, so the net worth and the free margin equal the balance.
  expect(replay.replayUserSetting).toMatchObject({ balance: 1234.5, netWorth: 1234.5, remainMargin: 1234.5 })
  expect(useOrderStore()).toMatchObject({ holdList: [], historyList: [{ orderId: 2 }, { orderId: 1 }] })
})

test('if the newest bar isn’t complete after a change to a longer period, the replay is saved with the previous period', async () => {
  const save = vi.spyOn(quotesApi, 'saveReplayInfo').mockResolvedValue()
  // The panel still shows M5 while the store already has D1. This is the state between the choice
  // of a longer period and its first complete bar.
  webChartPanelArray[0].period = 'M5'
  useChartStore().setPeriod('D1')
  replay.replayState = ReplayState.PAUSE
  player.partialBar.preparePeriodSwitch('D1')
  replay.replayTime = bars[0].t + 300_000
  await saveReplay(player)
  // 300,000 ms are five minutes, the length of an M5 bar. The saved time is 1 ms earlier and thus
  // still within the five minutes that begin at `bars[0].t`.
  expect(save).toHaveBeenCalledWith(
    expect.objectContaining({ period: expect.objectContaining({ name: 'M5' }), replayTime: bars[0].t + 299_999 }),
  )
})

/** Returns a saved replay in H1 with a balance of 1000 and without orders. */
const savedReplay = () => ({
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

test('the list of saved replays is requested until the service responds, and again if a replay was saved during the request', async () => {
  useMainStore().uid = '7'
  const sendResponses: ((list: ReplaySummary[]) => void)[] = []
  const request = vi
    .spyOn(quotesApi, 'getReplayList')
    .mockRejectedValueOnce(noResponseError())
    .mockRejectedValueOnce(noResponseError())
  // The two rejections above are used up first. From the third request on, the test decides when
  // each response arrives.
  request.mockImplementation(() => new Promise((resolve) => sendResponses.push(resolve)))
  const ids = () => replay.replayList.map(({ id }) => id)
  replay.getReplayList()
  // The host may sign in the same user again, which requests the list a second time.
  replay.getReplayList()
  // Two attempts without a response come before this request, so it needs a longer timeout.
  await expect.poll(() => sendResponses.length, { timeout: 3000 }).toBe(1)
  // Replay 8 is saved while the request is pending, so the response below doesn't contain it.
  // Applying that response would remove 8 from the list. Instead, it is dropped and the list
  // requested again.
  replay.addReplayArchives({ ...savedReplay(), id: 8 })
  sendResponses[0]([savedReplay()])
  await expect.poll(() => sendResponses.length).toBe(2)
  expect(ids()).toEqual([8])
  sendResponses[1]([{ ...savedReplay(), id: 8 }, savedReplay()])
  await expect.poll(ids).toEqual([8, 7])

  // Here the service has responded with a refusal. Unlike a missing response, this isn't tried
  // again, and the list keeps its entries.
  request.mockReset().mockRejectedValue(new ApiError('1', '400', 'Refused'))
  await replay.getReplayList()
  expect([request.mock.calls.length, ids()]).toEqual([1, [8, 7]])
})

test('a saved replay opens without its optional fields, but not without its symbol, period, time or account', () => {
  // The `undefined` replaces the value from `savedReplay`, as if the service had left out the
  // field.
  const without = (field: string) => completeArchive({ ...savedReplay(), [field]: undefined })
  expect(without('drawList')).toMatchObject({ drawList: [], setting: { balance: 1000 } })
  expect(without('replayDuration')).toMatchObject({ replayDuration: 0, holdList: [] })
  // Without any one of these four fields, there is no archive at all, rather than one with a
  // default value.
  expect(['stock', 'period', 'replayTime', 'setting'].map(without)).toEqual(Array(4).fill(undefined))
})

test.each(['review', 'bars'])(
  'a saved replay doesn’t continue, and isn’t overwritten, if loading its %s fails',
  async (missingPart) => {
    vi.spyOn(quotesApi, 'getReplayInfo').mockResolvedValue(savedReplay())
    const register = vi.spyOn(tradeApi, 'getReplayIdFromLoadSave')
    // Fails at one of two steps: either the registration is refused, or it succeeds with the id 6
    // and the bars are missing afterwards. In the second case, the id must not stay in the
    // settings.
    if (missingPart === 'review') register.mockRejectedValue(new ApiError('Error', '', ''))
    else {
      register.mockResolvedValue(6)
      load.mockImplementationOnce(async () => undefined)
    }
    replay.replayState = ReplayState.FINISH
    await loadSavedReplay(player, savedReplay())
    // Without an `archiveId`, the next save can't overwrite the archive that failed to load.
    expect([replay.replayTime, player.training.archiveId, replay.replayUserSetting.reviewId]).toEqual([
      '',
      undefined,
      undefined,
    ])
  },
)

test('a saved replay doesn’t open if the user has chosen another one or continued the current replay while it was loading', async () => {
  // In this state, loading begins without asking the user, so the test needs no answer to a
  // dialog.
  replay.replayState = ReplayState.READY
  const sendResponses: ((archive: ReplayArchive) => void)[] = []
  vi.spyOn(quotesApi, 'getReplayInfo').mockImplementation(() => new Promise((resolve) => sendResponses.push(resolve)))
  const register = vi.spyOn(tradeApi, 'getReplayIdFromLoadSave').mockResolvedValue(6)
  const first = loadSavedReplay(player, { ...savedReplay(), id: 1 })
  await expect.poll(() => sendResponses.length).toBe(1)
  const last = loadSavedReplay(player, { ...savedReplay(), id: 2 })
  await expect.poll(() => sendResponses.length).toBe(2)
  // The first response arrives after the user has chosen the second replay, so it must have no
  // effect.
  sendResponses[0](savedReplay())
  await first
  expect(reset).not.toHaveBeenCalled()
  // The user continues the current replay while the second response is pending. That choice is now
  // outdated, too: the player isn't reset, and no review is registered.
  replay.replayState = ReplayState.PLAYING
  sendResponses[1](savedReplay())
  await last
  expect([reset.mock.calls.length, register.mock.calls.length]).toEqual([0, 0])
})

test('a saved or finished replay doesn’t replace the orders of a replay that the user begins while it is loading', async () => {
  replay.replayState = ReplayState.FINISH
  const openOrder = { orderId: 10_001 } as ReplayOrder
  // Imitates the start of another replay: the player gets a new `training` object, as after a
  // reset, and the store gets an open order.
  const beginReplay = () => {
    Object.assign(player, { training: {} })
    useOrderStore().updateOrderItem({ type: 'hold', data: openOrder })
  }
  vi.spyOn(quotesApi, 'getReplayInfo').mockResolvedValue(savedReplay())
  // The new replay begins after the archive has arrived, but before its review is registered. The
  // empty `holdList` of the archive must not replace the open order.
  vi.spyOn(tradeApi, 'getReplayIdFromLoadSave').mockImplementation(async () => {
    beginReplay()
    return 6
  })
  // The same for a finished replay, whose orders arrive only after the new replay has begun.
  vi.spyOn(tradeApi, 'getOrderListByReviewId').mockImplementation(async () => {
    beginReplay()
    return { pageDatas: [], attach: {} as ReviewOrders['attach'] }
  })
  await loadSavedReplay(player, savedReplay())
  expect(useOrderStore().holdList).toEqual([openOrder])
  const times = { startTime: bars[9].te, endTime: bars[0].te }
  await openReview(player, { stock: { symbolId: '7' }, reviewId: 3, reviewMode: ReplayMode.DRILL, ...times })
  expect(useOrderStore().holdList).toEqual([openOrder])
})

test('a playing replay is replaced only if the user agrees, and not by a saved replay that can’t be loaded', async () => {
  const request = vi
    .spyOn(quotesApi, 'getReplayInfo')
    .mockRejectedValue(new ApiError('Error', '1017801', 'This symbol is delisted.'))
  const times = { saveTime: 0, startTime: 0, endTime: 0 }
  const period = useChartStore().getPeriodByName('H1')
  const answerQuestion = async (button: string, schedule: number) => {
    // The symbol code contains markup. `textContent` has it literally only if the dialog shows it
    // as text instead of creating an element.
    const loading = loadSavedReplay(player, { ...times, id: 1, stock: { uniqueCode: '<img src=x>' }, period, schedule })
    // The two calls use different percentages, so this waits for the new question even if the
    // previous dialog is still in the document.
    await expect.poll(() => question()?.textContent).toContain(`<img src=x>, H1 (${schedule}%)`)
    document.querySelector<HTMLElement>(`.van-dialog__${button}`)?.click()
    await loading
  }
  await answerQuestion('cancel', 40)
  expect(request).not.toHaveBeenCalled()
  await answerQuestion('confirm', 50)
  expect(request).toHaveBeenCalledOnce()
  // The user has agreed, but the request fails. The player is only reset once the archive has
  // arrived, so the current replay goes on.
  expect([reset.mock.calls.length, replay.replayState]).toEqual([0, ReplayState.PLAYING])

  const stock = { uniqueCode: 'Silver' }
  // Opening a finished replay asks as well. After a refusal, the mode stays `DRILL` instead of
  // becoming `EXAM`.
  const opening = openReview(player, { stock, reviewId: 3, reviewMode: ReplayMode.EXAM, startTime: 0, endTime: 1 })
  await expect.poll(() => question()?.textContent).toContain('finished replay of Silver')
  document.querySelector<HTMLElement>('.van-dialog__cancel')?.click()
  await opening
  expect([reset.mock.calls.length, replay.replayMode]).toEqual([0, ReplayMode.DRILL])
})
