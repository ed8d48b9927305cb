/** Changes the bar display, for example from candles to a line. Used by the menu and the legend. */
import { changePanel } from '../../webchart/engine'
import { currentPanel } from '../stores/chart'

/** Set `isUndoable` to false if the change must not become an undo step. */
export const changeKLineStyle = (style: number, isUndoable = true): void =>
  changePanel(currentPanel(), { k_line_type: style }, isUndoable ? undefined : false)
