/**
 * The volume-weighted average price since the day, week, month … began, with up to three pairs of bands around it. The bands
 * follow from the average and its deviation, so only these are kept.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { widenRange } from '../bars/valueRange'
import { type IndexModule, indexModules } from '../objects/kinds'
import { getFillColorByLineColor } from '../paint/colours'
import { fillBetween, type LineStyle, strokePath } from '../paint/paths'
import { _draw_single_inflection_point } from '../paint/primitives'
import { indexDataMap } from '../state/engine'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { endOfKnownPeriods, getTimeRange, periodsOf } from './shared/anchorPeriods'
import { indicator, type Plot, type Results, type View } from './shared/indicator'
import { drawLineByPriceArr, handleStep } from './shared/painters'
import { legendValue } from './shared/series'
import { nextVwap, type VwapStep } from './shared/vwap'

/** A line of a band, or the ground between its two lines. */
interface BandPart extends LineStyle {
  /** That of its band. */
  readonly key: string
  readonly type: 'line' | 'background'
  readonly show: boolean
  /** 1 above the average, -1 below. */
  readonly diff?: number
}

/** How far a line lies from the average, in widths of a band. */
interface Band {
  readonly lines: readonly { readonly style: BandPart; readonly multiple: number }[]
  readonly ground: BandPart | undefined
}

const percentage = 1

/** The bands, or only those that are switched on. */
function bandsOf({ strandOption }: DrawObj, areAll = false): Band[] {
  const bands: readonly { key: string; show: boolean; value: number | string }[] = strandOption.externLine
  const parts: readonly BandPart[] = strandOption.lineList
  return bands
    .filter(({ show }) => areAll || show)
    .map(({ key, value }) => {
      const own = parts.filter((part) => part.key === key)
      return {
        lines: own
          .filter(({ type }) => type === 'line')
          .map((style) => ({ style, multiple: Number(value) * (style.diff ?? 0) })),
        ground: own.find(({ type }) => type === 'background'),
      }
    })
}

const shiftOf = ({ strandOption }: DrawObj): number => Math.trunc(Number(strandOption.shift)) || 0

/** The price of a line at one value of the series. */
function priceAt({ obj, data }: Results, k: number, multiple: number): number {
  const { computedType, sdMultiple = 1 } = obj.strandOption
  const average = data.baseArray[k]
  return average + multiple * (computedType === percentage ? average / 100 : sdMultiple * data.deviations[k])
}

/** The visible values: from the first one up to, not including, the last. A line leaves the panel at its edges. */
function visibleValues({ obj, data, firstIndex, lastIndex }: View): [from: number, to: number] {
  const ahead = shiftOf(obj) - (data.begin ?? 0)
  return [Math.max(firstIndex + ahead - 1, 0), Math.min(lastIndex + ahead + 2, data.baseArray.length)]
}

function placesOf(view: View, scalePanel: _PanelParam, multiple: number): Point[] {
  const { obj, data, panel } = view
  const [from, to] = visibleValues(view)
  const firstSlot = (data.begin ?? 0) - shiftOf(obj)
  const places: Point[] = []
  for (let k = from; k < to; k++) {
    places.push({ x: getXValueByIdx(firstSlot + k, panel), y: getYaxisValue(priceAt(view, k, multiple), scalePanel) })
  }
  return places
}

const plot: Plot<'baseArray'> = {
  series: 'baseArray',

  widen(range, view) {
    const multiples = bandsOf(view.obj, true).flatMap(({ lines }) => lines.map(({ multiple }) => multiple))
    const [from, to] = visibleValues(view)
    for (let k = from; k < to; k++)
      for (const multiple of [0, ...multiples]) widenRange(range, priceAt(view, k, multiple))
  },

  paint(ctx, view, scalePanel) {
    const { obj, data, panel } = view
    const bands = bandsOf(obj).map(({ lines, ground }) => ({
      ground: ground?.show ? ground : undefined,
      lines: lines
        .filter(({ style }) => style.show || ground?.show)
        .map(({ style, multiple }) => ({ style, places: placesOf(view, scalePanel, multiple) })),
    }))
    for (const { style, places } of bands.flatMap(({ lines }) => lines)) {
      if (style.show) strokePath(ctx, style, places)
    }
    for (const { ground, lines } of bands) {
      const colour = getFillColorByLineColor(ground?.lineColor, 30)
      if (ground && colour) fillBetween(ctx, colour, lines[0].places, lines[1].places)
    }
    const [from, to] = visibleValues(view)
    const first = (data.begin ?? 0) + from
    const { baseLine } = obj.strandOption
    drawLineByPriceArr(ctx, data.baseArray.slice(from, to), first, panel, scalePanel, baseLine, obj, shiftOf(obj))
    if (obj.status !== webChart_DrawObjStatus.be_selected) return
    const step = handleStep(panel)
    for (const { places } of bands.flatMap(({ lines }) => lines)) {
      places.forEach(({ x, y }, i) => {
        if ((first - shiftOf(obj) + i) % step === 0) _draw_single_inflection_point(ctx, obj, x, y)
      })
    }
  },

  shapes(view, scalePanel) {
    const shown = bandsOf(view.obj).flatMap(({ lines }) => lines.filter(({ style }) => style.show))
    return [0, ...shown.map(({ multiple }) => multiple)].flatMap((multiple) => {
      const places = placesOf(view, scalePanel, multiple)
      return places.slice(1).map((place, i) => [places[i], place])
    })
  },

  /** Those of the bar under the crosshair, wherever the lines are drawn; none where there is no bar. */
  legend(results, index) {
    const { obj, data } = results
    const { begin = 0, end = 0 } = data
    if (index < begin || index >= end) return []
    const shown = bandsOf(obj).flatMap(({ lines }) => lines.filter(({ style }) => style.show))
    return [{ style: obj.strandOption.baseLine, multiple: 0 }, ...shown].map(({ style, multiple }) =>
      legendValue(obj, priceAt(results, index - begin, multiple), style.lineColor),
    )
  },
}

const average = indicator({
  compute(bars, _settings: object, previous, panel, { strandOption: { periodMode, applyTo } }) {
    const [newest, oldest] = [bars[0], bars[bars.length - 1]]
    const periods = newest ? getTimeRange({ sTime: oldest.t, eTime: newest.te, timeType: periodMode }, panel) : []
    const places = periodsOf(bars, periods)
    // On bars as long as the period, each is a period of its own.
    const goesOn = (k: number) => periods.length > 0 && places[k] === places[k + 1]
    let step: VwapStep | undefined = previous && {
      vwap: previous.baseArray,
      weight: previous.weights,
      count: previous.counts,
      mean: previous.means,
      deviation: previous.deviations,
    }
    const steps: VwapStep[] = []
    for (let k = previous ? 0 : bars.length - 1; k >= 0; k--) {
      step = nextVwap(bars[k], applyTo, goesOn(k) ? step : undefined)
      steps.push(step)
    }
    steps.reverse()
    return {
      baseArray: steps.map(({ vwap }) => vwap),
      weights: steps.map(({ weight }) => weight),
      counts: steps.map(({ count }) => count),
      means: steps.map(({ mean }) => mean),
      deviations: steps.map(({ deviation }) => deviation),
    }
  },
  knownEnd: (end, _settings, panel, { strandOption }) => endOfKnownPeriods(end, strandOption.periodMode, panel),
  inputs: ['periodMode', 'applyTo'],
  reach: () => 2,
  title: (_settings, { strandOption }) => strandOption.topLeftTitle,
  plots: [plot],
})

export const index_profiles_vwap: IndexModule = {
  ...average,

  priceTags({ name, strandOption }, panel) {
    const { begin, baseArray } = indexDataMap[name] ?? {}
    // Results that lie wholly in the past don't know the newest average.
    if (!strandOption.showPriceLabel || begin !== 0 || !baseArray?.length) return []
    return [{ y: getYaxisValue(baseArray[0], panel), fillColor: strandOption.baseLine.lineColor }]
  },
}

indexModules.register([T.INDEX_PROFILES_VWAP], index_profiles_vwap)
