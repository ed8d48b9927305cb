/** Sends a long list of time ranges to a service in groups, one after the other. Each chart object has a caller of its own. */
import type { _PanelParam, TimePair } from '../../webchart/engine'

interface Batch<Obj, Params, Range> {
  readonly drawObj: Obj
  /** What all groups have in common. */
  readonly params: Params
  readonly panelParam: _PanelParam
  /** Newest first. */
  readonly timeRanges: readonly Range[]
  /** The times of a group as the service wants them; called as the group goes out. */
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

export const wholeSeconds = (group: readonly { readonly t: number; readonly te: number }[]): TimePair[] =>
  group.map(({ t, te }) => [Math.trunc(t / 1000), Math.trunc(te / 1000)])

export class GroupApiCaller {
  currentController: AbortController | null = null
  isRunning = false

  /**
   * Tells a batch that is still running to give up its request, then sends this one. An older batch whose request ends
   * well all the same goes on with its next group. Settles when the batch has ended; what failed is the business of `apiFn`.
   */
  async callApiInGroups<Obj, Params, Range>(
    { drawObj, params, panelParam, timeRanges, fn }: Batch<Obj, Params, Range>,
    apiFn: (group: Group<Obj, Params, Range>, signal: AbortSignal) => Promise<void>,
    leng = 20,
  ): Promise<void> {
    if (this.isRunning) this.currentController?.abort()
    const own = new AbortController()
    this.currentController = own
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
      // The ranges that are left stay due, and whoever asks next sends them.
    } finally {
      if (this.currentController === own) this.isRunning = false
    }
  }

  /** Ends every batch of this caller. */
  cancel(): void {
    this.currentController?.abort()
  }
}
