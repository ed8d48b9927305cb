/*
 * Tests the moving average through its whole path: computing values from bars, live updates,
 * painting, hit testing and the legend. Each test builds a chart with `chartWith`, which stores
 * the indicator in the shared engine state, and then calls the module's own methods. Tests that
 * look at the screen must redraw the panel first. Bars and values are newest first, so index 0 is
 * the newest one.
 */
import { afterEach, expect, test } from 'vitest'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { createIndicator } from '../panels/addIndicator'
import { webchart_calcCurrentMouseItemValue } from '../render/legendValues'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, indexDataMap, panelPointsMap } from '../state/engine'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { indexNewDataType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { index_trend_ma } from './trend_ma'

const { UPDATE, ADD } = indexNewDataType

/**
 * Builds a panel with one calculated indicator. The settings must be in place before `calc` runs,
 * because the values depend on them. Names that the indicator has no option for are ignored.
 */
function chartWith(type: number, barCount: number, settings: Record<string, number> = {}) {
  const panel = addPaintedPanel('main', makeBars(barCount))
  const obj = Object.assign(createIndicator(type), { belong: 'main', draw_where: 'main', y_control: 'main' })
  for (const option of obj.strandOption.option) if (option.name in settings) option.value = settings[option.name]
  _drawObjArray.push(obj)
  index_trend_ma.calc?.(obj, 0, 390)
  // `data` is a function, so that each call reads the current entry of the map, even if an update
  // has replaced it.
  return { panel, obj, bars: panelPointsMap.main, data: () => indexDataMap[obj.name] }
}

// Every test uses the panel name `main` in the same engine state, so leftovers would reach the
// next test.
afterEach(() => {
  clearCharts()
  document.body.replaceChildren()
})

test('a smoothed average has no value with fewer bars than its period, and one value with as many', () => {
  const { data } = chartWith(T.INDEX_TREND_SMMA, 9)
  expect(data()).toEqual({ _top_left_TextArr: [{ text: 'MA(10, SMMA)', color: '' }] })
  clearCharts()
  const { obj, bars, data: full } = chartWith(T.INDEX_TREND_SMMA, 10)
  // With ten bars, the only average has no older one to continue from. After the newest close
  // changes, it must therefore still be the plain mean of all ten closes.
  bars[0] = { ...bars[0], c: 200 }
  index_trend_ma.calcNewData?.(obj, UPDATE, { point: bars[0] })
  expect(full().array[0]).toBeCloseTo(bars.reduce((total, { c }) => total + c, 0) / 10)
})

test('an average that was computed only for older bars keeps its values when a bar is added', () => {
  const { obj, data } = chartWith(T.INDEX_TREND_MA, 60)
  // Pretends that the values cover only the bars 5 to 40. A new bar moves every older bar up by
  // one index, so the same values then belong to 6 to 41.
  Object.assign(data(), { begin: 5, end: 40 })
  const previousValues = [...data().array]
  index_trend_ma.calcNewData?.(obj, UPDATE, { point: makeBars(1)[0] })
  index_trend_ma.calcNewData?.(obj, ADD, { point: makeBars(1)[0] })
  expect([data().begin, data().end, data().array]).toEqual([6, 41, previousValues])
})

test('a shifted moving average is painted and can be tapped at its new slots, and the legend shows its values for these slots', () => {
  const { panel, obj, data } = chartWith(T.INDEX_TREND_MA, 100, { shift: 3 })
  webChart_RedrawPanel(panel)
  const [newest] = data().array
  // A shift of 3 moves the value of bar 0 to slot -3, three slots beyond the newest bar.
  const position = { x: getXValueByIdx(-3, panel), y: getYaxisValue(newest, panel) }
  const pixel = panel.offscreenCanvas
    .getContext('2d')!
    .getImageData((position.x - 1) * devicePixelRatio, 0, 1, panel.offscreenCanvas.height).data
  // Each pixel has four bytes, with red first and blue third. The limits leave room for blended
  // edges of the line colour #2864ff. The results are rows in device pixels, hence the division
  // below.
  const blue = Array.from({ length: pixel.length / 4 }, (_, y) => y).filter(
    (y) => pixel[4 * y + 2] > 180 && pixel[4 * y] < 120,
  )
  expect(blue.some((y) => Math.abs(y / devicePixelRatio - position.y) < 4)).toBe(true)
  expect(index_trend_ma.isMouseIn?.(position.x, position.y, obj, panel)).toBe(true)
  expect(index_trend_ma.isMouseIn?.(position.x, position.y + 30, obj, panel)).toBe(false)
  const oldest = panel.last_element_idx
  // At the left edge, the shifted line shows the value of a bar three places older than the slot.
  const atLeftEdge = [getXValueByIdx(oldest, panel), getYaxisValue(data().array[oldest + 3], panel)] as const
  expect(index_trend_ma.isMouseIn?.(...atLeftEdge, obj, panel)).toBe(true)

  webchart_calcCurrentMouseItemValue(obj, -3, {})
  expect(data()._top_left_TextArr).toEqual([
    { text: 'MA(10, SMA)', color: '' },
    { text: newest.toFixed(3), color: '#2864ff' },
  ])
})

test('a line can still be hit after the price scale was stretched', () => {
  const { panel, obj, data } = chartWith(T.INDEX_TREND_MA, 100)
  // Works out the position anew on each call, so that it follows the current price scale.
  const isHit = () =>
    index_trend_ma.isMouseIn?.(getXValueByIdx(8, panel), getYaxisValue(data().array[8], panel), obj, panel)
  webChart_RedrawPanel(panel)
  expect(isHit()).toBe(true)
  const { first_element_idx, last_element_idx } = panel
  panel._y_scale_ratio = 3
  webChart_RedrawPanel(panel)
  // The visible bars must stay the same, so that only the vertical stretch can affect the second
  // hit.
  expect([panel.first_element_idx, panel.last_element_idx]).toEqual([first_element_idx, last_element_idx])
  expect(isHit()).toBe(true)
})
