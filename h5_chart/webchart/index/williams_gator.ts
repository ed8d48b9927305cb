/**
 * Gator Oscillator: the distances between the Alligator's lines, at the slots where the lines are drawn. The
 * distance between jaws and teeth is above zero, that between teeth and lips below. A bar that is longer than the
 * previous one has another colour.
 */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { histogram } from './shared/histogram'
import { type IndexBar, indicator, type Results } from './shared/indicator'
import { type AlligatorSettings, computeAlligator, maxPeriod } from './williams_alligator'

interface LinePair {
  readonly seriesNames: readonly [series: string, series: string]
  readonly shiftSettings: readonly [setting: string, setting: string]
  /** 1 for bars above zero, -1 for bars below. */
  readonly side: 1 | -1
}

const above: LinePair = {
  seriesNames: ['jawsList', 'teethList'],
  shiftSettings: ['jawsShift', 'teethShift'],
  side: 1,
}
const below: LinePair = {
  seriesNames: ['lipsList', 'teethList'],
  shiftSettings: ['lipsShift', 'teethShift'],
  side: -1,
}

function distanceAt({ data, settings }: Results, { seriesNames, shiftSettings }: LinePair, slot: number): number {
  const [valueA, valueB] = seriesNames.map((name, i): number => {
    const barIndex = slot + settings[shiftSettings[i]]
    return data[name]?.[barIndex - (data.begin ?? 0)]
  })
  return Math.abs(valueA - valueB)
}

function histogramBarAt(results: Results, pair: LinePair, slot: number): IndexBar | undefined {
  const distance = distanceAt(results, pair, slot)
  if (!Number.isFinite(distance)) return undefined
  const previousDistance = distanceAt(results, pair, slot + 1)
  // `type` is 1 if this histogram bar is longer than the previous one. It is 0 if the previous one is missing or empty.
  return { x: slot, y: pair.side * distance, type: previousDistance > 0 && previousDistance < distance ? 1 : 0 }
}

function createHistogramBars(results: Results, pair: LinePair, firstSlot: number, lastSlot: number): IndexBar[] {
  const slots = Array.from({ length: Math.max(lastSlot - firstSlot + 1, 0) }, (_, i) => firstSlot + i)
  return slots.flatMap((slot) => histogramBarAt(results, pair, slot) ?? [])
}

const isGrowing = ({ type }: IndexBar) => type === 1
const isShrinking = (bar: IndexBar) => !isGrowing(bar)

/**
 * Creates the histogram of the distance between two lines. While there is no value, the legend has the
 * colour of the first style.
 */
const distanceHistogram = (pair: LinePair, styleConditions: Readonly<Record<string, (bar: IndexBar) => boolean>>) =>
  histogram('jawsList', styleConditions, {
    getHistogramBars: (results, firstSlot, lastSlot) => createHistogramBars(results, pair, firstSlot, lastSlot),
    shift: ({ teethShift }) => teethShift,
    hasSingleLegendEntry: true,
  })

export const index_williams_gator = indicator({
  compute: (bars, settings: AlligatorSettings, previous) => computeAlligator(bars, settings, previous),
  barsPerUpdate: maxPeriod,
  title: ({ jawsPeriod, teethPeriod, lipsPeriod }) => `Gator(${jawsPeriod}, ${teethPeriod}, ${lipsPeriod})`,
  plots: [
    distanceHistogram(above, { gatorUp: isGrowing, gatorDown: isShrinking }),
    distanceHistogram(below, { gatorDown: isShrinking, gatorUp: isGrowing }),
  ],
})

indexModules.register([T.INDEX_WILLIAMS_GATOR], index_williams_gator)
