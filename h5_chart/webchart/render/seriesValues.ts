/** The values of a bar as the legend shows them. */
import { webchartKLineDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { DrawObj, KLinePoint } from '../state/records'

/** Keeps the values of the bar under the crosshair for the legend. */
export function calcCurrentMouseItem(seriesObj: DrawObj, bar: Partial<KLinePoint> | undefined): void {
  const panel = webChart_GetPanelParamByName(seriesObj.belong)
  if (!bar || !panel) return
  const write = (price: number | undefined) => (Number(price) || 0).toFixed(panel.y_axis.precision)
  const { o = 0, c = 0, v = 0 } = bar
  let cha = write(bar.cha)
  let char = bar.char ?? 0
  if (Number(cha) === 0) {
    cha = write(c - o)
    char = Number(cha) / o || 0
  }
  webchartKLineDataMap[seriesObj.name] ??= {}
  webchartKLineDataMap[seriesObj.name].current_holcData = {
    o: write(o),
    h: write(bar.h),
    l: write(bar.l),
    c: write(c),
    v,
    cha,
    char,
    sell: write(bar.sell),
    buy: write(bar.buy),
  }
}
