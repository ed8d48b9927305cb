/**
 * Opens a replay of the current symbol in place of the live chart, and restores the live chart at the end.
 * `lazyController.ts` creates the controller when the user opens the first replay. The controller then handles the
 * calls and events of the screens.
 */
import {
  type _PanelParam,
  type ChartStock,
  panelPointsMap,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_DeletePanel,
  webChart_PanelChangePrecision,
  webchart_history_center,
} from '../../webchart/engine'
import type { KLineLoader } from '../chart/historyLoader'
import { applyPanelToPage } from '../chart/showSavedChart'
import { eventBus } from '../eventBus'
import { callNative } from '../host/bridge'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { FullType } from '../tables/chartSettings'
import { PeriodUnit } from '../tables/periods'
import { defaultBarIntervalMs, ReplayMode } from '../tables/replay'
import { loadSavedReplay, saveReplay } from './archive'
import { openReview } from './finishedReview'
import { type LiveChart, loadMissingData, restoreLiveChart, suspendLiveChart } from './liveChart'
import { changePeriod, reloadReplay } from './periodChange'
import { createPlayer } from './player'
import { setReplaySymbol } from './replaySymbol'
import { listenForShareText } from './shareText'
import { startChallenge, startFromLiveChart, startReplayInRange, startSpecialTraining } from './startReplay'

/** The minimum number of bars on the live chart to open a replay. */
const minBars = 3

export type ReplayController = ReturnType<typeof useReplayController>

export function useReplayController(loader: KLineLoader) {
  const main = useMainStore()
  const chart = useChartStore()
  const symbolStore = useVarietyStore()
  const replay = useReplayStore()
  const player = createPlayer(loader)
  let liveChart: LiveChart | undefined

  function createReplayPanel(precision: number): _PanelParam {
    const stock = { ...symbolStore.replayStock }
    const name = `panel_${stock.symbolCode}_${Date.now()}`
    chart.panelData.panelName = name
    const { name: period, peiod: unit, delete: isUserMade } = chart.currentPeriod
    // A replay doesn't open in ticks, in seconds or in a user-made period.
    const canKeepPeriod = !isUserMade && unit >= PeriodUnit.min
    const panel = webChart_CreatePanelParam(name, {
      cur_utc: chart.curUtc?.value,
      stock: stock as ChartStock,
      period: canKeepPeriod ? period : 'H1',
      isReplay: true,
    })
    webChart_PanelChangePrecision(name, precision)
    webChart_CreateKLineDrawObj(panel)
    applyPanelToPage(panel)
    return panel
  }

  async function openReplay(): Promise<void> {
    if (replay.isReplay || !main.hasLogin()) return
    const barCount = panelPointsMap[chart.panelName ?? '']?.length ?? 0
    if (barCount < minBars) {
      showToast(t('chart.dataLess'))
      return
    }
    liveChart = suspendLiveChart()
    if (!liveChart) return

    if (chart.fullStatus === FullType.NONE) chart.toggleChartFull(FullType.VERTICAL)
    callNative('switchReplay', { open: true })
    player.changeSpeed(defaultBarIntervalMs)
    replay.setReplayMode(ReplayMode.DRILL)
    setReplaySymbol(symbolStore.stock)
    player.reset()
    const panel = createReplayPanel(liveChart.precision)
    webchart_history_center.changePanel(panel.name)
    await startFromLiveChart(player, panel, liveChart)
  }

  /** Closes the replay, shows the live chart again, and loads the bars that the live chart has missed. */
  function quitReplay(): void {
    if (!replay.isReplay || !liveChart) return
    const { panelName } = chart
    player.reset()
    callNative('switchReplay', { open: false })
    replay.setReplayMode(ReplayMode.NONE)
    if (panelName) {
      webChart_DeletePanel(panelName)
      webchart_history_center.cleanPanel(panelName)
    }
    // The live prices are outdated. This call also passes the live symbol to the engine, which needs it to draw.
    symbolStore.clearPrices()
    restoreLiveChart(liveChart)
    loadMissingData(liveChart)
    liveChart = undefined
  }

  listenForShareText()
  eventBus.on('chart_replayTimeSelect', (range) => startReplayInRange(player, range))
  eventBus.on('replay_specialTraining', (theme) => startSpecialTraining(player, theme))
  eventBus.on('replay_toChallenge', (challenge) => startChallenge(player, challenge))
  eventBus.on('replay_pause', player.pauseReplay)
  eventBus.on('chart_saveReplay', () => saveReplay(player))
  eventBus.on('chart_loadReplay', (summary) => loadSavedReplay(player, summary))
  eventBus.on('chart_replayHistory', (review) => openReview(player, review))
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) player.pauseReplay()
  })

  const { startReplay, pauseReplay, stopReplay, changeSpeed } = player
  return {
    openReplay,
    startReplay,
    pauseReplay,
    stopReplay,
    changeSpeed,
    replayChangePeriod: (name: string) => changePeriod(player, name),
    replayReloadData: () => reloadReplay(player),
    quitReplay,
  }
}
