/** Formats the values of a bar for the legend. */
import { webchartKLineDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { DrawObj, KLinePoint } from '../state/records'

/** Stores the formatted values of a bar for the legend. */
export function calcCurrentMouseItem(seriesObj: DrawObj, bar: Partial<KLinePoint> | undefined): void {
  const panel = webChart_GetPanelParamByName(seriesObj.belong)
  if (!bar || !panel) return
  const formatPrice = (price: number | undefined) => (Number(price) || 0).toFixed(panel.y_axis.precision)
  const { o = 0, c = 0, v = 0 } = bar
  const changeSinceClose = formatPrice(bar.cha)
  // A bar without a change since the previous close shows its change since it opened.
  const usesOpen = Number(changeSinceClose) === 0
  const change = usesOpen ? formatPrice(c - o) : changeSinceClose
  // The ratio fits the rounded change beside it. It is 0 instead of NaN for a bar without prices.
  const ratio = usesOpen ? Number(change) / o || 0 : (bar.char ?? 0)
  webchartKLineDataMap[seriesObj.name] ??= {}
  webchartKLineDataMap[seriesObj.name].current_holcData = {
    o: formatPrice(o),
    h: formatPrice(bar.h),
    l: formatPrice(bar.l),
    c: formatPrice(c),
    v,
    cha: change,
    char: ratio,
    sell: formatPrice(bar.sell),
    buy: formatPrice(bar.buy),
  }
}
