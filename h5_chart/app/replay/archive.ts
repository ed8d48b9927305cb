/** Saves replays, and opens saved ones with their account, orders and drawings. */
import {
  type DrawObj,
  type KLinePoint,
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
import type { PartialBar } from './partialBar'
import type { Player } from './player'
import { archivedOrder, reviewSettings } from './registration'
import { askToReplaceReplay, type ReplayPlayer, replaceOrders } from './replaceReplay'
import { changeStock, loadContractTerms, loadTimeRanges } from './replaySymbol'

const delistedCode = '1017801'

/** Returns the period in which the replay is saved, and the time up to which its bars load when it is opened again. */
function savedPosition({ shorterPeriod }: PartialBar, newest: KLinePoint) {
  const chart = useChartStore()
  if (!shorterPeriod) return { period: chart.currentPeriod, replayTime: newest.t }

  // After a change to a longer period, the chart shows the newest bar only up to the replay time. Saves the previous
  // period, whose bars are all complete. Otherwise, the user could see how the newest bar ends.
  const endOfShorterBar = Number(useReplayStore().replayTime)
  return { period: chart.getPeriodByName(shorterPeriod), replayTime: endOfShorterBar - 1 }
}

function createArchive(id: number | string, { partialBar }: Pick<Player, 'partialBar'>): ReplayArchive | undefined {
  const orders = useOrderStore()
  const replay = useReplayStore()
  const newest = newestBar()
  const record = useChartStore().currentRecord()
  if (!newest || !record) return undefined

  const { period, replayTime } = savedPosition(partialBar, newest)
  return {
    id,
    stock: archivedStock(useVarietyStore().replayStock),
    period,
    startTime: Number(replay.startTime),
    endTime: Number(replay.endTime),
    replayTime,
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

  const main = useMainStore()
  const { uid } = main
  try {
    await quotesApi.saveReplayInfo({ ...archive })
  } catch {
    showToast(t('chart.saveReplayFailed', { x: archive.stock.stockName }))
    return
  }
  // If another user has signed in meanwhile, `replayList` contains their replays, so this one must not be added.
  if (main.uid !== uid) return
  const isUpdate = replay.replayList.some(({ id }) => String(id) === String(archive.id))
  const messageKey = isUpdate ? 'chart.saveReplayUpdate' : 'chart.saveReplaySuccess'
  showToast(t(messageKey, { x: archive.stock.symbol ?? archive.stock.uniqueCode }))
  replay.addReplayArchives(archive)
}

/**
 * Loads a saved replay. If that fails, shows an error and returns undefined. Returns undefined without an error if
 * `mayReplaceReplay` returns false after the request.
 */
async function fetchArchive({ id, stock }: ReplaySummary, mayReplaceReplay: () => boolean) {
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
  // Neither reports the deletion as a change by the user nor adds it to the undo log.
  webChart_DeleteDrawIndex(panelName, DeleteKind.ALL, true, false)
  webchart_history_center.cleanPanel(panelName)
  webChart_InitDraw(moveDrawingsToPanel(drawList, panelName), panelName, true)
}

/** Sets the replay to the symbol, the times and the trading costs of a saved one, and restores the drawings. */
function applyArchive(archive: ReplayArchive): void {
  const replay = useReplayStore()
  useChartStore().setPeriod(archive.period.name)
  changeStock(archive.stock)
  const { startTime, endTime, replayTime, schedule, replayDuration } = archive
  Object.assign(replay, { startTime, endTime, replayTime, percent: schedule, duration: replayDuration })
  // Sets only these account settings now, because the contract terms and the prices of the newest bar depend on them.
  const { spreads, spreadsId, commissions } = archive.setting
  replay.updateAccountInfo({ spreads, spreadsId, commissions })
  replaceDrawings(archive.drawList)
}

/**
 * Registers a saved replay with the review service, together with its orders. Returns the id of the new review, or
 * undefined if that fails.
 */
function registerArchive({ setting, holdList, historyList }: ReplayArchive): Promise<number | string | undefined> {
  const replay = useReplayStore()
  const { currentPeriod } = useChartStore()
  const replaySettings = reviewSettings(setting, replay, useVarietyStore().replayStock, currentPeriod)
  const orderList = [...historyList, ...holdList].map(archivedOrder)
  const request = tradeApi.getReplayIdFromLoadSave({ ...replaySettings, orderList })
  return replay.waitFor(request).catch(() => undefined)
}

/**
 * Loads the contract terms and the bars of a saved replay, and registers it with the review service. Returns the id of
 * the new review, or undefined if any of this fails.
 */
async function loadAndRegister(player: ReplayPlayer, archive: ReplayArchive): Promise<number | string | undefined> {
  if (!(await loadContractTerms(player))) return undefined
  const [reviewId, newest] = await Promise.all([registerArchive(archive), player.load(archive.replayTime)])
  return newest ? reviewId : undefined
}

export async function loadSavedReplay(player: ReplayPlayer, summary: ReplaySummary): Promise<void> {
  const replay = useReplayStore()
  const title = `${summary.stock.uniqueCode}, ${summary.period.name} (${summary.schedule}%)`
  const mayReplaceReplay = await askToReplaceReplay(player, htmlText('chart.loadSaveTips', { x: title }))
  if (!mayReplaceReplay()) return
  const archive = await fetchArchive(summary, mayReplaceReplay)
  if (!archive) return

  player.reset()
  const training = player.training
  applyArchive(archive)
  loadTimeRanges()
  const reviewId = await loadAndRegister(player, archive)
  if (training !== player.training) return
  if (!reviewId) {
    // Without a replay time, the replay can't start. So it can't overwrite the saved one.
    replay.replayTime = ''
    showToast(t('chart.loadSaveFailed'))
    return
  }

  training.archiveId = archive.id
  replay.updateAccountInfo({ ...archive.setting, reviewId })
  replaceOrders(archive.holdList, archive.historyList)
  replay.replayState = ReplayState.PAUSE
}
