/**
 * Requests data for a long list of time ranges in groups, one after the other. Each chart object
 * has an instance of its own.
 */
import type { _PanelParam, TimePair } from '../../webchart/engine'

interface GroupedRequest<Obj, Params, Range> {
  readonly drawObj: Obj
  /** The parameters that the page sends with each group of time ranges. */
  readonly params: Params
  readonly panelParam: _PanelParam
  /** Newest first. */
  readonly timeRanges: readonly Range[]
  /** Returns the times of a group in the unit that the service expects. Called right before the group is sent. */
  readonly fn: (group: readonly Range[]) => TimePair[]
}

export interface Group<Obj, Params, Range> {
  readonly drawObj: Obj
  readonly panelParam: _PanelParam
  readonly params: Params & {
    readonly timeRange: TimePair[]
    /** From the start of the oldest range to the end of the newest one. */
    readonly startTime: number
    readonly endTime: number
    readonly group: readonly Range[]
  }
}

export const rangesInSeconds = (ranges: readonly { readonly t: number; readonly te: number }[]): TimePair[] =>
  ranges.map(({ t, te }) => [Math.trunc(t / 1000), Math.trunc(te / 1000)])

export class GroupApiCaller {
  currentController: AbortController | null = null
  isRunning = false

  /**
   * Sends the time ranges of a request in groups, one after the other, each with a call of `apiFn`. A newer call
   * aborts the `signal` of the group that an older call is waiting for. If `apiFn` then rejects, the older call
   * ends. If `apiFn` ignores the signal, the older call continues with its next group. The promise never rejects:
   * `apiFn` must handle errors.
   */
  async callApiInGroups<Obj, Params, Range>(
    { drawObj, params, panelParam, timeRanges, fn }: GroupedRequest<Obj, Params, Range>,
    apiFn: (group: Group<Obj, Params, Range>, signal: AbortSignal) => Promise<void>,
    leng = 20,
  ): Promise<void> {
    if (this.isRunning) this.currentController?.abort()
    const controller = new AbortController()
    this.currentController = controller
    this.isRunning = true
    try {
      for (let i = 0; i < timeRanges.length; i += leng) {
        const { signal } = this.currentController
        if (signal.aborted) return
        const group = timeRanges.slice(i, i + leng)
        const timeRange = fn(group)
        const times = { startTime: timeRange[timeRange.length - 1][0], endTime: timeRange[0][1] }
        await apiFn({ drawObj, panelParam, params: { ...params, timeRange, ...times, group } }, signal)
      }
    } catch {
      // Ignores the error. The next request contains the remaining ranges, because they are still marked as missing.
    } finally {
      if (this.currentController === controller) this.isRunning = false
    }
  }

  /** Aborts all requests of this instance. */
  cancel(): void {
    this.currentController?.abort()
  }
}
