/**
 * The volume-weighted average price (VWAP) since the start of the current day, week, month, quarter or year, with up to
 * three bands around it. Each band has a line above and a line below the average. The bands aren't stored, because they
 * follow from the average and its deviation.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { includeInRange } from '../bars/valueRange'
import { type IndexModule, indexModules } from '../objects/kinds'
import { getFillColorByLineColor } from '../paint/colours'
import { fillBetween, type LineStyle, strokePath } from '../paint/paths'
import { _draw_single_inflection_point } from '../paint/primitives'
import { indexDataMap } from '../state/engine'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { endIndexOfCompletePeriods, findPeriodIndexes, getTimeRange } from './shared/anchorPeriods'
import { indicator, type Plot, type Results, type View } from './shared/indicator'
import { drawLineByPriceArr, slotsBetweenHandles } from './shared/painters'
import { legendValue } from './shared/series'
import { nextVwapStep, type VwapStep } from './shared/vwap'

/** The style of one line of a band, or of the fill between both lines. */
interface BandPart extends LineStyle {
  /** Equals the `key` of the band's settings in `externLine`. */
  readonly key: string
  readonly type: 'line' | 'background'
  readonly show: boolean
  /** 1 for the line above the average, -1 for the line below it. */
  readonly diff?: number
}

/**
 * A band around the average. `bandOffset` is the distance of a line from the average, in deviations or in percent. It
 * is negative below the average.
 */
interface Band {
  readonly lines: readonly { readonly style: BandPart; readonly bandOffset: number }[]
  readonly fill: BandPart | undefined
}

/** Value of `computedType` for bands whose distance is a percentage of the average. */
const percentageType = 1

/** Returns the visible bands, or all of them with `includeHidden`. */
function bandsOf({ strandOption }: DrawObj, includeHidden = false): Band[] {
  const bandSettings: readonly { key: string; show: boolean; value: number | string }[] = strandOption.externLine
  const parts: readonly BandPart[] = strandOption.lineList
  return bandSettings
    .filter(({ show }) => includeHidden || show)
    .map(({ key, value }) => {
      const bandParts = parts.filter((part) => part.key === key)
      return {
        lines: bandParts
          .filter(({ type }) => type === 'line')
          .map((style) => ({ style, bandOffset: Number(value) * (style.diff ?? 0) })),
        fill: bandParts.find(({ type }) => type === 'background'),
      }
    })
}

/** Returns the number of slots by which the lines are shifted into the future. */
const shiftOf = ({ strandOption }: DrawObj): number => Math.trunc(Number(strandOption.shift)) || 0

/** Returns the price of a line at entry `k` of the results. With a `bandOffset` of 0, this is the average itself. */
function priceAt({ obj, data }: Results, k: number, bandOffset: number): number {
  const { computedType, sdMultiple = 1 } = obj.strandOption
  const average = data.baseArray[k]
  return average + bandOffset * (computedType === percentageType ? average / 100 : sdMultiple * data.deviations[k])
}

/**
 * Returns the start and the end (exclusive) of the visible results. One more result is included on each side, so that
 * the lines reach the edges of the panel.
 */
function visibleIndexRange({ obj, data, firstIndex, lastIndex }: View): [from: number, to: number] {
  const offset = shiftOf(obj) - (data.begin ?? 0)
  return [Math.max(firstIndex + offset - 1, 0), Math.min(lastIndex + offset + 2, data.baseArray.length)]
}

function linePoints(view: View, yAxisPanel: _PanelParam, bandOffset: number): Point[] {
  const { obj, data, panel } = view
  const [from, to] = visibleIndexRange(view)
  const firstSlot = (data.begin ?? 0) - shiftOf(obj)
  const points: Point[] = []
  for (let k = from; k < to; k++) {
    points.push({ x: getXValueByIdx(firstSlot + k, panel), y: getYaxisValue(priceAt(view, k, bandOffset), yAxisPanel) })
  }
  return points
}

const plot: Plot<'baseArray'> = {
  series: 'baseArray',

  widen(range, view) {
    const bandOffsets = bandsOf(view.obj, true).flatMap(({ lines }) => lines.map(({ bandOffset }) => bandOffset))
    const [from, to] = visibleIndexRange(view)
    for (let k = from; k < to; k++)
      for (const bandOffset of [0, ...bandOffsets]) includeInRange(range, priceAt(view, k, bandOffset))
  },

  paint(ctx, view, yAxisPanel) {
    const { obj, data, panel } = view
    const bands = bandsOf(obj).map(({ lines, fill }) => ({
      fill: fill?.show ? fill : undefined,
      lines: lines
        .filter(({ style }) => style.show || fill?.show)
        .map(({ style, bandOffset }) => ({ style, points: linePoints(view, yAxisPanel, bandOffset) })),
    }))
    for (const { style, points } of bands.flatMap(({ lines }) => lines)) {
      if (style.show) strokePath(ctx, style, points)
    }
    for (const { fill, lines } of bands) {
      const colour = getFillColorByLineColor(fill?.lineColor, 30)
      if (fill && colour) fillBetween(ctx, colour, lines[0].points, lines[1].points)
    }
    const [from, to] = visibleIndexRange(view)
    const firstBar = (data.begin ?? 0) + from
    const { baseLine } = obj.strandOption
    drawLineByPriceArr(ctx, data.baseArray.slice(from, to), firstBar, panel, yAxisPanel, baseLine, obj, shiftOf(obj))
    if (obj.status !== webChart_DrawObjStatus.be_selected) return
    const interval = slotsBetweenHandles(panel)
    for (const { points } of bands.flatMap(({ lines }) => lines)) {
      points.forEach(({ x, y }, i) => {
        if ((firstBar - shiftOf(obj) + i) % interval === 0) _draw_single_inflection_point(ctx, obj, x, y)
      })
    }
  },

  hitShapes(view, yAxisPanel) {
    const visibleLines = bandsOf(view.obj).flatMap(({ lines }) => lines.filter(({ style }) => style.show))
    return [0, ...visibleLines.map(({ bandOffset }) => bandOffset)].flatMap((bandOffset) => {
      const points = linePoints(view, yAxisPanel, bandOffset)
      return points.slice(1).map((point, i) => [points[i], point])
    })
  },

  /**
   * Returns the values at the bar under the crosshair, even if the lines are shifted. There are none in slots without a
   * bar.
   */
  legend(results, index) {
    const { obj, data } = results
    const { begin = 0, end = 0 } = data
    if (index < begin || index >= end) return []
    const visibleLines = bandsOf(obj).flatMap(({ lines }) => lines.filter(({ style }) => style.show))
    return [{ style: obj.strandOption.baseLine, bandOffset: 0 }, ...visibleLines].map(({ style, bandOffset }) =>
      legendValue(obj, priceAt(results, index - begin, bandOffset), style.lineColor),
    )
  },
}

const average = indicator({
  compute(bars, _settings: object, previous, panel, { strandOption: { periodMode, applyTo } }) {
    const [newestBar, oldestBar] = [bars[0], bars[bars.length - 1]]
    const periods = newestBar
      ? getTimeRange({ sTime: oldestBar.t, eTime: newestBar.te, timeType: periodMode }, panel)
      : []
    const periodIndexes = findPeriodIndexes(bars, periods)
    // `periods` is only empty if a bar is at least as long as a period of the VWAP. Each bar then starts a new average.
    const continuesPeriod = (k: number) => periods.length > 0 && periodIndexes[k] === periodIndexes[k + 1]
    let step: VwapStep | undefined = previous && {
      vwap: previous.baseArray,
      totalVolume: previous.weights,
      count: previous.counts,
      meanVwap: previous.means,
      deviation: previous.deviations,
    }
    const steps: VwapStep[] = []
    for (let k = previous ? 0 : bars.length - 1; k >= 0; k--) {
      step = nextVwapStep(bars[k], applyTo, continuesPeriod(k) ? step : undefined)
      steps.push(step)
    }
    steps.reverse()
    return {
      baseArray: steps.map(({ vwap }) => vwap),
      weights: steps.map(({ totalVolume }) => totalVolume),
      counts: steps.map(({ count }) => count),
      means: steps.map(({ meanVwap }) => meanVwap),
      deviations: steps.map(({ deviation }) => deviation),
    }
  },
  computableEnd: (end, _settings, panel, { strandOption }) =>
    endIndexOfCompletePeriods(end, strandOption.periodMode, panel),
  inputs: ['periodMode', 'applyTo'],
  barsPerUpdate: () => 2,
  title: (_settings, { strandOption }) => strandOption.topLeftTitle,
  plots: [plot],
})

export const index_profiles_vwap: IndexModule = {
  ...average,

  priceTags({ name, strandOption }, panel) {
    const { begin, baseArray } = indexDataMap[name] ?? {}
    // The newest average is only known if the results include the newest bar.
    if (!strandOption.showPriceLabel || begin !== 0 || !baseArray?.length) return []
    return [{ y: getYaxisValue(baseArray[0], panel), fillColor: strandOption.baseLine.lineColor }]
  },
}

indexModules.register([T.INDEX_PROFILES_VWAP], index_profiles_vwap)
