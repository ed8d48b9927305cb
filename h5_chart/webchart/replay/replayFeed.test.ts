import { afterEach, beforeEach, expect, test } from 'vitest'
import { getXValueByIdx, webChart_SetMainPanelXOffset } from '../axes/viewport'
import { createNewDrawingObj } from '../objects/drawObj'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, engine, panelPointsMap } from '../state/engine'
import type { _PanelParam, KLinePoint } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  panelPointsReviewMap,
  webChart_replayAddOnePoint,
  webChart_setPanelReviewPoints,
  webChart_setReplayMode,
} from './replayFeed'

const HOUR = 3_600_000
let panel: _PanelParam
let coming: KLinePoint[]

beforeEach(() => {
  const bars = makeBars(210)
  coming = bars.splice(0, 10).reverse()
  panel = addPaintedPanel('replay', bars, { isReplay: true, stock: { symbolId: 'S' } })
  panel.x_stand_array = Array.from({ length: 2000 }, (_, i) => {
    const s = bars[0].t + i * HOUR
    return { s, e: s + HOUR }
  })
  webChart_RedrawPanel(panel)
})
afterEach(() => {
  panel.offscreenCanvas.remove()
  clearCharts()
  engine._parentDiv = null
})

const play = (bar: KLinePoint) => webChart_replayAddOnePoint('replay', bar, { sell: bar.c + 1, buy: bar.c })
const placeOf = (bar: KLinePoint) => getXValueByIdx(panelPointsMap.replay.indexOf(bar), panel)

test('a replayed bar becomes the newest one, with its prices and the time slot that it fills', () => {
  const before = placeOf(panelPointsMap.replay[0])
  play(coming[0])
  // The next bar comes after a gap of two hours.
  play(coming[3])
  expect(panelPointsMap.replay.slice(0, 2)).toEqual([coming[3], coming[0]])
  expect(placeOf(coming[3])).toBe(before)
  expect(panel.x_stand_array[0]).toEqual({ s: coming[3].t, e: coming[3].te })
  expect(panel._newPrice_obj).toMatchObject({ c: coming[3].c, buy: coming[3].c, sell: coming[3].c + 1 })
})

test('who looks at older bars keeps them in view, and a brush stroke stays on its bars', () => {
  const stroke = createNewDrawingObj(webChart_ToolType.FREE_LINE_DRAWING, panel)
  stroke.points = [{ x: 0, y: 0, xIdx: 30, yPrice: '100' }]
  _drawObjArray.push(stroke)
  webChart_SetMainPanelXOffset(panel, 20 * panel.wItem)
  webChart_RedrawPanel(panel)
  const bar = panelPointsMap.replay[30]
  const before = placeOf(bar)
  for (const next of coming) play(next)
  expect(placeOf(bar)).toBeCloseTo(before)
  expect(stroke.points[0].xIdx).toBe(panelPointsMap.replay.indexOf(bar))
})

test('the page knows whether a replay runs', () => {
  engine._parentDiv = document.createElement('div')
  const isMarked = [2, 1, 0].map((mode) => {
    webChart_setReplayMode(mode)
    return engine._parentDiv?.className
  })
  expect(isMarked).toEqual(['replay', 'replay', ''])
})

test('bars that a replay holds back are kept in order until they are dropped', () => {
  const [oldest, middle, newest] = coming
  webChart_setPanelReviewPoints({ name: 'replay', list: [oldest] })
  expect(webChart_setPanelReviewPoints({ name: 'replay', list: [newest, middle] })).toEqual([newest, middle, oldest])
  expect(webChart_setPanelReviewPoints({ name: 'replay' })).toHaveLength(3)
  expect(webChart_setPanelReviewPoints({ name: 'replay', idDelete: true })).toEqual([])
  expect(webChart_setPanelReviewPoints({ list: [newest] })).toEqual([])
  delete panelPointsReviewMap.replay
})
