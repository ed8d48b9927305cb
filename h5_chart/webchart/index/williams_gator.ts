/**
 * The Gator oscillator: how far the Alligator's lines lie apart where they are drawn, jaws and teeth above zero, teeth and
 * lips below. A bar that is longer than the one before it has the colour of growth.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { widenRange } from '../bars/valueRange'
import { indexModules } from '../objects/kinds'
import { _draw_single_inflection_point } from '../paint/primitives'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { drawIndexRect } from './histogram'
import { type IndexBar, indicator, type Plot, type Results } from './indicator'
import { legendValue } from './series'
import { type AlligatorSettings, alligator, longestPeriod } from './williams_alligator'

interface Pair {
  readonly lines: readonly [series: string, series: string]
  readonly shifts: readonly [setting: string, setting: string]
  /** 1 stands above zero, -1 hangs below. */
  readonly side: 1 | -1
  /** The colour in which the legend says that there is no value. */
  readonly emptyStyle: string
}

const above: Pair = {
  lines: ['jawsList', 'teethList'],
  shifts: ['jawsShift', 'teethShift'],
  side: 1,
  emptyStyle: 'gatorUp',
}
const below: Pair = {
  lines: ['lipsList', 'teethList'],
  shifts: ['lipsShift', 'teethShift'],
  side: -1,
  emptyStyle: 'gatorDown',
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

const styleOf = ({ type }: IndexBar) => (type === 1 ? 'gatorUp' : 'gatorDown')

const gap = (pair: Pair): Plot<'jawsList'> => ({
  series: 'jawsList',
  shift: ({ teethShift }) => teethShift,

  widen(range, view) {
    for (const { y } of barsBetween(view, pair, view.firstIndex, view.lastIndex)) widenRange(range, y)
  },

  paint(ctx, view, scalePanel) {
    const { obj, panel, styles, firstIndex, lastIndex } = view
    const bars = barsBetween(view, pair, firstIndex, lastIndex)
    const handles = ['gatorUp', 'gatorDown'].flatMap((style) => {
      const worn = bars.filter((bar) => styleOf(bar) === style)
      return drawIndexRect(ctx, worn, styles[style], panel, scalePanel)
    })
    if (obj.status !== webChart_DrawObjStatus.be_selected) return
    for (const { x, y } of handles) _draw_single_inflection_point(ctx, obj, x, y)
  },

  shapes(view, scalePanel) {
    const { panel, firstIndex, lastIndex } = view
    const zero = getYaxisValue(0, scalePanel)
    return barsBetween(view, pair, Math.max(firstIndex, 0), lastIndex).map(({ x, y }) => {
      const end = getYaxisValue(y, scalePanel)
      const left = getXValueByIdx(x, panel) - panel.wItemRect / 2
      return { x: left, y: Math.min(end, zero), width: panel.wItemRect, height: Math.abs(end - zero) }
    })
  },

  legend(results, _index, slot) {
    const bar = barAt(results, pair, slot)
    const { lineColor } = results.styles[bar ? styleOf(bar) : pair.emptyStyle]
    return [legendValue(results.obj, bar?.y, lineColor)]
  },
})

export const index_williams_gator = indicator({
  compute: (bars, settings: AlligatorSettings, previous) => alligator(bars, settings, previous),
  reach: longestPeriod,
  title: ({ jawsPeriod, teethPeriod, lipsPeriod }) => `Gator(${jawsPeriod}, ${teethPeriod}, ${lipsPeriod})`,
  plots: [gap(above), gap(below)],
})

indexModules.register([T.INDEX_WILLIAMS_GATOR], index_williams_gator)
