/**
 * Adds the bars of a replay to its panel one by one, as if they were live. The page manages the queue of bars, the
 * speed and the simulated account.
 */
import { tryNeedMoreFutureTradingTimeInXAaxis } from '../bars/futureSlots'
import { keepPositionsAfterNewBar } from '../live/newBar'
import { calcIndexNewData } from '../objects/indicatorUpdates'
import { webChart_refresh_now } from '../render/frameLoop'
import { _draw_top_left_hocl_text } from '../render/legendValues'
import { createNameMap, engine, panelPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, KLinePoint } from '../state/records'
import { indexNewDataType } from '../vocabulary/enumerations'

/** Sets the replay mode (0 off, 1 training, 2 exam), and marks the chart container for the style sheet. */
export function webChart_setReplayMode(mode: number): void {
  engine.webChart_ReplayMode = mode
  engine._parentDiv?.classList.toggle('replay', mode !== 0)
}

/** Adds the next bar of a replay. The bar is complete; `prices` are those at which the simulated account trades. */
export function webChart_replayAddOnePoint(
  panelName: string,
  point: KLinePoint,
  prices: { readonly sell: number; readonly buy: number },
): void {
  const panel = webChart_GetPanelParamByName(panelName)
  const bars = panelPointsMap[panelName]
  if (!panel || !bars) throw new Error(`There is no replay on ${panelName}`)
  panel._newPrice_obj = { ...point, ...prices }
  bars.unshift(point)
  panel.new_data_count++
  removeUsedSlots(panel, point)
  calcIndexNewData(panel, indexNewDataType.ADD, { point })
  keepPositionsAfterNewBar(panel)
  webChart_refresh_now(panel)
  _draw_top_left_hocl_text(panel)
}

/** Removes time slots until the first one is that of the newest bar. */
function removeUsedSlots(panel: _PanelParam, newestBar: KLinePoint): void {
  const slots = panel.x_stand_array
  if (slots.length === 0) return
  // The first slot still belongs to the bar before the newest one.
  const slotIndex = slots.findIndex(({ e }, i) => i > 0 && e >= newestBar.te)
  // If all slots are used up, `tryNeedMoreFutureTradingTimeInXAaxis` prepares new ones.
  const usedCount = slotIndex < 0 ? slots.length : slotIndex
  slots.splice(0, usedCount)
  tryNeedMoreFutureTradingTimeInXAaxis(panel)
}

/**
 * Bars that a host has loaded for the rest of a replay, by the name of the main panel, newest first. The
 * engine doesn't use them.
 */
export const panelPointsReviewMap = createNameMap<KLinePoint[]>()

interface ReviewPoints {
  name?: string
  /** Bars that are newer than the stored ones. */
  list?: readonly KLinePoint[]
  /** Whether to delete the stored bars first. */
  idDelete?: boolean
}

/** Stores more bars for the rest of a replay, and returns all stored ones. */
export function webChart_setPanelReviewPoints({ name, list = [], idDelete = false }: ReviewPoints): KLinePoint[] {
  if (!name) return []
  const existingBars = idDelete ? [] : (panelPointsReviewMap[name] ?? [])
  panelPointsReviewMap[name] = [...list, ...existingBars]
  return panelPointsReviewMap[name]
}
