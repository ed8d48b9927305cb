/** A hand on the phone's screen: gestures that go through the browser's own touch input, as a finger's do. */
import type { CDPSession, Page } from 'playwright'

interface Place {
  readonly x: number
  readonly y: number
}

/** ms between two steps: fingers report about as often as the screen shows a frame. */
const stepTime = 16

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))
const between = (from: Place, to: Place, share: number): Place => ({
  x: from.x + (to.x - from.x) * share,
  y: from.y + (to.y - from.y) * share,
})

export class Hand {
  /** What the browser hasn't confirmed yet. A finger doesn't wait for the page either. */
  private sent: Promise<unknown>[] = []

  constructor(private readonly input: Pick<CDPSession, 'send'>) {}

  static async on(page: Page): Promise<Hand> {
    return new Hand(await page.context().newCDPSession(page))
  }

  private send(type: 'touchStart' | 'touchMove' | 'touchEnd', fingers: readonly Place[]): void {
    const touchPoints = fingers.map((place, id) => ({ ...place, id }))
    this.sent.push(this.input.send('Input.dispatchTouchEvent', { type, touchPoints }))
  }

  /** The fingers come down. */
  put(...fingers: readonly Place[]): void {
    this.send('touchStart', fingers)
  }

  /** Settles once the page has had the whole touch. */
  async lift(): Promise<void> {
    this.send('touchEnd', [])
    await Promise.all(this.sent)
    this.sent = []
  }

  /** Moves each finger on a straight way, in the given time. */
  async move(from: readonly Place[], to: readonly Place[], ms: number): Promise<void> {
    const start = performance.now()
    for (let share = 0; share < 1; ) {
      await pause(stepTime)
      share = Math.min((performance.now() - start) / ms, 1)
      const places = from.map((place, i) => between(place, to[i], share))
      this.send('touchMove', places)
    }
  }

  /** One finger along these places, in the same time from each to the next. Without a rest it lifts while it moves. */
  async swipe(places: readonly Place[], ms: number, rest = 0): Promise<void> {
    this.put(places[0])
    for (let i = 1; i < places.length; i++) await this.move([places[i - 1]], [places[i]], ms)
    if (rest > 0) await pause(rest)
    await this.lift()
  }

  async tap(place: Place): Promise<void> {
    this.put(place)
    await pause(40)
    await this.lift()
  }
}
