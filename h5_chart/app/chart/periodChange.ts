/**
 * Changes the period of the chart. Depending on the user's setting, the chart then shows the same time as before, the
 * time at which the user last left the new period, or the newest bars.
 */
import { type _PanelParam, webChart_GetDataAtBothEnds } from '../../webchart/engine'
import type { Period } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { type ViewTarget, viewTargetOf } from '../stores/panelData'
import { PeriodChangeMode } from '../tables/chartSettings'
import { ignoreFailure } from './historyLoader'
import type { BarReloader } from './reloadBars'

export function usePeriodChange(loadBarsAt: BarReloader['loadBarsAt']) {
  const chart = useChartStore()
  /** What the chart showed when the user last left a period, by panel and period. Undefined means the newest bars. */
  const lastViewTargets = new Map<string, ViewTarget | undefined>()

  /**
   * Returns the time at the left edge of the view, or undefined if the view shows the newest bars. While the first bars
   * are loading, returns the time for which they were requested.
   */
  function currentViewTarget(panel: _PanelParam): ViewTarget | undefined {
    const target = viewTargetOf(chart.panelData)
    // Until the new bars arrive, the visible ones may belong to another symbol, period or time.
    const hasBars = chart.panelData.dataCount > 0
    const leftTime = target && hasBars ? webChart_GetDataAtBothEnds(panel.name)?.left?.t : undefined
    return leftTime ? { time: leftTime, position: 'left' } : target
  }

  /**
   * Returns what the chart must show after the change to the new period, depending on the user's setting.
   * Undefined means the newest bars.
   */
  function nextViewTarget(panel: _PanelParam, period: Pick<Period, 'name'>): ViewTarget | undefined {
    const mode = chart.setting.periodChange
    if (mode === PeriodChangeMode.NEW_KLINE) return undefined
    const viewTarget = currentViewTarget(panel)
    if (mode !== PeriodChangeMode.LAST_KLINE) return viewTarget
    const periodKey = (name: string) => `${panel.name}_${name}`
    lastViewTargets.set(periodKey(chart.currentPeriod.name), viewTarget)
    return lastViewTargets.get(periodKey(period.name))
  }

  function changePeriod(period: Pick<Period, 'name'>): void {
    const panel = currentPanel()
    if (!panel) return
    const viewTarget = nextViewTarget(panel, period)
    chart.setPeriod(period.name)
    ignoreFailure(loadBarsAt(viewTarget))
  }

  return { changePeriod }
}
