/*
 * Checks the chart object of a new main panel, the legend values that are calculated for it, and
 * the conversion of times to ms. The tests read the results from the engine's shared maps and
 * lists, so the charts are cleared after each one.
 */
import { afterEach, expect, test } from 'vitest'
import { calcCurrentMouseItem } from '../render/seriesValues'
import { _drawObjArray, panelPointsMap, webchartKLineDataMap } from '../state/engine'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { _common_getRight_timestamp, webChart_CreateKLineDrawObj } from './seriesObjects'

afterEach(clearCharts)

test('a new main panel gets a chart object for its bars, and the close of its newest bar as the last price', () => {
  const bars = makeBars(5)
  const panel = addPanel('main', bars)
  const obj = webChart_CreateKLineDrawObj(panel)
  expect(_drawObjArray).toEqual([obj])
  expect(obj).toMatchObject({
    name: 'kLineType_main',
    type: webChart_ToolType.KLINE,
    belong: 'main',
    draw_where: 'main',
  })
  expect(webchartKLineDataMap[obj.name]).toEqual({})
  // Bars are newest first, so index 0 supplies the price. Bid and ask start at the same close.
  expect(panel._newPrice_obj).toMatchObject({ c: bars[0].c, buy: bars[0].c, sell: bars[0].c })
})

test('the legend shows prices with the decimals of the symbol', () => {
  const obj = webChart_CreateKLineDrawObj(addPanel('main', makeBars(5)))
  // Reads the map anew at each call, so that each check sees the latest calculation.
  const values = () => webchartKLineDataMap[obj.name].current_holcData
  calcCurrentMouseItem(obj, { ...panelPointsMap.main[0], o: 100, c: 101, cha: 0.5, char: 0.005, v: 7 })
  // Only prices become text with two decimals; the ratio and the volume stay numbers.
  expect(values()).toMatchObject({ o: '100.00', c: '101.00', cha: '0.50', char: 0.005, v: 7 })
  // Without a change since the previous bar, the change since the bar's own open is shown.
  calcCurrentMouseItem(obj, { o: 100, c: 101, cha: 0 })
  // 101 - 100 gives 1.00, and 1 / 100 gives 0.01. The missing high appears as 0.00.
  expect(values()).toMatchObject({ h: '0.00', cha: '1.00', char: 0.01 })
})

test.each([
  [1_700_000_000, 1_700_000_000_000],
  [1_700_000_000_000, 1_700_000_000_000],
  [170_000_000_000, 170_000_000_000],
  [0, ''],
])('_common_getRight_timestamp converts the time %s to %s ms', (time, ms) => {
  expect(_common_getRight_timestamp(time)).toBe(ms)
})
