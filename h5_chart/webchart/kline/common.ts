/** What the bar displays share: the series' colours and entry points, the visible bars, and the marking of a hit. */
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

/** Whether a point hits the bars, in the way that the panel shows them. */
function isMouseIn(x: number, y: number, seriesObj: DrawObj, panel: _PanelParam): boolean {
  if (!isKLineDrawObj(seriesObj)) return false
  const kind = webChart_GetPanelParamKLineTypeByPanelName(panel.name, panel)
  return kLineRenderers.find(kind)?.isMouseIn(x, y, seriesObj, panel) ?? false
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

export const _kLineXaxisPointWithItemWidth = (panel: _PanelParam): number => panel.wItemRect

/** The colours of a series: those of the panel's theme, with the user's own over them. Ask once for each paint. */
export function _getKLine_default_theme_option(panel: _PanelParam): ThemeOption {
  panel._themeOption ??= webchart_kLine_theme_options(0)
  return { ...webchart_kLine_theme_options(panel._themeOption.type), ...panel._themeOption }
}

/** The bars in view, newest first, for a hit test. */
export function visibleBars(panel: _PanelParam): readonly VisibleBar[] {
  return getElementArrayByIndex(panel, getFirstElementIdx(panel), getLastElementIdx(panel)).array
}

/** Marks a hit on a series. */
export function _kLine_set_cursor_point(obj: DrawObj, editStatus: DrawObj['edit_status'] = 'move'): void {
  obj.edit_status = editStatus
}

/** Whether a point lies in the square around another. */
export function kline_isMouseInTargetPoint(
  mx: number,
  my: number,
  tx: number,
  ty: number,
  lineWidth = 1,
  tolerance = 4,
): boolean {
  const reach = lineWidth / 2 + tolerance
  return isMouseOnRect(mx, my, tx - reach, ty - reach, 2 * reach)
}
