/**
 * Queues the bars that a replay still has to play, and loads the next batch before they run out. Ignores responses to
 * requests from before the last `begin` or `clear`, because their bars may belong to another period, symbol or time.
 */
import type { KLinePoint } from '../../webchart/engine'
import { SubCode } from '../chart/historyLoader'
import { ApiError } from '../net/client'

/**
 * Loads a batch of bars after the time `from`. The newest bar comes first. The batch is empty if
 * there are no newer bars.
 */
type LoadBatch = (from: number, signal: AbortSignal) => Promise<readonly KLinePoint[]>

/** The next batch is requested when the queue has fewer bars than this. */
const minBars = 100
/** The delay before the first retry, in ms. Each further retry waits this much longer. */
const retryDelayStep = 50
const maxRetryDelay = 2000

const isPermanentError = (error: unknown) =>
  error instanceof ApiError && Object.values<string>(SubCode).includes(error.subCode)

/** Waits for `delay` ms. An abort ends the delay at once, because a caller may be waiting for the batch. */
const delayUnlessAborted = (delay: number, signal: AbortSignal) =>
  new Promise((resolve) => {
    setTimeout(resolve, delay)
    signal.addEventListener('abort', resolve)
  })

/** A queue with the next bars of a replay. Call `begin` first, then `takeBarAfter` for each bar that is played. */
export class BarQueue {
  /** Newest first, so the next bar to play is the last element. */
  private bars: KLinePoint[] = []
  private abortController = new AbortController()
  private pendingBatch: Promise<void> | undefined
  /** The end of the newest loaded bar, in ms. The next batch begins there. */
  private nextBatchStart = 0
  /** The end of the replay, in ms. */
  private replayEnd = 0
  private isLoadingDone = true

  constructor(private readonly loadBatch: LoadBatch) {}

  /** Whether all bars have been played, and no more will load. */
  get isExhausted(): boolean {
    return this.isLoadingDone && this.bars.length === 0
  }

  clear(): void {
    this.abortController.abort()
    this.abortController = new AbortController()
    this.pendingBatch = undefined
    this.bars = []
    this.isLoadingDone = true
  }

  /**
   * Clears the queue, and loads the first batch of the bars between `from` and `until`. The promise also resolves if
   * `begin` or `clear` is called again.
   */
  begin(from: number, until: number): Promise<void> {
    this.clear()
    Object.assign(this, { nextBatchStart: from, replayEnd: until, isLoadingDone: false })
    return this.loadNextBatch()
  }

  /**
   * Removes and returns the next bar to play. Skips the bars up to `time`, because a batch may repeat the
   * newest bar of the chart.
   */
  takeBarAfter(time: number): KLinePoint | undefined {
    let bar = this.bars.pop()
    while (bar && bar.t <= time) bar = this.bars.pop()
    return bar
  }

  /** Loads the next batch if only a few bars are left. */
  loadAhead(): void {
    if (this.bars.length < minBars) this.loadNextBatch()
  }

  private loadNextBatch(): Promise<void> {
    if (this.isLoadingDone) return Promise.resolve()
    this.pendingBatch ??= this.requestBatch(this.abortController.signal)
    return this.pendingBatch
  }

  private async requestBatch(signal: AbortSignal): Promise<void> {
    const batch = await this.loadWithRetries(signal)
    if (signal.aborted) return
    this.addBatch(batch)
    this.pendingBatch = undefined
  }

  /**
   * Repeats the request for the next batch until the service responds. The batch is empty if there are no more bars.
   */
  private async loadWithRetries(signal: AbortSignal): Promise<readonly KLinePoint[]> {
    let delay = 0
    while (!signal.aborted) {
      try {
        return await this.loadBatch(this.nextBatchStart, signal)
      } catch (error) {
        if (signal.aborted || isPermanentError(error)) return []
      }
      delay = Math.min(delay + retryDelayStep, maxRetryDelay)
      await delayUnlessAborted(delay, signal)
    }
    return []
  }

  private addBatch(batch: readonly KLinePoint[]): void {
    const barsToPlay = batch.filter(({ te }) => te <= this.replayEnd)
    const reachesReplayEnd = barsToPlay.length < batch.length
    // The newest bar comes first.
    const batchEnd = batch[0]?.te ?? this.nextBatchStart
    const hasNewerBars = batchEnd > this.nextBatchStart
    this.isLoadingDone = reachesReplayEnd || !hasNewerBars
    this.nextBatchStart = batchEnd
    this.bars = [...barsToPlay, ...this.bars]
  }
}
