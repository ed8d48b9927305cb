/**
 * The clock of a replay. Calls a function whenever the next bar is due, at the speed that the user has chosen. Also
 * counts the seconds since the first start. The player uses this module.
 */
import { useReplayStore } from '../stores/replay'

type Timer = ReturnType<typeof setInterval>

export class Clock {
  private tickTimer: Timer | undefined
  private secondsTimer: Timer | undefined

  constructor(private readonly onTick: () => void) {}

  /** Starts to play bars at the current speed of the replay. Call again after a change of speed. */
  run(): void {
    const replay = useReplayStore()
    this.pause()
    this.tickTimer = setInterval(this.onTick, replay.barIntervalMs)
    // After a pause or a change of speed, this timer is still running.
    this.secondsTimer ??= setInterval(() => (replay.duration += 1), 1000)
  }

  /** Stops playing bars. The duration of the replay is still counted until `stop` is called. */
  pause(): void {
    clearInterval(this.tickTimer)
  }

  stop(): void {
    this.pause()
    clearInterval(this.secondsTimer)
    this.secondsTimer = undefined
  }
}
