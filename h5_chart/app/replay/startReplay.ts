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
import type { LiveChart } from './liveChart'
import { changePeriod } from './periodChange'
import type { Player } from './player'
import { justBefore } from './replayBars'
import { changeStock, loadContractTerms, loadTimeRanges } from './replaySymbol'
import { randomStartTime, rangeOfPeriod, replayStartRange } from './times'

/** With at least this many bars on the live chart, the replay begins in their middle. */
const minBarsForMiddle = 50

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
  // Stays visible until `player.load` has finished, which hides it.
  showLoading(true)
  if (!(await loadContractTerms(player))) {
    if (training === player.training) showLoading(false)
    return
  }

  const replay = useReplayStore()
  const range = rangeOfPeriod(replay.kLineTimeRange, useChartStore().currentPeriod.name)
  // Loads only the bars before the start time, so that the bar at the start time is the first one to play. If there is
  // no older bar, the chart begins with that bar.
  const timeBeforeStart = justBefore(Number(replay.replayTime))
  const newest = await player.load(Math.max(timeBeforeStart, range?.firstTime ?? 0))
  if (newest) Object.assign(replay, { startTime: newest.te, replayState: ReplayState.READY })
}

export async function startAtRandomTime(player: Player): Promise<void> {
  const training = player.training
  showLoading(true)
  const ranges = await useReplayStore().waitFor(loadTimeRanges())
  if (!ranges || training !== player.training) return
  const startRange = replayStartRange(ranges, useChartStore().currentPeriod.name)
  setReplayRange(randomStartTime(startRange, Date.now()))
  await loadTermsAndBars(player)
}

/**
 * Starts the first replay after the live chart: in the middle of its bars, or at a random time if it has too few.
 * `panel` is the panel of the replay.
 */
export function startFromLiveChart(player: Player, panel: _PanelParam, liveChart: LiveChart): Promise<void> {
  const { bars, record, panelData, unsavedValues } = liveChart
  // Right after a change of symbol or period, the chart still has the bars of the previous one.
  const hasCurrentBars = !panelData.fLoading && unsavedValues.period === panel.period
  if (!hasCurrentBars || bars.length < minBarsForMiddle) return startAtRandomTime(player)

  // The newest bar comes first, so the second half has the older ones.
  const olderBars = bars.slice(Math.round(bars.length / 2))
  // A replay has unadjusted prices, because nobody has traded at adjusted ones.
  const hasAdjustedPrices = record.panelInfo.adjustment !== panel.adjustment
  if (hasAdjustedPrices) return startReplayInRange(player, { startTime: olderBars[0].te, endTime: Date.now() })
  return startAfterBars(player, panel, olderBars)
}

/** Shows `bars`, and prepares the replay to play from there. The newest bar is the first one. */
async function startAfterBars(player: Player, panel: _PanelParam, bars: readonly KLinePoint[]): Promise<void> {
  const newest = bars[0]
  setReplayRange(newest.te)
  useChartStore().resetLoading({
    time: newest.te,
    lastTime: bars[bars.length - 1].t,
    dataCount: bars.length,
    // The first bars don't have to load.
    fLoading: false,
    initLoaded: true,
  })
  // Copies the bars, because the replay changes those on its chart.
  const copiedBars = bars.map((bar) => ({ ...bar }))
  webChart_addPoints(panel, copiedBars, Direction.older)
  webChart_refresh_now(panel)

  // Loads in the background, because the replay can begin without the time ranges.
  loadTimeRanges()
  if (!(await loadContractTerms(player))) return
  // The future time slots depend on the trading hours, which are part of the contract terms.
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
  const hasLoadedBars = await changePeriod(player, periodName)
  if (!hasLoadedBars && training === player.training) await player.reload()
}

/** Starts a replay of another symbol in a time range. */
export function startChallenge(player: Player, { startTime, endTime, ...stock }: Challenge): Promise<void> {
  changeStock(stock)
  return startReplayInRange(player, { startTime, endTime })
}
