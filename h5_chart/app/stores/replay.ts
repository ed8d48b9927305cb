/**
 * State of a replay: its mode, range and progress, the simulated account, and the list of saved replays. The page starts
 * with this store; what belongs to a running replay comes with the order store.
 */
import { defineStore } from 'pinia'
import { webChart_setReplayMode } from '../../webchart/engine'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { isCancelled, leavesOpen } from '../net/client'
import { askUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { ReplaySummary, Stock } from '../records'
import { ReplayMode, ReplayState, usualSpeed } from '../tables/replay'
import { accountFigures } from '../trading/account'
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

/** Of a symbol's currencies to the account's. */
const rates = ['profit2DepositRate', 'margin2DepositRate', 'commissions2DepositRate'] as const

/** The newest answer that the trader waits for. */
let awaitedAnswer: Promise<unknown> | undefined
/** Counts how often the saved replays were wanted: only the newest question is asked on. */
let listWanted = 0

/** Before there is a bar. */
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

/** What a running replay works on besides this store. Its stores build on this one, so they hand themselves in. */
interface ReplayParts {
  readonly orders: { userHoldOrderList: ReplayOrder[]; userHistoryOrderList: HistoryEntry[] }
  readonly variety: { readonly replayStock: Stock; setReplayStock(values?: Partial<Stock>, replace?: boolean): void }
  /** Fills, values and stops out the held orders at the prices of the bar on show. */
  sweep(): void
}

let parts = (): ReplayParts => {
  throw new Error('A replay needs the order store')
}
export function provideReplayParts(provided: () => ReplayParts): void {
  parts = provided
}

export const useReplayStore = defineStore('replay', {
  state: () => ({
    replayState: ReplayState.NOT_START as number,
    replayMode: ReplayMode.NONE as number,
    /** The replay's present, ms. */
    replayTime: '' as number | '',
    startTime: '' as number | '',
    endTime: '' as number | '',
    percent: 0,
    /** ms between two bars. */
    speed: usualSpeed,
    /** Seconds since the start of the review, pauses included. */
    duration: 0,
    replayList: [] as ReplaySummary[],
    /** For each period the times of the first and the last bar that the server has. */
    kLineTimeRange: [] as { period: string; firstTime: number; lastTime: number }[],
    /** What the trader chose for the next training. */
    drillUserSetting: { ...defaultDrillAccount } as ReplayAccountSetting,
    /** The account in use. */
    replayUserSetting: { ...defaultDrillAccount } as ReplayAccountSetting,
    currentPrice: { ...noPrice } as ReplayCurrentPrice,
    /** The symbol's own spread at the time of the replay, points. */
    symbolSpread: 0,
    /** The trader wants it to begin, and a service is still to answer. */
    isAwaited: false,
  }),

  getters: {
    /** What comes after it, ms, isn't known yet. Once the replay is over nothing up to its end is. */
    present: ({ replayTime, endTime }): number => replayTime || endTime || Number.POSITIVE_INFINITY,
    isReplay: (state) => state.replayMode !== ReplayMode.NONE,
    /** It has begun and isn't over: the account trades, and there is something to save or to lose. */
    isUnderWay: ({ replayState }) => replayState === ReplayState.PLAYING || replayState === ReplayState.PAUSE,
  },

  actions: {
    async waitFor<Answer>(answer: Promise<Answer>): Promise<Answer> {
      awaitedAnswer = answer
      this.isAwaited = true
      try {
        return await answer
      } finally {
        if (awaitedAnswer === answer) this.isAwaited = false
      }
    },

    async getReplayList(): Promise<void> {
      const main = useMainStore()
      if (!main.isLogin) return
      const { uid } = main
      const before = this.replayList
      const own = ++listWanted
      const known = await askUntilAnswered({
        ask: quotesApi.getReplayList,
        isWanted: () => own === listWanted && main.uid === uid,
        isRefusal: (error) => !leavesOpen(error),
      }).catch((error) => console.warn('The service refuses the list of saved replays', error))
      if (!known) return
      // An answer on its way may not know what was saved or deleted since.
      if (this.replayList !== before) return this.getReplayList()
      // An entry that can't even be named must not cost the trader the others.
      this.replayList = known.answer.filter((saved) => saved?.stock && saved.period)
    },

    /** The newest comes first; one that was saved again keeps its place. */
    addReplayArchives({ id, stock, period, saveTime, schedule, startTime, endTime }: ReplaySummary): void {
      const summary = { id, stock, period, saveTime, schedule, startTime, endTime }
      const isSame = (known: ReplaySummary) => String(known.id) === String(id)
      this.replayList = this.replayList.some(isSame)
        ? this.replayList.map((known) => (isSame(known) ? summary : known))
        : [summary, ...this.replayList]
    },

    /** Loads the terms on which the replay's symbol traded at a time, in seconds. */
    async getSymbolData(
      { symbolId, time }: { symbolId?: string; time?: number },
      signal?: AbortSignal,
    ): Promise<Stock | undefined> {
      const { variety } = parts()
      const account = this.replayUserSetting
      const query = {
        symbolId,
        reviewMode: this.replayMode,
        commissionsCurrency: 'USD',
        depositCurrency: 'USD',
        commissions: account.commissions,
        time: time ?? (variety.replayStock.time || Math.floor(Date.now() / 1000)),
      }
      let answer: Stock
      try {
        answer = await tradeApi.getTradeSymbolInReplay(query, signal)
      } catch (error) {
        if (!isCancelled(error) && this.isReplay) showToast(t('chart.openReplayAgain'))
        throw error
      }
      // The replay may have ended meanwhile, or gone on to another symbol.
      if (!this.isReplay || String(variety.replayStock.symbolId) !== String(symbolId)) return undefined
      this.symbolSpread = answer.spreadVal ?? this.symbolSpread
      if (account.spreadsId === liveSpread) account.spreads = this.symbolSpread
      else answer.spreadVal = account.spreads
      variety.setReplayStock(
        {
          ...answer,
          time: query.time,
          isStock: false,
          spreads: account.spreads,
          ...Object.fromEntries(rates.map((rate) => [rate, answer[rate] || variety.replayStock[rate] || 1])),
        },
        false,
      )
      return answer
    },

    /** A new account with its initial fund and no orders. */
    resetReplayData(reviewId: number | string = ''): void {
      const { orders } = parts()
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
      parts().variety.setReplayStock()
      this.drillUserSetting = { ...defaultDrillAccount }
      this.replayUserSetting = { ...defaultDrillAccount }
    },

    /** The prices of the next bar; `calcForcedCloseOrder` then takes the orders along. */
    updateCurrentPrice(price: ReplayCurrentPrice): void {
      const { buy, sell, change, changeRate } = price
      parts().variety.setReplayStock({ bidPrice: buy, askPrice: sell, close: sell, change, changeRate }, false)
      this.currentPrice = price
    },

    updateAccountInfo(values: Partial<ReplayAccountSetting>): void {
      Object.assign(this.replayUserSetting, values)
    },

    /** What the trader chooses holds for the account in use, and for each next training. */
    chooseTerms(terms: Partial<ReplayAccountSetting>): void {
      Object.assign(this.drillUserSetting, terms)
      this.updateAccountInfo(terms)
    },

    /** The same for what trading costs, of which the symbol tells, too. */
    chooseCosts(costs: Partial<Pick<ReplayAccountSetting, 'spreads' | 'commissions'>>): void {
      this.chooseTerms(costs)
      parts().variety.setReplayStock(costs, false)
    },

    calculateAccount(): void {
      this.updateAccountInfo(accountFigures(parts().orders.userHoldOrderList, this.replayUserSetting.balance))
    },

    calcForcedCloseOrder(): void {
      parts().sweep()
    },
  },
})
