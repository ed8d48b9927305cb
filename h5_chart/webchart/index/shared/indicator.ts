/**
 * An indicator is declared as the series that it computes and the plots that show them. What all of them share is here: the
 * window of bars, the results and their live step, the price scale, the hit test and the legend.
 */
import { initYAxis } from '../../axes/indicatorAxis'
import { getElementsFrom } from '../../bars/barStore'
import { emptyRange, type ValueRange } from '../../bars/valueRange'
import { webChart_TryNeedMoreData } from '../../objects/historyRequests'
import { getStyleFromIndexObj, getValueFromIndexObj } from '../../objects/indicatorOptions'
import { webChart_CalcIndexData } from '../../objects/indicatorResults'
import type { IndexModule } from '../../objects/kinds'
import { indexDataMap, objSelAssistMap } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import type { _PanelParam, DrawObj, IndexData, KLinePoint, Point, TopLeftTextItem } from '../../state/records'
import { indexNewDataType } from '../../vocabulary/enumerations'
import type { IndexStyleItem } from '../../vocabulary/indexOptions'
import { drawHorizontalsLine } from './painters'
import { barsToCompute, isOnShapes } from './series'

/** A value that knows its bar by index. Some kinds tell with `type` how it is coloured. */
export interface IndexBar extends Point {
  type?: number
}

/** Newest first: element k belongs to bar k. Where the oldest bars have no value, the series is shorter. */
type Series = readonly number[] | readonly IndexBar[]

export type Shift = (settings: Readonly<Record<string, number>>) => number

/** What is known of an indicator on the chart. */
export interface Results {
  readonly obj: DrawObj
  readonly data: IndexData
  readonly settings: Readonly<Record<string, number>>
  readonly styles: Readonly<Record<string, IndexStyleItem>>
}

/** The same in the panel that is painted or touched, from its newest visible slot to its oldest. */
export interface View extends Results {
  readonly panel: _PanelParam
  readonly firstIndex: number
  readonly lastIndex: number
}

/** One thing that an indicator shows: a line, or bars on zero. */
export interface Plot<Name extends string = string> {
  /** The series that it shows. */
  readonly series: Name
  /** By how many slots it stands in the future. */
  readonly shift?: Shift
  /** Takes the visible values into the range of the price scale. */
  widen(range: ValueRange, view: View): void
  paint(ctx: CanvasRenderingContext2D, view: View, scalePanel: _PanelParam): void
  /** What a finger can hit, in panel pixels. */
  shapes(view: View, scalePanel: _PanelParam): unknown[]
  /** The legend's entries for a bar. `slot` is the one under the crosshair, in the future too. */
  legend(results: Results, index: number, slot: number): TopLeftTextItem[]
}

interface Declaration<Settings, Name extends string> {
  /**
   * The series of these bars, the main one first. A live step gives `previous`, the values of the bar before the newest, and
   * the newest `reach` bars alone: it reads only the first value of each series. Without any series nothing is kept. Kinds
   * with settings screens of their own find these in the object.
   */
  compute(
    bars: readonly KLinePoint[],
    settings: Settings,
    previous: Readonly<Record<string, number>> | undefined,
    panel: _PanelParam,
    obj: DrawObj,
  ): Readonly<Record<Name, Series>> | undefined
  /**
   * Where those of the chart's first `end` bars stop that can have a value, if their number doesn't tell: an average since the
   * day began has none on a day whose first bars aren't loaded. The chart loads them as soon as that day is in view.
   */
  knownEnd?(end: number, settings: Settings, panel: _PanelParam, obj: DrawObj): number
  inputs?: IndexModule['inputs']
  reach(settings: Settings): number
  /** "MA(10, SMA)" */
  title(settings: Settings, obj: DrawObj): string
  /** From the lowest to the highest. */
  plots: readonly Plot<NoInfer<Name>>[]
  /** In the order of the legend, where that is another one. */
  legend?: readonly Plot<NoInfer<Name>>[]
  /** The title until the legend is asked for a bar, where it is another one. */
  firstTitle?(settings: Settings, obj: DrawObj): string
  /** The price scale begins at 0. */
  isVolume?: boolean
  /** Computed and listed, but not painted. */
  isHidden?(obj: DrawObj): boolean
  /** With too few bars the legend keeps to the title, in place of "N/A" for each value. */
  titleAlone?: boolean
  /** The legend says "N/A" until it is asked for a bar, in place of the title alone. */
  startsWithNone?: boolean
  /** `end` follows from the number of values, not of bars. */
  endsWithValues?: boolean
}

const isBar = (value: unknown): value is IndexBar => typeof value === 'object'
const numberOf = (value: number | IndexBar | undefined): number | undefined => (isBar(value) ? value.y : value)

/** Ready to compute with, also while a number is being typed: nothing yet is 0. */
function settingsOf<Settings = Readonly<Record<string, number>>>(obj: DrawObj): Settings {
  const settings = Object.entries(getValueFromIndexObj(obj)).map(([name, value]) => [name, value || 0])
  return Object.fromEntries(settings)
}

const resultsOf = (obj: DrawObj, data: IndexData): Results => ({
  obj,
  data,
  settings: settingsOf(obj),
  styles: getStyleFromIndexObj(obj),
})

/** The names of the series in their order. */
const seriesIn = (data: IndexData): string[] =>
  Object.keys(data).filter((name) => Array.isArray(data[name]) && name !== '_top_left_TextArr')

/** Values that know their bars follow them. */
function moveBars(data: IndexData, slots: number): void {
  for (const name of seriesIn(data)) {
    if (isBar(data[name][0])) for (const bar of data[name]) bar.x += slots
  }
}

function growOlder(data: IndexData): void {
  moveBars(data, 1)
  data.end = (data.end ?? 0) + 1
}

export function indicator<Settings, Name extends string>(kind: Declaration<Settings, Name>): IndexModule {
  const { plots, title, firstTitle = title, isVolume } = kind

  const valuesAt = (results: Results, index: number, slot: number): TopLeftTextItem[] =>
    (kind.legend ?? plots).flatMap((plot) => plot.legend(results, index, slot))

  /** Works the newest values out from those before them. False when that can't be done. */
  function step(obj: DrawObj, panel: _PanelParam, data: IndexData, isNew: boolean): boolean {
    const names = seriesIn(data)
    const filled = names.filter((name) => data[name].length > 0)
    // An empty series may get its first value with a new bar, never with a change of the newest one.
    if (isNew && (names.length === 0 || filled.length < names.length)) return false
    if (filled.length === 0) return true
    const previous = Object.fromEntries(filled.map((name) => [name, numberOf(data[name][isNew ? 0 : 1])]))
    if (!Object.values(previous).every(Number.isFinite)) return false

    const settings = settingsOf<Settings>(obj)
    const bars = getElementsFrom(obj.belong ?? '', 0, kind.reach(settings))
    const series: Readonly<Record<string, Series>> | undefined = kind.compute(
      bars,
      settings,
      previous as Record<string, number>,
      panel,
      obj,
    )
    if (!series || !filled.every((name) => Number.isFinite(numberOf(series[name][0])))) return false
    if (isNew) growOlder(data)
    for (const name of filled) data[name].splice(0, isNew ? 0 : 1, series[name][0])
    delete objSelAssistMap[obj.name]
    return true
  }

  return {
    inputs: kind.inputs,

    calc(obj, firstIndex, width) {
      const settings = settingsOf<Settings>(obj)
      const panel = webChart_GetPanelParamByName(obj.belong)
      const { begin, bars } = barsToCompute(obj, firstIndex, width)
      if (!panel) return
      const end = begin + bars.length
      const knownEnd = kind.knownEnd?.(end, settings, panel, obj) ?? end
      const known = knownEnd === end ? bars : getElementsFrom(panel.name, begin, knownEnd)
      const series = kind.compute(known, settings, undefined, panel, obj)
      if (!series) return
      const [main] = Object.keys(series) as Name[]
      // A live update looks there to see whether there were as many bars as the period.
      if (main !== 'array' && 'period' in getValueFromIndexObj(obj)) obj.dataKey = main

      const count = series[main].length
      const data: IndexData = {}
      if (knownEnd < end) {
        data.withoutStart = end - knownEnd
        // Whoever adds it to the chart does so after this.
        setTimeout(() => webChart_TryNeedMoreData(panel))
      }
      if (count > 0 || !kind.titleAlone || data.withoutStart) {
        Object.assign(data, series, { begin, end: kind.endsWithValues ? begin + count : Math.max(end, knownEnd) })
        moveBars(data, begin)
      }
      const results = resultsOf(obj, data)
      const shifts = plots.flatMap(({ shift }) => shift?.(results.settings) ?? [])
      if (count > 0 && shifts.length > 0) data.shift = Math.max(...shifts)
      data._top_left_TextArr = [{ text: firstTitle(settings, obj), color: '' }]
      if (kind.startsWithNone) data._top_left_TextArr.push(...valuesAt(results, Number.NaN, Number.NaN))
      indexDataMap[obj.name] = data
    },

    calcNewData(obj, type) {
      const data = indexDataMap[obj.name]
      const isNew = type === indexNewDataType.ADD
      if (data?.begin) {
        // Results that lie wholly in the past stay as they are: a new bar only makes theirs older.
        if (isNew) {
          growOlder(data)
          data.begin += 1
        }
        return
      }
      const panel = webChart_GetPanelParamByName(obj.belong)
      if (data && panel && !step(obj, panel, data, isNew)) webChart_CalcIndexData(obj, panel, true)
    },

    draw(ctx, panel, obj, firstIndex, lastIndex) {
      const data = indexDataMap[obj.name]
      if (!data) return
      const view = { ...resultsOf(obj, data), panel, firstIndex, lastIndex }
      const shown = plots.filter(({ series }) => data[series]?.length > 0)
      const range = emptyRange()
      for (const plot of shown) plot.widen(range, view)
      const scalePanel = initYAxis(obj, panel, range.max, range.min, isVolume)
      if (kind.isHidden?.(obj)) return
      if (scalePanel) for (const plot of shown) plot.paint(ctx, view, scalePanel)
      drawHorizontalsLine(ctx, obj)
    },

    isMouseIn(x, y, obj, panel) {
      const data = indexDataMap[obj.name]
      if (!data) return false
      return isOnShapes(x, y, obj, panel, (scalePanel) => {
        const { first_element_idx: firstIndex, last_element_idx: lastIndex } = panel
        const view = { ...resultsOf(obj, data), panel, firstIndex, lastIndex }
        return plots.flatMap((plot) => (data[plot.series] ? plot.shapes(view, scalePanel) : []))
      })
    },

    calcCurrentMouseItem(obj, index, slot) {
      const data = indexDataMap[obj.name]
      const hasTitleAlone = kind.titleAlone && data?.begin === undefined
      if (!data || hasTitleAlone) return
      const text = title(settingsOf<Settings>(obj), obj)
      data._top_left_TextArr = [{ text, color: '' }, ...valuesAt(resultsOf(obj, data), index, slot)]
    },
  }
}
