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
import { polylineSegments } from '../paint/segments'
import { indexDataMap } from '../state/engine'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { endIndexOfCompletePeriods, findPeriodIndexes } from './shared/anchorPeriods'
import { indicator, type Plot, type Results, type View } from './shared/indicator'
import { drawLineByPriceArr, paintIndicatorHandles, slotsBetweenHandles } from './shared/painters'
import { legendValue } from './shared/series'
import { nextVwapStep, type VwapStep } from './shared/vwap'

/** The style of one line of a band, or of the fill between both lines. */
interface BandPart extends LineStyle {
  readonly lineColor: string
  /** Equals the `key` of the band's settings in `externLine`. */
  readonly key: string
  readonly type: 'line' | 'background'
  readonly show: boolean
  /** 1 for the line above the average, -1 for the line below it. */
  readonly diff?: number
}

/**
 * A line of the indicator. `bandOffset` is its distance from the average, in deviations or in percent. It is negative
 * below the average.
 */
interface Line {
  readonly style: BandPart
  readonly bandOffset: number
}

/** A band around the average. */
interface Band {
  readonly lines: readonly Line[]
  readonly fill: BandPart | undefined
}

type SlotPoint = Point & { readonly slot: number }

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
      const lineStyles = bandParts.filter(({ type }) => type === 'line')
      return {
        // `diff` is 1 for the line above the average, and -1 for the line below it.
        lines: lineStyles.map((style) => ({ style, bandOffset: Number(value) * (style.diff ?? 0) })),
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
  // One percent of the average, or a multiple of the standard deviation.
  const bandUnit = computedType === percentageType ? average / 100 : sdMultiple * data.deviation[k]
  return average + bandOffset * bandUnit
}

/** Returns the average, and the lines of the visible bands. */
function visibleLines(obj: DrawObj): Line[] {
  const average = { style: obj.strandOption.baseLine, bandOffset: 0 }
  const bandLines = bandsOf(obj).flatMap(({ lines }) => lines)
  return [average, ...bandLines.filter(({ style }) => style.show)]
}

/**
 * Returns the slot in which the first result is painted. Slots are counted from the newest bar to older ones, so the
 * shift into the future is subtracted.
 */
const firstSlotOf = ({ obj, data }: Results): number => (data.begin ?? 0) - shiftOf(obj)

/**
 * Returns the start and the end (exclusive) of the visible results. One more result is included on each side, so that
 * the lines reach the edges of the panel.
 */
function visibleIndexRange(view: View) {
  const firstSlot = firstSlotOf(view)
  const firstVisible = view.firstIndex - firstSlot
  const lastVisible = view.lastIndex - firstSlot
  return { from: Math.max(firstVisible - 1, 0), to: Math.min(lastVisible + 2, view.data.baseArray.length) }
}

function linePoints(view: View, yAxisPanel: _PanelParam, bandOffset: number): SlotPoint[] {
  const firstSlot = firstSlotOf(view)
  const { from, to } = visibleIndexRange(view)
  const points: SlotPoint[] = []
  for (let k = from; k < to; k++) {
    const slot = firstSlot + k
    const price = priceAt(view, k, bandOffset)
    points.push({ slot, x: getXValueByIdx(slot, view.panel), y: getYaxisValue(price, yAxisPanel) })
  }
  return points
}

/** Returns the positions of a band's lines, and the colour of the area between them. */
function locateBand({ lines, fill }: Band, view: View, yAxisPanel: _PanelParam) {
  const isFilled = Boolean(fill?.show)
  // Hidden lines are only needed if the area between them is filled.
  const neededLines = lines.filter(({ style }) => style.show || isFilled)
  return {
    lines: neededLines.map(({ style, bandOffset }) => ({ style, points: linePoints(view, yAxisPanel, bandOffset) })),
    // With an opacity of 30 %.
    fillColour: isFilled ? getFillColorByLineColor(fill?.lineColor, 30) : undefined,
  }
}

function paintAverage(ctx: CanvasRenderingContext2D, view: View, yAxisPanel: _PanelParam): void {
  const { obj, data, panel } = view
  const { from, to } = visibleIndexRange(view)
  const averages = data.baseArray.slice(from, to)
  const firstBar = (data.begin ?? 0) + from
  drawLineByPriceArr(ctx, averages, firstBar, panel, yAxisPanel, obj.strandOption.baseLine, obj, shiftOf(obj))
}

const plot: Plot<'baseArray'> = {
  series: 'baseArray',

  widen(range, view) {
    // Hidden bands count, too, so the price scale doesn't change when they are shown.
    const bandLines = bandsOf(view.obj, true).flatMap(({ lines }) => lines)
    const bandOffsets = [0, ...bandLines.map(({ bandOffset }) => bandOffset)]
    const { from, to } = visibleIndexRange(view)
    for (let k = from; k < to; k++) {
      for (const bandOffset of bandOffsets) includeInRange(range, priceAt(view, k, bandOffset))
    }
  },

  paint(ctx, view, yAxisPanel) {
    const { obj, panel } = view
    const bands = bandsOf(obj).map((band) => locateBand(band, view, yAxisPanel))
    // Includes hidden lines at the edges of filled bands. They aren't painted, but have handles, too.
    const bandLines = bands.flatMap(({ lines }) => lines)
    for (const { style, points } of bandLines) if (style.show) strokePath(ctx, style, points)
    for (const { lines, fillColour } of bands) {
      if (fillColour) fillBetween(ctx, fillColour, lines[0].points, lines[1].points)
    }
    paintAverage(ctx, view, yAxisPanel)

    const handleInterval = slotsBetweenHandles(panel)
    const bandPoints = bandLines.flatMap(({ points }) => points)
    const handles = bandPoints.filter(({ slot }) => slot % handleInterval === 0)
    paintIndicatorHandles(ctx, obj, handles)
  },

  hitShapes(view, yAxisPanel) {
    return visibleLines(view.obj).flatMap(({ bandOffset }) =>
      polylineSegments(linePoints(view, yAxisPanel, bandOffset)),
    )
  },

  /** Returns the values of the bar `index`. There are none in slots without a bar. */
  legend(results, index) {
    const { obj, data } = results
    const { begin = 0, end = 0 } = data
    if (index < begin || index >= end) return []
    return visibleLines(obj).map(({ style, bandOffset }) => {
      const price = priceAt(results, index - begin, bandOffset)
      return legendValue(obj, price, style.lineColor)
    })
  },
}

/** Returns the step of a bar from the bar's value in each series. */
function stepOf({ baseArray: vwap, totalVolume, count, meanVwap, deviation }: Readonly<Record<string, number>>) {
  return { vwap, totalVolume, count, meanVwap, deviation }
}

const average = indicator({
  compute(bars, _settings: object, previous, panel, { strandOption: { periodMode, applyTo } }) {
    const periodIndexes = findPeriodIndexes(bars, periodMode, panel)
    // Bar k + 1 is the one before bar k. If a bar is at least as long as a period, there are no indexes, and each bar
    // starts a new average.
    const startsPeriod = (k: number) => periodIndexes.length === 0 || periodIndexes[k] !== periodIndexes[k + 1]
    // A live update computes only the newest bar. `previous` has the values of the bar before it.
    const firstComputed = previous ? 0 : bars.length - 1
    let step: VwapStep | undefined = previous && stepOf(previous)
    const steps: VwapStep[] = []
    for (let k = firstComputed; k >= 0; k--) {
      if (startsPeriod(k)) step = undefined
      step = nextVwapStep(bars[k], applyTo, step)
      steps.push(step)
    }
    steps.reverse()
    return {
      baseArray: steps.map(({ vwap }) => vwap),
      totalVolume: steps.map(({ totalVolume }) => totalVolume),
      count: steps.map(({ count }) => count),
      meanVwap: steps.map(({ meanVwap }) => meanVwap),
      deviation: steps.map(({ deviation }) => deviation),
    }
  },
  computableEnd: (end, _settings, panel, { strandOption }) =>
    endIndexOfCompletePeriods(end, strandOption.periodMode, panel),
  inputs: ['periodMode', 'applyTo'],
  // The bar before the newest one is only needed to see whether a new period has started.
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
