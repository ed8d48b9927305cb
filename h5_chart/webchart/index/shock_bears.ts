/** Bears and Bulls Power: how far a bar's low or high lies from the average of the closes. */
import { initYAxis } from '../axes/indicatorAxis'
import { getElementsFrom } from '../bars/barStore'
import { getStyleFromIndexObj, getValueFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { _draw_single_inflection_point } from '../paint/primitives'
import { indexDataMap, objSelAssistMap } from '../state/engine'
import type { DrawObj, TopLeftTextItem } from '../state/records'
import { indexNewDataType, webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { calculateEMA } from './averages'
import { drawIndexRect, type IndexBar, isOnBars } from './histogram'
import { drawHorizontalsLine } from './painters'
import { barsToCompute, legendValue, liesInThePast, putNewest, rangeOf } from './series'

const periodOf = (obj: DrawObj) => Number(getValueFromIndexObj(obj).period)

function powerOf(priceKey: 'h' | 'l', name: string): IndexModule {
  /** The title, and the value under the name of its side; the other side has none. */
  function legend(obj: DrawObj, value?: number): TopLeftTextItem[] {
    const { valueUp, valueDown } = getStyleFromIndexObj(obj)
    const isUp = value !== undefined && value >= 0
    return [
      { text: `${name}(${periodOf(obj)})`, color: '' },
      legendValue(obj, isUp ? value : undefined, valueUp.lineColor),
      legendValue(obj, isUp ? undefined : value, valueDown.lineColor),
    ]
  }

  return {
    calc(obj, firstIndex, width) {
      const { begin, bars } = barsToCompute(obj, firstIndex, width)
      const closes = bars.map(({ c }) => c)
      const emaList = calculateEMA(closes, periodOf(obj))
      const array: IndexBar[] = emaList.map((average, k) => ({ x: begin + k, y: bars[k][priceKey] - average }))
      indexDataMap[obj.name] = { begin, end: begin + array.length, emaList, array, _top_left_TextArr: legend(obj) }
    },

    calcNewData(obj, kind) {
      const data = indexDataMap[obj.name]
      if (!data?.array) return
      const bars: IndexBar[] = data.array
      const isNew = kind === indexNewDataType.ADD
      if (isNew) for (const bar of bars) bar.x += 1
      if (liesInThePast(data, kind)) return
      const [newest] = getElementsFrom(obj.belong ?? '', 0, 1)
      const [average] = calculateEMA([newest.c], periodOf(obj), data.emaList[isNew ? 0 : 1])
      const bar = { x: 0, y: newest[priceKey] - average }
      if (isNew) bars.unshift(bar)
      else bars[0] = bar
      putNewest(data, data.emaList, average, kind)
      delete objSelAssistMap[obj.name]
    },

    draw(ctx, panel, obj, firstIndex, lastIndex) {
      const bars: IndexBar[] = indexDataMap[obj.name]?.array ?? []
      const visible = bars.filter(({ x }) => x >= firstIndex && x <= lastIndex)
      const { max, min } = rangeOf(visible.map(({ y }) => y))
      const scalePanel = initYAxis(obj, panel, max, min)
      if (!scalePanel) return
      const { valueUp, valueDown } = getStyleFromIndexObj(obj)
      const [up, down] = [visible.filter(({ y }) => y >= 0), visible.filter(({ y }) => y < 0)]
      const handles = [
        ...drawIndexRect(ctx, up, valueUp, panel, scalePanel),
        ...drawIndexRect(ctx, down, valueDown, panel, scalePanel),
      ]
      if (obj.status === webChart_DrawObjStatus.be_selected) {
        for (const { x, y } of handles) _draw_single_inflection_point(ctx, obj, x, y)
      }
      drawHorizontalsLine(ctx, obj)
    },

    isMouseIn: (x, y, obj, panel) => isOnBars(x, y, obj, panel, indexDataMap[obj.name]?.array ?? []),

    calcCurrentMouseItem(obj, index) {
      const data = indexDataMap[obj.name]
      if (!data?.array) return
      data._top_left_TextArr = legend(obj, (data.array as IndexBar[])[index - (data.begin ?? 0)]?.y)
    },
  }
}

export const index_shock_bears = powerOf('l', 'Bears')
export const index_shock_bulls = powerOf('h', 'Bulls')

indexModules.register([T.INDEX_SHOCK_BEARS], index_shock_bears)
indexModules.register([T.INDEX_SHOCK_BULLS], index_shock_bulls)
