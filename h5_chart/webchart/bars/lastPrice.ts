/** Makes the price lines show the close of the newest bar, until the next live tick. */
import { panelPointsMap } from '../state/engine'
import type { _PanelParam } from '../state/records'

export function _set_panel_default_newPrice_options(panel?: _PanelParam): void {
  if (!panel) return
  panel._newPrice_obj ??= {}
  const newestBar = panelPointsMap[panel.name]?.[0]
  if (!newestBar) return
  const { a, c, cha, char, h, l, o, t, te, v } = newestBar
  panel._newPrice_obj = { a, c, cha, char, h, l, o, t, te: te ?? null, v, buy: c, sell: c }
}
