/** Refreshes what is computed by the services: every profile on the page asks in the same second of a minute. */
import type { _PanelParam } from './records'

/** Runs `fn` at once and then at second 02 of every following minute. */
export class MinuteTimer {
  timer: ReturnType<typeof setTimeout> | null = null

  /** Replaces what was scheduled before. `first` is true for the immediate run alone. */
  scheduleAtMinute02<Obj, Options extends object>(
    fn: (obj: Obj, panel: _PanelParam, options: Options & { first: boolean }) => void,
    obj: Obj,
    panel: _PanelParam,
    options: Options = {} as Options,
  ): void {
    fn(obj, panel, { ...options, first: true })
    this.stop()
    this.arm(() => fn(obj, panel, { ...options, first: false }))
  }

  stop(): void {
    if (this.timer !== null) clearTimeout(this.timer)
    this.timer = null
  }

  private arm(run: () => void): void {
    const now = new Date()
    const delay = (62 - now.getSeconds()) * 1000 - now.getMilliseconds()
    const timer = setTimeout(() => {
      run()
      // The run may have stopped this timer or scheduled anew.
      if (this.timer === timer) this.arm(run)
    }, delay)
    this.timer = timer
  }
}
