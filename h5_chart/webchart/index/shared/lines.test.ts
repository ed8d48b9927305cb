/*
 * Checks two indicators with shifted lines against reference values from `technicalindicators`.
 * The expected series are computed once from shared bars. Each case then calculates the indicator,
 * repaints its panel with `lineTo` replaced by a recorder, and compares one slot in both the
 * legend and the recorded points.
 */
import * as textbook from 'technicalindicators'
import { afterEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { indexModules } from '../../objects/kinds'
import { createIndicator } from '../../panels/addIndicator'
import { webchart_calcCurrentMouseItemValue } from '../../render/legendValues'
import { webChart_RedrawPanel } from '../../render/panelRedraw'
import { _drawObjArray, indexDataMap } from '../../state/engine'
import { clearCharts, volatileBars } from '../../testing/fixtures'
import { addPaintedPanel } from '../../testing/paintedPanel'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import '../trend_ikh'
import '../williams_alligator'

afterEach(() => {
  // The spy on `Path2D.prototype` affects every path, so it must not outlive its test.
  clearCharts()
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

const bars = volatileBars(200)
/**
 * The library expects the oldest value first. The copy matters because `reverse` works in place
 * and the chart needs `bars` newest first.
 */
const oldestFirst = [...bars].reverse()
const [high, low, close] = (['h', 'l', 'c'] as const).map((key) => oldestFirst.map((bar) => bar[key]))
const middles = oldestFirst.map(({ h, l }) => (h + l) / 2)
const smoothed = (period: number) => textbook.WEMA.calculate({ period, values: middles })
const cloud = textbook.IchimokuCloud.calculate({
  high,
  low,
  conversionPeriod: 9,
  basePeriod: 26,
  spanPeriod: 52,
  displacement: 26,
})

/** A line's shift into the future, its values (oldest first), and whether the cloud has an edge along it. */
type Line = readonly [shift: number, values: readonly number[], hasCloud?: boolean]

/** The lines are in the order of the legend. */
test.each<[name: string, type: number, lines: readonly Line[]]>([
  [
    'Alligator',
    T.INDEX_WILLIAMS_ALLIGATOR,
    [
      [8, smoothed(13)],
      [5, smoothed(8)],
      [3, smoothed(5)],
    ],
  ],
  [
    'Ichimoku',
    T.INDEX_TREND_IKH,
    [
      [-26, close],
      [0, cloud.map(({ conversion }) => conversion)],
      [0, cloud.map(({ base }) => base)],
      [26, cloud.map(({ spanA }) => spanA), true],
      [26, cloud.map(({ spanB }) => spanB), true],
    ],
  ],
])('each line of the %s has its own shift, on the chart and in the legend', (_name, type, lines) => {
  const panel = addPaintedPanel('main', bars, { period: 'H1' })
  const panels = { belong: 'main', draw_where: 'main', y_control: 'main' }
  const obj = Object.assign(createIndicator(type), panels)
  _drawObjArray.push(obj)
  indexModules.find(type)?.calc?.(obj, 0, 390)
  // The first paint measures the width of the price axis.
  webChart_RedrawPanel(panel)
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const paintedPoints: unknown[] = []
  // Records the colour at the time of the call, so the stroke style must be set before the path is
  // built. Points that only `moveTo` receives aren't recorded.
  vi.spyOn(ctx, 'lineTo').mockImplementation((x, y) =>
    paintedPoints.push([ctx.strokeStyle, Math.round(x), Math.round(y)]),
  )
  vi.spyOn(Path2D.prototype, 'lineTo').mockImplementation((x, y) =>
    paintedPoints.push(['cloud', Math.round(x), Math.round(y)]),
  )
  webChart_RedrawPanel(panel)

  const slot = 30
  webchart_calcCurrentMouseItemValue(obj, slot, {})
  const [, ...legend] = indexDataMap[obj.name]._top_left_TextArr!
  // Slots count from the newest bar, so the lookup counts from the end, which also works for
  // series without values for their oldest bars. With slot 30, a shift of 8 selects bar 38, and a
  // shift of -26 selects bar 4.
  const expected = lines.map(([shift, values]) => values[values.length - 1 - slot - shift])
  // An "N/A" entry becomes NaN and fails here. The tolerance of 0.05 allows for rounding in the
  // legend text.
  expect(legend.map(({ text }) => Number(text))).toEqual(expected.map((value) => expect.closeTo(value, 1)))
  const x = Math.round(getXValueByIdx(slot, panel))
  for (const [i, value] of expected.entries()) {
    const y = Math.round(getYaxisValue(value, panel))
    // The canvas returns hex colours in lower case, so the legend colour is converted to match.
    expect(paintedPoints).toContainEqual([legend[i].color?.toLowerCase(), x, y])
    if (lines[i][2]) expect(paintedPoints).toContainEqual(['cloud', x, y])
  }
})
