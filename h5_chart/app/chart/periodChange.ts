/** Changes the period of the chart, and finds the time again at which the trader was. */
import { type _PanelParam, findBarIndexByTime, webChart_GetDataAtBothEnds } from '../../webchart/engine'
import type { Period } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { PeriodChangeMode } from '../tables/chartSettings'
import { clearBars, Direction, type GetStockData, moveCursor, unlessFailed } from './historyLoader'
import type { ClearDataLoadNew } from './newestBars'
import { barsWidth, placeView } from './view'

export function usePeriodChange(getStockData: GetStockData, clearDataLoadNew: ClearDataLoadNew) {
  const chart = useChartStore()
  /** The left edge of the view when a period was left, by panel and period. */
  const periodLeftTimes = new Map<string, number>()

  /** The time that the view's left edge keeps; none to show the newest bars. */
  function leftTimeFor(panel: _PanelParam, period: Pick<Period, 'name'>): number | undefined {
    const mode = chart.setting.periodChange
    // Until the first page is there, the bars on show may be those of another symbol.
    const isScrolledBack =
      chart.panelData.initLoaded && panel.first_element_idx > 0 && mode !== PeriodChangeMode.NEW_KLINE
    const left = isScrolledBack ? webChart_GetDataAtBothEnds(panel.name)?.left?.t : undefined
    if (mode !== PeriodChangeMode.LAST_KLINE) return left
    const key = (name: string) => `${panel.name}_${name}`
    // The bars on show may still be those of the period before.
    if (left) periodLeftTimes.set(key(panel.period), left)
    return periodLeftTimes.get(key(period.name))
  }

  function changePeriod(period: Pick<Period, 'name'>): void {
    const panel = currentPanel()
    if (!panel) return
    const left = leftTimeFor(panel, period)
    chart.setPeriod(period.name)
    if (!left) {
      unlessFailed(clearDataLoadNew(true))
      return
    }
    moveCursor(left, { newFinish: false, fLoading: true })
    const fromLeft = getStockData(Direction.newer, (stage, bars) => {
      if (stage === 'front') clearBars()
      else {
        const index = Math.min(findBarIndexByTime(bars, left), bars.length - 1)
        // Not quite to the edge of its slot, or the bar before it would count as the view's first.
        placeView((panel) => (index + 0.4) * panel.wItem - barsWidth(panel))
      }
    })
    unlessFailed(fromLeft)
  }

  return { changePeriod }
}
