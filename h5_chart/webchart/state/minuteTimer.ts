/** Refreshes data from the services once a minute, always in the same second. */
import type { _PanelParam } from './records'

/** Calls a function at second 2 of every minute. */
export class MinuteTimer {
  timer: ReturnType<typeof setTimeout> | null = null

  /**
   * Calls `fn` at once with `first: true`, then at second 2 of every following minute with `first: false`.
   * Replaces the previous schedule.
   */
  scheduleAtMinute02<Obj, Options extends object>(
    fn: (obj: Obj, panel: _PanelParam, options: Options & { first: boolean }) => void,
    obj: Obj,
    panel: _PanelParam,
    options: Options = {} as Options,
  ): void {
    fn(obj, panel, { ...options, first: true })
    this.stop()
    this.scheduleNext(() => fn(obj, panel, { ...options, first: false }))
  }

  stop(): void {
    if (this.timer !== null) clearTimeout(this.timer)
    this.timer = null
  }

  private scheduleNext(run: () => void): void {
    const now = new Date()
    // Until second 2 of the next minute.
    const delay = (62 - now.getSeconds()) * 1000 - now.getMilliseconds()
    const timer = setTimeout(() => {
      run()
      // `run` may have stopped this timer or scheduled a new one.
      if (this.timer === timer) this.scheduleNext(run)
    }, delay)
    this.timer = timer
  }
}
