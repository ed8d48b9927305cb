/**
 * Collects the objects that a panel paints, sorted into layers. Call only once for each redraw, because this takes
 * long: it finds the bar of each point of each drawing.
 */
import { isDrawObjVisible } from '../objects/drawObj'
import { runGuarded } from '../objects/guard'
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

/** Types that are painted over all other objects except the selected and the touched ones. */
const drawObjectAtLast: readonly number[] = [webChart_ToolType.MEASURE]

export interface PanelObjects {
  /** The objects of each layer, from the bottom layer to the top layer. */
  readonly layers: readonly (readonly DrawObj[])[]
  /** Drawings and indicators that may have tags on the price axis, in the order of `_drawObjArray`. */
  readonly tagged: readonly DrawObj[]
}

const isIndicatorVisible = (obj: DrawObj, panel: _PanelParam): boolean =>
  isPlacedAsIndicator(obj) && isIndexNeedDraw(obj, panel) && checkPeriodVisible(obj, panel)

export function findPanelObjects(panel: _PanelParam): PanelObjects {
  const unhighlighted: DrawObj[] = []
  const series: DrawObj[] = []
  const measurements: DrawObj[] = []
  const highlighted: DrawObj[] = []
  const tagged: DrawObj[] = []
  const addToLayer = (obj: DrawObj): void => {
    const { type, status } = obj
    // A dragged object is painted on the display canvas instead.
    if (status === webChart_DrawObjStatus.edit_ing) return
    if (drawObjectAtLast.includes(type) && obj.belong === panel.name) {
      if (checkPeriodVisible(obj, panel)) measurements.push(obj)
    } else if (isKLineDrawObj(obj) || isKLineEvent(obj)) {
      if (obj.draw_where === panel.name && checkPeriodVisible(obj, panel)) series.push(obj)
    } else if (isDrawType(obj) ? isDrawObjVisible(obj, panel) : isIndicatorVisible(obj, panel)) {
      const isHighlighted = status === webChart_DrawObjStatus.be_selected || status === webChart_DrawObjStatus.be_hover
      const layer = isHighlighted ? highlighted : unhighlighted
      layer.push(obj)
      tagged.push(obj)
    }
  }
  for (const obj of _drawObjArray) runGuarded(obj, () => addToLayer(obj))
  return { layers: [unhighlighted, series, measurements, highlighted], tagged }
}
