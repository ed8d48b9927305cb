/** What a panel paints, sorted into the layers of its picture. Found once for each redraw, since every anchor has to find its bar. */
import { isDrawObjVisible } from '../objects/drawObj'
import { guarded } from '../objects/guard'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { checkPeriodVisible } from '../objects/periodVisibility'
import { _drawObjArray } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import {
  isDrawType,
  isKLineDrawObj,
  isKLineEvent,
  isPlacedAsIndicator,
  webChart_ToolType,
} from '../vocabulary/toolTypes'

/** Painted over all others but the selected ones. */
const drawObjectAtLast: readonly number[] = [webChart_ToolType.MEASURE]

export interface PanelObjects {
  /** From the lowest layer to the highest. */
  readonly layers: readonly (readonly DrawObj[])[]
  /** Drawings and indicators in the order of their creation; they may put tags on the price axis. */
  readonly tagged: readonly DrawObj[]
}

const isIndexShown = (obj: DrawObj, panel: _PanelParam): boolean =>
  isPlacedAsIndicator(obj) && isIndexNeedDraw(obj, panel) && checkPeriodVisible(obj, panel)

export function findPanelObjects(panel: _PanelParam): PanelObjects {
  const unselected: DrawObj[] = []
  const series: DrawObj[] = []
  const last: DrawObj[] = []
  const selected: DrawObj[] = []
  const tagged: DrawObj[] = []
  const sort = (obj: DrawObj): void => {
    const { type, status } = obj
    // The display canvas shows what is being edited.
    if (status === webChart_DrawObjStatus.edit_ing) return
    if (drawObjectAtLast.includes(type) && obj.belong === panel.name) {
      if (checkPeriodVisible(obj, panel)) last.push(obj)
    } else if (isKLineDrawObj(obj) || isKLineEvent(obj)) {
      if (obj.draw_where === panel.name && checkPeriodVisible(obj, panel)) series.push(obj)
    } else if (isDrawType(obj) ? isDrawObjVisible(obj, panel) : isIndexShown(obj, panel)) {
      const isMarked = status === webChart_DrawObjStatus.be_selected || status === webChart_DrawObjStatus.be_hover
      const layer = isMarked ? selected : unselected
      layer.push(obj)
      tagged.push(obj)
    }
  }
  for (const obj of _drawObjArray) guarded(obj, () => sort(obj))
  return { layers: [unselected, series, last, selected], tagged }
}
