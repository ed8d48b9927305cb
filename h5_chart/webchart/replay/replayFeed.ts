/**
 * The engine's side of a replay: past bars come one by one, as if they traded now, on a panel of their own. The app holds the
 * queue of bars, the speed and the simulated account.
 */
import { tryNeedMoreFutureTradingTimeInXAaxis } from '../bars/futureSlots'
import { keepPlacesAtNewBar } from '../live/newBar'
import { calcIndexNewData } from '../objects/indicatorUpdates'
import { webChart_refresh_now } from '../render/frameLoop'
import { _draw_top_left_hocl_text } from '../render/legendValues'
import { engine, panelPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, KLinePoint } from '../state/records'
import { indexNewDataType } from '../vocabulary/enumerations'

/** 0 off, 1 training, 2 exam. The page's style depends on it, too. */
export function webChart_setReplayMode(mode: number): void {
  engine.webChart_ReplayMode = mode
  engine._parentDiv?.classList.toggle('replay', mode !== 0)
}

/** The next bar of a replay, complete, with the prices at which the simulated account trades. */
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
  useUpSlots(panel, point)
  calcIndexNewData(panel, indexNewDataType.ADD, { point })
  keepPlacesAtNewBar(panel)
  webChart_refresh_now(panel)
  _draw_top_left_hocl_text(panel)
}

/** The first prepared slot is always the newest bar's own. */
function useUpSlots(panel: _PanelParam, newest: KLinePoint): void {
  const slots = panel.x_stand_array
  if (slots.length === 0) return
  const own = slots.findIndex(({ e }, i) => i > 0 && e >= newest.te)
  slots.splice(0, own < 0 ? slots.length : own)
  tryNeedMoreFutureTradingTimeInXAaxis(panel)
}

/** Bars that a replay holds back, by its main panel, newest first. Profiles shift their visible range by their number. */
export const panelPointsReviewMap: Record<string, KLinePoint[]> = {}

interface ReviewPoints {
  name?: string
  /** Goes in front of what is there. */
  list?: readonly KLinePoint[]
  idDelete?: boolean
}

/** Returns all that is held back; without a list, only that. */
export function webChart_setPanelReviewPoints({ name, list = [], idDelete = false }: ReviewPoints): KLinePoint[] {
  if (!name) return []
  const kept = idDelete ? [] : (panelPointsReviewMap[name] ?? [])
  panelPointsReviewMap[name] = [...list, ...kept]
  return panelPointsReviewMap[name]
}
