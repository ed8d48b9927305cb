/**
 * The replay: it takes the symbol on show into the past, and brings the live chart back at the end. `lazyController.ts` makes the page's
 * one controller when the first replay is opened; from then on it answers to the screens and their events.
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
import { followPanel } from '../chart/showSavedChart'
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
import { ReplayMode, usualSpeed } from '../tables/replay'
import { loadArchive, saveArchive } from './archive'
import { reopen } from './finishedReview'
import { bringLiveChartBack, catchUp, type LiveChart, putLiveChartAside } from './liveChart'
import { changePeriod, reload } from './periodChange'
import { createPlayer } from './player'
import { takeStock } from './replaySymbol'
import { listenForShareText } from './shareText'
import { changeStart, startAnywhere, startChallenge, startInTheMiddle, startTheme } from './startReplay'

/** With fewer bars there is nothing to replay; with so many, the replay begins in their middle. */
const leastBars = 3
const manyBars = 50

export type ReplayController = ReturnType<typeof useReplayController>

export function useReplayController(loader: KLineLoader) {
  const main = useMainStore()
  const chart = useChartStore()
  const variety = useVarietyStore()
  const replay = useReplayStore()
  const player = createPlayer(loader)
  let live: LiveChart | undefined

  function createPanel(precision: number): _PanelParam {
    const stock = { ...variety.replayStock }
    const name = `panel_${stock.symbolCode}_${Date.now()}`
    chart.panelData.panelName = name
    const { name: period, peiod, delete: isOwn } = chart.currentPeriod
    const panel = webChart_CreatePanelParam(name, {
      cur_utc: chart.curUtc?.value,
      stock: stock as ChartStock,
      period: !isOwn && peiod >= PeriodUnit.min ? period : 'H1',
      isReplay: true,
    })
    webChart_PanelChangePrecision(name, precision)
    webChart_CreateKLineDrawObj(panel)
    followPanel(panel)
    return panel
  }

  async function openReplay(): Promise<void> {
    if (replay.isReplay || !main.hasLogin()) return
    if ((panelPointsMap[chart.panelName ?? '']?.length ?? 0) < leastBars) {
      showToast(t('chart.dataLess'))
      return
    }
    live = putLiveChartAside()
    if (!live) return
    if (chart.fullStatus === FullType.NONE) chart.toggleChartFull(FullType.VERTICAL)
    callNative('switchReplay', { open: true })
    player.changeSpeed(usualSpeed)
    replay.setReplayMode(ReplayMode.DRILL)
    takeStock(variety.stock)
    player.reset()
    const panel = createPanel(live.precision)
    webchart_history_center.changePanel(panel.name)
    // Right after a change of symbol or period the bars are still those of the one before.
    const isUsable = !live.panelData.fLoading && live.own.period === panel.period
    const areAdjusted = live.record.panelInfo.adjustment !== panel.adjustment
    if (isUsable && live.bars.length >= manyBars) await startInTheMiddle(player, panel, live.bars, areAdjusted)
    else await startAnywhere(player)
  }

  /** Leaves the replay. The live chart is back at once; its newest bars follow. */
  function quitReplay(): void {
    if (!replay.isReplay || !live) return
    const { panelName } = chart
    player.reset()
    callNative('switchReplay', { open: false })
    replay.setReplayMode(ReplayMode.NONE)
    if (panelName) {
      webChart_DeletePanel(panelName)
      webchart_history_center.cleanPanel(panelName)
    }
    // The engine forgot the live symbol, and has to know it before it draws. Its last ask and bid are as old as the replay is long.
    variety.forgetPrices()
    bringLiveChartBack(live)
    catchUp(live)
    live = undefined
  }

  listenForShareText()
  eventBus.on('chart_replayTimeSelect', (start) => changeStart(player, start))
  eventBus.on('replay_specialTraining', (training) => startTheme(player, training))
  eventBus.on('replay_toChallenge', (challenge) => startChallenge(player, challenge))
  eventBus.on('replay_pause', player.pauseReplay)
  eventBus.on('chart_saveReplay', () => saveArchive(player))
  eventBus.on('chart_loadReplay', (archive) => loadArchive(player, archive))
  eventBus.on('chart_replayHistory', (review) => reopen(player, review))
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
    replayReloadData: () => reload(player),
    quitReplay,
  }
}
