/** A replay that is under way is saved, and taken up again later with its account, its orders and its drawings. */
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
import { archivedStock, completeArchive, moveToPanel } from './archiveRecord'
import { newestBar } from './newestBar'
import type { Player } from './player'
import { archivedOrder, reviewSetting } from './registration'
import { askToReplace, showOrders } from './replaceReplay'
import { changeStock, loadTerms, loadTimeRanges } from './replaySymbol'

const delisted = '1017801'

function archiveOf(id: number | string, { heldBar }: Pick<Player, 'heldBar'>): ReplayArchive | undefined {
  const chart = useChartStore()
  const orders = useOrderStore()
  const replay = useReplayStore()
  const newest = newestBar()
  const record = chart.currentRecord()
  if (!newest || !record) return undefined
  // The newest bar of a longer period ends after the replay's present: who takes it up again must not see how.
  const { periodBefore } = heldBar
  return {
    id,
    stock: archivedStock(useVarietyStore().replayStock),
    period: periodBefore ? chart.getPeriodByName(periodBefore) : chart.currentPeriod,
    startTime: Number(replay.startTime),
    endTime: Number(replay.endTime),
    replayTime: periodBefore ? Number(replay.replayTime) - 1 : newest.t,
    schedule: replay.percent,
    replayDuration: replay.duration,
    setting: replay.replayUserSetting,
    holdList: orders.userHoldOrderList,
    historyList: orders.userHistoryOrderList,
    saveTime: Date.now(),
    drawList: record.drawList,
  }
}

export async function saveArchive(player: Pick<Player, 'training' | 'heldBar'>): Promise<void> {
  const replay = useReplayStore()
  if (!replay.isUnderWay) {
    showToast(t('chart.saveAfterStart'))
    return
  }
  const { training } = player
  training.archiveId ??= Date.now()
  const archive = archiveOf(training.archiveId, player)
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
  // The next user has trainings of his own.
  if (main.uid !== uid) return
  const isKnown = replay.replayList.some(({ id }) => String(id) === String(archive.id))
  showToast(
    t(isKnown ? 'chart.saveReplayUpdate' : 'chart.saveReplaySuccess', {
      x: archive.stock.symbol ?? archive.stock.uniqueCode,
    }),
  )
  replay.addReplayArchives(archive)
}

/** Nothing when it can't be had, of which the trader is told, or isn't wanted any more. */
async function fetchArchive({ id, stock }: ReplaySummary, isWanted: () => boolean): Promise<ReplayArchive | undefined> {
  let failure = t('chart.loadSaveFailed')
  try {
    const archive = completeArchive(await useReplayStore().waitFor(quotesApi.getReplayInfo({ id })))
    if (archive) return isWanted() ? archive : undefined
  } catch (error) {
    const isDelisted = error instanceof ApiError && error.subCode === delisted
    if (isDelisted) failure = t('chart.varietyDelist', { x: stock.stockName })
  }
  if (isWanted()) showToast(failure)
  return undefined
}

function showDrawings(drawList: readonly DrawObj[]): void {
  const { panelName } = useChartStore()
  if (!panelName) return
  webChart_DeleteDrawIndex(panelName, DeleteKind.ALL, true, false)
  webchart_history_center.cleanPanel(panelName)
  webChart_InitDraw(moveToPanel(drawList, panelName), panelName, true)
}

/** The archive goes on under a review of its own: the server gets to know its orders first. */
function registerAgain({ setting, holdList, historyList }: ReplayArchive): Promise<number | string> {
  const { currentPeriod } = useChartStore()
  const review = reviewSetting(setting, useReplayStore(), useVarietyStore().replayStock, currentPeriod)
  return tradeApi.getReplayIdFromLoadSave({ ...review, orderList: [...historyList, ...holdList].map(archivedOrder) })
}

export async function loadArchive(
  player: Pick<Player, 'training' | 'reset' | 'load'>,
  summary: ReplaySummary,
): Promise<void> {
  const chart = useChartStore()
  const replay = useReplayStore()
  const x = `${summary.stock.uniqueCode}, ${summary.period.name} (${summary.schedule}%)`
  const isWanted = await askToReplace(player, htmlText('chart.loadSaveTips', { x }))
  const archive = isWanted() && (await fetchArchive(summary, isWanted))
  if (!archive) return
  player.reset()
  const own = player.training
  const { period, stock, setting, startTime, endTime, replayTime } = archive
  chart.setPeriod(period.name)
  changeStock(stock)
  Object.assign(replay, { startTime, endTime, replayTime, percent: archive.schedule, duration: archive.replayDuration })
  // The symbol's terms and the price of the bar on show follow from them.
  const { spreads, spreadsId, commissions } = setting
  replay.updateAccountInfo({ spreads, spreadsId, commissions })
  showDrawings(archive.drawList)
  loadTimeRanges()
  const [reviewId, newest] = (await loadTerms(player))
    ? await Promise.all([replay.waitFor(registerAgain(archive)).catch(() => undefined), player.load(replayTime)])
    : []
  if (own !== player.training) return
  if (!reviewId || !newest) {
    // Without its account and its orders it can't go on, nor be saved over what it was.
    replay.replayTime = ''
    showToast(t('chart.loadSaveFailed'))
    return
  }
  own.archiveId = archive.id
  replay.updateAccountInfo({ ...setting, reviewId })
  showOrders(archive.holdList, archive.historyList)
  replay.replayState = ReplayState.PAUSE
}
