/**
 * The clock of the mock market. It can start at any time and run faster than the real clock, so that a test can
 * simulate an hour in seconds.
 */
export class Clock {
  private baseRealTime = Date.now()
  /** How often the time was set. If this number has changed since the last call of `now`, the clock has jumped. */
  jumpCount = 0

  constructor(
    private baseTime = Date.now(),
    public speed = 1,
  ) {}

  now = () => Math.floor(this.baseTime + (Date.now() - this.baseRealTime) * this.speed)

  /** Sets the time and the speed. Without a `time`, the clock continues from its current time. */
  set(time: number | undefined, speed = this.speed) {
    if (time !== undefined) this.jumpCount++
    this.baseTime = time ?? this.now()
    this.baseRealTime = Date.now()
    this.speed = speed
  }
}
