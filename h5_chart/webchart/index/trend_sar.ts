/** Parabolic SAR: a stop price that follows a trend ever faster, and changes sides when it is crossed. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { getElementsFrom } from '../bars/barStore'
import { widenRange } from '../bars/valueRange'
import { getValueFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import { indexDataMap } from '../state/engine'
import type { _PanelParam, KLinePoint } from '../state/records'
import { indexNewDataType, webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { indicator, type Plot, type View } from './shared/indicator'
import { handleStep } from './shared/painters'
import { legendValue } from './shared/series'

interface Settings {
  step: number
  maximum: number
}

/** The stop price of each bar, newest first. The newest bar's is the one that the bar before it has projected. */
export function calcSAR(bars: readonly KLinePoint[], { step, maximum }: Settings): number[] {
  const oldest = bars.length - 1
  if (oldest < 0) return []
  const sar = new Array<number>(bars.length)
  sar[oldest] = bars[oldest].h
  if (oldest === 0) return sar
  sar[oldest - 1] = Math.max(bars[oldest].h, bars[oldest - 1].h)

  let isLong = false
  let factor = step
  let extreme = bars[oldest - 1].l
  let turnedAt = oldest
  for (let i = oldest - 1; i > 0; i--) {
    const { h, l } = bars[i]
    if (isLong ? sar[i] > l : sar[i] < h) {
      isLong = !isLong
      const passed = bars.slice(i, turnedAt + 1)
      sar[i] = isLong ? Math.min(...passed.map((bar) => bar.l)) : Math.max(...passed.map((bar) => bar.h))
      extreme = isLong ? h : l
      factor = step
      turnedAt = i
    } else if (isLong ? h > extreme : l < extreme) {
      extreme = isLong ? h : l
      factor = Math.min(factor + step, maximum)
    }
    const projected = sar[i] + factor * (extreme - sar[i])
    // It never enters the range of the last two bars.
    const before = bars[i + 1]
    sar[i - 1] = isLong ? Math.min(projected, l, before.l) : Math.max(projected, h, before.h)
  }
  return sar
}

const radiusOf = ({ wItemRect }: _PanelParam) => Math.min(Math.max(wItemRect / 2, 1), 5)

function visiblePlaces({ data, panel, firstIndex, lastIndex }: View, scalePanel: _PanelParam) {
  const { begin = 0, array } = data
  const from = Math.max(firstIndex, begin)
  const values: number[] = array.slice(from - begin, Math.max(lastIndex + 1 - begin, 0))
  return values.map((value, k) => ({
    index: from + k,
    x: getXValueByIdx(from + k, panel),
    y: getYaxisValue(value, scalePanel),
  }))
}

const circles: Plot<'array'> = {
  series: 'array',

  widen(range, { data, firstIndex, lastIndex }) {
    const { begin = 0, array } = data
    for (const value of array.slice(Math.max(firstIndex - begin, 0), Math.max(lastIndex + 1 - begin, 0))) {
      widenRange(range, value)
    }
  },

  paint(ctx, view, scalePanel) {
    const { obj, panel, styles } = view
    const { lineColor, lineWidth = 1, lineStyle } = styles.line
    const radius = radiusOf(panel)
    const places = visiblePlaces(view, scalePanel)
    setContext(ctx, { strokeStyle: lineColor, lineWidth })
    setLineStyle(ctx, lineStyle, lineWidth)
    ctx.beginPath()
    for (const { x, y } of places) {
      ctx.moveTo(x + radius, y)
      ctx.arc(x, y, radius, 0, 2 * Math.PI)
    }
    ctx.stroke()
    if (obj.status !== webChart_DrawObjStatus.be_selected) return
    const step = handleStep(panel)
    for (const { index, x, y } of places) if (index % step === 0) _draw_single_inflection_point(ctx, obj, x, y)
  },

  shapes(view, scalePanel) {
    const radius = radiusOf(view.panel)
    // The smallest circles are a little easier to hit than they look.
    const size = radius === 1 ? 3 : 2 * radius
    return visiblePlaces(view, scalePanel).map(({ x, y }) => ({
      x: x - radius,
      y: y - radius,
      width: size,
      height: size,
    }))
  },

  legend: ({ obj, data, styles }, index) => [
    legendValue(obj, data.array?.[index - (data.begin ?? 0)], styles.line.lineColor),
  ],
}

/** A live bar's stop is that of a calculation that began so many bars ago. */
const reach = 100

const module = indicator({
  compute: (bars, settings: Settings) => ({ array: calcSAR(bars, settings) }),
  reach: () => reach,
  title: ({ step, maximum }) => `SAR(${step},${maximum})`,
  plots: [circles],
})

export const index_trend_sar: IndexModule = {
  ...module,
  calcNewData(obj, type, detail) {
    module.calcNewData?.(obj, type, detail)
    const data = indexDataMap[obj.name]
    if (type !== indexNewDataType.ADD || !data || data.begin) return
    // The bar that is complete now may have turned the trend: its stop then lies on the other side.
    const stops = calcSAR(getElementsFrom(obj.belong ?? '', 0, reach), getValueFromIndexObj<Settings>(obj) as Settings)
    data.array.splice(1, 1, ...stops.slice(1, 2))
  },
}

indexModules.register([T.INDEX_TREND_SAR], index_trend_sar)
