/** Chart patterns on a chart: found over its history, followed on live bars, announced once, painted and hit. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { webChart_CalcIndexData } from '../../objects/indicatorResults'
import { indexModules } from '../../objects/kinds'
import { createIndicator } from '../../panels/addIndicator'
import { webChart_RedrawPanel } from '../../render/panelRedraw'
import { _drawObjArray, indexDataMap } from '../../state/engine'
import type { _PanelParam, DrawObj } from '../../state/records'
import { clearCharts, moveTo, walkingBars } from '../../testing/fixtures'
import { addPaintedPanel } from '../../testing/paintedPanel'
import { type IndexNewDataType, indexNewDataType } from '../../vocabulary/enumerations'
import { page } from '../../vocabulary/page'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import '../all'
import type { ChartPatternMatch } from './chartPattern'

const { UPDATE, ADD } = indexNewDataType
const showToast = vi.fn()

beforeEach(() => {
  Object.assign(page, { showToast, t: (key: string, params: object) => [key, ...Object.values(params)].join(' | ') })
})
afterEach(() => {
  clearCharts()
  showToast.mockClear()
  Object.assign(page, { showToast: undefined, t: undefined })
})

/**
 * Puts a pattern on a chart whose price walks through the given turns, oldest first, and
 * calculates it over this history. The stock's name and the period are needed for the text of the
 * toast.
 */
function addPattern(type: number, ...turns: number[]): { panel: _PanelParam; obj: DrawObj } {
  const panel = addPaintedPanel('main', walkingBars(...turns), {
    period: 'H1',
    wItem: 3,
    stock: { name: 'EURUSD' },
  } as object)
  const obj = Object.assign(createIndicator(type), { belong: 'main', draw_where: 'main', y_control: 'main' })
  _drawObjArray.push(obj)
  indexModules.find(type)?.calc?.(obj, 0, 1170)
  return { panel, obj }
}

const finds = (obj: DrawObj): ChartPatternMatch[] => indexDataMap[obj.name].points
/**
 * Live prices needn't be whole numbers at the turns, so they are rounded before the comparison.
 */
const prices = (obj: DrawObj) => finds(obj).map(({ points }) => points.map(({ value }) => Math.round(value)))

/**
 * `moveTo` is evaluated as an argument, so the bar has its new price before `calcNewData` starts.
 */
function tick(obj: DrawObj, price: number, kind: IndexNewDataType): void {
  indexModules.find(obj.type)?.calcNewData?.(obj, kind, { point: moveTo(price, kind) })
}

test('a double top is announced when the price breaks through, and once only', () => {
  // The last price, 113, is already below the low of 115 between the tops, but that isn't enough
  // for a find yet.
  const { obj } = addPattern(T.INDEX_CHART_DOUBLE_TOP, 90, 120, 100, 130, 115, 130, 113)
  expect(finds(obj)).toEqual([])
  tick(obj, 108, ADD)
  expect(prices(obj)).toEqual([[120, 100, 130, 115, 130, 108]])
  expect(showToast).toHaveBeenCalledWith('chart.show_newChartIndex_dialog | EURUSD, H1 | chart.index_double_top')
  tick(obj, 107, UPDATE)
  tick(obj, 105, ADD)
  // The known find is kept and its last point follows the price from 108 to 105, instead of a
  // second find being added.
  expect(prices(obj)).toEqual([[120, 100, 130, 115, 130, 105]])
  // Indices count back from the newest bar, and the turns are 15 bars apart. The second top was 15
  // bars old at the start, and two added bars make it 17.
  expect(finds(obj)[0].points.map(({ x }) => x)).toEqual([77, 62, 47, 32, 17, 0])
  expect(showToast).toHaveBeenCalledOnce()
})

test('a pattern is hit on its lines once it has been painted', () => {
  const { panel, obj } = addPattern(T.INDEX_CHART_DOUBLE_TOP, 90, 120, 100, 130, 115, 130, 105)
  const module = indexModules.find(obj.type)!
  const xOf = (index: number) => getXValueByIdx(index, panel)
  // Index 37.5 is halfway between the first top at 45 and the low at 30, so the line there is at
  // (130 + 115) / 2 = 122.5. A price of 126 is too far above it.
  const isHit = (index: number, price: number) =>
    module.isMouseIn?.(xOf(index), getYaxisValue(price, panel), obj, panel)
  // The first picture finds out how wide the price axis is.
  webChart_RedrawPanel(panel)
  webChart_RedrawPanel(panel)
  // The level, the way down from the first top, and beside both.
  expect([isHit(30, 130.1), isHit(37.5, 122.5), isHit(37.5, 126), isHit(70, 110)]).toEqual([true, true, false, false])
  // Calculating again without painting leaves nothing to hit, so the point that was just hit now
  // misses.
  webChart_CalcIndexData(obj, panel, true)
  expect(isHit(30, 130.1)).toBe(false)
})
