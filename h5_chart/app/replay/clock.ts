/** The clock of a replay: with each tick a bar is shown. The seconds since the first start go on in a pause. */
import { useReplayStore } from '../stores/replay'

type Timer = ReturnType<typeof setInterval>

export class Clock {
  private ticks: Timer | undefined
  private seconds: Timer | undefined

  constructor(private readonly tick: () => void) {}

  /** At the speed that is chosen by now. */
  run(): void {
    const replay = useReplayStore()
    this.pause()
    this.ticks = setInterval(this.tick, replay.speed)
    this.seconds ??= setInterval(() => {
      replay.duration += 1
    }, 1000)
  }

  pause(): void {
    clearInterval(this.ticks)
  }

  stop(): void {
    this.pause()
    clearInterval(this.seconds)
    this.seconds = undefined
  }
}
