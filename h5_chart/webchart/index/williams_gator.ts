/**
 * Gator Oscillator: the distances between the Alligator's lines, at the slots where the lines are drawn. The
 * distance between jaws and teeth is above zero, that between teeth and lips below. A bar that is longer than the
 * previous one has another colour.
 */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { histogram } from './shared/histogram'
import { indicator, type Results } from './shared/indicator'
import { type IndexBar, valueAtBar } from './shared/series'
import { type AlligatorSettings, computeAlligator, maxPeriod } from './williams_alligator'

/** One of the Alligator's lines: the names of its series and of the setting that moves it into the future. */
interface AlligatorLine {
  readonly series: string
  readonly shift: string
}

const jaws: AlligatorLine = { series: 'jawsList', shift: 'jawsShift' }
const teeth: AlligatorLine = { series: 'teethList', shift: 'teethShift' }
const lips: AlligatorLine = { series: 'lipsList', shift: 'lipsShift' }

/**
 * Returns the value of a line at a slot, or NaN if it has none. The line is moved into the future, so this value
 * belongs to an older bar, which has a higher index.
 */
const valueAtSlot = ({ data, settings }: Results, { series, shift }: AlligatorLine, slot: number): number =>
  valueAtBar(data, series, slot + settings[shift]) ?? Number.NaN

/** Returns the distance between the teeth and another line. */
const distanceAt = (results: Results, line: AlligatorLine, slot: number): number =>
  Math.abs(valueAtSlot(results, line, slot) - valueAtSlot(results, teeth, slot))

const isGrowing = ({ type }: IndexBar) => type === 1
const isShrinking = (bar: IndexBar) => !isGrowing(bar)

/** Returns the histogram bars of the distance between the teeth and another line, above zero if `side` is 1. */
function distanceBars(results: Results, line: AlligatorLine, side: 1 | -1, firstSlot: number, lastSlot: number) {
  const bars: IndexBar[] = []
  for (let slot = firstSlot; slot <= lastSlot; slot++) {
    const distance = distanceAt(results, line, slot)
    if (!Number.isFinite(distance)) continue
    // Slots are counted from the newest bar back into the past.
    const previousDistance = distanceAt(results, line, slot + 1)
    // A bar also counts as shrinking if the previous one is missing or empty.
    const isLonger = previousDistance > 0 && previousDistance < distance
    bars.push({ x: slot, y: side * distance, type: isLonger ? 1 : 0 })
  }
  return bars
}

/** Options of both histograms. The series name that they get only tells whether there are results. */
const histogramOptions = { shift: ({ teethShift }: Results['settings']) => teethShift, hasSingleLegendEntry: true }

export const index_williams_gator = indicator({
  compute: (bars, settings: AlligatorSettings, previous) => computeAlligator(bars, settings, previous),
  barsPerUpdate: maxPeriod,
  title: ({ jawsPeriod, teethPeriod, lipsPeriod }) => `Gator(${jawsPeriod}, ${teethPeriod}, ${lipsPeriod})`,
  plots: [
    // While there is no value, the legend has the colour of the first style.
    histogram(
      'jawsList',
      { gatorUp: isGrowing, gatorDown: isShrinking },
      { ...histogramOptions, getHistogramBars: (results, from, to) => distanceBars(results, jaws, 1, from, to) },
    ),
    histogram(
      'jawsList',
      { gatorDown: isShrinking, gatorUp: isGrowing },
      { ...histogramOptions, getHistogramBars: (results, from, to) => distanceBars(results, lips, -1, from, to) },
    ),
  ],
})

indexModules.register([T.INDEX_WILLIAMS_GATOR], index_williams_gator)
