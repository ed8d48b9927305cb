/**
 * The moving averages: simple, exponential, smoothed and linear weighted, as one line over the bars. The pattern for every
 * indicator: a pure function makes the series, the module around it reads the settings, keeps the results and paints them.
 */
import { initYAxis } from '../axes/indicatorAxis'
import { getElementsFrom } from '../bars/barStore'
import { getStyleFromIndexObj, getValueByType, getValueFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { indexDataMap, objSelAssistMap } from '../state/engine'
import type { DrawObj, KLinePoint, TopLeftTextItem } from '../state/records'
import { indexNewDataType } from '../vocabulary/enumerations'
import { getOptionByValue } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, getValueByCalMode } from './averages'
import { drawLineByPriceArr } from './painters'
import { barsToCompute, isOnLines, legendValue, liesInThePast, putNewest, rangeOf } from './series'

interface Settings {
  period: number
  /** Slots by which the line moves into the future. */
  shift: number
  calMode: number
  applyTo: number
}

const settingsOf = (obj: DrawObj) => getValueFromIndexObj(obj) as unknown as Settings

/** The average of each bar, newest first. Where it reaches back beyond the oldest bar there is none. */
export function movingAverage(bars: readonly KLinePoint[], { period, calMode, applyTo }: Settings): number[] {
  return getValueByCalMode(pricesOf(bars, applyTo), period, calMode) ?? []
}

/** The newest bar's average alone. `previous` is that of the bar before it. */
function newestAverage(bars: readonly KLinePoint[], settings: Settings, previous: number | undefined): number {
  const { period, calMode, applyTo } = settings
  const goesOn = calMode === AverageMethod.EXPONENTIAL || calMode === AverageMethod.SMOOTHED
  const [step] =
    (goesOn && previous && getValueByCalMode(pricesOf(bars.slice(0, 1), applyTo), period, calMode, previous)) || []
  return step ?? movingAverage(bars, settings)[0]
}

const pricesOf = (bars: readonly KLinePoint[], applyTo: number) =>
  bars.map((bar) => getValueByType(bar, applyTo) ?? Number.NaN)

/** "MA(10, SMA)" */
function titleOf(obj: DrawObj): TopLeftTextItem {
  const { period, calMode } = settingsOf(obj)
  return { text: `${obj.strandOption.name}(${period}, ${getOptionByValue(calMode, 2)?.alias})`, color: '' }
}

export const index_trend_ma: IndexModule = {
  calc(obj, firstIndex, width) {
    const settings = settingsOf(obj)
    const { begin, bars } = barsToCompute(obj, firstIndex, width)
    const array = movingAverage(bars, settings)
    const _top_left_TextArr = [titleOf(obj)]
    indexDataMap[obj.name] =
      array.length > 0
        ? { begin, end: begin + array.length, array, shift: settings.shift, _top_left_TextArr }
        : { _top_left_TextArr }
  },

  calcNewData(obj, kind) {
    const data = indexDataMap[obj.name]
    if (!data?.array || liesInThePast(data, kind)) return
    const settings = settingsOf(obj)
    const bars = getElementsFrom(obj.belong ?? '', 0, settings.period + 1)
    const previous = data.array[kind === indexNewDataType.UPDATE ? 1 : 0]
    putNewest(data, data.array, newestAverage(bars, settings, previous), kind)
    delete objSelAssistMap[obj.name]
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    const { array, begin = 0 } = indexDataMap[obj.name] ?? {}
    if (!array) return
    const shift = Math.abs(settingsOf(obj).shift || 0)
    // One bar more than is visible, so that the line leaves the panel at its edge.
    const from = Math.max(firstIndex - shift, begin)
    const visible = array.slice(from - begin, Math.max(lastIndex + shift + 2 - begin, 0))
    const { max, min } = rangeOf(visible)
    const scalePanel = initYAxis(obj, panel, max, min)
    if (scalePanel) drawLineByPriceArr(ctx, visible, from, panel, scalePanel, getStyleFromIndexObj(obj).line, obj)
  },

  isMouseIn(x, y, obj, panel) {
    const data = indexDataMap[obj.name]
    return !!data?.array && isOnLines(x, y, obj, panel, data, [data.array], data.shift)
  },

  calcCurrentMouseItem(obj, _index, slot) {
    const data = indexDataMap[obj.name]
    if (!data?.array) return
    const value = data.array[slot - (data.begin ?? 0) + (data.shift ?? 0)]
    data._top_left_TextArr = [titleOf(obj), legendValue(obj, value, getStyleFromIndexObj(obj).line.lineColor)]
  },
}

indexModules.register([T.INDEX_TREND_MA, T.INDEX_TREND_EMA, T.INDEX_TREND_SMMA, T.INDEX_TREND_LWMA], index_trend_ma)
