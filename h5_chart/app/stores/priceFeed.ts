/**
 * Tracks whether the visible price is live or stale. Ticks keep the price live. While no ticks arrive, this store
 * requests the price every few seconds. `stores/variety.ts` reports ticks to this store, and processes the responses.
 */
import { defineStore } from 'pinia'
import { eventBus } from '../eventBus'
import { noResponseError } from '../net/client'
import { requestUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import { hasPrice } from '../net/TickSocket'
import type { SnapshotRecord } from '../records'
import { useReplayStore } from './replay'

/** Time between two requests for the price while no ticks arrive, ms. */
const pollInterval = 3000
/** If a request brings no price within this time, ms, the visible price counts as stale. */
const staleAfterRequestMs = 4000
/**
 * If no tick arrives within this time after a reconnect, ms, the price from before counts as stale. Less would disable
 * BUY after each reconnect on a slow network, and more would let the user trade at a stale price.
 */
const staleAfterReconnectMs = 1000
/**
 * A price from before a reconnect doesn't become stale until it has this age, ms. Otherwise, BUY would be disabled most
 * of the time while connections break again and again, although the price is requested every few seconds.
 */
const minStaleAge = 4000
/**
 * Time in which a new price must arrive after the user returns to the page or selects another symbol, ms. After that, the
 * old price counts as stale. Until then, the order buttons ignore taps (`orderTap.ts`).
 */
export const newPriceTimeout = 500

/**
 * Aborts the pending requests for snapshots when a tick or another symbol arrives, or when the page is hidden or shown.
 */
let snapshotController = new AbortController()
/**
 * Undefined as soon as `pollInterval` has passed since the end of the request. With `isRepeated`, another request follows
 * then.
 */
let newestRequest: { isRepeated: boolean } | undefined
// Aborts pending requests, because a phone may deliver old responses after sleep. The price is requested again when
// the page becomes visible.
document.addEventListener('visibilitychange', () => snapshotController.abort())

export const usePriceFeed = defineStore('priceFeed', {
  state: () => ({
    /**
     * Whether the tick feed has been silent for so long that ticks may be missing, for example without a connection.
     */
    isTickFeedDown: false,
    /** Whether the newest price is so old that the market may have moved since. */
    isPriceStale: false,
    /** Time of the newest price, request or reconnect, ms. */
    eventTime: 0,
    /**
     * Time of the newest price, ms. A snapshot has the time of its request, because a late response may contain a price
     * from before a reconnect. Also increases when another symbol or account makes the previous price irrelevant.
     */
    priceTime: 0,
    /** Prices from before this time are stale, ms. */
    minPriceTime: 0,
  }),

  actions: {
    /**
     * Returns the time of a new event, ms. It is always later than that of the previous event, so that their order is
     * known. Doesn't use `Date.now()`, because the phone's clock may be set back.
     */
    nextEventTime(): number {
      this.eventTime = Math.max(performance.now(), this.eventTime + 0.001)
      return this.eventTime
    },

    /** Call when a new price has arrived. */
    markPriceLive(): void {
      this.isPriceStale = false
      this.priceTime = this.nextEventTime()
    },

    /** Marks the price as stale after `ms`, unless a newer one replaces it. Later calls don't extend this time. */
    markPriceStaleAfter(ms: number): void {
      const time = this.nextEventTime()
      setTimeout(() => this.markOlderPriceStale(time), ms)
    },

    /** Marks the price as stale if it is from before `time`. Late responses from before `time` don't make it live. */
    markOlderPriceStale(time: number): void {
      this.minPriceTime = Math.max(this.minPriceTime, time)
      if (this.priceTime < this.minPriceTime) this.isPriceStale = true
    },

    /** Marks the price as stale if it is from before a reconnect. Waits until the price is `minStaleAge` old. */
    markStaleAfterReconnect(reconnectTime: number): void {
      const remainingMs = this.priceTime + minStaleAge - performance.now()
      if (this.priceTime < reconnectTime && remainingMs > 0)
        setTimeout(() => this.markStaleAfterReconnect(reconnectTime), remainingMs)
      else this.markOlderPriceStale(reconnectTime)
    },

    /**
     * Calls `addSnapshot`, which marks the price as live. Undoes this if the request is older than the latest reconnect
     * that has made prices stale.
     */
    addRequestedSnapshot(addSnapshot: () => void, requestTime: number): void {
      const previousTime = this.priceTime
      addSnapshot()
      const isNewPrice = this.priceTime !== previousTime
      if (isNewPrice) this.priceTime = Math.max(previousTime, requestTime)
      if (this.priceTime < this.minPriceTime) this.isPriceStale = true
    },

    /**
     * Aborts the requests for snapshots, because their prices are outdated, for example after a newer tick or a change
     * of the symbol. Doesn't mark the price as live, because the first price of another symbol may be stale, too.
     */
    abortSnapshots(): void {
      snapshotController.abort()
      this.priceTime = this.nextEventTime()
    },

    /**
     * If a request for the price is pending, or ended less than `pollInterval` ago, repeats it as soon as this time has
     * passed. Otherwise returns false.
     */
    repeatRecentRequest(): boolean {
      if (newestRequest) newestRequest.isRepeated = true
      return newestRequest !== undefined
    },

    /**
     * Requests the newest quote, and repeats the request until a response or a tick brings a price. On a closed market,
     * only a response does. While the tick feed is down, requests the price again every few seconds.
     */
    async requestPrice(
      getSymbolId: () => string | undefined,
      addSnapshot: (snapshot: SnapshotRecord) => void,
    ): Promise<void> {
      const symbolId = getSymbolId()
      if (!symbolId) return
      if (snapshotController.signal.aborted) snapshotController = new AbortController()
      const { signal } = snapshotController
      const request = { isRepeated: false }
      newestRequest = request
      const isNewestRequest = () => request === newestRequest
      this.markPriceStaleAfter(staleAfterRequestMs)
      try {
        await requestUntilAnswered({
          request: async () => {
            const requestTime = this.nextEventTime()
            const [snapshot] = await quotesApi.getSnapshotByIds({ symbolIdList: [symbolId] }, signal)
            if (snapshot && !signal.aborted) this.addRequestedSnapshot(() => addSnapshot(snapshot), requestTime)
            if (!hasPrice(snapshot)) throw noResponseError()
          },
          isStillNeeded: () => isNewestRequest() && !signal.aborted && !useReplayStore().isReplay,
          // While the tick feed is down, a failed request isn't repeated, because the next poll follows soon.
          isRefusal: () => this.isTickFeedDown,
        })
      } catch {
        // Without a response, the price becomes stale.
      }
      await new Promise((resolve) => setTimeout(resolve, pollInterval))
      if (!isNewestRequest()) return
      newestRequest = undefined
      // A hidden page doesn't poll. It requests the price when it becomes visible.
      if ((request.isRepeated || this.isTickFeedDown) && !document.hidden && !useReplayStore().isReplay)
        this.requestPrice(getSymbolId, addSnapshot)
    },
  },
})

// After a reconnect, the price may be outdated: ticks may be missing, and the connection may break
// again before it sends any. The price isn't requested here: if a failing service accepts each connection and
// closes it at once, all pages would request it every second. `chart/missedTicks.ts` requests it.
eventBus.on('tick_socket_connected', () => {
  const feed = usePriceFeed()
  const time = feed.nextEventTime()
  setTimeout(() => feed.markStaleAfterReconnect(time), staleAfterReconnectMs)
})
