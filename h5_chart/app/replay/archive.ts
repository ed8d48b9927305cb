/** Saves replays, and opens saved ones with their account, orders and drawings. */
import {
  type DrawObj,
  webChart_DeleteDrawIndex,
  webChart_InitDraw,
  webchart_history_center,
} from '../../webchart/engine'
import { showToast } from '../host/uiKit'
import { htmlText, t } from '../locales/translator'
import { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { ReplaySummary } from '../records'
import type { ReplayArchive } from '../replayRecords'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { DeleteKind } from '../tables/chartSettings'
import { ReplayState } from '../tables/replay'
import { archivedStock, completeArchive, moveDrawingsToPanel } from './archiveRecord'
import { newestBar } from './newestBar'
import type { Player } from './player'
import { archivedOrder, reviewSettings } from './registration'
import { askToReplaceReplay, replaceOrders } from './replaceReplay'
import { changeStock, loadContractTerms, loadTimeRanges } from './replaySymbol'

const delistedCode = '1017801'

function createArchive(id: number | string, { partialBar }: Pick<Player, 'partialBar'>): ReplayArchive | undefined {
  const chart = useChartStore()
  const orders = useOrderStore()
  const replay = useReplayStore()
  const newest = newestBar()
  const record = chart.currentRecord()
  if (!newest || !record) return undefined
  // After a change to a longer period, the chart may show the newest bar only up to the replay time. Then saves
  // the replay in the period from before the change, whose bars are all complete. Otherwise, the user could see
  // how the newest bar ends.
  const { shorterPeriod } = partialBar
  return {
    id,
    stock: archivedStock(useVarietyStore().replayStock),
    period: shorterPeriod ? chart.getPeriodByName(shorterPeriod) : chart.currentPeriod,
    startTime: Number(replay.startTime),
    endTime: Number(replay.endTime),
    replayTime: shorterPeriod ? Number(replay.replayTime) - 1 : newest.t,
    schedule: replay.percent,
    replayDuration: replay.duration,
    setting: replay.replayUserSetting,
    holdList: orders.userHoldOrderList,
    historyList: orders.userHistoryOrderList,
    saveTime: Date.now(),
    drawList: record.drawList,
  }
}

export async function saveReplay(player: Pick<Player, 'training' | 'partialBar'>): Promise<void> {
  const replay = useReplayStore()
  if (!replay.isInProgress) {
    showToast(t('chart.saveAfterStart'))
    return
  }
  const { training } = player
  training.archiveId ??= Date.now()
  const archive = createArchive(training.archiveId, player)
  if (!archive) return
  const { name } = useVarietyStore().replayStock
  const main = useMainStore()
  const { uid } = main
  try {
    await quotesApi.saveReplayInfo({ ...archive })
  } catch {
    showToast(t('chart.saveReplayFailed', { x: name }))
    return
  }
  // If another user has signed in meanwhile, `replayList` contains their replays, so this one must not be added.
  if (main.uid !== uid) return
  const isUpdate = replay.replayList.some(({ id }) => String(id) === String(archive.id))
  showToast(
    t(isUpdate ? 'chart.saveReplayUpdate' : 'chart.saveReplaySuccess', {
      x: archive.stock.symbol ?? archive.stock.uniqueCode,
    }),
  )
  replay.addReplayArchives(archive)
}

/**
 * Loads a saved replay. If that fails, shows an error and returns undefined. Returns undefined without an error if
 * `mayReplaceReplay` returns false after the request.
 */
async function fetchArchive(
  { id, stock }: ReplaySummary,
  mayReplaceReplay: () => boolean,
): Promise<ReplayArchive | undefined> {
  let errorText = t('chart.loadSaveFailed')
  try {
    const archive = completeArchive(await useReplayStore().waitFor(quotesApi.getReplayInfo({ id })))
    if (archive) return mayReplaceReplay() ? archive : undefined
  } catch (error) {
    const isDelisted = error instanceof ApiError && error.subCode === delistedCode
    if (isDelisted) errorText = t('chart.varietyDelist', { x: stock.stockName })
  }
  if (mayReplaceReplay()) showToast(errorText)
  return undefined
}

function replaceDrawings(drawList: readonly DrawObj[]): void {
  const { panelName } = useChartStore()
  if (!panelName) return
  webChart_DeleteDrawIndex(panelName, DeleteKind.ALL, true, false)
  webchart_history_center.cleanPanel(panelName)
  webChart_InitDraw(moveDrawingsToPanel(drawList, panelName), panelName, true)
}

/** Registers a saved replay with the review service, together with its orders. Returns the id of the new review. */
function registerArchive({ setting, holdList, historyList }: ReplayArchive): Promise<number | string> {
  const { currentPeriod } = useChartStore()
  const replaySettings = reviewSettings(setting, useReplayStore(), useVarietyStore().replayStock, currentPeriod)
  return tradeApi.getReplayIdFromLoadSave({
    ...replaySettings,
    orderList: [...historyList, ...holdList].map(archivedOrder),
  })
}

export async function loadSavedReplay(
  player: Pick<Player, 'training' | 'reset' | 'load'>,
  summary: ReplaySummary,
): Promise<void> {
  const chart = useChartStore()
  const replay = useReplayStore()
  const title = `${summary.stock.uniqueCode}, ${summary.period.name} (${summary.schedule}%)`
  const mayReplaceReplay = await askToReplaceReplay(player, htmlText('chart.loadSaveTips', { x: title }))
  const archive = mayReplaceReplay() && (await fetchArchive(summary, mayReplaceReplay))
  if (!archive) return
  player.reset()
  const training = player.training
  const { period, stock, setting, startTime, endTime, replayTime } = archive
  chart.setPeriod(period.name)
  changeStock(stock)
  Object.assign(replay, { startTime, endTime, replayTime, percent: archive.schedule, duration: archive.replayDuration })
  // Sets these account settings first, because the contract terms and the prices of the newest bar depend on them.
  const { spreads, spreadsId, commissions } = setting
  replay.updateAccountInfo({ spreads, spreadsId, commissions })
  replaceDrawings(archive.drawList)
  loadTimeRanges()
  const [reviewId, newest] = (await loadContractTerms(player))
    ? await Promise.all([replay.waitFor(registerArchive(archive)).catch(() => undefined), player.load(replayTime)])
    : []
  if (training !== player.training) return
  if (!reviewId || !newest) {
    // The replay lacks its contract terms, its bars, or its registration with the review service. So it must not
    // continue, and must not overwrite the saved replay.
    replay.replayTime = ''
    showToast(t('chart.loadSaveFailed'))
    return
  }
  training.archiveId = archive.id
  replay.updateAccountInfo({ ...setting, reviewId })
  replaceOrders(archive.holdList, archive.historyList)
  replay.replayState = ReplayState.PAUSE
}
