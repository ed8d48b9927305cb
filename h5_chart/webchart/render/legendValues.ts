/**
 * The values at the top left of a chart: those of the bar under the crosshair, else of the newest visible bar. The legend
 * on the page shows them.
 */
import { webChart_GetPanelParamByCoordinate } from '../axes/panelAt'
import { getValueByY } from '../axes/priceScale'
import { getXaxisIdx } from '../axes/viewport'
import { barsOfPanel, getElement } from '../bars/barStore'
import { indexModules } from '../objects/kinds'
import { checkPeriodVisible } from '../objects/periodVisibility'
import { _drawObjArray, engine, indexDataMap, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { webChartWorkAreaType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { isIndexType, isKLineDrawObj } from '../vocabulary/toolTypes'
import { calcCurrentMouseItem } from './seriesValues'

/** The crosshair over a chart. */
interface LegendPointer {
  /** In the main panel. */
  readonly x: number
  readonly price: number
}

/** Writes one object's values for a bar; negative indices are future slots. */
export function webchart_calcCurrentMouseItemValue(
  obj: DrawObj,
  index: number,
  bar: Partial<KLinePoint>,
  price?: number,
): void {
  if (isKLineDrawObj(obj)) {
    calcCurrentMouseItem(obj, bar)
    return
  }
  const results = indexDataMap[obj.name]
  const panel = webChart_GetPanelParamByName(obj.belong)
  if (!results || !panel) return
  if (!checkPeriodVisible(obj, panel)) {
    results._top_left_TextArr?.splice(1)
    return
  }
  // A series that is shifted into the future has values there.
  const rawIndex = Math.max(index, -(results.shift || 0))
  indexModules.find(obj.type)?.calcCurrentMouseItem?.(obj, Math.max(index, 0), rawIndex, price)
}

/** The slot whose values an object shows while nobody points at a bar. */
function restingIndex(obj: DrawObj, firstIndex: number): number {
  if (isKLineDrawObj(obj)) return firstIndex
  const { shift, begin } = indexDataMap[obj.name] ?? {}
  return Number.isFinite(shift) ? -Number(shift) : (begin ?? 0)
}

/** Charts whose values a tick has changed since the last frame. */
const waiting = new Set<_PanelParam>()

/** The crosshair that stands over a chart. */
function pointerOver(mainPanel: _PanelParam): LegendPointer | undefined {
  const place = engine.webchartContainerAreaMouseMove_event
  if (!engine.showCrossLine || !place) return undefined
  const { e: panel, t: area } = webChart_GetPanelParamByCoordinate(place.offsetX, place.offsetY)
  if (!panel || area !== webChartWorkAreaType.DRAW_AREA) return undefined
  if (webChart_GetMainPanelByPanel(panel) !== mainPanel) return undefined
  return { x: place.offsetX - panel.x, price: Number(getValueByY(place.offsetY - panel.y, panel)) }
}

/** Brings the values of a whole chart up to date: those at the crosshair's slot, else of the newest visible bar. */
export function _draw_top_left_hocl_text(mainPanel: _PanelParam, pointer = pointerOver(mainPanel)): void {
  waiting.delete(mainPanel)
  const panels = webChartPanelArray.filter(({ name, belong }) => name === mainPanel.name || belong === mainPanel.name)
  const firstIndex = Math.max(mainPanel.first_element_idx, 0)
  const pointed = pointer && getXaxisIdx(pointer.x, mainPanel).idx
  // Beyond either end of the series the nearest bar counts.
  const bar = getElement(Math.max(pointed ?? firstIndex, 0), mainPanel) ?? barsOfPanel(mainPanel).at(-1) ?? {}
  for (const { name } of panels) {
    for (const obj of _drawObjArray) {
      if (obj.draw_where !== name || !(isIndexType(obj) || isKLineDrawObj(obj))) continue
      const index = pointed ?? restingIndex(obj, firstIndex)
      webchart_calcCurrentMouseItemValue(obj, index, bar, pointer?.price)
    }
  }
  page.webchart_update_topLeftData?.()
}

/** The same once for all ticks of a frame. */
export function refreshLegendSoon(mainPanel: _PanelParam): void {
  if (waiting.size === 0) {
    requestAnimationFrame(() => {
      const panels = [...waiting]
      waiting.clear()
      for (const panel of panels) _draw_top_left_hocl_text(panel)
    })
  }
  waiting.add(mainPanel)
}
