/** The market's clock. It may start at any time and run faster than the real one, so that a test can watch an hour go by. */
export class Clock {
  private readAt = Date.now()
  /** Grows with every setting, so that whoever follows the time sees a jump for what it is. */
  settings = 0

  constructor(
    private time = Date.now(),
    public speed = 1,
  ) {}

  now = () => Math.floor(this.time + (Date.now() - this.readAt) * this.speed)

  set(time: number, speed = this.speed) {
    this.time = time
    this.speed = speed
    this.readAt = Date.now()
    this.settings++
  }
}
