/**
 * Reads and replaces the newest bar on the chart of a replay, and passes the prices of bars to the simulated account.
 * While a replay is playing, the account must get the prices of a bar before the chart shows it.
 */
import { type KLinePoint, panelPointsMap, webChart_CalcAllIndexData, webChart_refresh_now } from '../../webchart/engine'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { pricesOf } from '../trading/valuation'

export const newestBar = (): KLinePoint | undefined => panelPointsMap[useChartStore().panelName ?? '']?.[0]

/** Passes the prices of a bar to the simulated account, which trades at them from then on. */
function updatePrices(bar: KLinePoint): void {
  const replay = useReplayStore()
  replay.updateCurrentPrice(pricesOf(bar, replay.replayUserSetting, useVarietyStore().replayStock))
}

/** Calculates the prices of the simulated account again, after the user has changed the spread. */
export function refreshPrices(): void {
  const bar = newestBar()
  if (bar) updatePrices(bar)
}

/** Passes the prices of a bar to the simulated account, and then fills, revalues or closes its orders. */
export function updatePricesAndOrders(bar: KLinePoint): void {
  updatePrices(bar)
  useReplayStore().calcForcedCloseOrder()
}

/** Replaces the values of the newest bar on the chart, and recalculates the indicators. */
export function replaceNewestBar(bar: KLinePoint): void {
  const panel = currentPanel()
  const newest = newestBar()
  if (!panel || !newest) return
  Object.assign(newest, bar)
  const { sell, buy } = useReplayStore().currentPrice
  Object.assign(panel._newPrice_obj, { c: bar.c, sell, buy })
  webChart_CalcAllIndexData(panel.name, true)
  webChart_refresh_now(panel)
}
