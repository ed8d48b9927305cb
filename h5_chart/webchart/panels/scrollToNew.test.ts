/*
 * Checks when the to-newest button scrolls a chart, judged by the offset left after one call. The
 * registered handler plays the page and answers with `isLoaded`, which a case must set before the
 * call.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { engine } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ScrollToNewKLine } from './scrollToNew'

let isLoaded: true | undefined

beforeEach(() => {
  webChart_registerMsgHandler('chartDetail', (type) => (type === webChart_msgType.SCROLL_TO_NEW ? isLoaded : undefined))
})
afterEach(() => {
  clearCharts()
  webChart_registerMsgHandler('chartDetail')
  engine.is_mouse_draging = false
})

// Only an answer of exactly `true` permits the scroll, but a replay never asks. From 900, the
// target is -40 minus half a bar, so -43.7 means bars 7.4 px wide.
test.each([
  { effect: 'scrolls if the newest bars are loaded', loaded: true as const, xOffset: -43.7 },
  { effect: 'doesn’t scroll while the page loads the newest bars', loaded: undefined, xOffset: 900 },
  { effect: 'scrolls in a replay', loaded: undefined, isReplay: true, xOffset: -43.7 },
  { effect: 'does nothing during a drag', loaded: true as const, isDragging: true, xOffset: 900 },
])('the to-newest button $effect', ({ loaded, isReplay = false, isDragging = false, xOffset }) => {
  const panel = addPanel('p', makeBars(500), { xOffset: 900, isReplay })
  isLoaded = loaded
  engine.is_mouse_draging = isDragging
  webChart_ScrollToNewKLine('p')
  expect(panel.xOffset).toBeCloseTo(xOffset, 9)
})
