/**
 * The bars that a replay still has to play. They are fetched by the page as they are used up. What was asked for before the
 * last `begin` or `clear` never gets in: it would be of another period, another symbol, or of the future.
 */
import type { KLinePoint } from '../../webchart/engine'
import { SubCode } from '../chart/historyLoader'
import { ApiError } from '../net/client'

/** The bars after a time, newest first; none when the market has no newer ones. */
type LoadPage = (from: number, signal: AbortSignal) => Promise<readonly KLinePoint[]>

/** A page is asked for when fewer bars than this are left. */
const fewBars = 100
/** ms before the first try after a failure. Each further one waits for as much longer. */
const retryStep = 50
const longestRetry = 2000

const isFinal = (error: unknown) => error instanceof ApiError && Object.values<string>(SubCode).includes(error.subCode)

export class BarQueue {
  /** Newest first: the next one to play is the last. */
  private bars: KLinePoint[] = []
  private run = new AbortController()
  private filling: Promise<void> | undefined
  /** Where the next page begins, and where the replay ends, ms. */
  private from = 0
  private until = 0
  private hasAll = true

  constructor(private readonly loadPage: LoadPage) {}

  get length(): number {
    return this.bars.length
  }

  /** Every bar has been taken, and none will follow. */
  get isPlayedOut(): boolean {
    return this.hasAll && this.bars.length === 0
  }

  clear(): void {
    this.run.abort()
    this.run = new AbortController()
    this.filling = undefined
    this.bars = []
    this.hasAll = true
  }

  /** Starts anew with the bars after a time. Settles with the first page, or when something else has begun. */
  begin(from: number, until: number): Promise<void> {
    this.clear()
    Object.assign(this, { from, until, hasAll: false })
    return this.fill()
  }

  /** The next bar after the newest one on the chart, which a page may bring once more. */
  take(newestTime: number): KLinePoint | undefined {
    let bar = this.bars.pop()
    while (bar && bar.t <= newestTime) bar = this.bars.pop()
    return bar
  }

  /** Keeps enough bars at hand. */
  fillInTime(): void {
    if (this.bars.length < fewBars) this.fill()
  }

  private fill(): Promise<void> {
    if (this.hasAll) return Promise.resolve()
    this.filling ??= this.fetchPage(this.run.signal)
    return this.filling
  }

  private async fetchPage(signal: AbortSignal): Promise<void> {
    for (let wait = retryStep; !signal.aborted; wait = Math.min(wait + retryStep, longestRetry)) {
      try {
        const page = await this.loadPage(this.from, signal)
        if (signal.aborted) return
        this.add(page)
        break
      } catch (error) {
        if (signal.aborted) return
        if (isFinal(error)) {
          this.hasAll = true
          break
        }
        // Whoever has begun anew doesn't wait for this.
        await new Promise((again) => {
          setTimeout(again, wait)
          signal.addEventListener('abort', again)
        })
      }
    }
    if (!signal.aborted) this.filling = undefined
  }

  private add(page: readonly KLinePoint[]): void {
    const wanted = page.filter(({ te }) => te <= this.until)
    const end = page[0]?.te ?? this.from
    this.hasAll = wanted.length < page.length || end <= this.from
    this.from = end
    this.bars = [...wanted, ...this.bars]
  }
}
