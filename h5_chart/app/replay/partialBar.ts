/**
 * Shows only a part of the newest bar if that bar ends after the replay time. This happens when the user changes to a
 * longer period in a pause or before the start. The chart shows the bar as it was at the replay time, and the complete
 * bar when the replay continues.
 */
import { type KLinePoint, webChart_GetPanelPoints } from '../../webchart/engine'
import type { KLineLoader } from '../chart/historyLoader'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { comparePeriodNames } from '../tables/periods'
import { ReplayState } from '../tables/replay'
import { replaceNewestBar } from './newestBar'
import { truncateBar } from './times'

/** A change to a longer period, after which the chart shows only a part of the newest bar. */
interface PeriodSwitch {
  readonly shorterPeriod: string
  /** The bars that the chart had before the change to the longer period. */
  readonly shorterBars: readonly KLinePoint[]
  /** The whole newest bar. Set while the chart shows only its part up to the replay time. */
  completeBar?: KLinePoint
}

export class PartialBar {
  private periodSwitch: PeriodSwitch | undefined

  constructor(private readonly loadBarsSince: KLineLoader['loadBarsSince']) {}

  /**
   * The period that the chart had before the user changed to a longer one. Kept until the chart shows
   * the whole newest bar again.
   */
  get shorterPeriod(): string | undefined {
    return this.periodSwitch?.shorterPeriod
  }

  /**
   * Call before the chart changes to `period`. If `period` is longer than the previous one, and the replay is paused or
   * ready to start, `truncateIfNeeded` will cut the newest bar at the replay time.
   */
  preparePeriodSwitch(period: string): void {
    const panel = currentPanel()
    const { replayState } = useReplayStore()
    const isReadyOrPaused = replayState === ReplayState.READY || replayState === ReplayState.PAUSE
    if (!panel || !isReadyOrPaused) return
    // Compares with the period of the visible bars. The bars of the period that was chosen last may still be loading.
    if (comparePeriodNames(period, panel.period) <= 0) return
    this.periodSwitch ??= { shorterPeriod: panel.period, shorterBars: [...webChart_GetPanelPoints(panel.name)] }
  }

  /** Shows the newest bar only up to the replay time. Returns false if the bar is complete. */
  truncateIfNeeded(newestBar: KLinePoint): boolean {
    const { periodSwitch } = this
    if (!periodSwitch || comparePeriodNames(useChartStore().currentPeriod.name, periodSwitch.shorterPeriod) <= 0) {
      this.endPeriodSwitch()
      return false
    }
    periodSwitch.completeBar = { ...newestBar }
    this.showPartialBar(periodSwitch.completeBar, periodSwitch.shorterBars)
    return true
  }

  /**
   * Stops cutting the newest bar at the replay time. Returns the whole bar if the chart still shows only a part of it.
   */
  endPeriodSwitch(): KLinePoint | undefined {
    const completeBar = this.periodSwitch?.completeBar
    this.periodSwitch = undefined
    return completeBar
  }

  /**
   * Shows the part of a bar up to the replay time, calculated from the bars of the shorter period. If these don't reach
   * back to the start of `completeBar`, also loads daily and hourly bars for the missing part.
   */
  private async showPartialBar(completeBar: KLinePoint, shorterBars: readonly KLinePoint[]): Promise<void> {
    const chart = useChartStore()
    const replay = useReplayStore()
    const updateNewestBar = (bars: readonly KLinePoint[]) =>
      replaceNewestBar(truncateBar(completeBar, bars, replay.currentPrice.sell))
    updateNewestBar(shorterBars)

    const panel = currentPanel()
    const oldestBar = shorterBars.at(-1)
    const reachesBack = oldestBar && oldestBar.t <= completeBar.t
    if (!panel || reachesBack) return

    const { signal } = new AbortController()
    const loadedBars: KLinePoint[] = []
    let from = completeBar.t
    // Loads daily bars first, because one batch of hourly bars may not cover a month.
    for (const period of ['D1', 'H1']) {
      const bars = await this.loadBarsSince(from, chart.getPeriodByName(period), panel, signal).catch(() => [])
      if (this.periodSwitch?.completeBar !== completeBar) return
      const pastBars = bars.filter(({ t, te }) => t >= from && te <= Number(replay.replayTime))
      loadedBars.unshift(...pastBars)
      from = loadedBars[0]?.te ?? from
    }
    if (loadedBars.length === 0) return
    const laterBars = shorterBars.filter(({ t }) => t >= from)
    updateNewestBar([...laterBars, ...loadedBars])
  }
}
