/*
 * Feeds bars into a replay panel and checks what must follow: the bar list, the last price, the
 * time slots, the scroll position and the points of drawings. Bar lists are newest first, so each
 * added bar takes index 0 and moves the older ones up by one. Further tests cover the replay
 * mode's CSS class and the separate store of bars that a host keeps.
 */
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
let nextBars: KLinePoint[]

beforeEach(() => {
  const bars = makeBars(210)
  // Takes the ten newest of the 210 bars out of the list and turns them round, so that
  // `nextBars[0]` directly follows the newest bar left on the panel.
  nextBars = bars.splice(0, 10).reverse()
  panel = addPaintedPanel('replay', bars, { isReplay: true, stock: { symbolId: 'S' } })
  // The first slot must be that of the newest bar on the panel, because adding a bar drops slots
  // from the front.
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

const addBar = (bar: KLinePoint) => webChart_replayAddOnePoint('replay', bar, { sell: bar.c + 1, buy: bar.c })
/**
 * `indexOf` compares by identity, so this needs the very object that is in the list, not a copy.
 */
const xOf = (bar: KLinePoint) => getXValueByIdx(panelPointsMap.replay.indexOf(bar), panel)

test('a replay bar becomes the newest bar, and sets the last price and the first time slot', () => {
  const newestX = xOf(panelPointsMap.replay[0])
  addBar(nextBars[0])
  // The next bar comes after a gap of two hours.
  addBar(nextBars[3])
  expect(panelPointsMap.replay.slice(0, 2)).toEqual([nextBars[3], nextBars[0]])
  expect(xOf(nextBars[3])).toBe(newestX)
  expect(panel.x_stand_array[0]).toEqual({ s: nextBars[3].t, e: nextBars[3].te })
  expect(panel._newPrice_obj).toMatchObject({
    c: nextBars[3].c,
    buy: nextBars[3].c,
    sell: nextBars[3].c + 1,
  })
})

test('a new replay bar moves neither visible older bars nor the brush strokes on them', () => {
  const stroke = createNewDrawingObj(webChart_ToolType.FREE_LINE_DRAWING, panel)
  stroke.points = [{ x: 0, y: 0, xIdx: 30, yPrice: '100' }]
  _drawObjArray.push(stroke)
  // Scrolls back first, so that older bars are in view and have a position to keep.
  webChart_SetMainPanelXOffset(panel, 20 * panel.wItem)
  webChart_RedrawPanel(panel)
  const bar = panelPointsMap.replay[30]
  const previousX = xOf(bar)
  for (const newBar of nextBars) addBar(newBar)
  expect(xOf(bar)).toBeCloseTo(previousX)
  // Ten bars were added in front, so both the bar and the stroke's point go from index 30 to 40.
  expect(stroke.points[0].xIdx).toBe(panelPointsMap.replay.indexOf(bar))
})

test('the chart container has the class "replay" during a replay', () => {
  engine._parentDiv = document.createElement('div')
  // Going from 2 to 1 must keep the class; a plain toggle would remove it.
  const classNames = [2, 1, 0].map((mode) => {
    webChart_setReplayMode(mode)
    return engine._parentDiv?.className
  })
  expect(classNames).toEqual(['replay', 'replay', ''])
})

test('webChart_setPanelReviewPoints stores or deletes bars for a host, and returns all stored ones, newest first', () => {
  const [oldest, middle, newest] = nextBars
  webChart_setPanelReviewPoints({ name: 'replay', list: [oldest] })
  expect(webChart_setPanelReviewPoints({ name: 'replay', list: [newest, middle] })).toEqual([newest, middle, oldest])
  expect(webChart_setPanelReviewPoints({ name: 'replay' })).toHaveLength(3)
  expect(webChart_setPanelReviewPoints({ name: 'replay', idDelete: true })).toEqual([])
  expect(webChart_setPanelReviewPoints({ list: [newest] })).toEqual([])
  // The store is a module-level map, so the entry would otherwise outlast this test.
  delete panelPointsReviewMap.replay
})
