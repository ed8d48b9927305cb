/**
 * The state of a replay: its mode, range and progress, the simulated account, and the list of saved replays. This store
 * loads with the page. The order store provides what only a running replay needs.
 */
import { defineStore } from 'pinia'
import { webChart_setReplayMode } from '../../webchart/engine'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { isCancelled, isRefusal } from '../net/client'
import { requestUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import type { ReplayTermsRequest } from '../net/requests'
import { tradeApi } from '../net/tradeApi'
import type { ReplaySummary, Stock } from '../records'
import type { PeriodRange } from '../replayRecords'
import { defaultBarIntervalMs, ReplayMode, ReplayState } from '../tables/replay'
import { accountTotals } from '../trading/account'
import type { HistoryEntry, ReplayAccountSetting, ReplayCurrentPrice, ReplayOrder } from '../trading/records'
import { useMainStore } from './main'

export const defaultExamAccount: Readonly<ReplayAccountSetting> = {
  accountNum: 100_000,
  accountName: 'AUTO',
  currency: 'USD',
  commissionCurrency: 'USD',
  initAmount: 100_000,
  spreads: 0,
  spreadsId: 2,
  leverage: 400,
  openPositionRatio: 50,
  orderType: 0,
  commissions: 0,
  swap: 0,
  remainMargin: 0,
  balance: 0,
  netWorth: 0,
  usedMargin: 0,
  position: 0,
}
export const defaultDrillAccount: Readonly<ReplayAccountSetting> = { ...defaultExamAccount, spreadsId: 1 }

const liveSpread = 1

/** Names of the exchange rates from the symbol's currencies to the account's currency. */
const rateFields = ['profit2DepositRate', 'margin2DepositRate', 'commissions2DepositRate'] as const

/** The newest response that the user waits for. */
let awaitedResponse: Promise<unknown> | undefined
/** Number of requests for the saved replays. Only the newest request is repeated after a failure. */
let listRequestCount = 0

/** The current price before the first bar. */
const noPrice: Readonly<ReplayCurrentPrice> = {
  sell: 0,
  buy: 0,
  openSell: 0,
  openBuy: 0,
  highSell: 0,
  highBuy: 0,
  lowSell: 0,
  lowBuy: 0,
  change: 0,
  changeRate: 0,
  startTime: 0,
  endTime: 0,
}

/**
 * What a running replay needs from other stores. These stores import this one, so they are
 * passed in instead of imported.
 */
interface ReplayDependencies {
  readonly orders: { userHoldOrderList: ReplayOrder[]; userHistoryOrderList: HistoryEntry[] }
  readonly symbolStore: {
    readonly replayStock: Stock
    setReplayStock(values?: Partial<Stock>, replace?: boolean): void
  }
  /**
   * Checks the open orders at the prices of the current bar: closes those that have reached a limit or lack margin, and
   * updates the profits of the others.
   */
  updateOrders(): void
}

let getDependencies = (): ReplayDependencies => {
  throw new Error('A replay needs the order store')
}
export function provideReplayDependencies(getter: () => ReplayDependencies): void {
  getDependencies = getter
}

export const useReplayStore = defineStore('replay', {
  state: () => ({
    replayState: ReplayState.NOT_START as number,
    replayMode: ReplayMode.NONE as number,
    /** Current time of the replay, ms. Empty until the replay has a start time, and after the end. */
    replayTime: '' as number | '',
    startTime: '' as number | '',
    endTime: '' as number | '',
    percent: 0,
    /** ms between two bars. */
    barIntervalMs: defaultBarIntervalMs,
    /** Seconds since the start of the replay, including pauses. */
    duration: 0,
    replayList: [] as ReplaySummary[],
    /** The times of the server's first and last bar, for each period. */
    kLineTimeRange: [] as PeriodRange[],
    /** The account settings that the user has chosen for the next training. */
    drillUserSetting: { ...defaultDrillAccount } as ReplayAccountSetting,
    /** Settings and balance of the current simulated account. */
    replayUserSetting: { ...defaultDrillAccount } as ReplayAccountSetting,
    currentPrice: { ...noPrice } as ReplayCurrentPrice,
    /** The symbol's real spread at the replay time, in points. */
    symbolSpread: 0,
    /** Whether the user waits for a service, for example before the replay can start. */
    isWaiting: false,
  }),

  getters: {
    /**
     * The latest time that the user may see, ms. During a replay, this is the replay time. After the replay, it is the
     * end of the replay's range. Infinity until the first replay has a range.
     */
    present: ({ replayTime, endTime }): number => replayTime || endTime || Number.POSITIVE_INFINITY,
    isReplay: (state) => state.replayMode !== ReplayMode.NONE,
    /**
     * Whether the replay has started and isn't over. Only then can the account trade, and there is progress to save.
     */
    isInProgress: ({ replayState }) => replayState === ReplayState.PLAYING || replayState === ReplayState.PAUSE,
  },

  actions: {
    /** Returns the response, and sets `isWaiting` until it has arrived. */
    async waitFor<Result>(response: Promise<Result>): Promise<Result> {
      awaitedResponse = response
      this.isWaiting = true
      try {
        return await response
      } finally {
        if (awaitedResponse === response) this.isWaiting = false
      }
    },

    async getReplayList(): Promise<void> {
      const main = useMainStore()
      if (!main.isLogin) return
      const { uid } = main
      const previousList = this.replayList
      const requestNumber = ++listRequestCount
      const result = await requestUntilAnswered({
        request: quotesApi.getReplayList,
        isStillNeeded: () => requestNumber === listRequestCount && main.uid === uid,
        isRefusal,
      }).catch((error) => console.warn('The service refuses the list of saved replays', error))
      if (!result) return
      // The user has saved or deleted a replay during the request, so the response may be outdated.
      if (this.replayList !== previousList) return this.getReplayList()
      // Skip entries without a symbol or period, so that the user can still load the others.
      this.replayList = result.response.filter((entry) => entry?.stock && entry.period)
    },

    /** Adds a replay at the top of the list, or updates it in its place if it was saved before. */
    addReplayArchives({ id, stock, period, saveTime, schedule, startTime, endTime }: ReplaySummary): void {
      const summary = { id, stock, period, saveTime, schedule, startTime, endTime }
      const isSameReplay = (entry: ReplaySummary) => String(entry.id) === String(id)
      this.replayList = this.replayList.some(isSameReplay)
        ? this.replayList.map((entry) => (isSameReplay(entry) ? summary : entry))
        : [summary, ...this.replayList]
    },

    /** Loads the contract terms that the replay's symbol had at `time` (s). */
    async getSymbolData(
      { symbolId, time }: { symbolId?: string; time?: number },
      signal?: AbortSignal,
    ): Promise<Stock | undefined> {
      const { symbolStore } = getDependencies()
      const account = this.replayUserSetting
      const query: ReplayTermsRequest = {
        symbolId,
        reviewMode: this.replayMode,
        commissionsCurrency: 'USD',
        depositCurrency: 'USD',
        commissions: account.commissions,
        time: time ?? (symbolStore.replayStock.time || Math.floor(Date.now() / 1000)),
      }
      let terms: Stock
      try {
        terms = await tradeApi.getTradeSymbolInReplay(query, signal)
      } catch (error) {
        if (!isCancelled(error) && this.isReplay) showToast(t('chart.openReplayAgain'))
        throw error
      }
      // The replay may have ended during the request, or switched to another symbol.
      if (!this.isReplay || String(symbolStore.replayStock.symbolId) !== String(symbolId)) return undefined
      this.symbolSpread = terms.spreadVal ?? this.symbolSpread
      if (account.spreadsId === liveSpread) account.spreads = this.symbolSpread
      else terms.spreadVal = account.spreads
      symbolStore.setReplayStock(
        {
          ...terms,
          time: query.time,
          isStock: false,
          spreads: account.spreads,
          ...Object.fromEntries(rateFields.map((rate) => [rate, terms[rate] || symbolStore.replayStock[rate] || 1])),
        },
        false,
      )
      return terms
    },

    /** Resets the simulated account to its initial balance, without orders. */
    resetReplayData(reviewId: number | string = ''): void {
      const { orders } = getDependencies()
      orders.userHoldOrderList = []
      orders.userHistoryOrderList = []
      const { initAmount } = this.replayUserSetting
      this.updateAccountInfo({
        reviewId,
        balance: initAmount,
        netWorth: initAmount,
        remainMargin: initAmount,
        usedMargin: 0,
        position: 0,
      })
    },

    setReplayMode(mode: number): void {
      this.replayMode = mode
      this.replayTime = ''
      webChart_setReplayMode(mode)
      if (mode === ReplayMode.DRILL) this.updateAccountInfo(this.drillUserSetting)
      if (mode === ReplayMode.EXAM) this.updateAccountInfo(defaultExamAccount)
      if (mode !== ReplayMode.NONE) return
      this.replayState = ReplayState.NOT_START
      this.currentPrice = { ...noPrice }
      getDependencies().symbolStore.setReplayStock()
      this.drillUserSetting = { ...defaultDrillAccount }
      this.replayUserSetting = { ...defaultDrillAccount }
    },

    /** Sets the prices of the next bar. Call `calcForcedCloseOrder` afterwards to check the orders at these prices. */
    updateCurrentPrice(price: ReplayCurrentPrice): void {
      const { buy, sell, change, changeRate } = price
      getDependencies().symbolStore.setReplayStock(
        { bidPrice: buy, askPrice: sell, close: sell, change, changeRate },
        false,
      )
      this.currentPrice = price
    },

    updateAccountInfo(values: Partial<ReplayAccountSetting>): void {
      Object.assign(this.replayUserSetting, values)
    },

    /** Changes the settings of the current account. New trainings get the same settings until the replay is closed. */
    changeAccountSettings(settings: Partial<ReplayAccountSetting>): void {
      Object.assign(this.drillUserSetting, settings)
      this.updateAccountInfo(settings)
    },

    /** Changes the spread or the commissions of the account and of the replay's symbol. */
    changeTradingCosts(costs: Partial<Pick<ReplayAccountSetting, 'spreads' | 'commissions'>>): void {
      this.changeAccountSettings(costs)
      getDependencies().symbolStore.setReplayStock(costs, false)
    },

    calculateAccount(): void {
      this.updateAccountInfo(accountTotals(getDependencies().orders.userHoldOrderList, this.replayUserSetting.balance))
    },

    calcForcedCloseOrder(): void {
      getDependencies().updateOrders()
    },
  },
})
