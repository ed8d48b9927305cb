/**
 * Creates indicators that show series of values. Each indicator declares how its series are computed and which plots
 * show them. This module does everything else: results for the bars around the view, live updates, the price scale, hit
 * tests and the legend.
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
import type { _PanelParam, DrawObj, IndexData, KLinePoint, TopLeftTextItem } from '../../state/records'
import { indexNewDataType } from '../../vocabulary/enumerations'
import type { IndexStyleItem } from '../../vocabulary/indexOptions'
import { drawHorizontalsLine } from './painters'
import { barsToCompute, hitTestShapes, type IndexBar, isIndexBar } from './series'

/**
 * Values, newest first: element k belongs to bar k of the computed bars. If the oldest bars have no value, the series
 * is shorter.
 */
type Series = readonly number[] | readonly IndexBar[]

/** Returns by how many slots a plot is moved into the future. */
export type Shift = (settings: Readonly<Record<string, number>>) => number

/** The results of an indicator on the chart, with its settings. */
export interface Results {
  readonly obj: DrawObj
  readonly data: IndexData
  readonly settings: Readonly<Record<string, number>>
  readonly styles: Readonly<Record<string, IndexStyleItem>>
}

/**
 * The results of an indicator in the panel that is painted or touched. The indexes are those of the newest and the
 * oldest visible slot.
 */
export interface View extends Results {
  readonly panel: _PanelParam
  readonly firstIndex: number
  readonly lastIndex: number
}

/** A visible part of an indicator, such as a line or a histogram. */
export interface Plot<Name extends string = string> {
  /** Name of the series that the plot shows. */
  readonly series: Name
  readonly shift?: Shift
  /** Widens the range of the price scale to include the visible values. */
  widen(range: ValueRange, view: View): void
  paint(ctx: CanvasRenderingContext2D, view: View, yAxisPanel: _PanelParam): void
  /** Returns the shapes for hit tests, in panel pixels. */
  hitShapes(view: View, yAxisPanel: _PanelParam): unknown[]
  /**
   * Returns the legend entries for the bar `barIndex`. `crosshairSlot` is the slot under the crosshair,
   * which may be in the future.
   */
  legend(results: Results, barIndex: number, crosshairSlot: number): TopLeftTextItem[]
}

interface IndicatorDefinition<Settings, Name extends string> {
  /**
   * Computes the series of some bars, with the main series first. Returns undefined if there is nothing to store.
   *
   * For a live update, `previous` has the values of the bar before the newest one, and `bars` has only the newest
   * `barsPerUpdate` bars. Only the first value of each series is used then.
   *
   * Indicators with a settings component of their own find their settings in `obj`.
   */
  compute(
    bars: readonly KLinePoint[],
    settings: Settings,
    previous: Readonly<Record<string, number>> | undefined,
    panel: _PanelParam,
    obj: DrawObj,
  ): Readonly<Record<Name, Series>> | undefined
  /**
   * Returns the index after the oldest bar that can have a value. The newest bar has index 0. `end` is the index after
   * the oldest bar to compute.
   *
   * Only for indicators that depend on the start of a period. For example, an average since the start of the day has no
   * values on a day whose first bars aren't loaded. The chart loads these bars when that day becomes visible, unless
   * there are too many of them.
   */
  computableEnd?(end: number, settings: Settings, panel: _PanelParam, obj: DrawObj): number
  inputs?: IndexModule['inputs']
  /** Returns how many of the newest bars a live update needs. */
  barsPerUpdate(settings: Settings): number
  /** Returns the title for the legend, such as "MA(10, SMA)". */
  title(settings: Settings, obj: DrawObj): string
  /** In painting order: the last plot lies on top. */
  plots: readonly Plot<NoInfer<Name>>[]
  /** The plots in the order of the legend, if that isn't the painting order. */
  legend?: readonly Plot<NoInfer<Name>>[]
  /** Returns the title that the legend shows before its first update. Default: `title`. */
  initialTitle?(settings: Settings, obj: DrawObj): string
  /** Whether the price scale begins at 0. */
  scaleStartsAtZero?: boolean
  /** Whether the plots are hidden. The indicator is still computed, and keeps its legend. */
  isHidden?(obj: DrawObj): boolean
  /** With too few bars, the legend shows only the title, without "N/A" for each value. */
  hidesMissingValues?: boolean
  /** Until its first update, the legend shows "N/A" after the title. */
  startsWithNA?: boolean
  /**
   * Whether the results' `end` is the index after the oldest bar with a value. By default, it is the index after the
   * oldest computed bar, even if that bar has no value.
   */
  endCountsValues?: boolean
}

/** The bars for which an indicator has computed its series. */
type ComputedRange = Required<Pick<IndexData, 'begin' | 'end' | 'missingCount'>>

/**
 * Returns the settings as numbers. A number that the user is still typing may be incomplete: it counts as 0 or as
 * the lowest allowed value.
 */
function settingsOf<Settings = Readonly<Record<string, number>>>(obj: DrawObj): Settings {
  // `getValueFromIndexObj` has raised numbers to their lowest allowed value, and returns a new object.
  const settings = getValueFromIndexObj(obj)
  // Replaces NaN, which has become null in a saved chart.
  for (const name of Object.keys(settings)) settings[name] ||= 0
  return settings as Settings
}

const resultsOf = (obj: DrawObj, data: IndexData): Results => ({
  obj,
  data,
  settings: settingsOf(obj),
  styles: getStyleFromIndexObj(obj),
})

/** Returns the names of the series, with the main series first. */
const seriesNames = (data: IndexData): string[] =>
  Object.keys(data).filter((name) => Array.isArray(data[name]) && name !== '_top_left_TextArr')

/** Returns one number of each series, or undefined if one of them isn't finite. Position 0 is the newest bar. */
function numbersAt(position: number, series: Readonly<Record<string, Series>>, names: readonly string[]) {
  const numbers: Record<string, number> = {}
  for (const name of names) {
    const value = series[name][position]
    numbers[name] = isIndexBar(value) ? value.y : value
    if (!Number.isFinite(numbers[name])) return undefined
  }
  return numbers
}

/** Adds `slotCount` to the bar index of each value that has one. */
function shiftBarIndexes(data: IndexData, slotCount: number): void {
  for (const name of seriesNames(data)) {
    const hasBarIndexes = isIndexBar(data[name][0])
    if (hasBarIndexes) for (const bar of data[name]) bar.x += slotCount
  }
}

/** Increases the bar indexes in the results, because a new bar has been added. */
function shiftByOneBar(data: IndexData): void {
  shiftBarIndexes(data, 1)
  // Results that begin with the newest bar, at index 0, will include the new one.
  if (data.begin) data.begin += 1
  data.end = (data.end ?? 0) + 1
}

export function indicator<Settings extends object, Name extends string>(
  definition: IndicatorDefinition<Settings, Name>,
): IndexModule {
  const { plots, title, initialTitle = title } = definition

  /** Returns the bars for which to compute results. The oldest `missingCount` of them can't have values yet. */
  function rangeToCompute(obj: DrawObj, panel: _PanelParam, firstIndex: number, canvasWidth: number): ComputedRange {
    const { begin, bars } = barsToCompute(obj, firstIndex, canvasWidth)
    const end = begin + bars.length
    const computableEnd = definition.computableEnd?.(end, settingsOf<Settings>(obj), panel, obj) ?? end
    // The range may grow to complete the period of the oldest bar. It never shrinks, or everything would be computed
    // again at each update.
    return { begin, end: Math.max(end, computableEnd), missingCount: Math.max(end - computableEnd, 0) }
  }

  /** Returns the results to store. They are empty if the legend must show only the title. */
  function createData(obj: DrawObj, series: Readonly<Record<string, Series>>, range: ComputedRange): IndexData {
    const [mainSeries] = Object.values(series)
    // Values that `missingCount` counts may still come, when older bars are loaded.
    const hasTooFewBars = mainSeries.length === 0 && range.missingCount === 0
    if (hasTooFewBars && definition.hidesMissingValues) return {}

    const end = definition.endCountsValues ? range.begin + mainSeries.length : range.end
    const data: IndexData = { ...series, ...range, end }
    // `compute` counts bar indexes from the newest bar that it gets. The chart counts them from its newest bar.
    shiftBarIndexes(data, range.begin)
    const shifts = plots.flatMap(({ shift }) => shift?.(settingsOf(obj)) ?? [])
    // The legend needs the largest shift: up to there, the crosshair can reach values in future slots.
    if (mainSeries.length > 0 && shifts.length > 0) data.shift = Math.max(...shifts)
    return data
  }

  const legendEntries = (results: Results, barIndex: number, crosshairSlot: number): TopLeftTextItem[] =>
    (definition.legend ?? plots).flatMap((plot) => plot.legend(results, barIndex, crosshairSlot))

  /** Returns the legend before its first update: the title and, with `startsWithNA`, "N/A" for each value. */
  function initialLegend(obj: DrawObj, data: IndexData): TopLeftTextItem[] {
    const titleEntry = { text: initialTitle(settingsOf<Settings>(obj), obj), color: '' }
    if (!definition.startsWithNA) return [titleEntry]
    // No bar has the index NaN, so all values are missing.
    return [titleEntry, ...legendEntries(resultsOf(obj, data), Number.NaN, Number.NaN)]
  }

  /**
   * Computes the newest value of some series. `previousPosition` is the position in `data` of the bar before the newest
   * one. Returns undefined if the series can't continue from the values of that bar.
   */
  function computeNewest(obj: DrawObj, panel: _PanelParam, data: IndexData, names: Name[], previousPosition: number) {
    const previousValues = numbersAt(previousPosition, data, names)
    if (!previousValues) return undefined
    const settings = settingsOf<Settings>(obj)
    const bars = getElementsFrom(obj.belong ?? '', 0, definition.barsPerUpdate(settings))
    const series = definition.compute(bars, settings, previousValues, panel, obj)
    const newestValues = series && numbersAt(0, series, names)
    return newestValues ? series : undefined
  }

  /** Adds the values of a new bar. Returns false if everything must be computed again instead. */
  function addNewestValues(obj: DrawObj, panel: _PanelParam, data: IndexData): boolean {
    const names = seriesNames(data) as Name[]
    // The new bar may give an empty series its first value, which needs a full calculation.
    const isComplete = names.length > 0 && names.every((name) => data[name].length > 0)
    const series = isComplete && computeNewest(obj, panel, data, names, 0)
    if (!series) return false

    shiftByOneBar(data)
    for (const name of names) data[name].unshift(series[name][0])
    return true
  }

  /** Replaces the values of the newest bar. Returns false if everything must be computed again instead. */
  function replaceNewestValues(obj: DrawObj, panel: _PanelParam, data: IndexData): boolean {
    const names = (seriesNames(data) as Name[]).filter((name) => data[name].length > 0)
    const hasTooFewBars = names.length === 0
    if (hasTooFewBars) return true
    const series = computeNewest(obj, panel, data, names, 1)
    if (!series) return false

    for (const name of names) data[name][0] = series[name][0]
    return true
  }

  return {
    inputs: definition.inputs,

    calc(obj, firstIndex, canvasWidth) {
      const panel = webChart_GetPanelParamByName(obj.belong)
      if (!panel) return

      const settings = settingsOf<Settings>(obj)
      const range = rangeToCompute(obj, panel, firstIndex, canvasWidth)
      const computableEnd = range.end - range.missingCount
      const bars = getElementsFrom(panel.name, range.begin, computableEnd)
      const series = definition.compute(bars, settings, undefined, panel, obj)
      if (!series) return

      // The main series comes first. For an indicator with a period, `updateIndicator` needs its name, unless it is
      // "array".
      const [mainSeriesName] = Object.keys(series)
      if ('period' in settings && mainSeriesName !== 'array') obj.dataKey = mainSeriesName

      const data = createData(obj, series, range)
      data._top_left_TextArr = initialLegend(obj, data)
      indexDataMap[obj.name] = data
      // Deferred, because a new indicator is added to the chart only after this calculation.
      if (range.missingCount > 0) setTimeout(() => webChart_TryNeedMoreData(panel))
    },

    calcNewData(obj, changeType) {
      const data = indexDataMap[obj.name]
      if (!data) return

      const isNewBar = changeType === indexNewDataType.ADD
      if (data.begin) {
        // The results don't include the newest bar, whose index is 0, so their values stay.
        if (isNewBar) shiftByOneBar(data)
        return
      }

      const panel = webChart_GetPanelParamByName(obj.belong)
      if (!panel) return
      const isUpdated = isNewBar ? addNewestValues(obj, panel, data) : replaceNewestValues(obj, panel, data)
      if (isUpdated) delete objSelAssistMap[obj.name]
      // `true` computes everything again, although the results still cover the view.
      else webChart_CalcIndexData(obj, panel, true)
    },

    draw(ctx, panel, obj, firstIndex, lastIndex) {
      const data = indexDataMap[obj.name]
      if (!data) return

      const view = { ...resultsOf(obj, data), panel, firstIndex, lastIndex }
      const filledPlots = plots.filter(({ series }) => data[series]?.length > 0)
      const range = emptyRange()
      for (const plot of filledPlots) plot.widen(range, view)
      const yAxisPanel = initYAxis(obj, panel, range.max, range.min, definition.scaleStartsAtZero)
      // A hidden indicator still fits the price scale to its values.
      if (definition.isHidden?.(obj)) return

      if (yAxisPanel) for (const plot of filledPlots) plot.paint(ctx, view, yAxisPanel)
      drawHorizontalsLine(ctx, obj)
    },

    isMouseIn(x, y, obj, panel) {
      const data = indexDataMap[obj.name]
      if (!data) return false

      return hitTestShapes(x, y, obj, panel, (yAxisPanel) => {
        const { first_element_idx: firstIndex, last_element_idx: lastIndex } = panel
        const view = { ...resultsOf(obj, data), panel, firstIndex, lastIndex }
        const computedPlots = plots.filter(({ series }) => data[series])
        return computedPlots.flatMap((plot) => plot.hitShapes(view, yAxisPanel))
      })
    },

    calcCurrentMouseItem(obj, barIndex, crosshairSlot) {
      const data = indexDataMap[obj.name]
      // `createData` returns no `begin` if the legend must keep only its title.
      if (data?.begin === undefined) return

      const titleEntry = { text: title(settingsOf<Settings>(obj), obj), color: '' }
      data._top_left_TextArr = [titleEntry, ...legendEntries(resultsOf(obj, data), barIndex, crosshairSlot)]
    },
  }
}
