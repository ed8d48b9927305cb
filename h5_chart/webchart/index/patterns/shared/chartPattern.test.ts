/** Tests chart patterns on a chart: the search in its history, live bars, messages, painting and hit tests. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../../../axes/priceScale'
import { getXValueByIdx } from '../../../axes/viewport'
import { judgeIsMouseInSomeIndexObj } from '../../../objects/hitTest'
import { webChart_CalcIndexData } from '../../../objects/indicatorResults'
import { indexModules } from '../../../objects/kinds'
import { createIndicator } from '../../../panels/addIndicator'
import { webChart_RedrawPanel } from '../../../render/panelRedraw'
import { _drawObjArray, indexDataMap } from '../../../state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../../../state/records'
import { barsThrough, clearCharts, setNewestPrice, volatileBars } from '../../../testing/fixtures'
import { addPaintedPanel } from '../../../testing/paintedPanel'
import { type IndexNewDataType, indexNewDataType } from '../../../vocabulary/enumerations'
import { page } from '../../../vocabulary/page'
import { webChart_ToolType as T } from '../../../vocabulary/toolTypes'
import '../../all'
import type { ChartPatternMatch } from './chartPattern'

const { UPDATE, ADD } = indexNewDataType
const showToast = vi.fn()

beforeEach(() => {
  // Joins the key and all parameters, so that a test can check the whole message, including the
  // stock and the period.
  Object.assign(page, { showToast, t: (key: string, params: object) => [key, ...Object.values(params)].join(' | ') })
})
afterEach(() => {
  clearCharts()
  showToast.mockClear()
  Object.assign(page, { showToast: undefined, t: undefined })
})

function addPattern(type: number, bars: KLinePoint[]): { panel: _PanelParam; obj: DrawObj } {
  const panel = addPaintedPanel('main', bars, {
    period: 'H1',
    wItem: 3,
    stock: { name: 'EURUSD' },
  } as object)
  const obj = Object.assign(createIndicator(type), { belong: 'main', draw_where: 'main', y_control: 'main' })
  _drawObjArray.push(obj)
  indexModules.find(type)?.calc?.(obj, 0, 1170)
  return { panel, obj }
}

function changeSettings(obj: DrawObj, settings: Readonly<Record<string, number | boolean>>): void {
  // `??` only skips settings that are not given, so `false` and 0 are applied as well.
  for (const option of obj.strandOption.option ?? []) option.value = settings[option.name] ?? option.value
}

/**
 * Reads the list on each call, because a live update may replace it with a new one.
 */
const matches = (obj: DrawObj): ChartPatternMatch[] => indexDataMap[obj.name].points
const prices = (obj: DrawObj) => matches(obj).map(({ points }) => points.map(({ value }) => Math.round(value)))

function tick(obj: DrawObj, price: number, changeType: IndexNewDataType): void {
  // The argument is evaluated first, so the newest bar already has its new price when the
  // indicator computes.
  indexModules.find(obj.type)?.calcNewData?.(obj, changeType, { point: setNewestPrice(price, changeType) })
}

test('a double top is announced once, when the price breaks out', () => {
  // 113 is already below the trough at 115, but no match is expected yet. The tick to 108 brings
  // it. The other rules hold: both tops are at 130, and the trough stays below 100 + 30 * 0.764 =
  // 122.92.
  const { obj } = addPattern(T.INDEX_CHART_DOUBLE_TOP, barsThrough(90, 120, 100, 130, 115, 130, 113))
  expect(matches(obj)).toEqual([])
  tick(obj, 108, ADD)
  expect(prices(obj)).toEqual([[120, 100, 130, 115, 130, 108]])
  expect(showToast).toHaveBeenCalledWith('chart.show_newChartIndex_dialog | EURUSD, H1 | chart.index_double_top')
  tick(obj, 107, UPDATE)
  tick(obj, 105, ADD)
  // The last swing follows the price down to 105. The stored match is replaced, since only its
  // breakout has changed, and no second message appears.
  expect(prices(obj)).toEqual([[120, 100, 130, 115, 130, 105]])
  // In the loaded bars, the swings before the breakout are at 75, 60, 45, 30 and 15. The two ADD
  // ticks move each of them by one bar, the UPDATE moves none, and the breakout stays at the
  // newest bar, 0.
  expect(matches(obj)[0].points.map(({ x }) => x)).toEqual([77, 62, 47, 32, 17, 0])
  expect(showToast).toHaveBeenCalledOnce()
})

// `turns` are the prices of the swings, 15 bars apart. Each point to hit or miss is a bar index and a price.
test.each([
  {
    type: T.INDEX_CHART_DOUBLE_TOP,
    turns: [90, 120, 100, 130, 115, 130, 105],
    hits: { level: [30, 130.1], leg: [37.5, 122.5] },
    misses: { besideLeg: [37.5, 126], swingBefore: [67.5, 110] },
  },
  {
    type: T.INDEX_CHART_HEAD_TOP,
    turns: [90, 120, 100, 130, 115, 150, 115, 130, 105],
    hits: { head: [45, 130], shoulder: [16, 120] },
    misses: { necklineBeyond: [88, 114.9], below: [45, 110] },
  },
  {
    type: T.INDEX_CHART_HEAD_BOTTOM,
    turns: [160, 130, 150, 120, 135, 100, 135, 120, 145],
    hits: { head: [45, 120], neckline: [45, 135.1] },
    misses: { above: [45, 140] },
  },
  {
    type: T.INDEX_CHART_RECTANGLE,
    turns: [108, 109, 110, 100, 109.6, 100.4, 109.8, 95],
    hits: { top: [45, 109.9], breakout: [7.5, 102.4] },
    misses: { inside: [45, 105] },
  },
  {
    type: T.INDEX_CHART_WEDGE_RISING,
    turns: [120, 110, 100, 200, 140, 220, 180, 240, 150],
    hits: { inside: [45, 200] },
    misses: { breakout: [7.5, 195], above: [45, 230] },
  },
])('a touch hits pattern $type only on its lines and areas', ({ type, turns, hits, misses }) => {
  // For the double top, 130 is at bar 45 and 115 at bar 30, so the leg between them passes 122.5
  // at 37.5. The move from 120 to 100 passes 110 at 67.5, but must not be hit, because the figure
  // starts at the first low.
  const { panel, obj } = addPattern(type, barsThrough(...turns))
  const isHit = ([index, price]: readonly number[]) =>
    judgeIsMouseInSomeIndexObj(getXValueByIdx(index, panel), getYaxisValue(price, panel), obj, panel)
  // Lists the names of the points that are hit, those of `hits` first. The result equals the keys
  // of `hits` only if each of them is hit and no point of `misses` is.
  const hitPoints = () => Object.entries({ ...hits, ...misses }).flatMap(([name, point]) => (isHit(point) ? name : []))
  // The first paint measures the width of the price axis.
  webChart_RedrawPanel(panel)
  webChart_RedrawPanel(panel)
  expect(hitPoints()).toEqual(Object.keys(hits))
  webChart_CalcIndexData(obj, panel, true)
  // The results are new but have not been painted, so even the points in `hits` must miss now.
  expect(hitPoints()).toEqual([])
})

test.each([T.INDEX_CHART_DOUBLE_TOP, T.INDEX_CHART_TRIPLE_BOTTOM])(
  'live updates over thousands of ticks find each match of pattern type %i once, like a full search',
  (type) => {
    const { obj } = addPattern(type, volatileBars(600))
    // `addPattern` has already searched with the default settings. The new ones take effect with
    // the next `calc`, which therefore has to run before the matches are counted.
    changeSettings(obj, { quality: 0, depth: 5 })
    const module = indexModules.find(type)
    // Leaves out the last swing, because it may have moved since.
    const barIndexes = () => matches(obj).map(({ points }) => points.slice(0, -1).map(({ x }) => x))
    module?.calc?.(obj, 0, 1170)
    const initialCount = barIndexes().length
    // Bars are stored newest first, but ticks must arrive oldest first.
    const path = volatileBars(12_000).reverse()
    // Every eighth tick adds a bar and the other seven change it, so 12,000 ticks make 1,500 bars.
    // The price starts at 100 and follows the path at a third of its size.
    for (const [k, { c }] of path.entries()) tick(obj, 100 + (c - path[0].c) / 3, k % 8 === 0 ? ADD : UPDATE)
    const live = barIndexes()
    expect(live.length).toBeGreaterThan(initialCount)
    // Matches from the full search are stored without a message, so only those added by ticks
    // count.
    expect(showToast).toHaveBeenCalledTimes(live.length - initialCount)
    module?.calc?.(obj, 0, 1170)
    // Each match of the full search must be among the live ones. The live list may hold more, so
    // duplicates need the separate check below.
    expect(live).toEqual(expect.arrayContaining(barIndexes()))
    expect(new Set(live.map(String)).size).toBe(live.length)
  },
)

test('patterns in older bars are only found if the setting checkHistory is on, and live ticks don’t change them', () => {
  const { obj } = addPattern(
    T.INDEX_CHART_DOUBLE_TOP,
    barsThrough(90, 120, 100, 130, 115, 130, 100, 135, 115, 135, 105, 125, 115),
  )
  const module = indexModules.find(obj.type)
  // The patterns overlap: the last top and the breakout of the older one, 130 and 100, are the
  // first two swings of the newer one. Both are kept, because neither lies within the other.
  const [newer, older] = [
    [130, 100, 135, 115, 135, 105],
    [120, 100, 130, 115, 130, 100],
  ]
  expect(prices(obj)).toEqual([newer, older])
  // Without the history, only the six newest swings are searched. The turns at 125 and 115 come
  // after the newer pattern, so its first swings are no longer among them.
  changeSettings(obj, { checkHistory: false })
  module?.calc?.(obj, 0, 1170)
  expect(prices(obj)).toEqual([])

  changeSettings(obj, { checkHistory: true })
  module?.calc?.(obj, 4020, 1170)
  const { begin, end } = indexDataMap[obj.name]
  // Computed before the ticks, because they change the stored points in place. Of the two ticks,
  // only ADD shifts the indexes, hence 1.
  const expected = matches(obj).map(({ points }) => points.map(({ x }) => x + 1))
  tick(obj, 50, UPDATE)
  tick(obj, 50, ADD)
  // `begin` only grows if it isn't 0, so this also shows that the results start at an older bar.
  // In that case a live update shifts them and then stops, even at a price as low as 50.
  expect(indexDataMap[obj.name]).toMatchObject({ begin: begin! + 1, end: end! + 1 })
  expect(matches(obj).map(({ points }) => points.map(({ x }) => x))).toEqual(expected)
  expect(showToast).not.toHaveBeenCalled()
})
