/** Changes the period of the chart, and finds the time again at which the trader was. */
import { type _PanelParam, webChart_GetDataAtBothEnds } from '../../webchart/engine'
import type { Period } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { lookedAt, type Spot } from '../stores/panelData'
import { PeriodChangeMode } from '../tables/chartSettings'
import { unlessFailed } from './historyLoader'
import type { BarsAnew } from './reloadBars'

export function usePeriodChange(goTo: BarsAnew['goTo']) {
  const chart = useChartStore()
  /** Where the trader looked when a period was left, by panel and period; nothing at the newest bars. */
  const leftSpots = new Map<string, Spot | undefined>()

  /** The left edge of the view; nothing at the newest bars. */
  function spotToKeep(panel: _PanelParam): Spot | undefined {
    const spot = lookedAt(chart.panelData)
    // Those on show may still be of another symbol, period or time.
    const hasBars = chart.panelData.dataCount > 0
    const left = spot && hasBars ? webChart_GetDataAtBothEnds(panel.name)?.left?.t : undefined
    return left ? { time: left, at: 'left' } : spot
  }

  function spotFor(panel: _PanelParam, period: Pick<Period, 'name'>): Spot | undefined {
    const mode = chart.setting.periodChange
    if (mode === PeriodChangeMode.NEW_KLINE) return undefined
    const spot = spotToKeep(panel)
    if (mode !== PeriodChangeMode.LAST_KLINE) return spot
    const key = (name: string) => `${panel.name}_${name}`
    leftSpots.set(key(chart.currentPeriod.name), spot)
    return leftSpots.get(key(period.name))
  }

  function changePeriod(period: Pick<Period, 'name'>): void {
    const panel = currentPanel()
    if (!panel) return
    const spot = spotFor(panel, period)
    chart.setPeriod(period.name)
    unlessFailed(goTo(spot))
  }

  return { changePeriod }
}
