/**
 * Tracks whether the visible price is live or stale. `stores/variety.ts` reports ticks to this store, and processes the
 * responses.
 *
 * After a change of the symbol, or if the page was hidden, the price is stale if no new one arrives within half a second.
 * After a request or a reconnect, it is stale if no new one arrives in time and it is more than four seconds old. The price
 * is requested after a change of the symbol, a reconnect and the user's return to the page, and every three seconds while no
 * ticks arrive.
 */
import { defineStore } from 'pinia'
import { eventBus } from '../eventBus'
import { noResponseError } from '../net/client'
import { requestUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import { hasPrice } from '../net/TickSocket'
import type { SnapshotRecord } from '../records'
import { useReplayStore } from './replay'

/** Time between two requests for the price while no ticks arrive, or while connections break again and again, ms. */
const pollInterval = 3000
/** If a request brings no price within this time, ms, the visible price counts as stale. */
const staleAfterRequestMs = 4000
/**
 * If no new price arrives within this time after a reconnect, ms, the price from before counts as stale as soon as it is
 * `minStaleAge` old. Less would disable BUY after reconnects on a slow network, and more would let the user trade at a
 * stale price.
 */
const staleAfterReconnectMs = 1000
/**
 * A price doesn't count as stale before it has this age, ms, unless it was discarded. Otherwise, BUY would be disabled
 * most of the time while connections break again and again, although the price is requested every few seconds.
 */
const minStaleAge = 4000
/**
 * While tick connections keep breaking, failed requests are repeated only until the price has this age, or was discarded this
 * long ago, ms. Each new connection requests the price anyway, so repeated requests would double the load on a failing service.
 */
const maxRetryAge = 10_000
/**
 * Time in which a new price must arrive after the user returns to the page or selects another symbol, ms. After that, the
 * old price counts as stale. Until then, the order buttons ignore taps (`orderTap.ts`).
 */
export const newPriceTimeout = 500

/** Aborts the pending requests for snapshots when the symbol changes, or when the page is hidden or shown. */
let snapshotController = new AbortController()
/** When the price was last requested, ms (`performance.now()`). */
let lastRequestTime = Number.NEGATIVE_INFINITY
let nextRequestTimer: ReturnType<typeof setTimeout> | undefined
/** How often the price was discarded. */
let discardCount = 0
/** When the price was last discarded, ms (`performance.now()`). */
let discardTime = 0

/** Calls `callback` after `ms`, unless the price is discarded before. */
function callUnlessDiscarded(callback: () => void, ms: number): void {
  const count = discardCount
  setTimeout(() => {
    if (count === discardCount) callback()
  }, ms)
}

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
    /**
     * When the newest price arrived, ms (`performance.now()`). For a snapshot, this is the time of its request, because a
     * late response contains an old price. Minus infinity after the price was discarded.
     */
    priceTime: Number.NEGATIVE_INFINITY,
    /** Prices from before this time may be outdated, ms. */
    minPriceTime: 0,
  }),

  actions: {
    /** Call when a new price has arrived. For a snapshot, pass the time of its request. */
    markPriceLive(priceTime = performance.now()): void {
      this.priceTime = priceTime
      this.updateStaleState()
    },

    /** Marks the price as stale after `ms`, unless a newer one replaces it. Later calls don't extend this time. */
    markPriceStaleAfter(ms: number): void {
      const time = performance.now()
      callUnlessDiscarded(() => {
        this.minPriceTime = Math.max(this.minPriceTime, time)
        this.updateStaleState()
      }, ms)
    },

    /** Marks the price as stale if it may be outdated. Waits until it is `minStaleAge` old. */
    updateStaleState(): void {
      const remainingMs = this.priceTime + minStaleAge - performance.now()
      const mayBeOutdated = this.priceTime < this.minPriceTime
      this.isPriceStale = mayBeOutdated && remainingMs <= 0
      if (mayBeOutdated && remainingMs > 0) callUnlessDiscarded(() => this.updateStaleState(), remainingMs)
    },

    /**
     * Call if the price no longer counts, for example because it belongs to another symbol. Ignores pending snapshots, and
     * earlier calls of `markPriceStaleAfter`. Doesn't mark the price as live, because the first price of another symbol may
     * be stale, too.
     */
    discardPrice(): void {
      snapshotController.abort()
      discardCount++
      discardTime = performance.now()
      this.priceTime = Number.NEGATIVE_INFINITY
    },

    /**
     * Calls `request` as soon as `pollInterval` has passed since the last request for the price. Replaces the `request` of
     * an earlier call that is still waiting.
     */
    requestWhenDue(request: () => void): void {
      clearTimeout(nextRequestTimer)
      nextRequestTimer = setTimeout(request, lastRequestTime + pollInterval - performance.now())
    },

    /**
     * Requests the newest quote, and repeats the request until a response or a tick brings a price. On a closed market,
     * only a response does. While the tick feed is down, requests the price again every few seconds.
     */
    async requestPrice(
      getSymbolId: () => string | undefined,
      addSnapshot: (snapshot: SnapshotRecord, requestTime: number) => void,
    ): Promise<void> {
      const symbolId = getSymbolId()
      if (!symbolId) return
      if (snapshotController.signal.aborted) snapshotController = new AbortController()
      const { signal } = snapshotController
      const startTime = performance.now()
      lastRequestTime = startTime
      this.markPriceStaleAfter(staleAfterRequestMs)
      this.requestWhenDue(() => {
        // A hidden page doesn't poll. It requests the price when it becomes visible.
        if (this.isTickFeedDown && !document.hidden && !useReplayStore().isReplay)
          this.requestPrice(getSymbolId, addSnapshot)
      })
      const pollTimer = nextRequestTimer
      /** Whether a new tick connection has replaced the poll by a request of its own. */
      const isPollReplaced = () => nextRequestTimer !== pollTimer
      const isPriceOld = () => performance.now() - Math.max(this.priceTime, discardTime) > maxRetryAge
      try {
        await requestUntilAnswered({
          request: async () => {
            const requestTime = performance.now()
            const [snapshot] = await quotesApi.getSnapshotByIds({ symbolIdList: [symbolId] }, signal)
            const isOutdated = signal.aborted || requestTime < this.priceTime
            if (snapshot && !isOutdated) addSnapshot(snapshot, requestTime)
            if (!hasPrice(snapshot)) throw noResponseError()
          },
          isStillNeeded: () =>
            startTime === lastRequestTime &&
            this.priceTime < startTime &&
            !signal.aborted &&
            !useReplayStore().isReplay &&
            !(isPollReplaced() && isPriceOld()),
          // While the tick feed is down, a failed request isn't repeated, because the next poll follows soon.
          isRefusal: () => this.isTickFeedDown,
        })
      } catch {
        // Without a response, the price becomes stale.
      }
    },
  },
})

// After a reconnect, the price may be outdated: ticks may be missing, and the connection may break
// again before it sends any. The price isn't requested here: if a failing service accepts each connection and
// closes it at once, all pages would request it every second. `chart/missedTicks.ts` requests it.
eventBus.on('tick_socket_connected', () => usePriceFeed().markPriceStaleAfter(staleAfterReconnectMs))
