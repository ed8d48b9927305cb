/**
 * Replaces the bars of the chart with those at another time, or loads the same bars again. The chart controller passes
 * these functions to the page and to the modules that change the period or the symbol.
 */
import {
  type _PanelParam,
  findBarIndexByTime,
  noDataType,
  panelPointsMap,
  setToNewBtnDisplay,
  webChart_ShowLoading,
  webChart_ShowNoData,
  webchart_kLineJump_flash,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { dateText } from '../format/bidiText'
import { DateFormat } from '../format/datePatterns'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { retryDelay } from '../net/retryDelay'
import { currentPanel, useChartStore } from '../stores/chart'
import { type ViewTarget, viewTargetOf } from '../stores/panelData'
import { clearBars, Direction, type GetStockData, ignoreFailure, isNoDataError } from './historyLoader'
import { barAreaWidth, moveView } from './view'

/** Settles when the bars have arrived or the request has failed. Undefined if no request can be sent now. */
type PendingLoad = Promise<unknown> | undefined

export type BarReloader = ReturnType<typeof useBarReloader>

export function useBarReloader(getStockData: GetStockData) {
  const chart = useChartStore()
  const { panelData } = chart
  const flashJumpTarget = () => chart.panelName && webchart_kLineJump_flash.render(chart.panelName)

  function loadNewestBars(clearOldBars: () => void): PendingLoad {
    return getStockData(Direction.older, (stage) => {
      if (stage === 'front') clearOldBars()
      else {
        const panel = currentPanel()
        if (panel) setToNewBtnDisplay(panel)
      }
    })
  }

  /** Loads the bars up to `time` and centres the newest of them. If that fails, loads the first bars after `time`. */
  function loadBarsAround(time: number): PendingLoad {
    const pendingLoad = getStockData(
      Direction.older,
      (stage) => {
        if (stage === 'front') clearBars()
        else {
          moveView((panel) => -barAreaWidth(panel) / 2)
          flashJumpTarget()
        }
      },
      true,
    )
    return pendingLoad?.catch(async () => {
      // Keeps the old bars faded, because they may belong to another symbol.
      panelData.fLoading = true
      try {
        await loadFirstBarsAfter(time)
      } catch (error) {
        const panel = currentPanel()
        // There are no bars after `time`. There may be older ones, but their request failed: shows that
        // failure instead of "no data".
        if (panel && isNoDataError(error) && !panelData.oldFinish) {
          webChart_ShowNoData(panel.name, noDataType.none)
          webChart_ShowNoData(panel.name, noDataType.failed)
        }
        throw error
      }
    })
  }

  /** Loads the first bars after `time` and centres the oldest of them. */
  function loadFirstBarsAfter(time: number): PendingLoad {
    return getStockData(Direction.newer, (stage, bars) => {
      if (stage === 'front') {
        clearBars()
        return
      }
      moveView((panel) => {
        const hiddenBarCount = bars.length - barAreaWidth(panel) / 2 / panel.wItem
        return hiddenBarCount * panel.wItem - panel.wItem / 2
      })
      flashJumpTarget()
      const oldestTime = bars[bars.length - 1].t
      // `oldFinish` is true only if the service has no older bars. After a failed request, there may be some.
      const isBeforeFirstBar = panelData.oldFinish && time < oldestTime
      if (isBeforeFirstBar)
        showToast(t('chart.earliestJump', { x: dateText(oldestTime, DateFormat.dateAndMinutes, chart.curUtc?.value) }))
    })
  }

  /** Loads the bars from `time` on, and shows the bar at `time` at the left edge of the view. */
  function loadBarsFrom(time: number): PendingLoad {
    return getStockData(Direction.newer, (stage, bars) => {
      if (stage === 'front') clearBars()
      else {
        const barIndex = Math.min(findBarIndexByTime(bars, time), bars.length - 1)
        // The view begins just inside the slot of the bar. At the edge of the slot, the previous bar would count
        // as the first visible one.
        moveView((panel) => (barIndex + 0.4) * panel.wItem - barAreaWidth(panel))
      }
    })
  }

  /**
   * Loads the bars at `target`, or the newest ones without a target. The old bars stay visible until the first batch
   * arrives; with `firstLoad`, they are faded. Returns undefined if no request can be sent.
   */
  function loadBarsAt(target: ViewTarget | undefined, firstLoad = true, clearOldBars = clearBars): PendingLoad {
    chart.resetLoading({ time: target?.time, viewTarget: target, newFinish: !target, fLoading: firstLoad })
    if (!target) return loadNewestBars(clearOldBars)
    return target.position === 'left' ? loadBarsFrom(target.time) : loadBarsAround(target.time)
  }

  /**
   * Replaces all bars with newly loaded ones around the time that the user is looking at. Use it if the bars on the
   * chart are wrong or incomplete, for example after a change of the price adjustment. Set `firstLoad` to fade the old
   * bars until the new ones arrive. Unlike `reloadBars`, doesn't retry after a failure.
   */
  const clearDataLoadNew = (firstLoad = false): PendingLoad => loadBarsAt(viewTargetOf(panelData), firstLoad)

  /**
   * Loads the first batch of bars. Keeps the active drawing tool and a drawing in progress, unless the panel still has
   * bars of another symbol or period.
   */
  function loadFirstBatch(panel: _PanelParam): void {
    const { viewTarget, hasHostBars } = panelData
    const hasOutdatedBars = !hasHostBars && panelPointsMap[panel.name]?.length > 0
    ignoreFailure(
      loadBarsAt(viewTarget, !hasHostBars, hasOutdatedBars ? clearBars : () => delete panelPointsMap[panel.name]),
    )
  }

  /**
   * Handles the event `reloadChart`:
   * - A chart without bars loads its first batch.
   * - A chart that shows its newest bars loads them again. The old ones stay until then. Failed requests are repeated.
   * - A chart that shows older bars emits `barsMissed`, which only adds missing newer ones.
   */
  async function reloadBars(failureCount = 0): Promise<void> {
    const panel = currentPanel()
    if (!panel) return
    if (panelData.dataCount === 0) {
      // The first bars may already be loading, because the user has just chosen a period or a time.
      if (!panelData.loading) loadFirstBatch(panel)
      return
    }
    if (viewTargetOf(panelData)) {
      // The user is looking at older bars, so these stay. The listener of `barsMissed` adds the missing newer bars.
      webChart_ShowLoading(panel.name, false)
      eventBus.emit('barsMissed')
      return
    }
    const previousState = chart.copyLoadingState()
    // Ticks must not be added to the old bars, because there may be a gap between them. They wait for the new bars.
    chart.resetLoading()
    const pendingLoad = getStockData(Direction.older, (stage) => stage === 'front' && clearBars(), true)
    const { signal } = panelData
    try {
      await pendingLoad
      // If the chart has been switched to other bars, their loading overlay must stay.
      if (!signal.aborted) webChart_ShowLoading(panel.name, false)
    } catch {
      // Restores the loading state, except for the contract terms, which may have arrived in the meantime.
      chart.resetLoading({ ...previousState, contractTerms: panelData.contractTerms })
      webChart_ShowLoading(panel.name, false)
      if (failureCount === 0) showToast(t('chart.loadFailed'))
      const retrySignal = panelData.signal
      const reloadWhenIdle = () => {
        if (retrySignal.aborted) return
        if (panelData.loading) setTimeout(reloadWhenIdle, retryDelay(0))
        else reloadBars(failureCount + 1)
      }
      setTimeout(reloadWhenIdle, retryDelay(failureCount))
    }
  }

  return { loadBarsAt, clearDataLoadNew, reloadBars }
}
