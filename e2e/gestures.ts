/** Simulates touch gestures with the browser's touch input, so that the page handles them like those of a finger. */
import type { CDPSession, Page } from 'playwright'

interface Point {
  readonly x: number
  readonly y: number
}

/** Time between two touch events of a movement. Fingers cause about one event per frame of the screen. */
const stepMs = 16

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))
const interpolate = (from: Point, to: Point, progress: number): Point => ({
  x: from.x + (to.x - from.x) * progress,
  y: from.y + (to.y - from.y) * progress,
})

export class TouchInput {
  /**
   * Events that the browser hasn't confirmed yet. Gestures go on without waiting, because a finger doesn't
   * wait for the page either.
   */
  private pendingEvents: Promise<unknown>[] = []

  constructor(private readonly input: Pick<CDPSession, 'send'>) {}

  static async create(page: Page): Promise<TouchInput> {
    return new TouchInput(await page.context().newCDPSession(page))
  }

  private send(type: 'touchStart' | 'touchMove' | 'touchEnd', points: readonly Point[]): void {
    const touchPoints = points.map((point, id) => ({ ...point, id }))
    this.pendingEvents.push(this.input.send('Input.dispatchTouchEvent', { type, touchPoints }))
  }

  /** Puts one finger down at each of the points. */
  press(...points: readonly Point[]): void {
    this.send('touchStart', points)
  }

  /** Lifts all fingers. Resolves once the page has received the whole gesture. */
  async release(): Promise<void> {
    this.send('touchEnd', [])
    await Promise.all(this.pendingEvents)
    this.pendingEvents = []
  }

  /** Moves each finger in a straight line from its point in `from` to its point in `to`. */
  async move(from: readonly Point[], to: readonly Point[], durationMs: number): Promise<void> {
    const start = performance.now()
    for (let progress = 0; progress < 1; ) {
      await pause(stepMs)
      progress = Math.min((performance.now() - start) / durationMs, 1)
      const points = from.map((point, i) => interpolate(point, to[i], progress))
      this.send('touchMove', points)
    }
  }

  /**
   * Moves one finger along `points`, in `segmentMs` from each point to the next. The finger then rests for `holdMs`
   * before it lifts. With 0, it lifts while it moves.
   */
  async swipe(points: readonly Point[], segmentMs: number, holdMs = 0): Promise<void> {
    this.press(points[0])
    for (let i = 1; i < points.length; i++) await this.move([points[i - 1]], [points[i]], segmentMs)
    if (holdMs > 0) await pause(holdMs)
    await this.release()
  }

  async tap(point: Point): Promise<void> {
    this.press(point)
    await pause(40)
    await this.release()
  }
}
