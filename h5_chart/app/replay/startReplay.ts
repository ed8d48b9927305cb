/**
 * Where a replay begins: among the bars that the live chart had, anywhere in the past, or in the range that was chosen. It can
 * be started once the bars and the symbol's terms of that time are there.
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
import { changeStock, loadTerms, loadTimeRanges } from './replaySymbol'
import { randomStart, rangeOfPeriod, rangeOfStarts } from './times'

function setRange(startTime: number, endTime = Date.now()): void {
  Object.assign(useReplayStore(), { startTime, replayTime: startTime, endTime: Math.min(endTime, Date.now()) })
}

/** Ends what was played or looked at, and sets what comes. */
function begin(player: Player, { startTime, endTime, mode }: ReplayStart): void {
  const replay = useReplayStore()
  // A finished replay or an archive came with an account of its own: the next one has the terms that the trader chose.
  replay.setReplayMode(mode ?? replay.replayMode)
  player.reset()
  setRange(startTime, endTime)
}

/** Says that what the chart shows, if anything, isn't what will be played. A reset takes it back. */
function showLoading(isOn: boolean): void {
  const { panelName } = useChartStore()
  if (panelName) webChart_ShowLoading(panelName, isOn, loadType.first)
}

/** Gets ready to play on from the start that is set. */
async function loadStart(player: Player): Promise<void> {
  const own = player.training
  showLoading(true)
  if (!(await loadTerms(player))) {
    if (own === player.training) showLoading(false)
    return
  }
  const replay = useReplayStore()
  const range = rangeOfPeriod(replay.kLineTimeRange, useChartStore().currentPeriod.name)
  // The bar that begins then is the first one to play, unless there is none before it.
  const newest = await player.load(Math.max(Number(replay.replayTime) - 100, range?.firstTime ?? 0))
  if (newest) Object.assign(replay, { startTime: newest.te, replayState: ReplayState.READY })
}

export async function startAnywhere(player: Player): Promise<void> {
  const own = player.training
  showLoading(true)
  const ranges = await useReplayStore().waitFor(loadTimeRanges())
  if (!ranges || own !== player.training) return
  setRange(randomStart(rangeOfStarts(ranges, useChartStore().currentPeriod.name), Date.now()))
  await loadStart(player)
}

/** Begins with the older half of these bars, newest first. Nobody traded at adjusted prices: those of their time are loaded. */
export async function startInTheMiddle(
  player: Player,
  panel: _PanelParam,
  bars: readonly KLinePoint[],
  areAdjusted: boolean,
): Promise<void> {
  // What a replay does to its bars must not reach those of the live chart.
  const past = bars.slice(Math.round(bars.length / 2)).map((bar) => ({ ...bar }))
  const [newest] = past
  if (areAdjusted) {
    await changeStart(player, { startTime: newest.te, endTime: Date.now() })
    return
  }
  setRange(newest.te)
  const { t: lastTime } = past[past.length - 1]
  useChartStore().leadTo({ time: newest.te, lastTime, dataCount: past.length, fLoading: false, initLoaded: true })
  webChart_addPoints(panel, past, Direction.older)
  webChart_refresh_now(panel)
  loadTimeRanges()
  if (!(await loadTerms(player))) return
  tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
  webChart_TryNeedMoreData(panel)
  await player.beginAfter(newest)
}

export async function changeStart(player: Player, start: ReplayStart): Promise<void> {
  begin(player, start)
  // It may go on to bars that weren't there when the last one began.
  loadTimeRanges()
  await loadStart(player)
}

/** Trains on an event or a pattern, also after an exam. Who keeps the period sees it in that one. */
export async function startTheme(player: Player, { periodName, ...times }: SpecialTraining): Promise<void> {
  begin(player, { ...times, mode: ReplayMode.DRILL })
  const own = player.training
  if (!(await loadTerms(player))) return
  const hasChanged = await changePeriod(player, periodName)
  // Who leaves the replay refuses the question about the period with it.
  if (!hasChanged && own === player.training) await player.reload()
}

export function startChallenge(player: Player, { startTime, endTime, ...stock }: Challenge): Promise<void> {
  changeStock(stock)
  return changeStart(player, { startTime, endTime })
}
