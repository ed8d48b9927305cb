/**
 * The symbol of the chart. Merges what the host, the trading service, snapshots and ticks say about the symbol into one
 * record, and passes each change to the engine.
 */
import { defineStore } from 'pinia'
import { toRaw } from 'vue'
import {
  type ChartStock,
  changePanel,
  engine,
  getTimezoneOffset,
  noDataType,
  panelPointsMap,
  type StockDetail,
  set_webchart_panel_newPriceData,
  set_webchart_stock_detail_msg,
  transFormTickDataToObj,
  webChart_addNewPoint,
  webChart_ClearPointsInPanel,
  webChart_ShowNoData,
  webChartSetTradingSession,
  webchartSetOriginTradingHourByTL,
} from '../../webchart/engine'
import { eventBus, type Tick } from '../eventBus'
import { t } from '../locales/translator'
import { type ApiError, isOutcomeUnknown, noResponseError } from '../net/client'
import { waitBeforeRetry } from '../net/persistentRequest'
import { QuoteSocket } from '../net/QuoteSocket'
import { withoutEmptyFields } from '../net/responses'
import { hasPrice, snapshotToTick, TickSocket, toTickArray } from '../net/TickSocket'
import { tradeApi } from '../net/tradeApi'
import type { Stock } from '../records'
import { omitKeys } from '../storage'
import { Adjustment } from '../tables/chartSettings'
import { PeriodUnit } from '../tables/periods'
import { marketStatusTable, StockStatus, SymbolActive } from '../tables/symbols'
import { parseTradeSessions } from '../tables/tradeSessions'
import { waitUntil } from '../waitUntil'
import { currentPanel, useChartStore } from './chart'
import { useMainStore } from './main'
import { queuedTicks, TermsState, viewTargetOf } from './panelData'
import { newPriceTimeout, usePriceFeed } from './priceFeed'
import { useReplayStore } from './replay'
import { changeWatchlist } from './watchlist'

/** Subcode of the trading service's response for a symbol that it doesn't know. */
const unsupportedSymbol = 'B221021'
const quotesCrossDay = 2

/**
 * Aborts the newest request for contract terms. `panelData.signal` isn't used for that, because the request must go on
 * when the user changes the period.
 */
let termsController = new AbortController()

/**
 * Maximum duration of a request, ms. Requests for the newest bars end this far in the future, so that the response
 * contains a bar that opens during the request. If this bar were missing, the volumes on the chart would be wrong,
 * because the volume of the day already includes the volume of the bar.
 */
const maxRequestMs = 15_000
/** If a quote is newer than a current snapshot by more than this time, ms, the time of the quote is wrong. */
const minFutureMs = 60_000
/** Precision of a snapshot's time, ms. */
const snapshotTimeStep = 1000

/** Time between two requests for the next bar, ms, if the chart doesn't know when the next bar begins. */
const nextBarPollMs = 3000

/** Ticks are late if an earlier tick has moved the chart ahead of them by more than this time, ms. */
const maxAheadMs = 5000
/** The chart reloads if all ticks are late for this time, ms. */
const maxLateTicksMs = 5000

/** Only a replay sets `time`, in seconds, to request the contract terms of that time. */
interface SymbolQuery {
  readonly time?: number
}

/**
 * Fields of a symbol that depend on the trading account: costs, rights and limits. They are removed when the
 * account changes. The minimum and the step of an order's lots aren't listed, because without them the next
 * order would start at 0 lots.
 */
const accountFields = [
  'tradeRight orderRight maxVolume dispMinVolume dispMaxVolume stopsLevel matchMode fillingType expirationType',
  'commissionsConf swapStatus swapType swapLong swapShort swapCoefficient initialMargin maintenanceMargin market limit stop',
].flatMap((fields) => fields.split(' '))

/**
 * Removes the prices and account terms of a symbol from an undo step or a saved chart, because they are out of date.
 */
export const withoutTradingData = (stock: Partial<Stock>): Partial<Stock> =>
  omitKeys(stock, ['askPrice', 'bidPrice', ...accountFields])

/** Updates `engine.clockLag`, which is the greatest lag that any quote has shown. */
function updateClockLag(quoteTime: number, previousTime: number): void {
  const lag = Math.max(quoteTime - Date.now(), 0)
  // If a quote is older than the previous one, the time of the previous one was wrong, and so was its lag.
  const isCorrection = quoteTime + snapshotTimeStep < previousTime
  engine.clockLag = isCorrection ? lag : Math.max(lag, engine.clockLag)
}

const isCoveredByBars = (time: number) => time < (panelPointsMap[useChartStore().panelName ?? '']?.[0]?.te ?? 0)

/**
 * Returns the time to which ticks have moved the chart: the start of the bar that they have opened, or the end of the slots
 * that they have skipped before a break in trading. Returns 0 if they have done neither since the newest bar was loaded.
 * Loaded bars count as correct, even if they begin after the current tick.
 */
function timeReachedByTicks(): number {
  const { panelName = '', newestBarTime } = useChartStore().panelData
  const newestBarStart = panelPointsMap[panelName]?.[0]?.t ?? 0
  // The slot of the newest bar, or the last skipped one. On a tick chart, it may begin a second after the newest bar.
  const [firstSlot] = currentPanel()?.x_stand_array ?? []
  if (firstSlot?.s > newestBarStart) return firstSlot.e
  return newestBarStart > newestBarTime ? newestBarStart : 0
}

/**
 * Returns the time at which a tick is added to the chart. Some services begin a D1 bar at midnight, although it contains the
 * trades since the market opened on the evening before. Until midnight, ticks are added at the start of this bar, because the
 * chart ignores older ones.
 */
function chartTimeOf(quoteTime: number): number {
  const chart = useChartStore()
  const { newestBarTime } = chart.panelData
  const isNewestBarInFuture = newestBarTime > Date.now() + engine.clockLag
  return isNewestBarInFuture && chart.getPeriodByName().peiod >= PeriodUnit.day ? newestBarTime : quoteTime
}

/** Loads the contract terms of a symbol for the current trading account. */
export function loadContractTerms(symbolId: string | undefined, signal: AbortSignal): Promise<Stock | undefined> {
  const { acctId: accountId } = useMainStore()
  return tradeApi.getTradeSymbol({ symbolId, ...(accountId !== '' && { accountId }) }, signal)
}

/** Returns undefined for a price of "0", which means that there is no price. */
const nonZeroPrice = (price: Stock['close']) => (Number(price) ? price : undefined)

/**
 * Returns the ask and bid prices of a quote. A missing price is undefined, so that nobody can trade at it: a market
 * may have only one of them.
 */
const askAndBidOf = ({ askPrice, bidPrice }: Partial<Stock>): Partial<Stock> => ({
  askPrice: nonZeroPrice(askPrice),
  bidPrice: nonZeroPrice(bidPrice),
})

const deleteFields = (record: object, fields = Object.keys(record)) => {
  for (const key of fields) delete (record as Record<string, unknown>)[key]
}

export const useVarietyStore = defineStore('variety', {
  state: () => ({
    stock: {} as Stock,
    /** The symbol of the current replay. */
    replayStock: {} as Stock,
    /** The selected tab of the page: 0 for the quotes, 1 for the contract. */
    tab: 0,
    /**
     * When late ticks reload the chart, ms (`performance.now()`). Undefined while ticks aren't late, and infinite once the
     * reload has begun.
     */
    reloadTime: undefined as number | undefined,
  }),

  getters: {
    currentStock: (state): Stock => (useReplayStore().isReplay ? state.replayStock : state.stock),

    /** Whether the visible price isn't live any more. Always false in a replay. */
    isPriceStale: (): boolean => usePriceFeed().isPriceStale && !useReplayStore().isReplay,

    varietyStatusText: ({ stock }): string => {
      if (stock.active === SymbolActive.ENABLED && stock.stockStatus === StockStatus.LISTED) {
        const status = marketStatusTable.find(({ type }) => type === stock.tradeStatus)
        return status ? t(status.label) : '---'
      }
      return stock.stockStatus === StockStatus.DELIST ? t('chart.delisted') : '---'
    },
  },

  actions: {
    /**
     * Merges new values into the record of the symbol. With `isChange`, the values replace the whole record, usually
     * with another symbol. With `isTick`, the newest bar is updated, too.
     */
    updateStock(
      values: Partial<Stock>,
      { isTick = false, isSnapshot = false, isChange = false, priceTime = performance.now() } = {},
    ): void {
      if (useReplayStore().isReplay) return
      const isQuote = isTick || isSnapshot
      if (isChange) {
        const previousId = this.stock.symbolId
        deleteFields(this.stock)
        usePriceFeed().discardPrice()
        // The new price comes from a list of symbols, and may be minutes old.
        if (values.symbolId) usePriceFeed().markPriceStaleAfter(newPriceTimeout)
        const isOtherSymbol = previousId !== values.symbolId
        const overrides = { contractTerms: TermsState.awaited, pendingAdjustment: undefined }
        useChartStore().resetLoading(isOtherSymbol ? { ...overrides, viewTarget: undefined } : overrides)
        if (isOtherSymbol) {
          useChartStore().notSupport = false
          // Show the top of the page, with the name and the price of the new symbol.
          this.tab = 0
          window.scrollTo(0, 0)
        }
      }
      const previousTime = Number(this.stock.time) || 0
      if (isQuote && hasPrice(values)) usePriceFeed().markPriceLive(priceTime)
      // A quote without a last price has a change of -100 %, so its price and its change are ignored.
      const validValues = nonZeroPrice(values.close) ? values : omitKeys(values, ['close', 'change', 'changeRate'])
      Object.assign(this.stock, withoutEmptyFields(validValues), (isQuote || isChange) && askAndBidOf(values))
      const quoteTime = Number(this.stock.time) || 0
      updateClockLag(quoteTime, previousTime)
      // Use the plain record, because the engine reads it in every frame.
      const stock = toRaw(this.stock)
      const { symbolId } = stock
      if (symbolId) set_webchart_stock_detail_msg({ [symbolId]: stock as StockDetail })
      const { panelData } = useChartStore()
      if (!isTick || !panelData.panelName) return
      const tick = toTickArray({ ...stock, time: chartTimeOf(quoteTime) })
      if (panelData.loading && this.isReadyForBars()) queuedTicks.push(tick)
      if (panelData.dataCount === 0) return
      const mayAddBar = panelData.newFinish && !panelData.loading
      set_webchart_panel_newPriceData(tick, panelData.panelName, mayAddBar, panelData.newFinish)
      if (mayAddBar) this.requestNextBar(previousTime)
      if (mayAddBar && quoteTime !== previousTime) this.replaceFutureBar()
    },

    /**
     * Reloads the chart if a tick with a wrong time has moved it ahead. The chart would otherwise ignore all ticks until
     * the wrong time, or open no bars for them.
     */
    replaceFutureBar(): void {
      const { panelData } = useChartStore()
      const isTickLate = Number(this.stock.time) + maxAheadMs < timeReachedByTicks()
      if (!isTickLate) {
        this.reloadTime = undefined
        return
      }
      const now = performance.now()
      this.reloadTime ??= now + maxLateTicksMs
      // While the user is looking at older bars, a reload would keep the newest bar.
      if (now < this.reloadTime || viewTargetOf(panelData)) return
      // The listener repeats failed requests.
      this.reloadTime = Number.POSITIVE_INFINITY
      eventBus.emit('reloadChart')
    },

    /** Requests the next bar if the chart doesn't know when that begins, because it has no trading hours. */
    requestNextBar(previousQuoteTime: number): void {
      const quoteTime = Number(this.stock.time)
      const isDue = Math.floor(quoteTime / nextBarPollMs) > Math.floor(previousQuoteTime / nextBarPollMs)
      const hasNextSlot = (currentPanel()?.x_stand_array.length ?? 0) > 1
      if (isDue && !hasNextSlot && !isCoveredByBars(quoteTime)) eventBus.emit('barsMissed')
    },

    /** Requests the price every few seconds. Call when no ticks arrive, because some networks block them. */
    startPricePolling(): void {
      const feed = usePriceFeed()
      if (feed.isTickFeedDown) return
      feed.isTickFeedDown = true
      this.getSnapshotData()
    },

    /**
     * Sets the current symbol on the panel of the chart. Applies the price adjustment that was chosen for this symbol,
     * and removes that of the previous one.
     */
    applySymbolToChart(): void {
      const chart = useChartStore()
      const { pendingAdjustment: adjustment = Adjustment.NONE } = chart.panelData
      changePanel(currentPanel(), { stock: { ...this.currentStock } as ChartStock, adjustment }, false)
      chart.notifyPanelChange()
    },

    /**
     * Whether the chart has the current symbol. The chart keeps the previous symbol until the terms of the
     * current one have been loaded.
     */
    isSymbolOnChart(): boolean {
      return currentPanel()?.stock?.symbolId === this.currentStock.symbolId
    },

    /**
     * Whether bars can be added to the chart. While the contract terms of a new symbol are loading, bars have to wait,
     * because the chart may still have the previous symbol. If the terms couldn't be loaded, bars can only be added if
     * the chart already has the current symbol.
     */
    isReadyForBars(): boolean {
      const { contractTerms } = useChartStore().panelData
      return contractTerms === TermsState.failed ? this.isSymbolOnChart() : contractTerms !== TermsState.awaited
    },

    /**
     * Waits until bars can be added to the chart. Call before requesting bars. Returns early if the chart needs
     * other bars by then, for example those of another symbol. If the contract terms of a new symbol couldn't be
     * loaded, requests them again.
     */
    async waitUntilReadyForBars(): Promise<void> {
      const { panelData } = useChartStore()
      const { signal } = panelData
      if (panelData.contractTerms === TermsState.failed && !this.isSymbolOnChart()) this.getVarietyData()
      await waitUntil(() => this.isReadyForBars() || panelData.signal !== signal)
    },

    /**
     * Returns the time up to which the newest bars are requested, ms. It is slightly in the future, as
     * explained at `maxRequestMs`.
     */
    maxRequestTime: () => Date.now() + engine.clockLag + maxRequestMs,

    /** Adds the ticks that arrived while a batch of bars was loading. Call after each batch. */
    addQueuedTicks(): void {
      const { panelData } = useChartStore()
      const panel = currentPanel()
      // Late ticks may reload the chart again now, because a queued tick may have a wrong time, too.
      if (this.reloadTime === Number.POSITIVE_INFINITY && panelData.dataCount > 0) this.reloadTime = undefined
      for (const tickValues of queuedTicks.splice(0)) {
        const tick = transFormTickDataToObj(tickValues)
        const isForChart = tick.symbolId === panel?.stock?.symbolId && Number.isFinite(tick.c)
        if (panel && panelData.newFinish && isForChart) webChart_addNewPoint(panel, tick, tickValues)
      }
      this.showQuote()
    },

    /**
     * Shows the newest quote in the price lines and the legend. Call after adding a batch of bars, because the batch
     * has set them to its own last price.
     */
    showQuote(): void {
      const { panelData, panelName = '' } = useChartStore()
      if (useReplayStore().isReplay) return
      const stock = toRaw(this.stock)
      const newestBar = panelPointsMap[panelName]?.[0]
      // If the newest bar and the quote have different prices, the bar may be newer, so its price stays, unless the
      // quote is from the break after the bar. A chart that only shows old bars always needs the quote, because its
      // bars don't have the current price.
      const matchesNewestBar = newestBar?.c === Number(stock.close)
      const isInBreak = Number(stock.time) >= newestBar?.te
      const hasNewestBars = panelData.newFinish && panelData.dataCount > 0
      if (matchesNewestBar || isInBreak || !panelData.newFinish)
        set_webchart_panel_newPriceData(toTickArray(stock), panelName, false, hasNewestBars)
    },

    setReplayStock(values?: Partial<Stock>, replace = true): void {
      if (replace) deleteFields(this.replayStock)
      Object.assign(this.replayStock, withoutEmptyFields(values ?? {}))
      const stock = toRaw(this.replayStock)
      set_webchart_stock_detail_msg(stock.symbolId ? { [stock.symbolId]: stock as StockDetail } : {}, true)
    },

    /**
     * Removes the bid and ask prices, so that nobody can trade until new ones arrive. Ignores pending snapshots,
     * because these have the old prices.
     */
    clearPrices(): void {
      usePriceFeed().discardPrice()
      delete this.stock.askPrice
      delete this.stock.bidPrice
      this.updateStock({})
    },

    /**
     * Subscribes to the ticks of the symbol. Call again for another trading account, because
     * ticks depend on the account.
     */
    subscribeTicks(): void {
      const { symbolId } = this.stock
      if (symbolId) TickSocket.getInstance().sendSymbolIds(useMainStore().acctId, [symbolId])
    },

    /** Subscribes to the pushes for the symbol, and loads its quote and its terms. */
    getVarietyData(): Promise<void> {
      const { symbolId } = this.stock
      this.subscribeTicks()
      if (symbolId) QuoteSocket.getInstance(useMainStore().orvToken).sendSymbolIds([symbolId])
      this.getSnapshotData()
      return this.getSymbolData()
    },

    /** Requests the newest quote, and repeats failed requests. */
    getSnapshotData(): Promise<void> {
      const feed = usePriceFeed()
      const { isTickFeedDown: replacesTick } = feed
      return feed.requestPrice(
        () => this.stock.symbolId,
        (snapshot, requestTime) => this.addSnapshot(snapshotToTick(snapshot), replacesTick, requestTime),
      )
    },

    addSnapshot(tick: Tick, replacesTick = false, requestTime = performance.now()): void {
      if (!hasPrice(tick)) {
        this.updateStock(tick)
        return
      }
      const { time = 0 } = tick
      const currentTime = Number(this.stock.time) || 0
      const isOutdated = time + snapshotTimeStep <= currentTime
      // If a snapshot is current by the phone's clock, but much older than the quote, the time of the quote is wrong.
      const isQuoteFromFuture = time + minFutureMs < currentTime && Math.abs(Date.now() - time) < maxRequestMs
      if (isOutdated && !isQuoteFromFuture) return
      // While the tick feed is down, snapshots replace the ticks: they update the newest bar. Later bars are
      // loaded from the service.
      const isNewer = replacesTick && time > currentTime
      const updatesBar = isNewer && isCoveredByBars(time)
      this.updateStock(tick, { isTick: updatesBar, isSnapshot: true, priceTime: requestTime })
      this.showQuote()
      if (isNewer && !updatesBar) eventBus.emit('barsMissed')
    },

    /**
     * Loads the terms of the symbol for the current trading account. With `isOtherAccount`, also replaces the
     * prices, so that nobody trades by those of the previous account. During a replay, terms and prices
     * aren't loaded before its end.
     */
    changeAccount(isOtherAccount: boolean): void {
      if (isOtherAccount) {
        deleteFields(this.stock, accountFields)
        this.clearPrices()
      }
      this.subscribeTicks()
      if (!this.stock.symbolId || useReplayStore().isReplay) return
      if (isOtherAccount) this.getSnapshotData()
      this.getSymbolData()
    },

    /**
     * Loads the contract terms of the current symbol, and sets the trading sessions of the chart. Repeats failed
     * requests, except in a replay or if `handleTermsFailure` returns true.
     */
    async getSymbolData(query: SymbolQuery = {}): Promise<void> {
      termsController.abort()
      termsController = new AbortController()
      const { signal } = termsController
      const replay = useReplayStore()
      const { symbolId } = this.currentStock
      if (replay.isReplay) {
        const terms = await replay.getSymbolData({ ...query, symbolId }, signal)
        if (terms?.tradeSessions) this.setTradingSession(terms)
        return
      }
      const { panelData } = useChartStore()
      if (panelData.contractTerms === TermsState.failed) panelData.contractTerms = TermsState.awaited
      const isCurrentRequest = () => !signal.aborted && !replay.isReplay && this.stock.symbolId === symbolId
      // After an empty response, the chart continues without the contract terms of this account, and keeps its bars
      // even if the service refuses a later request, unless the account can't have the symbol.
      let hadEmptyResponse = false
      for (let failureCount = 0; isCurrentRequest(); failureCount++) {
        const [outcome] = await Promise.allSettled([loadContractTerms(symbolId, signal)])
        if (!isCurrentRequest()) return
        if (outcome.status === 'fulfilled') {
          if (this.applyTerms(outcome.value)) return
          hadEmptyResponse ||= !outcome.value
        } else if (this.handleTermsFailure(outcome.reason, hadEmptyResponse)) return
        await waitBeforeRetry(failureCount)
      }
    },

    /**
     * Applies the response with the contract terms: sets the symbol on the chart, and loads missing bars. Returns false
     * if the terms must be requested again.
     */
    applyTerms(response: Stock | undefined): boolean {
      const { panelData } = useChartStore()
      if (
        !response &&
        (panelData.contractTerms === TermsState.known || panelData.contractTerms === TermsState.optional)
      )
        return false
      try {
        this.mergeTerms(response)
      } catch (error) {
        // Treats a damaged response like a missing one.
        console.error(error)
        return this.handleTermsFailure(noResponseError())
      }
      // A chart without bars requests them again below, because bars that were refused for one account may be
      // available for another one.
      if (panelData.contractTerms === TermsState.known && panelData.dataCount > 0) return true
      if (!this.isSymbolOnChart()) this.applySymbolToChart()
      panelData.pendingAdjustment = undefined
      panelData.contractTerms = response ? TermsState.known : TermsState.optional
      eventBus.emit(panelData.dataCount > 0 ? 'barsMissed' : 'reloadChart')
      return Boolean(response)
    },

    /**
     * Handles a failed request for the contract terms. Returns false if the terms must be requested again: because the
     * service hasn't refused the request, or because the chart already works without the terms (`isOptional`).
     */
    handleTermsFailure(error: ApiError, isOptional = false): boolean {
      const chart = useChartStore()
      const { contractTerms } = chart.panelData
      const isRefusal = !isOutcomeUnknown(error)
      // Keeps the bars that the chart already has. They may still be valid, because the terms are also requested again
      // after a change of the account.
      const keepsBars =
        isOptional || contractTerms === TermsState.optional || (contractTerms !== TermsState.awaited && !isRefusal)
      // The user must learn once that the account can't have the symbol. If the user then loads bars anyway, they stay.
      const isNewlyUnsupported = error.subCode === unsupportedSymbol && !chart.notSupport
      if (keepsBars && !isNewlyUnsupported) return false
      // The bars are removed below, so a pending batch must not be added afterwards.
      if (contractTerms === TermsState.optional || contractTerms === TermsState.known) chart.resetLoading()
      Object.assign(chart.panelData, { contractTerms: TermsState.failed, hasHostBars: false })
      this.showSymbolFailure(error)
      return isRefusal
    },

    /** Call when bars have been loaded. Requests the terms if the chart doesn't have them yet. */
    requestMissingTerms(): void {
      const { panelData } = useChartStore()
      if (panelData.contractTerms === TermsState.known || panelData.contractTerms === TermsState.optional) return
      panelData.contractTerms = TermsState.optional
      this.getSymbolData()
    },

    /** Merges the terms into the record of the symbol, and sets the trading sessions of the chart. */
    mergeTerms(response: Stock | undefined): void {
      const chart = useChartStore()
      chart.notSupport = false
      const stock: Stock = { ...this.stock, ...withoutEmptyFields(response ?? {}) }
      // Before the first batch of bars, sets the sessions even if the response has none, because the chart may still
      // have those of the previous symbol. `setTradingSession` throws if the response is damaged.
      if (response?.tradeSessions || !chart.panelData.initLoaded)
        this.setTradingSession(stock.tradeSessions ? stock : {})
      if (response) this.updateStock({ ...response, spreads: response.spreadVal })
    },

    /** Shows on the chart that the symbol can't be loaded, instead of its bars. */
    showSymbolFailure(error: ApiError): void {
      const chart = useChartStore()
      const reason = error.subCode === unsupportedSymbol ? noDataType.unsupported : noDataType.failed
      if (reason === noDataType.unsupported) chart.notSupport = true
      if (!chart.panelName) return
      // The chart may still have the trading sessions of the previous symbol.
      this.setTradingSession(this.stock.tradeSessions ? this.stock : {})
      webChart_ClearPointsInPanel(chart.panelName)
      webChart_ShowNoData(chart.panelName, reason)
    },

    setTradingSession({ tradeSessions = '{}', zoneId = 0, timezone, dst = false, ...rest }: Stock): void {
      const { panelName } = useChartStore()
      if (!panelName) return
      const { data: week, state: crossesMidnight } = parseTradeSessions(tradeSessions)
      webChartSetTradingSession(panelName, week.trade, week.pricing, getTimezoneOffset(zoneId), timezone || '', dst, [])
      if (crossesMidnight) {
        webchartSetOriginTradingHourByTL({
          panelName,
          diff: rest.quotesCrossDay === quotesCrossDay,
          trade: week.trade,
        })
      }
    },

    /** Adds a symbol to the user's watchlist, or removes it after a confirmation. */
    modifyOptional(item: Pick<Stock, 'symbolId' | 'selected'>): Promise<void> {
      return changeWatchlist(item, this.stock)
    },
  },
})
