/**
 * Shows only a part of the newest bar if that bar ends after the replay time. This happens when the user changes to a
 * longer period in a pause or before the start. The chart shows the bar as it was at the replay time, and the complete
 * bar when the replay continues.
 */
import { type _PanelParam, type KLinePoint, webChart_GetPanelPoints } from '../../webchart/engine'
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

const isLongerPeriod = (period: string, otherPeriod: string) => comparePeriodNames(period, otherPeriod) > 0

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
    if (!isLongerPeriod(period, panel.period)) return
    // After several changes, keeps the bars from before the first one, because those are complete.
    this.periodSwitch ??= { shorterPeriod: panel.period, shorterBars: [...webChart_GetPanelPoints(panel.name)] }
  }

  /** Shows the newest bar only up to the replay time. Returns false if the bar is complete. */
  truncateIfNeeded(newestBar: KLinePoint): boolean {
    const { periodSwitch } = this
    const { name: currentPeriod } = useChartStore().currentPeriod
    if (!periodSwitch || !isLongerPeriod(currentPeriod, periodSwitch.shorterPeriod)) {
      this.endPeriodSwitch()
      return false
    }
    // A copy, because `showPartialBar` changes the bar on the chart.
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
   * back to the start of `completeBar`, also loads daily and hourly bars for the missing part. In all lists, the newest
   * bar comes first.
   */
  private async showPartialBar(completeBar: KLinePoint, shorterBars: readonly KLinePoint[]): Promise<void> {
    const updateNewestBar = (bars: readonly KLinePoint[]) =>
      replaceNewestBar(truncateBar(completeBar, bars, useReplayStore().currentPrice.sell))
    updateNewestBar(shorterBars)

    const panel = currentPanel()
    const oldestBar = shorterBars.at(-1)
    const reachesBack = oldestBar && oldestBar.t <= completeBar.t
    if (!panel || reachesBack) return

    const isOutdated = () => this.periodSwitch?.completeBar !== completeBar
    // Loads whole days first, because one batch of hourly bars may not cover a month.
    const days = await this.loadPastBars('D1', completeBar.t, panel)
    if (isOutdated()) return
    const endOfDays = days[0]?.te ?? completeBar.t
    const hours = await this.loadPastBars('H1', endOfDays, panel)
    if (isOutdated()) return

    const loadedBars = [...hours, ...days]
    if (loadedBars.length === 0) return
    const laterBars = shorterBars.filter(({ t }) => t >= loadedBars[0].te)
    updateNewestBar([...laterBars, ...loadedBars])
  }

  /** Loads the bars between `from` and the replay time, newest first. Returns none if that fails. */
  private loadPastBars(periodName: string, from: number, panel: _PanelParam): Promise<KLinePoint[]> {
    const period = useChartStore().getPeriodByName(periodName)
    const { signal: neverAborted } = new AbortController()
    const isPast = ({ t, te }: KLinePoint) => t >= from && te <= Number(useReplayStore().replayTime)
    const selectPastBars = (bars: readonly KLinePoint[]) => bars.filter(isPast)
    return this.loadBarsSince(from, period, panel, neverAborted).then(selectPastBars, () => [])
  }
}
