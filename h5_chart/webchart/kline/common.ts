/**
 * Colours, visible bars and hit tests for all bar displays (candles, line and so on). Hosts use
 * `webchart_kLine_draw_common`.
 */
import {
  getElementArrayByIndex,
  getFirstElementIdx,
  getLastElementIdx,
  webChart_GetPanelParamKLineTypeByPanelName,
} from '../bars/barStore'
import { kLineRenderers } from '../objects/kinds'
import { isMouseOnRect } from '../paint/hit'
import { drawSeries } from '../render/panelRedraw'
import {
  createFinishTimeRunner,
  drawDashLine,
  drawNewPriceList,
  drawRectText,
  formatFinishTime,
} from '../render/priceLines'
import { calcCurrentMouseItem } from '../render/seriesValues'
import type { _PanelParam, DrawObj, ThemeOption, VisibleBar } from '../state/records'
import { webchart_kLine_theme_options } from '../state/themes'
import { isKLineDrawObj } from '../vocabulary/toolTypes'

/** Returns whether a point hits the bars in the current bar display of the panel. */
function isMouseIn(x: number, y: number, seriesObj: DrawObj, panel: _PanelParam): boolean {
  if (!isKLineDrawObj(seriesObj)) return false
  const displayType = webChart_GetPanelParamKLineTypeByPanelName(panel.name, panel)
  return kLineRenderers.find(displayType)?.isMouseIn(x, y, seriesObj, panel) ?? false
}

export const webchart_kLine_draw_common = {
  init: drawSeries,
  isMouseIn,
  drawNewPriceList,
  drawDashLine,
  drawRectText,
  formatFinishTime,
  createFinishTimeRunner,
  calcCurrentMouseItem,
}

/** Returns the width of a bar in px, without the margins to its neighbours. */
export const _kLineXaxisPointWithItemWidth = (panel: _PanelParam): number => panel.wItemRect

/**
 * Returns the colours of a bar series: those that the user has chosen, and the theme's for all others. Call only once
 * per paint, because each call creates a new object.
 */
export function _getKLine_default_theme_option(panel: _PanelParam): ThemeOption {
  panel._themeOption ??= webchart_kLine_theme_options(0)
  return { ...webchart_kLine_theme_options(panel._themeOption.type), ...panel._themeOption }
}

/** Returns the visible bars, newest first. */
export function visibleBars(panel: _PanelParam): readonly VisibleBar[] {
  return getElementArrayByIndex(panel, getFirstElementIdx(panel), getLastElementIdx(panel)).array
}

/** Records that a touch has hit a bar series: sets the `edit_status` of the series' chart object. */
export function _kLine_set_cursor_point(obj: DrawObj, editStatus: DrawObj['edit_status'] = 'move'): void {
  obj.edit_status = editStatus
}

/** Whether the touch point lies in a square around the target point. */
export function kline_isMouseInTargetPoint(
  mouseX: number,
  mouseY: number,
  targetX: number,
  targetY: number,
  lineWidth = 1,
  tolerance = 4,
): boolean {
  const halfSize = lineWidth / 2 + tolerance
  return isMouseOnRect(mouseX, mouseY, targetX - halfSize, targetY - halfSize, 2 * halfSize)
}
