/**
 * Starts replays: in the middle of the bars of the live chart, at a random time, or in a time range that the user has
 * chosen. A replay is ready to play when its bars and the contract terms of that time have loaded.
 */
import {
  type _PanelParam,
  type KLinePoint,
  loadType,
  tryNeedMoreFutureTradingTimeInXAaxis,
  webChart_addPoints,
  webChart_refresh_now,
  webChart_ShowLoading,
  webChart_TryNeedMoreData,
} from '../../webchart/engine'
import { Direction } from '../chart/historyLoader'
import type { Challenge, ReplayStart, SpecialTraining } from '../replayRecords'
import { useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { ReplayMode, ReplayState } from '../tables/replay'
import { changePeriod } from './periodChange'
import type { Player } from './player'
import { changeStock, loadContractTerms, loadTimeRanges } from './replaySymbol'
import { randomStartTime, rangeOfPeriod, replayStartRange } from './times'

function setReplayRange(startTime: number, endTime = Date.now()): void {
  Object.assign(useReplayStore(), { startTime, replayTime: startTime, endTime: Math.min(endTime, Date.now()) })
}

/** Ends the current replay, and sets the mode and the time range of the next one. */
function prepareReplay(player: Player, { startTime, endTime, mode }: ReplayStart): void {
  const replay = useReplayStore()
  // Setting the mode also restores the user's account settings, which a finished or saved replay may have replaced.
  replay.setReplayMode(mode ?? replay.replayMode)
  player.reset()
  setReplayRange(startTime, endTime)
}

/**
 * Shows or hides the loading indicator over the whole chart. It fades the old bars, because they don't belong to the
 * new replay. A reset of the replay also hides the indicator.
 */
function showLoading(isVisible: boolean): void {
  const { panelName } = useChartStore()
  if (panelName) webChart_ShowLoading(panelName, isVisible, loadType.first)
}

/** Loads the contract terms, and the bars up to the start time. The replay is then ready to play. */
async function loadTermsAndBars(player: Player): Promise<void> {
  const training = player.training
  showLoading(true)
  if (!(await loadContractTerms(player))) {
    if (training === player.training) showLoading(false)
    return
  }
  const replay = useReplayStore()
  const range = rangeOfPeriod(replay.kLineTimeRange, useChartStore().currentPeriod.name)
  // Loads only the bars before the start time, so that the bar at the start time is the first one to play. If there is
  // no older bar, the chart begins with that bar.
  const newest = await player.load(Math.max(Number(replay.replayTime) - 100, range?.firstTime ?? 0))
  if (newest) Object.assign(replay, { startTime: newest.te, replayState: ReplayState.READY })
}

export async function startAtRandomTime(player: Player): Promise<void> {
  const training = player.training
  showLoading(true)
  const ranges = await useReplayStore().waitFor(loadTimeRanges())
  if (!ranges || training !== player.training) return
  setReplayRange(randomStartTime(replayStartRange(ranges, useChartStore().currentPeriod.name), Date.now()))
  await loadTermsAndBars(player)
}

/**
 * Shows the older half of the live chart's bars, and prepares the replay to play from there. `bars` begins
 * with the newest bar. If the bars have adjusted prices, loads unadjusted ones instead, because nobody has
 * traded at adjusted prices.
 */
export async function startFromLiveBars(
  player: Player,
  panel: _PanelParam,
  bars: readonly KLinePoint[],
  hasAdjustedPrices: boolean,
): Promise<void> {
  // Copies the bars, because the replay changes them.
  const olderBars = bars.slice(Math.round(bars.length / 2)).map((bar) => ({ ...bar }))
  const [newest] = olderBars
  if (hasAdjustedPrices) {
    await startReplayInRange(player, { startTime: newest.te, endTime: Date.now() })
    return
  }
  setReplayRange(newest.te)
  const { t: lastTime } = olderBars[olderBars.length - 1]
  useChartStore().resetLoading({
    time: newest.te,
    lastTime,
    dataCount: olderBars.length,
    fLoading: false,
    initLoaded: true,
  })
  webChart_addPoints(panel, olderBars, Direction.older)
  webChart_refresh_now(panel)
  loadTimeRanges()
  if (!(await loadContractTerms(player))) return
  tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
  webChart_TryNeedMoreData(panel)
  await player.prepareReplayAfter(newest)
}

/** Starts a replay in a time range that the user has chosen. */
export async function startReplayInRange(player: Player, range: ReplayStart): Promise<void> {
  prepareReplay(player, range)
  // Loads the time ranges again, because there may be newer bars since the last replay.
  loadTimeRanges()
  await loadTermsAndBars(player)
}

/**
 * Starts a training on a market event or a chart pattern, even if the last replay was an exam. If the user refuses to
 * change to `periodName`, the period of the event or pattern, the training keeps the current period.
 */
export async function startSpecialTraining(player: Player, { periodName, ...times }: SpecialTraining): Promise<void> {
  prepareReplay(player, { ...times, mode: ReplayMode.DRILL })
  const training = player.training
  if (!(await loadContractTerms(player))) return
  const hasChanged = await changePeriod(player, periodName)
  // If the user has left the replay, there is nothing to reload.
  if (!hasChanged && training === player.training) await player.reload()
}

/** Starts a replay of another symbol in a time range. */
export function startChallenge(player: Player, { startTime, endTime, ...stock }: Challenge): Promise<void> {
  changeStock(stock)
  return startReplayInRange(player, { startTime, endTime })
}
