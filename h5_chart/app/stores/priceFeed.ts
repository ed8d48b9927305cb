/**
 * Whether the price on show still counts. Ticks say so; where none can come, it is asked for every few seconds. The symbol's
 * store tells of its ticks, and takes the answers.
 */
import { defineStore } from 'pinia'
import { eventBus } from '../eventBus'
import { noAnswer } from '../net/client'
import { askUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import { tellsPrice } from '../net/TickSocket'
import type { SnapshotRecord } from '../records'
import { useReplayStore } from './replay'

/** ms between two questions for a price while no tick can come. */
const askInterval = 3000
/** ms in which a question for the price is answered. */
const patience = 4000
/**
 * ms after which the price from before a new tick connection counts as old, unless a newer one has arrived. Less would close BUY
 * after each reconnect on a slow network, and more would let it trade on an old price.
 */
const reconnectPatience = 1000
let doubt: ReturnType<typeof setTimeout> | undefined

function endDoubt(): void {
  clearTimeout(doubt)
  doubt = undefined
}

/** Until a tick or another symbol comes, or the page is hidden, every snapshot counts that isn't older than what is known. */
let snapshots = new AbortController()
let newestQuestion = {}
/** Ends the pause between two polls. */
let pollNow = () => {}
// A phone that sleeps keeps an answer back: who looks again has the price asked for anew.
document.addEventListener('visibilitychange', () => snapshots.abort())

export const usePriceFeed = defineStore('priceFeed', {
  state: () => ({
    /** No tick can come, or none has for so long that some may be missing. */
    isCutOff: false,
    /** The newest price is from before: the market may be elsewhere by now. */
    hasOldPrice: false,
  }),

  actions: {
    /** Nothing speaks against the price on show. */
    trustPrice(): void {
      this.hasOldPrice = false
      endDoubt()
    },

    /** Unless the price is told in so many ms, that on show counts as old. */
    doubtPrice(ms: number): void {
      clearTimeout(doubt)
      doubt = setTimeout(() => {
        this.hasOldPrice = true
      }, ms)
    },

    /**
     * A tick or another symbol has come: answers that are still on their way are about the price before. Only a tick makes one live again:
     * what is known of another symbol is no newer than the price that has grown old.
     */
    beginAnew(): void {
      snapshots.abort()
      endDoubt()
    },

    /**
     * Asks for the newest quote until the answer or a tick brings it. On a closed market no tick will. While the tick connection is
     * away, it goes on asking.
     */
    async askForPrice(symbol: () => string | undefined, add: (snapshot: SnapshotRecord) => void): Promise<void> {
      const symbolId = symbol()
      if (!symbolId) return
      if (snapshots.signal.aborted) snapshots = new AbortController()
      const { signal } = snapshots
      const question = {}
      newestQuestion = question
      const isNewest = () => question === newestQuestion && !useReplayStore().isReplay
      if (doubt === undefined) this.doubtPrice(patience)
      try {
        await askUntilAnswered({
          ask: async () => {
            const [snapshot] = await quotesApi.getSnapshotByIds({ symbolIdList: [symbolId] }, signal)
            if (snapshot && !signal.aborted) add(snapshot)
            if (!tellsPrice(snapshot)) throw noAnswer()
          },
          isWanted: () => isNewest() && !signal.aborted,
          // The next question follows soon anyway.
          isRefusal: () => this.isCutOff,
        })
      } catch {
        // Without an answer the price grows old.
      }
      await new Promise<void>((done) => {
        pollNow = done
        setTimeout(done, askInterval)
      })
      // Who comes back to the page asks anew.
      if (this.isCutOff && isNewest() && !document.hidden) this.askForPrice(symbol, add)
    },
  },
})

// Ticks may be missing, and the connection may break before it sends any.
eventBus.on('tick_socket_connected', () => {
  const feed = usePriceFeed()
  if (feed.isCutOff) pollNow()
  else if (doubt === undefined) feed.doubtPrice(reconnectPatience)
})
