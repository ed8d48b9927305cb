/** The newest bar on the chart of a replay. The simulated account trades at its prices, and has them before the chart shows it. */
import { type KLinePoint, panelPointsMap, webChart_CalcAllIndexData, webChart_refresh_now } from '../../webchart/engine'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { pricesOf } from '../trading/valuation'

export const newestBar = (): KLinePoint | undefined => panelPointsMap[useChartStore().panelName ?? '']?.[0]

/** The account trades at this bar's prices from now on. */
function quote(bar: KLinePoint): void {
  const replay = useReplayStore()
  replay.updateCurrentPrice(pricesOf(bar, replay.replayUserSetting, useVarietyStore().replayStock))
}

/** The trader may have chosen another spread since the bar was loaded. */
export function quoteAgain(): void {
  const bar = newestBar()
  if (bar) quote(bar)
}

/** The account trades at this bar's prices from now on, and its orders meet them. */
export function setPrice(bar: KLinePoint): void {
  quote(bar)
  useReplayStore().calcForcedCloseOrder()
}

/** It becomes another one of the same time. */
export function changeNewestBar(bar: KLinePoint): void {
  const panel = currentPanel()
  const newest = newestBar()
  if (!panel || !newest) return
  Object.assign(newest, bar)
  const { sell, buy } = useReplayStore().currentPrice
  Object.assign(panel._newPrice_obj, { c: bar.c, sell, buy })
  webChart_CalcAllIndexData(panel.name, true)
  webChart_refresh_now(panel)
}
