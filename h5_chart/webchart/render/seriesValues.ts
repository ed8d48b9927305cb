/** Formats the values of a bar for the legend. */
import { webchartKLineDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { DrawObj, KLinePoint } from '../state/records'

/** Stores the formatted values of a bar for the legend. */
export function calcCurrentMouseItem(seriesObj: DrawObj, bar: Partial<KLinePoint> | undefined): void {
  const panel = webChart_GetPanelParamByName(seriesObj.belong)
  if (!bar || !panel) return
  const format = (price: number | undefined) => (Number(price) || 0).toFixed(panel.y_axis.precision)
  const { o = 0, c = 0, v = 0 } = bar
  let cha = format(bar.cha)
  let char = bar.char ?? 0
  // A bar without a change since the previous close shows its change since it opened.
  if (Number(cha) === 0) {
    cha = format(c - o)
    char = Number(cha) / o || 0
  }
  webchartKLineDataMap[seriesObj.name] ??= {}
  webchartKLineDataMap[seriesObj.name].current_holcData = {
    o: format(o),
    h: format(bar.h),
    l: format(bar.l),
    c: format(c),
    v,
    cha,
    char,
    sell: format(bar.sell),
    buy: format(bar.buy),
  }
}
