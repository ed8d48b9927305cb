/*
 * Checks the flashing marker by reading pixels of the cover canvas while fake timers move the
 * clock. `addChart` sets up one chart, and returns helpers that start a jump and tell whether a
 * bar is marked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getXValueByIdx } from '../axes/viewport'
import { parentBoxInfoMap } from '../state/engine'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { page } from '../vocabulary/page'
import { webchart_kLineJump_flash as flash } from './jumpFlash'
import { webChart_RedrawPanel } from './panelRedraw'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  clearCharts()
  document.body.replaceChildren()
})

function addChart() {
  const bars = makeBars(200)
  const panel = addPanel('main', bars)
  const cover = document.createElement('canvas')
  Object.assign(cover.style, { width: '390px', height: '300px' })
  document.body.append(cover)
  panel.parentBoxCoverCanvas = cover
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  webChart_RedrawPanel(panel)
  const isMarked = (index: number) => {
    // Bar positions are in CSS px, but `getImageData` takes device pixels. An alpha above 0 means
    // that something is painted there.
    const x = Math.round(getXValueByIdx(index, panel) * devicePixelRatio)
    return cover.getContext('2d')!.getImageData(x, 100, 1, 1).data[3] > 0
  }
  const jumpTo = (time: number) => {
    page._current_is_kLineJump_time = time
    flash.render('main')
  }
  return { panel, bars, isMarked, jumpTo }
}

test('after a jump to a bar, a marker at this bar flashes three times, and a second jump removes the first marker', () => {
  const { bars, isMarked, jumpTo } = addChart()
  jumpTo(bars[9].t)
  vi.advanceTimersByTime(600)
  expect(isMarked(9)).toBe(true)
  jumpTo(bars[4].t + 60_000)
  vi.advanceTimersByTime(510)
  const visibleStates: boolean[] = []
  // Counted from the start of the first flash, the samples are at 10, 410, 810 ms and so on. The
  // flashes last from 0 to 500, 800 to 1300 and 1600 to 2100 ms, so the sample at 2410 ms is the
  // first without a marker.
  for (let ms = 0; ms < 3200; ms += 400) {
    visibleStates.push(isMarked(4))
    expect(isMarked(9)).toBe(false)
    vi.advanceTimersByTime(400)
  }
  // Each flash is visible for 500 ms and hidden for 300 ms.
  expect(visibleStates).toEqual([true, true, true, true, true, true, false, false])
  expect(vi.getTimerCount()).toBe(0)
})

test('a jump to a time before the visible range marks the oldest visible bar, and the marker scrolls with the chart', () => {
  const { panel, bars, isMarked, jumpTo } = addChart()
  jumpTo(bars[199].t)
  vi.advanceTimersByTime(510)
  // The first flash began 10 ms ago, so `update` repaints the marker. Each repaint limits the time
  // to the visible range again.
  panel.xOffset += 3 * panel.wItem
  flash.update(panel)
  expect(isMarked(panel.last_element_idx)).toBe(true)
})
