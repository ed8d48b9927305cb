/**
 * The Gator oscillator: how far the Alligator's lines lie apart where they are drawn, jaws and teeth above zero, teeth and
 * lips below. A bar that is longer than the one before it has the colour of growth.
 */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { histogram } from './shared/histogram'
import { type IndexBar, indicator, type Results } from './shared/indicator'
import { type AlligatorSettings, alligator, longestPeriod } from './williams_alligator'

interface Pair {
  readonly lines: readonly [series: string, series: string]
  readonly shifts: readonly [setting: string, setting: string]
  /** 1 stands above zero, -1 hangs below. */
  readonly side: 1 | -1
}

const above: Pair = {
  lines: ['jawsList', 'teethList'],
  shifts: ['jawsShift', 'teethShift'],
  side: 1,
}
const below: Pair = {
  lines: ['lipsList', 'teethList'],
  shifts: ['lipsShift', 'teethShift'],
  side: -1,
}

function lengthAt({ data, settings }: Results, { lines, shifts }: Pair, slot: number): number {
  const [first, second] = lines.map((name, i): number => {
    const bar = slot + settings[shifts[i]]
    return data[name]?.[bar - (data.begin ?? 0)]
  })
  return Math.abs(first - second)
}

function barAt(results: Results, pair: Pair, slot: number): IndexBar | undefined {
  const length = lengthAt(results, pair, slot)
  if (!Number.isFinite(length)) return undefined
  const before = lengthAt(results, pair, slot + 1)
  // Nothing to compare with, or nothing at all, isn't growth.
  return { x: slot, y: pair.side * length, type: before > 0 && before < length ? 1 : 0 }
}

function barsBetween(results: Results, pair: Pair, first: number, last: number): IndexBar[] {
  const slots = Array.from({ length: Math.max(last - first + 1, 0) }, (_, i) => first + i)
  return slots.flatMap((slot) => barAt(results, pair, slot) ?? [])
}

const isGrowing = ({ type }: IndexBar) => type === 1
const isShrinking = (bar: IndexBar) => !isGrowing(bar)

/** Without a value the legend has the colour of the style that comes first. */
const gap = (pair: Pair, styles: Readonly<Record<string, (bar: IndexBar) => boolean>>) =>
  histogram('jawsList', styles, {
    barsBetween: (results, first, last) => barsBetween(results, pair, first, last),
    shift: ({ teethShift }) => teethShift,
    isOneEntry: true,
  })

export const index_williams_gator = indicator({
  compute: (bars, settings: AlligatorSettings, previous) => alligator(bars, settings, previous),
  reach: longestPeriod,
  title: ({ jawsPeriod, teethPeriod, lipsPeriod }) => `Gator(${jawsPeriod}, ${teethPeriod}, ${lipsPeriod})`,
  plots: [
    gap(above, { gatorUp: isGrowing, gatorDown: isShrinking }),
    gap(below, { gatorDown: isShrinking, gatorUp: isGrowing }),
  ],
})

indexModules.register([T.INDEX_WILLIAMS_GATOR], index_williams_gator)
