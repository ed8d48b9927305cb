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

const pixelAt = (canvas: HTMLCanvasElement, x: number, y: number) => {
  const ratio = window.devicePixelRatio
  return canvas.getContext('2d')!.getImageData(Math.round(x * ratio), Math.round(y * ratio), 1, 1).data[3]
}

function chart() {
  const bars = makeBars(200)
  const panel = addPanel('main', bars)
  panel.parentBoxCoverCanvas = document.createElement('canvas')
  Object.assign(panel.parentBoxCoverCanvas.style, { width: '390px', height: '300px' })
  document.body.append(panel.parentBoxCoverCanvas)
  webChart_RedrawPanel(panel)
  const series = createNewDrawingObj(webChart_ToolType.KLINE, panel)
  Object.assign(series, { name: 'series', belong: 'main', draw_where: 'main' })
  _drawObjArray.push(series)
  return { panel, bars, cover: panel.parentBoxCoverCanvas }
}

/** An indicator whose values stand five slots in the future. */
function addShifted(panel: _PanelParam) {
  const calcCurrentMouseItem = vi.fn()
  indexModules.register([1998], { draw: () => {}, calcCurrentMouseItem })
  const indicator = createNewDrawingObj(1998, panel)
  Object.assign(indicator, { name: 'shifted', belong: 'main', draw_where: 'main', y_control: 'main' })
  _drawObjArray.push(indicator)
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

test('the vertical line stands on the slot, the other one at the finger, and both go away over an axis', () => {
  const { panel, cover } = chart()
  const slot = getXValueByIdx(10, panel)
  _drawCrossLine(panel, slot + 2, 120)
  expect(pixelAt(cover, slot, 60)).toBeGreaterThan(0)
  expect(pixelAt(cover, slot + 2, 60)).toBe(0)
  expect(pixelAt(cover, 5, 120)).toBeGreaterThan(0)
  _drawCrossLine(panel, 388, 120)
  expect(pixelAt(cover, 5, 120)).toBe(0)
})

test('the legend shows the bar under the crosshair, beyond the series the nearest one, and at rest the newest visible one', () => {
  const { panel, bars } = chart()
  const shown = () => webchartKLineDataMap.series.current_holcData?.c
  _drawCrossLine(panel, getXValueByIdx(10, panel), 120)
  expect(shown()).toBe(bars[10].c.toFixed(2))
  _drawCrossLine(panel, getXValueByIdx(-3, panel), 120)
  expect(shown()).toBe(bars[0].c.toFixed(2))
  _draw_top_left_hocl_text(panel, { x: getXValueByIdx(bars.length + 3, panel), price: 7 })
  expect(shown()).toBe(bars[bars.length - 1].c.toFixed(2))
  panel.first_element_idx = 25
  _draw_top_left_hocl_text(panel)
  expect(shown()).toBe(bars[25].c.toFixed(2))
})

test('an indicator is asked for the slot at which its shifted series is drawn', () => {
  const { panel } = chart()
  const { indicator, calcCurrentMouseItem } = addShifted(panel)
  _draw_top_left_hocl_text(panel)
  expect(calcCurrentMouseItem).toHaveBeenLastCalledWith(indicator, 0, -5, undefined)
  _draw_top_left_hocl_text(panel, { x: getXValueByIdx(-9, panel), price: 7 })
  expect(calcCurrentMouseItem).toHaveBeenLastCalledWith(indicator, 0, -5, 7)
})

test('many ticks of one frame refresh the legend once', async () => {
  const { panel } = chart()
  const update = vi.fn()
  page.webchart_update_topLeftData = update
  for (let tick = 0; tick < 20; tick++) refreshLegendSoon(panel)
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  expect(update).toHaveBeenCalledTimes(1)
  delete page.webchart_update_topLeftData
})

test('under a crosshair that stays, a tick brings the values of its slot, in the future too', async () => {
  const { panel, bars } = chart()
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  const { indicator, calcCurrentMouseItem } = addShifted(panel)
  const shown: unknown[] = []
  const showAfterTick = async (slot: number) => {
    const offsetX = getXValueByIdx(slot, panel)
    const place = { clientX: offsetX, clientY: 120, offsetX, offsetY: 120 }
    Object.assign(engine, { showCrossLine: true, webchartContainerAreaMouseMove_event: place })
    refreshLegendSoon(panel)
    await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    shown.push([webchartKLineDataMap.series.current_holcData?.c, calcCurrentMouseItem.mock.lastCall])
  }
  await showAfterTick(10)
  await showAfterTick(-3)
  bars.unshift({ ...bars[0], t: bars[0].te, te: bars[0].te + 3_600_000, c: 123 })
  await showAfterTick(0)
  const price = Number(getValueByY(120, panel))
  expect(shown).toEqual([
    [bars[11].c.toFixed(2), [indicator, 10, 10, price]],
    [bars[1].c.toFixed(2), [indicator, 0, -3, price]],
    ['123.00', [indicator, 0, 0, price]],
  ])
  Object.assign(engine, { showCrossLine: false, webchartContainerAreaMouseMove_event: null })
})

test('a crosshair that stays tells the price at its height also after a tick has stretched the scale', () => {
  const { panel, bars, cover } = chart()
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  const written = vi.spyOn(cover.getContext('2d')!, 'fillText')
  const place = { clientX: 100, clientY: 120, offsetX: 100, offsetY: 120 }
  Object.assign(engine, { showCrossLine: true, webchartContainerAreaMouseMove_event: place })
  _drawCrossLine(panel, 100, 120)
  const before = written.mock.lastCall?.[0]
  bars[0] = { ...bars[0], h: 200, c: 200 }
  webChart_refresh_now(panel)
  expect(written.mock.lastCall?.[0]).toBe(getValueByY(120, panel))
  expect(written.mock.lastCall?.[0]).not.toBe(before)
  written.mockClear()
  webChart_refresh_now(panel)
  expect(written).not.toHaveBeenCalled()
  Object.assign(engine, { showCrossLine: false, webchartContainerAreaMouseMove_event: null })
})

test('the crosshair measures from where it started to where it is', () => {
  const { panel, cover } = chart()
  const written = vi.spyOn(cover.getContext('2d')!, 'fillText')
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  draw_webchart_cross_draw_measure(200, 100)
  expect(written).not.toHaveBeenCalled()
  const start = { startDisplayX: 100, startDisplayY: 160, startClientX: 100, startClientY: 160, panelName: 'main' }
  engine.webchart_cross_draw_measure_startInfo = start
  draw_webchart_cross_draw_measure(200, 100)
  const bars = Math.round(100 / panel.wItem)
  expect(written.mock.lastCall?.[0]).toMatch(new RegExp(`^\\+\\d+\\.\\d\\d , \\+\\d+\\.\\d\\d% \\(${bars}bars\\)$`))
  engine.webchart_cross_draw_measure_startInfo = null
})

test('hiding the crosshair empties the cover and tells the app', () => {
  const { panel, cover } = chart()
  const handler = vi.fn()
  webChart_registerMsgHandler('test', handler)
  engine.showCrossLine = true
  _drawCrossLine(panel, 100, 120)
  webChart_clearCrossLine(panel)
  expect(pixelAt(cover, 5, 120)).toBe(0)
  expect([engine.showCrossLine, engine.webchartContainerAreaMouseMove_event]).toEqual([false, null])
  expect(handler).toHaveBeenCalledWith(webChart_msgType.TOGGLE_MOUSE_CROSS, false)
  msgHandlerMap.delete('test')
})
