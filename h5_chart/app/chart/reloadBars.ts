/**
 * Loads bars in the place of those on the chart: where the trader goes, or, when something has to be loaded anew, where the
 * trader looks already.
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
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { retryDelay } from '../net/retryDelay'
import { currentPanel, useChartStore } from '../stores/chart'
import { lookedAt, type Spot } from '../stores/panelData'
import { clearBars, Direction, type GetStockData, isNoData, unlessFailed } from './historyLoader'
import { barsWidth, placeView } from './view'

type Load = Promise<unknown> | undefined

export type BarsAnew = ReturnType<typeof useBarsAnew>

export function useBarsAnew(getStockData: GetStockData) {
  const chart = useChartStore()
  const { panelData } = chart
  const flash = () => chart.panelName && webchart_kLineJump_flash.render(chart.panelName)

  function loadNewest(clear: () => void): Load {
    return getStockData(Direction.older, (stage) => {
      if (stage === 'front') clear()
      else {
        const panel = currentPanel()
        if (panel) setToNewBtnDisplay(panel)
      }
    })
  }

  /** The bars up to the time, or the first ones after it when there are none. */
  function loadAround(time: number): Load {
    const upToTime = getStockData(
      Direction.older,
      (stage) => {
        if (stage === 'front') clearBars()
        else {
          placeView((panel) => -barsWidth(panel) / 2)
          flash()
        }
      },
      true,
    )
    return upToTime?.catch(async () => {
      // The bars on the screen may be another symbol's: they stay faded.
      panelData.fLoading = true
      try {
        await loadAfter(time)
      } catch (error) {
        const panel = currentPanel()
        // Nothing is later, but there may be older bars: "no data" gives way to the failure.
        if (panel && isNoData(error) && !panelData.oldFinish) {
          webChart_ShowNoData(panel.name, noDataType.none)
          webChart_ShowNoData(panel.name, noDataType.failed)
        }
        throw error
      }
    })
  }

  function loadAfter(time: number): Load {
    return getStockData(Direction.newer, (stage, bars) => {
      if (stage === 'front') {
        clearBars()
        return
      }
      placeView((panel) => {
        const newest = bars.length - barsWidth(panel) / 2 / panel.wItem
        return newest * panel.wItem - panel.wItem / 2
      })
      flash()
      const earliest = bars[bars.length - 1].t
      // After another failure than "no data", older bars may follow.
      const isTooEarly = panelData.oldFinish && time < earliest
      if (isTooEarly) showToast(t('chart.earliestJump', { x: dateText(earliest, 2, chart.curUtc?.value) }))
    })
  }

  function loadFrom(left: number): Load {
    return getStockData(Direction.newer, (stage, bars) => {
      if (stage === 'front') clearBars()
      else {
        const index = Math.min(findBarIndexByTime(bars, left), bars.length - 1)
        // Not quite to the edge of its slot, or the bar before it would count as the view's first.
        placeView((panel) => (index + 0.4) * panel.wItem - barsWidth(panel))
      }
    })
  }

  /** Without a spot, to the newest bars. Nothing when no page can be asked for. */
  function goTo(spot: Spot | undefined, firstLoad = true, clear = clearBars): Load {
    chart.leadTo({ time: spot?.time, spot, newFinish: !spot, fLoading: firstLoad })
    if (!spot) return loadNewest(clear)
    return spot.at === 'left' ? loadFrom(spot.time) : loadAround(spot.time)
  }

  /** What is on the chart comes anew. */
  const clearDataLoadNew = (firstLoad = false): Load => goTo(lookedAt(panelData), firstLoad)

  /** Loads the first page. The selected tool and a drawing in progress stay, unless the panel has bars of another symbol or period. */
  function loadFirst(panel: _PanelParam): void {
    const { spot, hasSeed } = panelData
    const hasOtherBars = !hasSeed && panelPointsMap[panel.name]?.length > 0
    unlessFailed(goTo(spot, !hasSeed, hasOtherBars ? clearBars : () => delete panelPointsMap[panel.name]))
  }

  /** What is on the screen stays until the new page is there; when none comes, the trader is told, and it is tried again. */
  async function reloadBars(failures = 0): Promise<void> {
    const panel = currentPanel()
    if (!panel) return
    if (panelData.dataCount === 0) {
      // The bars of a period or time, chosen meanwhile, may be on their way.
      if (!panelData.loading) loadFirst(panel)
      return
    }
    if (lookedAt(panelData)) {
      // Whoever looks at older bars stays on them, and gets those that are missing behind them.
      webChart_ShowLoading(panel.name, false)
      eventBus.emit('barsMissed')
      return
    }
    const before = chart.loadingNow()
    // Until the page is there, ticks mustn't join bars that end earlier.
    chart.leadTo()
    const page = getStockData(Direction.older, (stage) => stage === 'front' && clearBars(), true)
    const { signal } = panelData
    try {
      await page
      // Whoever has led the chart elsewhere shows a loading sign of their own.
      if (!signal.aborted) webChart_ShowLoading(panel.name, false)
    } catch {
      // The terms may have come meanwhile.
      chart.leadTo({ ...before, terms: panelData.terms })
      webChart_ShowLoading(panel.name, false)
      if (failures === 0) showToast(t('chart.loadFailed'))
      const own = panelData.signal
      const tryAgain = () => {
        if (own.aborted) return
        if (panelData.loading) setTimeout(tryAgain, retryDelay(0))
        else reloadBars(failures + 1)
      }
      setTimeout(tryAgain, retryDelay(failures))
    }
  }

  return { goTo, clearDataLoadNew, reloadBars }
}
