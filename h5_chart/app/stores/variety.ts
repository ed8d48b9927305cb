/**
 * The symbol on the chart. What the host, the trading service, snapshots and ticks say of it is merged into one record,
 * and every change goes on to the engine.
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
import { type ApiError, leavesOpen, noAnswer } from '../net/client'
import { pauseBefore } from '../net/persistentRequest'
import { QuoteSocket } from '../net/QuoteSocket'
import { toldIn } from '../net/responses'
import { TickSocket, tellsPrice, tickOfSnapshot, tickValuesOf } from '../net/TickSocket'
import { tradeApi } from '../net/tradeApi'
import type { Stock } from '../records'
import { omitKeys } from '../storage'
import { Adjustment } from '../tables/chartSettings'
import { marketStatusTable, StockStatus, SymbolActive } from '../tables/symbols'
import { parseTradeSessions } from '../tables/tradeSessions'
import { until } from '../waitUntil'
import { currentPanel, useChartStore } from './chart'
import { useMainStore } from './main'
import { heldTicks, Terms } from './panelData'
import { usePriceFeed } from './priceFeed'
import { useReplayStore } from './replay'
import { changeWatchlist } from './watchlist'

/** The trading service doesn't know the symbol. */
const unsupportedSymbol = 'B221021'
const quotesCrossDay = 2

/** The newest question for terms. It has an end of its own: meanwhile the trader may go on to another period. */
let question = new AbortController()

/** ms that a request may be on its way. A bar that opened meanwhile belongs into the answer: the day's volume counts it. */
const longestWay = 15_000
/** The time of a snapshot has no ms. */
const snapshotStep = 1000

/** ms between two questions for the next bar of a chart that can't begin it by itself. */
const nextBarInterval = 3000

/** A replay asks for the terms of its time, in seconds. */
interface SymbolQuery {
  readonly time?: number
}

/** What an account pays for the symbol, and what it may do with it. Without what an order's lots go by, the next one would begin at 0. */
const accountTerms = [
  'tradeRight orderRight maxVolume dispMinVolume dispMaxVolume stopsLevel matchMode fillingType expirationType',
  'commissionsConf swapStatus swapType swapLong swapShort swapCoefficient initialMargin maintenanceMargin market limit stop',
].flatMap((fields) => fields.split(' '))

/** A symbol as an undo step or a saved chart remembers it. What it cost, and how it could be traded, was true then. */
export const asRemembered = (stock: Partial<Stock>): Partial<Stock> =>
  omitKeys(stock, ['askPrice', 'bidPrice', ...accountTerms])

const isInNewestBar = (time: number) => time < (panelPointsMap[useChartStore().panelName ?? '']?.[0]?.te ?? 0)

/** What the trading service says of a symbol, as the account has it. */
export function loadTerms(symbolId: string | undefined, signal: AbortSignal): Promise<Stock | undefined> {
  const { acctId: accountId } = useMainStore()
  return tradeApi.getTradeSymbol({ symbolId, ...(accountId !== '' && { accountId }) }, signal)
}

/** A price of "0" says that there is none. */
const priceIn = (price: Stock['close']) => (Number(price) ? price : undefined)

/** A market may have one side: where a quote has no price, nobody trades. */
const sidesIn = ({ askPrice, bidPrice }: Partial<Stock>): Partial<Stock> => ({
  askPrice: priceIn(askPrice),
  bidPrice: priceIn(bidPrice),
})

const clear = (record: object, fields = Object.keys(record)) => {
  for (const key of fields) delete (record as Record<string, unknown>)[key]
}

export const useVarietyStore = defineStore('variety', {
  state: () => ({
    stock: {} as Stock,
    /** The symbol of a running replay. */
    replayStock: {} as Stock,
    /** Of the page's tabs, the one on show: the quotes, or the contract. */
    tab: 0,
  }),

  getters: {
    currentStock: (state): Stock => (useReplayStore().isReplay ? state.replayStock : state.stock),

    /** Whether the price on show is no longer live. One of the past never was. */
    isStale: (): boolean => usePriceFeed().hasOldPrice && !useReplayStore().isReplay,

    varietyStatusText: ({ stock }): string => {
      if (stock.active === SymbolActive.ENABLED && stock.stockStatus === StockStatus.LISTED) {
        const status = marketStatusTable.find(({ type }) => type === stock.tradeStatus)
        return status ? t(status.label) : '---'
      }
      return stock.stockStatus === StockStatus.DELIST ? t('chart.delisted') : '---'
    },
  },

  actions: {
    /** With `isChange` another symbol takes the place of this one; with `isTick` the newest bar follows. */
    updateStock(values: Partial<Stock>, { isTick = false, isSnapshot = false, isChange = false } = {}): void {
      if (useReplayStore().isReplay) return
      const isQuote = isTick || isSnapshot
      if (isChange) {
        const before = this.stock.symbolId
        clear(this.stock)
        // What is still to come is about the symbol before.
        usePriceFeed().beginAnew()
        const isOther = before !== values.symbolId
        const anew = { terms: Terms.awaited, nextAdjustment: undefined }
        useChartStore().leadTo(isOther ? { ...anew, spot: undefined } : anew)
        if (isOther) {
          useChartStore().notSupport = false
          // The page of a symbol begins at its name and price.
          this.tab = 0
          window.scrollTo(0, 0)
        }
      }
      const timeBefore = Number(this.stock.time) || 0
      if (isQuote && tellsPrice(values)) {
        if (isTick) usePriceFeed().beginAnew()
        usePriceFeed().trustPrice()
      }
      // Without a last price, its change is one to nothing: -100 %.
      const told = priceIn(values.close) ? values : omitKeys(values, ['close', 'change', 'changeRate'])
      Object.assign(this.stock, toldIn(told), (isQuote || isChange) && sidesIn(values))
      engine.clockLag = Math.max(engine.clockLag, (Number(values.time) || 0) - Date.now())
      // The engine reads the record on every frame: it gets the plain one.
      const stock = toRaw(this.stock)
      const { symbolId } = stock
      if (symbolId) set_webchart_stock_detail_msg({ [symbolId]: stock as StockDetail })
      const { panelData } = useChartStore()
      if (!isTick || !panelData.panelName) return
      const tick = tickValuesOf(stock)
      if (panelData.loading && this.mayHaveBars()) heldTicks.push(tick)
      if (panelData.dataCount === 0) return
      const mayAddBar = panelData.newFinish && !panelData.loading
      set_webchart_panel_newPriceData(tick, panelData.panelName, mayAddBar)
      if (mayAddBar) this.askForNextBar(timeBefore)
    },

    /** Without the symbol's trading hours a chart doesn't know when its next bar begins: the service does. */
    askForNextBar(timeBefore: number): void {
      const time = Number(this.stock.time)
      const isDue = Math.floor(time / nextBarInterval) > Math.floor(timeBefore / nextBarInterval)
      const hasNext = (currentPanel()?.x_stand_array.length ?? 0) > 1
      if (isDue && !hasNext && !isInNewestBar(time)) eventBus.emit('barsMissed')
    },

    /** Some networks never let a tick through. */
    loseTicks(): void {
      const feed = usePriceFeed()
      if (feed.isCutOff) return
      feed.isCutOff = true
      this.getSnapshotData()
    },

    /** The chart becomes one of the current symbol. A price adjustment belongs to the one before. */
    giveToChart(): void {
      const chart = useChartStore()
      const { nextAdjustment: adjustment = Adjustment.NONE } = chart.panelData
      changePanel(currentPanel(), { stock: { ...this.currentStock } as ChartStock, adjustment }, false)
      chart.notePanel()
    },

    /** The chart may still be one of the symbol before, as long as nothing was known of this one. */
    isOnChart(): boolean {
      return currentPanel()?.stock?.symbolId === this.currentStock.symbolId
    },

    /**
     * Bars stand only on a chart that has the symbol, which comes with its terms. Once those have failed, a chart that has it already goes
     * on without them.
     */
    mayHaveBars(): boolean {
      const { terms } = useChartStore().panelData
      return terms === Terms.failed ? this.isOnChart() : terms !== Terms.awaited
    },

    /** Whoever loads bars waits here until there may be some, or the chart is led elsewhere. */
    async untilBarsMayCome(): Promise<void> {
      const { panelData } = useChartStore()
      const { signal } = panelData
      if (panelData.terms === Terms.failed && !this.isOnChart()) this.getVarietyData()
      await until(() => this.mayHaveBars() || panelData.signal !== signal)
    },

    /** The time, ms, up to which the newest bars are asked for: now or a little later, and never earlier. */
    marketTime: () => Date.now() + engine.clockLag + longestWay,

    /** After a page of bars: folds in the ticks that came while it was on its way. */
    addHeldTicks(): void {
      const { panelData } = useChartStore()
      const panel = currentPanel()
      for (const values of heldTicks.splice(0)) {
        const tick = transFormTickDataToObj(values)
        const isOfChart = tick.symbolId === panel?.stock?.symbolId && Number.isFinite(tick.c)
        if (panel && panelData.newFinish && isOfChart) webChart_addNewPoint(panel, tick, values)
      }
      this.showQuote()
    },

    /** Gives the newest quote to the price lines and the legend: a page of bars has left them with its own last price. */
    showQuote(): void {
      const { panelData, panelName = '' } = useChartStore()
      if (useReplayStore().isReplay) return
      const stock = toRaw(this.stock)
      // After a cut the page may know more than the last tick. Bars of long ago know nothing of today's price.
      const isOfNewestBar = panelPointsMap[panelName]?.[0]?.c === Number(stock.close)
      if (isOfNewestBar || !panelData.newFinish) set_webchart_panel_newPriceData(tickValuesOf(stock), panelName)
    },

    setReplayStock(values?: Partial<Stock>, replace = true): void {
      if (replace) clear(this.replayStock)
      Object.assign(this.replayStock, toldIn(values ?? {}))
      const stock = toRaw(this.replayStock)
      set_webchart_stock_detail_msg(stock.symbolId ? { [stock.symbolId]: stock as StockDetail } : {}, true)
    },

    /** Until new ones come, nobody trades. Answers that are still on their way tell the old ones. */
    forgetPrices(): void {
      usePriceFeed().beginAnew()
      delete this.stock.askPrice
      delete this.stock.bidPrice
      this.updateStock({})
    },

    /** Ticks come as the trading account has them, so another account subscribes anew. */
    subscribeTicks(): void {
      const { symbolId } = this.stock
      if (symbolId) TickSocket.getInstance().sendSymbolIds(useMainStore().acctId, [symbolId])
    },

    /** Subscribes the symbol and loads what is known of it. */
    getVarietyData(): Promise<void> {
      const { symbolId } = this.stock
      this.subscribeTicks()
      if (symbolId) QuoteSocket.getInstance(useMainStore().orvToken).sendSymbolIds([symbolId])
      this.getSnapshotData()
      return this.getSymbolData()
    },

    /** Asks for the newest quote until it has come. */
    getSnapshotData(): Promise<void> {
      const feed = usePriceFeed()
      const { isCutOff } = feed
      return feed.askForPrice(
        () => this.stock.symbolId,
        (snapshot) => this.addSnapshot(tickOfSnapshot(snapshot), isCutOff),
      )
    },

    addSnapshot(tick: Tick, wasCutOff = false): void {
      if (!tellsPrice(tick)) {
        this.updateStock(tick)
        return
      }
      const { time = 0 } = tick
      const known = Number(this.stock.time) || 0
      if (time + snapshotStep <= known) return
      // Where no tick came, it moves the chart, which gets all later bars from the service.
      const isNews = wasCutOff && time > known
      const movesChart = isNews && isInNewestBar(time)
      this.updateStock(tick, { isTick: movesChart, isSnapshot: true })
      this.showQuote()
      if (isNews && !movesChart) eventBus.emit('barsMissed')
    },

    /**
     * Every account has terms and prices of its own for the symbol: on another one nobody trades by those of the one before. A replay, which
     * trades on neither, asks for them at its end.
     */
    changeAccount(isOther: boolean): void {
      if (isOther) {
        clear(this.stock, accountTerms)
        this.forgetPrices()
      }
      this.subscribeTicks()
      if (!this.stock.symbolId || useReplayStore().isReplay) return
      if (isOther) this.getSnapshotData()
      this.getSymbolData()
    },

    /** Loads the symbol's contract terms, and gives the chart its trading sessions. Those of a live one are asked for until they come. */
    async getSymbolData(params: SymbolQuery = {}): Promise<void> {
      question.abort()
      question = new AbortController()
      const { signal } = question
      const replay = useReplayStore()
      const { symbolId } = this.currentStock
      if (replay.isReplay) {
        const terms = await replay.getSymbolData({ ...params, symbolId }, signal)
        if (terms?.tradeSessions) this.setTradingSession(terms)
        return
      }
      const { panelData } = useChartStore()
      if (panelData.terms === Terms.failed) panelData.terms = Terms.awaited
      const isWanted = () => !signal.aborted && !replay.isReplay && this.stock.symbolId === symbolId
      // After an empty response, the chart goes on without the terms of this account: a later refusal must not remove the bars.
      let hadEmptyResponse = false
      for (let failures = 0; isWanted(); failures++) {
        const [outcome] = await Promise.allSettled([loadTerms(symbolId, signal)])
        if (!isWanted()) return
        if (outcome.status === 'fulfilled') {
          if (this.hearTerms(outcome.value)) return
          hadEmptyResponse ||= !outcome.value
        } else if (!hadEmptyResponse && this.hearFailure(outcome.reason)) return
        await pauseBefore(failures)
      }
    },

    /** With its terms a chart gets its symbol, and then the bars that it lacks. True when there is nothing more to ask. */
    hearTerms(answer: Stock | undefined): boolean {
      const { panelData } = useChartStore()
      if (!answer && (panelData.terms === Terms.known || panelData.terms === Terms.none)) return false
      try {
        this.takeTerms(answer)
      } catch (error) {
        // A damaged answer counts as none.
        console.error(error)
        return this.hearFailure(noAnswer())
      }
      // Bars that were refused may come with another account.
      if (panelData.terms === Terms.known && panelData.dataCount > 0) return true
      if (!this.isOnChart()) this.giveToChart()
      panelData.nextAdjustment = undefined
      panelData.terms = answer ? Terms.known : Terms.none
      eventBus.emit(panelData.dataCount > 0 ? 'barsMissed' : 'reloadChart')
      return Boolean(answer)
    },

    /** A refusal isn't asked about again, unless the chart has bars without terms. */
    hearFailure(error: ApiError): boolean {
      const chart = useChartStore()
      const { terms } = chart.panelData
      const isRefusal = !leavesOpen(error)
      // A chart that has its bars is right without an answer, which may only have been about another account's terms.
      if (terms === Terms.none || (terms !== Terms.awaited && !isRefusal)) return false
      // No page may join the bars that go.
      if (terms === Terms.known) chart.leadTo()
      Object.assign(chart.panelData, { terms: Terms.failed, hasSeed: false })
      this.showSymbolFailure(error)
      return isRefusal
    },

    /** Bars have come. Where the terms haven't, they are asked for until they do. */
    noteBars(): void {
      const { panelData } = useChartStore()
      if (panelData.terms === Terms.known || panelData.terms === Terms.none) return
      panelData.terms = Terms.none
      this.getSymbolData()
    },

    takeTerms(answer: Stock | undefined): void {
      const chart = useChartStore()
      chart.notSupport = false
      const known: Stock = { ...this.stock, ...toldIn(answer ?? {}) }
      // A damaged answer ends here. Before its first page, the chart may still have the hours of the symbol before.
      if (answer?.tradeSessions || !chart.panelData.initLoaded) this.setTradingSession(known.tradeSessions ? known : {})
      if (answer) this.updateStock({ ...answer, spreads: answer.spreadVal })
    },

    showSymbolFailure(error: ApiError): void {
      const chart = useChartStore()
      const kind = error.subCode === unsupportedSymbol ? noDataType.unsupported : noDataType.failed
      if (kind === noDataType.unsupported) chart.notSupport = true
      if (!chart.panelName) return
      // The chart may still have those of the symbol before.
      this.setTradingSession(this.stock.tradeSessions ? this.stock : {})
      webChart_ClearPointsInPanel(chart.panelName)
      webChart_ShowNoData(chart.panelName, kind)
    },

    setTradingSession({ tradeSessions = '{}', zoneId = 0, timezone, dst = false, ...rest }: Stock): void {
      const { panelName } = useChartStore()
      if (!panelName) return
      const { data, state } = parseTradeSessions(tradeSessions)
      webChartSetTradingSession(panelName, data.trade, data.pricing, getTimezoneOffset(zoneId), timezone || '', dst, [])
      if (state) {
        webchartSetOriginTradingHourByTL({ panelName, diff: rest.quotesCrossDay === quotesCrossDay, trade: data.trade })
      }
    },

    /** Adds a symbol to the user's favourites, or takes it out after a question. */
    modifyOptional(item: Pick<Stock, 'symbolId' | 'selected'>): Promise<void> {
      return changeWatchlist(item, this.stock)
    },
  },
})
