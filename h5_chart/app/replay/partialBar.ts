/**
 * The newest bar after a longer period was chosen in a pause, or before the start. It ends later than the replay's present, and
 * the trader must not see how: the chart shows what has happened of it so far, and the whole bar when the replay goes on.
 */
import { type KLinePoint, webChart_GetPanelPoints } from '../../webchart/engine'
import type { KLineLoader } from '../chart/historyLoader'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { comparePeriodNames } from '../tables/periods'
import { ReplayState } from '../tables/replay'
import { changeNewestBar } from './newestBar'
import { barSoFar } from './times'

interface Held {
  readonly periodBefore: string
  /** The bars that the chart had in that period. */
  readonly parts: readonly KLinePoint[]
  whole?: KLinePoint
}

export class HeldBar {
  private held: Held | undefined

  constructor(private readonly barsSince: KLineLoader['barsSince']) {}

  /** In which period all bars were over; nothing while they are. */
  get periodBefore(): string | undefined {
    return this.held?.periodBefore
  }

  /**
   * Before a change of period: the newest bar of a longer one will be held back if the replay stands still. What counts is the
   * period of the bars on show: those of the one chosen last may still be on their way.
   */
  prepare(period: string): void {
    const panel = currentPanel()
    const { replayState } = useReplayStore()
    const standsStill = replayState === ReplayState.READY || replayState === ReplayState.PAUSE
    if (!panel || !standsStill) return
    if (comparePeriodNames(period, panel.period) <= 0) return
    this.held ??= { periodBefore: panel.period, parts: [...webChart_GetPanelPoints(panel.name)] }
  }

  /** Holds the newest bar back, now that it is on the chart. False when it is over. */
  hold(newest: KLinePoint): boolean {
    const { held } = this
    if (!held || comparePeriodNames(useChartStore().currentPeriod.name, held.periodBefore) <= 0) {
      this.release()
      return false
    }
    held.whole = { ...newest }
    this.showSoFar(held.whole, held.parts)
    return true
  }

  /** Gives the whole bar, if one was held back. */
  release(): KLinePoint | undefined {
    const whole = this.held?.whole
    this.held = undefined
    return whole
  }

  /** Its beginning may be older than the bars that the chart had: the days and hours since then follow. */
  private async showSoFar(whole: KLinePoint, parts: readonly KLinePoint[]): Promise<void> {
    const chart = useChartStore()
    const replay = useReplayStore()
    const show = (known: readonly KLinePoint[]) => changeNewestBar(barSoFar(whole, known, replay.currentPrice.sell))
    show(parts)
    const panel = currentPanel()
    const oldest = parts.at(-1)
    if (!panel || (oldest && oldest.t <= whole.t)) return
    // A page of hours alone wouldn't reach through a long month.
    const over: KLinePoint[] = []
    for (const period of ['D1', 'H1']) {
      const from = over[0]?.te ?? whole.t
      const signal = new AbortController().signal
      const bars = await this.barsSince(from, chart.getPeriodByName(period), panel, signal).catch(() => [])
      if (this.held?.whole !== whole) return
      over.unshift(...bars.filter(({ t, te }) => t >= from && te <= Number(replay.replayTime)))
    }
    if (over.length > 0) show([...parts.filter(({ t }) => t >= over[0].te), ...over])
  }
}
