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

  get length(): number {
    return this.bars.length
  }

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
    for (let delay = retryDelayStep; !signal.aborted; delay = Math.min(delay + retryDelayStep, maxRetryDelay)) {
      try {
        const batch = await this.loadBatch(this.nextBatchStart, signal)
        if (signal.aborted) return
        this.addBatch(batch)
        break
      } catch (error) {
        if (signal.aborted) return
        if (isPermanentError(error)) {
          this.isLoadingDone = true
          break
        }
        // Waits before the next attempt. An abort ends the delay at once, because a caller may
        // be waiting for the batch.
        await new Promise((resolve) => {
          setTimeout(resolve, delay)
          signal.addEventListener('abort', resolve)
        })
      }
    }
    if (!signal.aborted) this.pendingBatch = undefined
  }

  private addBatch(batch: readonly KLinePoint[]): void {
    const barsToPlay = batch.filter(({ te }) => te <= this.replayEnd)
    const batchEnd = batch[0]?.te ?? this.nextBatchStart
    this.isLoadingDone = barsToPlay.length < batch.length || batchEnd <= this.nextBatchStart
    this.nextBatchStart = batchEnd
    this.bars = [...barsToPlay, ...this.bars]
  }
}
