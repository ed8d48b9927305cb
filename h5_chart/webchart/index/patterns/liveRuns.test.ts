/**
 * Tests how live bars change chart patterns with a varying number of swings, and the indicator that
 * shows all chart patterns.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { webChart_ClearIndexData } from '../../objects/indicatorResults'
import { indexModules } from '../../objects/kinds'
import { createIndicator } from '../../panels/addIndicator'
import { webChart_RedrawPanel } from '../../render/panelRedraw'
import { _drawObjArray, indexDataMap, objSelAssistMap, panelPointsMap, webChartPanelArray } from '../../state/engine'
import type { DrawObj } from '../../state/records'
import { barsThrough, clearCharts, setNewestPrice } from '../../testing/fixtures'
import { addPaintedPanel } from '../../testing/paintedPanel'
import { indexNewDataType } from '../../vocabulary/enumerations'
import { page } from '../../vocabulary/page'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import '../all'
import type { ChartPatternMatch } from './shared/chartPattern'

const showToast = vi.fn()

// `t` gives back the parameter `y` if there is one, else the key. The message about a new pattern
// carries the pattern's name in `y`, so `showToast` receives just that name, such as
// `chart.index_double_top`.
beforeEach(() => {
  Object.assign(page, { showToast, t: (key: string, { y }: { y?: string } = {}) => y ?? key })
})
afterEach(() => {
  clearCharts()
  showToast.mockClear()
  vi.restoreAllMocks()
  // `page` is one object for the whole module, so functions left in it would still be there for
  // the next test.
  Object.assign(page, { showToast: undefined, t: undefined })
})

/**
 * Runs a full search after adding the indicator. Live updates depend on it, because `calcNewData`
 * of a chart pattern returns at once when no results are stored.
 */
function addPattern(type: number, ...turns: number[]): DrawObj {
  addPaintedPanel('main', barsThrough(...turns), { period: 'H1', wItem: 3, stock: { name: 'S' } } as object)
  const obj = Object.assign(createIndicator(type), { belong: 'main', draw_where: 'main', y_control: 'main' })
  _drawObjArray.push(obj)
  indexModules.find(type)?.calc?.(obj, 0, 1170)
  return obj
}

/** Adds live bars that move the price to each of the `turns`, 15 bars for each move. */
function walk(obj: DrawObj, ...turns: number[]): void {
  for (const to of turns) {
    // Read anew for each move, so that a move starts where the last one ended. From 110 to 90, the
    // first bar closes at about 108.67 and the fifteenth at 90.
    const from = panelPointsMap.main[0].c
    for (let k = 1; k <= 15; k++) {
      const point = setNewestPrice(from + ((to - from) * k) / 15, indexNewDataType.ADD)
      indexModules.find(obj.type)?.calcNewData?.(obj, indexNewDataType.ADD, { point })
    }
  }
}

/**
 * Gives the length of each match in bars. `x` counts back from the newest bar, so the oldest swing
 * has the largest index. The difference stays the same when a new bar shifts all points.
 */
const lengths = ({ name }: DrawObj) =>
  indexDataMap[name].points.map(({ points }: ChartPatternMatch) =>
    Math.round(points[0].x - points[points.length - 1].x),
  )

// Before each pattern, the price moves through these values. It turns at the last six, which makes six swings. The
// values in `after` make so many further swings that live updates no longer search the first swings of the pattern.
const turnsBefore = [10, 20, 70, 30, 50, 25, 90, 60]
test.each([
  {
    type: T.INDEX_CHART_RECTANGLE,
    turns: [110, 100, 110.2, 100.2, 110, 100, 110],
    after: [90, 97, 80, 88, 70, 78, 60, 68, 50, 58, 40, 48],
    length: 90,
  },
  {
    type: T.INDEX_CHART_FLAG_RISING,
    turns: [105, 100, 140, 134, 138, 132, 136, 130],
    after: [160, 150, 180, 165, 200, 180, 230, 200, 260, 230, 300, 250, 330],
    length: 120,
  },
  {
    type: T.INDEX_CHART_PRICE_CHANNEL,
    turns: [150, 100, 200, 110, 210, 120, 220, 130, 230],
    after: [70, 90, 20, 180, 160, 300, 200, 240, 230, 400, 100, 120, 110],
    length: 120,
  },
])(
  'a match of pattern type $type stays a single match when live updates no longer include its first swings',
  ({ type, turns, after, length }) => {
    const obj = addPattern(type, ...turnsBefore, ...turns)
    // The breakout only comes with the first move of `after`, so the match below must stem from a
    // live update.
    expect(lengths(obj)).toEqual([])
    walk(obj, ...after)
    // 90 bars are six moves of 15 bars, and 120 are eight. If an update took the remaining swings
    // for another pattern, a second length would appear here and a second message below.
    expect(lengths(obj)).toEqual([length])
    expect(showToast).toHaveBeenCalledOnce()
  },
)

test('the indicator for all patterns announces each pattern by its name, and leaves no results when it is removed', () => {
  const obj = addPattern(T.INDEX_CHART_ALL_STYLE, 90, 120, 100, 130, 115, 130, 113)
  // The indicator owns 19 entries: one for itself and one for each of its 18 patterns. Computing
  // again must replace them, not add more.
  const otherCount = Object.keys(indexDataMap).length - 19
  indexModules.find(obj.type)?.calc?.(obj, 0, 1170)
  expect(Object.keys(indexDataMap).length).toBe(otherCount + 19)
  expect(indexDataMap[obj.name]._top_left_TextArr).toEqual([{ text: 'All Chart Patterns(12,5,3)', color: '' }])
  walk(obj, 105)
  // The fall to 105 completes the double top 120, 100, 130, 115, 130. The same bars may complete
  // other patterns too, so this looks for one call among several.
  expect(showToast.mock.calls).toContainEqual(['chart.index_double_top'])

  for (const style of obj.strandOption.styleList ?? []) style.lineWidth = 7
  for (const panel of webChartPanelArray) webChart_RedrawPanel(panel)
  const painted = Object.values(objSelAssistMap).flatMap(({ lines = [] }) => lines.flat())
  // The set equals {7} only if at least one line was painted and no painted line has another
  // width.
  expect(new Set(painted.map(({ lineWidth }) => lineWidth))).toEqual(new Set([7]))

  webChart_ClearIndexData(obj)
  expect(Object.keys(indexDataMap).length).toBe(otherCount)
  expect(Object.keys(objSelAssistMap).filter((name) => name.startsWith('tool_all_chart_style_'))).toEqual([])
})

test('all patterns are found if a saved chart has lost some of their settings', () => {
  const obj = addPattern(T.INDEX_CHART_ALL_STYLE, 90, 120, 100, 130, 115, 130, 113, 105)
  const found = () => {
    indexModules.find(obj.type)?.calc?.(obj, 0, 1170)
    const kinds: Record<number, { typeIndexObj: DrawObj }> = indexDataMap[obj.name].formTypeMap
    // `Object.entries` turns the type codes into strings, which is why the filter below compares
    // with '903'.
    return Object.entries(kinds).map(([type, { typeIndexObj }]) => [type, lengths(typeIndexObj)])
  }
  const expected = found()
  expect(expected).toHaveLength(18)
  // Takes the first option, the choice of patterns, out of the saved settings. Without it, the
  // result must be the same as before.
  const [formType] = obj.strandOption.option.splice(0, 1)
  for (const option of obj.strandOption.option) if (option.name === 'quality') option.value = 'high'
  expect(found()).toEqual(expected)
  // The option returns at the end of the list, not in its old first place, and must still limit
  // the search to the chosen type.
  obj.strandOption.option.push({ ...formType, value: ['903'] })
  expect(found()).toEqual(expected.filter(([type]) => type === '903'))
})
