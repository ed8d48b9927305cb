/*
 * Checks what the crosshair paints on the cover canvas, which values the legend shows for it, and
 * how both follow live bars. Tests either call the drawing functions directly, or store a pointer
 * position in `engine` and let a tick or a redraw pick it up. Results are read from canvas pixels,
 * from spies on `fillText`, and from the arguments given to a fake indicator. Slots are counted
 * from the newest bar, which is slot 0: older bars have positive numbers, and future slots have
 * negative ones. A test that stores a pointer position resets it at its end, because `engine` is
 * shared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getValueByY } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { createNewDrawingObj } from '../objects/drawObj'
import { indexModules } from '../objects/kinds'
import { _drawObjArray, engine, indexDataMap, parentBoxInfoMap, webchartKLineDataMap } from '../state/engine'
import { msgHandlerMap, webChart_registerMsgHandler } from '../state/messages'
import type { _PanelParam } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { _drawCrossLine, draw_webchart_cross_draw_measure, webChart_clearCrossLine } from './crosshair'
import { webChart_refresh_now } from './frameLoop'
import { _draw_top_left_hocl_text, refreshLegendSoon } from './legendValues'
import { webChart_RedrawPanel } from './panelRedraw'

/**
 * Takes layout pixels, but `getImageData` reads device pixels, hence the ratio. The result is 0
 * where nothing is painted, and up to 255 elsewhere.
 */
const alphaAt = (canvas: HTMLCanvasElement, x: number, y: number) => {
  const ratio = window.devicePixelRatio
  return canvas.getContext('2d')!.getImageData(Math.round(x * ratio), Math.round(y * ratio), 1, 1).data[3]
}

function addChart() {
  const bars = makeBars(200)
  const panel = addPanel('main', bars)
  panel.parentBoxCoverCanvas = document.createElement('canvas')
  // `_displayCanvas` is null in these tests, so `clearCoverCanvas` has no size to copy. The cover
  // canvas therefore gets a size of its own and is added to the page.
  Object.assign(panel.parentBoxCoverCanvas.style, { width: '390px', height: '300px' })
  document.body.append(panel.parentBoxCoverCanvas)
  webChart_RedrawPanel(panel)
  const series = createNewDrawingObj(webChart_ToolType.KLINE, panel)
  // The legend values of the bars are stored under the name of this drawing, so the tests read
  // them from `webchartKLineDataMap.series`.
  Object.assign(series, { name: 'series', belong: 'main', draw_where: 'main' })
  _drawObjArray.push(series)
  return { panel, bars, cover: panel.parentBoxCoverCanvas }
}

/** Adds an indicator whose values are shifted five slots into the future. */
function addShiftedIndicator(panel: _PanelParam) {
  // Records the arguments that the legend passes to an indicator: the drawing, the index of a bar,
  // the slot, and the price at the crosshair.
  const calcCurrentMouseItem = vi.fn()
  indexModules.register([1998], { draw: () => {}, calcCurrentMouseItem })
  const indicator = createNewDrawingObj(1998, panel)
  Object.assign(indicator, { name: 'shifted', belong: 'main', draw_where: 'main', y_control: 'main' })
  _drawObjArray.push(indicator)
  // With a shift of 5, the value of the newest bar belongs to slot -5, which is the last slot with
  // a value.
  indexDataMap.shifted = { begin: 0, end: 10, shift: 5 }
  return { indicator, calcCurrentMouseItem }
}

beforeEach(() => {
  engine._displayCanvas = null
})
afterEach(() => {
  clearCharts()
  document.body.replaceChildren()
  delete indexDataMap.shifted
  vi.restoreAllMocks()
})

test('the crosshair has a vertical line at the centre of the slot and a horizontal one at the finger, but none over an axis', () => {
  const { panel, cover } = addChart()
  const slotX = getXValueByIdx(10, panel)
  // The finger is 2 px beside the centre of the slot, so the checks can tell whether the line
  // snaps to the centre. They read at y = 60, away from the horizontal line at 120.
  _drawCrossLine(panel, slotX + 2, 120)
  expect(alphaAt(cover, slotX, 60)).toBeGreaterThan(0)
  expect(alphaAt(cover, slotX + 2, 60)).toBe(0)
  expect(alphaAt(cover, 5, 120)).toBeGreaterThan(0)
  // The canvas is 390 px wide, so x = 388 is over the price axis. The lines of the previous call
  // must be gone as well.
  _drawCrossLine(panel, 388, 120)
  expect(alphaAt(cover, 5, 120)).toBe(0)
})

test('the legend shows the values of the bar nearest to the crosshair, or of the newest visible bar if there is no crosshair', () => {
  const { panel, bars } = addChart()
  const shownClose = () => webchartKLineDataMap.series.current_holcData?.c
  _drawCrossLine(panel, getXValueByIdx(10, panel), 120)
  expect(shownClose()).toBe(bars[10].c.toFixed(2))
  // There is no bar in a future slot, so the newest bar is used. Likewise, a slot beyond the
  // oldest bar gives the oldest one.
  _drawCrossLine(panel, getXValueByIdx(-3, panel), 120)
  expect(shownClose()).toBe(bars[0].c.toFixed(2))
  _draw_top_left_hocl_text(panel, { x: getXValueByIdx(bars.length + 3, panel), price: 7 })
  expect(shownClose()).toBe(bars[bars.length - 1].c.toFixed(2))
  // Without a crosshair, the legend starts from the first visible bar. Index 25 stands for a chart
  // that is scrolled into the past.
  panel.first_element_idx = 25
  _draw_top_left_hocl_text(panel)
  expect(shownClose()).toBe(bars[25].c.toFixed(2))
})

test('the legend shows the last value of a shifted indicator if the crosshair is hidden or beyond this value', () => {
  const { panel } = addChart()
  const { indicator, calcCurrentMouseItem } = addShiftedIndicator(panel)
  _draw_top_left_hocl_text(panel)
  // The bar index stays at 0 although the slot is -5, because no bar exists there yet. Without a
  // crosshair, there is no price.
  expect(calcCurrentMouseItem).toHaveBeenLastCalledWith(indicator, 0, -5, undefined)
  _draw_top_left_hocl_text(panel, { x: getXValueByIdx(-9, panel), price: 7 })
  // Slot -9 is beyond the last value, so it is limited to -5. The price of the crosshair is passed
  // on unchanged.
  expect(calcCurrentMouseItem).toHaveBeenLastCalledWith(indicator, 0, -5, 7)
})

test('many ticks within one frame update the legend only once', async () => {
  const { panel } = addChart()
  const update = vi.fn()
  page.webchart_update_topLeftData = update
  for (let tick = 0; tick < 20; tick++) refreshLegendSoon(panel)
  await new Promise(requestAnimationFrame)
  // The second frame gives a surplus update that was put off to the next frame the chance to run
  // and be counted.
  await new Promise(requestAnimationFrame)
  expect(update).toHaveBeenCalledTimes(1)
  delete page.webchart_update_topLeftData
})

test('after a tick, the legend shows the values of the slot under the crosshair, even if it is a future slot', async () => {
  const { panel, bars } = addChart()
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  const { indicator, calcCurrentMouseItem } = addShiftedIndicator(panel)
  const legendValues: unknown[] = []
  // Puts the crosshair on a slot, reports a tick, and stores the close in the legend and the
  // latest arguments of the indicator. The position is computed anew on each call.
  const addValuesAfterTick = async (slot: number) => {
    const offsetX = getXValueByIdx(slot, panel)
    const position = { clientX: offsetX, clientY: 120, offsetX, offsetY: 120 }
    Object.assign(engine, { showCrossLine: true, webchartContainerAreaMouseMove_event: position })
    refreshLegendSoon(panel)
    await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    legendValues.push([webchartKLineDataMap.series.current_holcData?.c, calcCurrentMouseItem.mock.lastCall])
  }
  await addValuesAfterTick(10)
  await addValuesAfterTick(-3)
  // The chart uses this same array, so adding a bar at the front moves every older bar up by one
  // index. Slot 0 is now the new bar with the close 123.
  bars.unshift({ ...bars[0], t: bars[0].te, te: bars[0].te + 3_600_000, c: 123 })
  await addValuesAfterTick(0)
  const price = Number(getValueByY(120, panel))
  // These indices are read after the new bar was added. The bar that was under the crosshair at
  // slot 10 is therefore `bars[11]` here, and the former newest bar is `bars[1]`.
  expect(legendValues).toEqual([
    [bars[11].c.toFixed(2), [indicator, 10, 10, price]],
    [bars[1].c.toFixed(2), [indicator, 0, -3, price]],
    ['123.00', [indicator, 0, 0, price]],
  ])
  Object.assign(engine, { showCrossLine: false, webchartContainerAreaMouseMove_event: null })
})

test("the crosshair shows a new price when a tick changes the price scale, and isn't repainted without a change", () => {
  const { panel, bars, cover } = addChart()
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  const fillText = vi.spyOn(cover.getContext('2d')!, 'fillText')
  const position = { clientX: 100, clientY: 120, offsetX: 100, offsetY: 120 }
  Object.assign(engine, { showCrossLine: true, webchartContainerAreaMouseMove_event: position })
  _drawCrossLine(panel, 100, 120)
  // The price is painted after the time, so the last call has the text of the price.
  const oldPrice = fillText.mock.lastCall?.[0]
  // A high of 200 stretches the price scale, so the same height on the screen now stands for
  // another price, although the finger hasn't moved.
  bars[0] = { ...bars[0], h: 200, c: 200 }
  webChart_refresh_now(panel)
  expect(fillText.mock.lastCall?.[0]).toBe(getValueByY(120, panel))
  expect(fillText.mock.lastCall?.[0]).not.toBe(oldPrice)
  fillText.mockClear()
  webChart_refresh_now(panel)
  // Nothing has changed since the last redraw, so the cover canvas must be left as it is.
  expect(fillText).not.toHaveBeenCalled()
  Object.assign(engine, { showCrossLine: false, webchartContainerAreaMouseMove_event: null })
})

test('the crosshair on a future slot shows a later time when a new bar is added', () => {
  const { panel, bars, cover } = addChart()
  // The new bar doesn't change the price scale.
  for (const bar of bars) Object.assign(bar, { o: 100, h: 110, l: 90, c: 100 })
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  // The array holds the times of the five newest bars, oldest first. The later `shift` therefore
  // removes the oldest of them.
  panel.x_stand_array = Array.from({ length: 5 }, (_, i) => ({ s: bars[i].t, e: bars[i].te })).reverse()
  const fillText = vi.spyOn(cover.getContext('2d')!, 'fillText')
  const offsetX = getXValueByIdx(-3, panel)
  const position = { clientX: offsetX, clientY: 120, offsetX, offsetY: 120 }
  Object.assign(engine, { showCrossLine: true, webchartContainerAreaMouseMove_event: position })
  webChart_refresh_now(panel)
  // The first text painted on the cover canvas is the time.
  const [[timeBefore]] = fillText.mock.calls
  fillText.mockClear()
  // The crosshair stays at the same x and thus on slot -3, but this slot is now counted from a
  // newer bar, so its time is later.
  bars.unshift({ ...bars[0], t: bars[0].te, te: bars[0].te + 3_600_000 })
  panel.x_stand_array.shift()
  webChart_refresh_now(panel)
  // Exactly two texts are expected, a new time and then the price. The price scale is unchanged,
  // so the new time alone must cause this repaint.
  expect(fillText.mock.calls.map(([text]) => text)).toEqual([
    expect.not.stringContaining(timeBefore),
    expect.anything(),
  ])
  Object.assign(engine, { showCrossLine: false, webchartContainerAreaMouseMove_event: null })
})

test('a measurement shows the change in price and percent and the number of bars between its two crosshairs', () => {
  const { panel, cover } = addChart()
  const fillText = vi.spyOn(cover.getContext('2d')!, 'fillText')
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  draw_webchart_cross_draw_measure(200, 100)
  // Without a stored start point there is nothing to measure, so no text may be painted.
  expect(fillText).not.toHaveBeenCalled()
  // The start is 60 px below the end and 100 px to its left. The price thus rises from start to
  // end, and both changes have a plus sign.
  const start = { startDisplayX: 100, startDisplayY: 160, startClientX: 100, startClientY: 160, panelName: 'main' }
  engine.webchart_cross_draw_measure_startInfo = start
  draw_webchart_cross_draw_measure(200, 100)
  // The distance in px is converted to whole slots. With slots of 8 px, for example, 100 px would
  // be 12.5 slots, shown as 13 bars.
  const bars = Math.round(100 / panel.wItem)
  expect(fillText.mock.lastCall?.[0]).toMatch(new RegExp(`^\\+\\d+\\.\\d\\d , \\+\\d+\\.\\d\\d% \\(${bars}bars\\)$`))
  engine.webchart_cross_draw_measure_startInfo = null
})

test('hiding the crosshair clears the cover canvas and sends a message to the page', () => {
  const { panel, cover } = addChart()
  const onMessage = vi.fn()
  webChart_registerMsgHandler('test', onMessage)
  engine.showCrossLine = true
  _drawCrossLine(panel, 100, 120)
  webChart_clearCrossLine(panel)
  // This point was on the horizontal line at y = 120, so an empty pixel shows that the line was
  // erased.
  expect(alphaAt(cover, 5, 120)).toBe(0)
  expect([engine.showCrossLine, engine.webchartContainerAreaMouseMove_event]).toEqual([false, null])
  expect(onMessage).toHaveBeenCalledWith(webChart_msgType.TOGGLE_MOUSE_CROSS, false)
  // Handlers are stored by name in a map that outlives the test, so this one is removed by hand.
  msgHandlerMap.delete('test')
})
