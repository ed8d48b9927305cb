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

export function findPanelObjects(panel: _PanelParam): PanelObjects {
  const layers: Record<Layer, DrawObj[]> = { unhighlighted: [], series: [], measurements: [], highlighted: [] }
  const tagged: DrawObj[] = []
  for (const obj of _drawObjArray) {
    runGuarded(obj, () => {
      const layer = findLayer(obj, panel)
      if (!layer) return
      layers[layer].push(obj)
      if (layer === 'unhighlighted' || layer === 'highlighted') tagged.push(obj)
    })
  }
  return { layers: [layers.unhighlighted, layers.series, layers.measurements, layers.highlighted], tagged }
}

type Layer = 'unhighlighted' | 'series' | 'measurements' | 'highlighted'

/** Returns the layer of an object, or undefined if the panel doesn't paint the object. */
function findLayer(obj: DrawObj, panel: _PanelParam): Layer | undefined {
  const { type, status } = obj
  // A dragged object is painted on the display canvas instead.
  if (status === webChart_DrawObjStatus.edit_ing) return undefined
  if (drawObjectAtLast.includes(type) && obj.belong === panel.name) {
    return checkPeriodVisible(obj, panel) ? 'measurements' : undefined
  }
  if (isKLineDrawObj(obj) || isKLineEvent(obj)) {
    return obj.draw_where === panel.name && checkPeriodVisible(obj, panel) ? 'series' : undefined
  }
  const isVisible = isDrawType(obj) ? isDrawObjVisible(obj, panel) : isIndicatorVisible(obj, panel)
  if (!isVisible) return undefined
  const isHighlighted = status === webChart_DrawObjStatus.be_selected || status === webChart_DrawObjStatus.be_hover
  return isHighlighted ? 'highlighted' : 'unhighlighted'
}

const isIndicatorVisible = (obj: DrawObj, panel: _PanelParam): boolean =>
  isPlacedAsIndicator(obj) && isIndexNeedDraw(obj, panel) && checkPeriodVisible(obj, panel)
