/** Tests the event markers with the real worker. */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { kLineEventMap } from '../objects/kLineEvents'
import { engine, indexDataMap, panelPointsMap, parentBoxInfoMap } from '../state/engine'
import { msgHandlerMap, webChart_registerMsgHandler } from '../state/messages'
import type { _PanelParam, DrawObj } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { indexNewDataType, kLineEventType, type MsgType, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { k_line_event } from './k_line_event'
import type { KLineEventMark } from './shared/eventMarks'

const { FINANCE, SHARE_BONUS, DISSOLVE, REPORT, NOTICE } = kLineEventType
const hour = 3_600_000
let panel: _PanelParam
let layer: DrawObj
let sent: [MsgType, unknown][]

/**
 * This stays undefined after `calc` until the worker has answered, because each calculation starts
 * a new record without an array. With no events, `calc` sets an empty array at once.
 */
const marks = (): KLineEventMark[] => indexDataMap[layer.name].array
/**
 * Joins the letters in the order of the array, so the expected strings also check the order of a
 * bar's markers. Negative indices are slots in the future.
 */
const letters = (idx: number) =>
  marks()
    .filter((mark) => mark.idx === idx)
    .map(({ type }) => k_line_event.flag[type])
    .join('')

async function calculate(): Promise<void> {
  k_line_event.calc?.(layer, 0, 390)
  await expect.poll(marks).toBeDefined()
}

function paint(): void {
  k_line_event.draw(panel.offscreenCanvas.getContext('2d')!, panel, layer, -5, 60)
}

beforeEach(() => {
  // There is a weekend between the bars 2 and 3.
  const bars = makeBars(50).map((bar, k) => (k < 3 ? bar : { ...bar, t: bar.t - 48 * hour, te: bar.te - 48 * hour }))
  panel = addPanel('main', bars)
  const [{ t }] = bars
  // Slot k begins k hours after the newest bar. The array must reach past slot 240, from which
  // `calcNewData` takes markers when a bar is added.
  panel.x_stand_array = Array.from({ length: 300 }, (_, k) => ({ s: t + k * hour, e: t + (k + 1) * hour }))
  layer = Object.assign(createNewDrawingObj(T.KLINE_EVENT, panel), {
    name: 'layer',
    belong: 'main',
    draw_where: 'main',
  })
  const event = (type: KLineEventMark['type'], time: number, ...subType: number[]) => ({ type, time, subType })
  // Bar 1 gets five types, with a notice in its last millisecond. The events 20 hours before bar 2
  // fall into the weekend. The last event comes two hours after the newest bar opens, so its index
  // is -2.
  kLineEventMap.main = [
    event(NOTICE, bars[1].t, 1),
    event(REPORT, bars[1].t),
    event(DISSOLVE, bars[1].t),
    event(NOTICE, bars[1].t + 5, 2),
    event(SHARE_BONUS, bars[1].t),
    event(FINANCE, bars[1].t),
    event(NOTICE, bars[1].te - 1, 1, 3),
    event(FINANCE, bars[2].t - 20 * hour),
    event(SHARE_BONUS, bars[2].t - 20 * hour),
    event(FINANCE, bars[0].te + hour),
  ]
  sent = []
  webChart_registerMsgHandler('test', (type, data) => sent.push([type, data]))
})
// The interaction record is shared by all charts, so an open marker would otherwise reach into the
// next test.
afterEach(() => {
  clearCharts()
  msgHandlerMap.delete('test')
  delete kLineEventMap.main
  engine.webChart_ReplayMode = 0
  Object.assign(k_line_event, { hoverObj: null, selectObj: null, closeObj: null })
})

test('events are stacked at their bar, and company events of a weekend belong to the bar after it', async () => {
  await calculate()
  // The weekend's finance event gets no marker, so bar 2 shows only D. The three notices of bar 1
  // share one N, which collects their subtypes.
  expect([-2, 0, 1, 2, 3].map(letters)).toEqual(['C', '', 'CDESN', 'D', ''])
  expect(marks().find(({ type }) => type === NOTICE)?.subType).toEqual([1, 2, 3])

  const newest = panelPointsMap.main[0]
  panelPointsMap.main.unshift({ ...newest, t: newest.te, te: newest.te + hour })
  // The new bar takes index 0, so each marker moves up by one: -2 becomes -1, and 1 becomes 2.
  k_line_event.calcNewData?.(layer, indexNewDataType.ADD, { point: panelPointsMap.main[0] })
  expect([-1, 2, 3].map(letters)).toEqual(['C', 'CDESN', 'D'])
})

test.each([
  [1, 'CDES'],
  [2, 'C'],
])('replay mode %i hides future events and some types of events', async (mode, expected) => {
  // The mode must be set first, because `calc` copies it into the request.
  engine.webChart_ReplayMode = mode
  await calculate()
  expect([letters(-2), letters(1)]).toEqual(['', expected])
})

test('markers that arrive after a new bar are placed at the right bars, and a late response never brings back removed markers', async () => {
  k_line_event.calc?.(layer, 0, 390)
  // No answer can arrive between these two synchronous calls. The bar is therefore only counted,
  // and `applyMarks` later adds 1 to each index, which takes bar 1 to 2.
  k_line_event.calcNewData?.(layer, indexNewDataType.ADD, { point: panelPointsMap.main[0] })
  await expect.poll(marks).toBeDefined()
  expect(letters(2)).toBe('CDESN')

  k_line_event.calc?.(layer, 0, 390)
  kLineEventMap.main = []
  k_line_event.calc?.(layer, 0, 390)
  // Gives the worker time to answer the request made before the events were removed. Its
  // calculation number is outdated by then, so the answer must be dropped.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(marks()).toEqual([])
})

test('a tap opens an event, and the next tap on it only closes it', async () => {
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  await calculate()
  paint()
  const [{ x, y }] = layer.assistSelect as { x: number; y: number }[]
  // Repeats the calls of a real tap. `close` must run before `click`, because it records in
  // `closeObj` which marker `click` has to leave closed. Emptying `sent` gives each tap its own
  // messages.
  const tap = () => {
    const isHit = k_line_event.isMouseIn?.(x + 7, y, layer, panel)
    k_line_event.close?.(panel, isHit ? layer : undefined, x + 7, y)
    k_line_event.click?.(x + 7, y, layer, panel)
    return sent.splice(0).map(([type]) => type)
  }
  const { SHOW_EVENT_DIALOG, HIDE_EVENT_DIALOG } = webChart_msgType
  expect([tap(), tap(), tap()]).toEqual([[SHOW_EVENT_DIALOG], [HIDE_EVENT_DIALOG], [SHOW_EVENT_DIALOG]])
  // Without a touch, `close` still hides the dialog that the third tap opened. The point 9 px to
  // the left lies outside the marker's radius of 8.
  k_line_event.close?.()
  expect([sent[0][0], k_line_event.isMouseIn?.(x - 9, y, layer, panel)]).toEqual([HIDE_EVENT_DIALOG, false])
})
