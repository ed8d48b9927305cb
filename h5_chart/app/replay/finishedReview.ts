/** Opens a finished replay from the history, and shows its trades on the chart. */
import { changePanel, webchart_history_center } from '../../webchart/engine'
import { showToast } from '../host/uiKit'
import { htmlText, t } from '../locales/translator'
import { ApiError } from '../net/client'
import { tradeApi } from '../net/tradeApi'
import type { FinishedReview, ReviewOrders } from '../replayRecords'
import { currentPanel } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import type { ReplayAccountSetting } from '../trading/records'
import { checkFlag } from './registration'
import { askToReplaceReplay, type ReplayPlayer, replaceOrders } from './replaceReplay'
import { changeStock, loadContractTerms, loadTimeRanges } from './replaySymbol'

/**
 * Builds the account as it stood when the replay ended. No order is open any more, so nothing is
 * reserved as margin: `balance` also fills `netWorth` and `remainMargin`, and `usedMargin` and
 * `position` are zero.
 */
const finalAccount = (attach: ReviewOrders['attach'], reviewId: number | string): Partial<ReplayAccountSetting> => ({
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

export async function openReview(player: ReplayPlayer, review: FinishedReview): Promise<void> {
  const { stock, reviewId, reviewMode, startTime, endTime } = review
  const replay = useReplayStore()
  const symbol = stock.uniqueCode || stock.symbolCode
  // The answer is a function, called after the wait. If it returns false, the current replay has
  // not been touched yet.
  const mayReplaceReplay = await askToReplaceReplay(player, htmlText('chart.openFinishedTips', { x: symbol }))
  if (!mayReplaceReplay()) return
  changeStock(stock)
  replay.setReplayMode(reviewMode)
  player.reset()
  // Read after the reset. The comparisons below drop a late response or error once
  // `player.training` has changed.
  const training = player.training
  Object.assign(replay, { startTime, endTime })
  // By now the symbol and the mode have changed. If the terms or the bars don't load, the trades
  // are not requested.
  if (!(await loadContractTerms(player, endTime))) return
  if (!(await player.load(endTime))) return

  const panel = currentPanel()
  if (panel) {
    webchart_history_center.cleanPanel(panel.name)
    // Shows the trades even if the user has hidden trades before, because the replay was opened to see them.
    changePanel(panel, { _history_trade_visibility: true }, false)
  }
  // Not awaited, so the request for the orders starts at once.
  loadTimeRanges()
  try {
    const { pageDatas, attach } = await tradeApi.getOrderListByReviewId({ isPage: 0, reviewId })
    if (training !== player.training) return
    const closedOrders = pageDatas.filter((order) => order.checkFlag === checkFlag.closed)
    // The latest close comes first: 2000 before 1000. `Number` makes the comparison numeric even
    // for times sent as text.
    closedOrders.sort((a, b) => Number(b.closeTime) - Number(a.closeTime))
    // The empty list leaves no open orders, which matches the zero margin and position of
    // `finalAccount`.
    replaceOrders([], closedOrders)
    replay.updateAccountInfo(finalAccount(attach, reviewId))
  } catch (error) {
    if (training === player.training) showToast(error instanceof ApiError ? error.message : t('chart.loadFailed'))
  }
}
