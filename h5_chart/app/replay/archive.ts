/**
 * Replays that outlive their hour: one under way is saved and taken up again, with its account, its orders and its drawings;
 * a finished one is opened to look at its trades.
 */
import {
  type DrawObj,
  delete_all_order_list,
  isIndexType,
  update_chart_review_order_list,
  webChart_DeleteDrawIndex,
  webChart_InitDraw,
  webchart_history_center,
} from '../../webchart/engine'
import { confirmDialog } from '../host/dialogs'
import { showToast } from '../host/kit'
import { htmlText, t } from '../locales/translator'
import { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { ReplaySummary } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { useOrderStore } from '../stores/order'
import { defaultDrillAccount, useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { DeleteKind } from '../tables/chartSettings'
import { ReplayState } from '../tables/replay'
import { type HistoryEntry, OrderStatus, type ReplayOrder } from '../trading/records'
import { newestBar } from './newestBar'
import type { Player } from './player'
import type { FinishedReview, ReplayArchive } from './records'
import { reviewSetting } from './registration'
import { changeStock, loadTerms, loadTimeRanges } from './symbol'

/** What an archive keeps of its symbol. */
const stockFields = [
  'symbolId',
  'dataPlatform',
  'marketType',
  'symbol',
  'stockId',
  'chartMode',
  'digits',
  'symbolCode',
  'symbolType',
  'uniqueCode',
  'volDigits',
] as const
const delisted = '1017801'
/** How the review service is told of an order that it doesn't know yet. */
const checkFlag = { held: 1, closed: 3 } as const

/** Objects know their panels by name, and in an archive the main panel had another one. Those below it keep theirs. */
export function moveToPanel(drawList: readonly DrawObj[], panelName: string): DrawObj[] {
  // A drawing may belong to a panel below, but then the indicator that opened it is there, too.
  const before = (drawList.find(isIndexType) ?? drawList[0])?.belong
  const rename = (name: string) => (name === before ? panelName : name)
  return drawList.map((obj) => ({
    ...obj,
    belong: rename(obj.belong ?? panelName),
    draw_where: rename(obj.draw_where),
    y_control: rename(obj.y_control),
  }))
}

/** An older version may have left out what a replay can do without. Nothing when it lacks its symbol, its times or its money. */
export function completeArchive(given: ReplayArchive): ReplayArchive | undefined {
  const { stock, period, startTime, endTime, replayTime, setting } = given
  const isWhole = [startTime, endTime, replayTime, setting?.balance].every(Number.isFinite)
  if (!isWhole || !stock?.symbolId || !period?.name) return undefined
  return {
    ...given,
    // The contract is asked for anew, but doesn't always come with a name.
    stock: { ...stock, name: stock.stockName },
    schedule: given.schedule || 0,
    replayDuration: given.replayDuration || 0,
    setting: { ...defaultDrillAccount, ...setting },
    holdList: given.holdList ?? [],
    historyList: given.historyList ?? [],
    drawList: given.drawList ?? [],
  }
}

export function useArchive(player: Pick<Player, 'training' | 'heldBar' | 'reset' | 'load'>) {
  const chart = useChartStore()
  const variety = useVarietyStore()
  const orders = useOrderStore()
  const replay = useReplayStore()

  function archiveOf(id: number | string): ReplayArchive | undefined {
    const newest = newestBar()
    const record = chart.currentRecord()
    if (!newest || !record) return undefined
    const { replayStock } = variety
    // The newest bar of a longer period ends after the replay's present: who takes it up again must not see how.
    const { periodBefore } = player.heldBar
    return {
      id,
      stock: {
        ...Object.fromEntries(stockFields.map((field) => [field, replayStock[field]])),
        stockName: replayStock.name,
      },
      period: periodBefore ? chart.getPeriodByName(periodBefore) : chart.currentPeriod,
      startTime: Number(replay.startTime),
      endTime: Number(replay.endTime),
      replayTime: periodBefore ? Number(replay.replayTime) - 1 : newest.t,
      schedule: replay.percent,
      replayDuration: replay.duration,
      setting: replay.replayUserSetting,
      holdList: orders.userHoldOrderList,
      historyList: orders.userHistoryOrderList,
      saveTime: Date.now(),
      drawList: record.drawList,
    }
  }

  async function save(): Promise<void> {
    if (!replay.isUnderWay) {
      showToast(t('chart.saveAfterStart'))
      return
    }
    const { training } = player
    training.archiveId ??= Date.now()
    const archive = archiveOf(training.archiveId)
    if (!archive) return
    const { name } = variety.replayStock
    try {
      await quotesApi.saveReplayInfo({ ...archive })
    } catch {
      showToast(t('chart.saveReplayFailed', { x: name }))
      return
    }
    const isKnown = replay.replayList.some(({ id }) => String(id) === String(archive.id))
    showToast(
      t(isKnown ? 'chart.saveReplayUpdate' : 'chart.saveReplaySuccess', {
        x: archive.stock.symbol ?? archive.stock.uniqueCode,
      }),
    )
    replay.addReplayArchives(archive)
  }

  /** The replay that the trader chose last. */
  let wanted: ReplaySummary | FinishedReview | undefined

  /**
   * Asks before another replay takes the place of one that is under way. Gives a check whether the trader wants that, and
   * hasn't gone on with something else since.
   */
  async function askToReplace(wish: ReplaySummary | FinishedReview, question: string): Promise<() => boolean> {
    const before = player.training
    const { replayState } = replay
    wanted = wish
    try {
      if (replay.isUnderWay) await confirmDialog(t('chart.tips'), question)
    } catch {
      wanted = undefined
    }
    const hasPlayedOn = () => replay.replayState === ReplayState.PLAYING && replayState !== ReplayState.PLAYING
    return () => wanted === wish && before === player.training && !hasPlayedOn()
  }

  /** Nothing when it can't be had, of which the trader is told, or isn't wanted any more. */
  async function fetchArchive(
    { id, stock }: ReplaySummary,
    isWanted: () => boolean,
  ): Promise<ReplayArchive | undefined> {
    let failure = t('chart.loadSaveFailed')
    try {
      const archive = completeArchive(await replay.waitFor('start', quotesApi.getReplayInfo({ id })))
      if (archive) return isWanted() ? archive : undefined
    } catch (error) {
      const isDelisted = error instanceof ApiError && error.subCode === delisted
      if (isDelisted) failure = t('chart.varietyDelist', { x: stock.stockName })
    }
    if (isWanted()) showToast(failure)
    return undefined
  }

  function showDrawings(drawList: readonly DrawObj[]): void {
    const { panelName } = chart
    if (!panelName) return
    webChart_DeleteDrawIndex(panelName, DeleteKind.ALL, true, false)
    webchart_history_center.cleanPanel(panelName)
    webChart_InitDraw(moveToPanel(drawList, panelName), panelName, true)
  }

  /** The archive goes on under a review of its own: the server gets to know its orders first. */
  function registerAgain({ setting, holdList, historyList }: ReplayArchive) {
    const orderList = [...historyList, ...holdList].map((order) => ({
      ...order,
      closePrice: order.realClosePrice,
      openPrice: order.realOpenPrice,
      checkFlag: order.orderStatus === OrderStatus.closed ? checkFlag.closed : checkFlag.held,
    }))
    const review = reviewSetting(setting, replay, variety.replayStock, chart.currentPeriod)
    return tradeApi.getReplayIdFromLoadSave({ ...review, orderList })
  }

  async function load(summary: ReplaySummary): Promise<void> {
    const { stock, period, schedule } = summary
    const x = `${stock.uniqueCode}, ${period.name} (${schedule}%)`
    const isWanted = await askToReplace(summary, htmlText('chart.loadSaveTips', { x }))
    const archive = isWanted() && (await fetchArchive(summary, isWanted))
    if (!archive) return
    player.reset()
    const own = player.training
    const {
      startTime,
      endTime,
      replayTime,
      schedule: percent,
      replayDuration: duration,
      holdList,
      historyList,
    } = archive
    chart.setPeriod(archive.period.name)
    changeStock(archive.stock)
    Object.assign(replay, { startTime, endTime, replayTime, percent, duration })
    // The symbol's terms and the price of the bar on show follow from them.
    const { spreads, spreadsId, commissions } = archive.setting
    replay.updateAccountInfo({ spreads, spreadsId, commissions })
    showDrawings(archive.drawList)
    loadTimeRanges()
    const [reviewId, newest] = (await loadTerms(player))
      ? await Promise.all([
          replay.waitFor('start', registerAgain(archive)).catch(() => undefined),
          player.load(replayTime),
        ])
      : []
    if (own !== player.training) return
    if (!reviewId || !newest) {
      // Without its account and its orders it can't go on, nor be saved over what it was.
      replay.replayTime = ''
      showToast(t('chart.loadSaveFailed'))
      return
    }
    own.archiveId = archive.id
    replay.updateAccountInfo({ ...archive.setting, reviewId })
    showOrders(holdList, historyList)
    replay.replayState = ReplayState.PAUSE
  }

  function showOrders(holdList: ReplayOrder[], historyList: HistoryEntry[]): void {
    delete_all_order_list(true)
    orders.userHoldOrderList = holdList
    orders.userHistoryOrderList = historyList
    update_chart_review_order_list([...historyList, ...holdList])
  }

  async function reopen(review: FinishedReview): Promise<void> {
    const { stock, reviewId, reviewMode, startTime, endTime } = review
    const x = stock.uniqueCode || stock.symbolCode
    const isWanted = await askToReplace(review, htmlText('chart.openFinishedTips', { x }))
    if (!isWanted()) return
    changeStock(stock)
    replay.setReplayMode(reviewMode)
    player.reset()
    const own = player.training
    Object.assign(replay, { startTime, endTime })
    if (!(await loadTerms(player, endTime))) return
    if (!(await player.load(endTime))) return
    const panel = currentPanel()
    if (panel) {
      webchart_history_center.cleanPanel(panel.name)
      // They are what the trader came to see.
      panel._history_trade_visibility = true
    }
    loadTimeRanges()
    try {
      const { pageDatas, attach } = await tradeApi.getOrderListByReviewId({ isPage: 0, reviewId })
      if (own !== player.training) return
      const closed = pageDatas.filter((order) => order.checkFlag === checkFlag.closed)
      showOrders(
        [],
        closed.sort((a, b) => Number(b.closeTime) - Number(a.closeTime)),
      )
      replay.updateAccountInfo({
        accountNum: 10_000,
        accountName: 'AUTO',
        currency: attach.profitLossCurrency,
        commissionCurrency: attach.commissionsCurrency,
        initAmount: attach.initFund,
        spreads: attach.spreads,
        leverage: attach.lever,
        openPositionRatio: attach.stopOutLevel,
        balance: attach.balance,
        netWorth: attach.balance,
        remainMargin: attach.balance,
        orderType: 0,
        commissions: 0,
        swap: 0,
        usedMargin: 0,
        position: 0,
        reviewId,
      })
    } catch (error) {
      if (own === player.training) showToast(error instanceof ApiError ? error.message : t('chart.loadFailed'))
    }
  }

  return { save, load, reopen }
}
