/** The market's clock. It may start at any time and run faster than the real one, so that a test can watch an hour go by. */
export class Clock {
  private readAt = Date.now()
  /** How often the time was set: whoever follows it sees a jump for what it is. */
  jumps = 0

  constructor(
    private time = Date.now(),
    public speed = 1,
  ) {}

  now = () => Math.floor(this.time + (Date.now() - this.readAt) * this.speed)

  /** Without a time the clock goes on from where it is. */
  set(time: number | undefined, speed = this.speed) {
    if (time !== undefined) this.jumps++
    this.time = time ?? this.now()
    this.readAt = Date.now()
    this.speed = speed
  }
}
