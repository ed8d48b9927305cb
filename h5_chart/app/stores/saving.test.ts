/*
 * Checks when edits of the current chart reach the device's storage, and what is stored then.
 * `beforeEach` puts one drawing on the panel `main`. The tests change its width, move the fake
 * clock or call `saveNow`, and mostly read the result back from the storage, not from the store's
 * memory. The drawings are kept outside Pinia, so a new Pinia alone wouldn't separate the tests.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../../webchart/objects/drawObj'
import { _drawObjArray } from '../../webchart/state/engine'
import { addPanel, clearCharts } from '../../webchart/testing/fixtures'
import { webChart_ToolType } from '../../webchart/vocabulary/toolTypes'
import { showToast } from '../host/kit'
import { useChartStore } from './chart'
import { useMainStore } from './main'
import { readStoredCharts } from './storedCharts'
import { unsentChanges } from './unsentCharts'

// With `spy`, the real functions still run, but their calls are recorded, so a test can count the
// messages.
vi.mock('../host/kit', { spy: true })

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  setActivePinia(createPinia())
  const panel = addPanel('main')
  _drawObjArray.push(createNewDrawingObj(webChart_ToolType.SLASH, panel))
  Object.assign(useChartStore().panelData, { panelName: 'main', needSync: true })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  clearCharts()
  localStorage.clear()
})

/**
 * Undefined as long as no chart is stored, which is how the tests see that a save hasn't happened
 * yet.
 */
const savedWidth = () => readStoredCharts()[0]?.drawList[0].lineWidth

function changeWidth(lineWidth: number): void {
  _drawObjArray[0].lineWidth = lineWidth
  useChartStore().syncUserChart()
}

test('changes are saved together once the user pauses, and never while the chart moves under a finger', () => {
  const chart = useChartStore()
  // Each change restarts the wait. The last one is made at 800 ms and the loop ends at 1200 ms, so
  // 600 ms more complete a pause of 1000 ms.
  for (const width of [3, 4, 5]) {
    changeWidth(width)
    vi.advanceTimersByTime(400)
  }
  expect(savedWidth()).toBeUndefined()
  vi.advanceTimersByTime(600)
  expect(savedWidth()).toBe(5)

  changeWidth(6)
  chart.noteTouch(true)
  vi.advanceTimersByTime(3000)
  expect(savedWidth()).toBe(5)
  // Lifting the finger starts a new full wait of 1000 ms, although the change itself is more than
  // 3000 ms old.
  chart.noteTouch(false)
  vi.advanceTimersByTime(999)
  expect(savedWidth(), 'it may still coast').toBe(5)
  vi.advanceTimersByTime(1)
  expect(savedWidth()).toBe(6)

  // The touch doesn't hold back a save forever: 3000 ms weren't enough above, but 10 seconds are.
  chart.noteTouch(true)
  changeWidth(7)
  vi.advanceTimersByTime(10_000)
  expect(savedWidth(), 'a finger that never lifts').toBe(7)
  changeWidth(8)
  // Stores at once, without any clock step and with the touch still on.
  chart.saveNow()
  expect(savedWidth(), 'the page goes away').toBe(8)

  chart.setPeriod('M5')
  changeWidth(9)
  chart.saveNow()
  expect(readStoredCharts()[0].panelInfo.period, 'its bars are still on their way').toBe('M5')
})

test('on a full device the user is told once, and the chart stays as it was last stored', async () => {
  changeWidth(3)
  await vi.advanceTimersByTimeAsync(1000)
  // Replaced on the prototype, because `localStorage` inherits its methods from there.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const width of [4, 5]) {
    changeWidth(width)
    await vi.advanceTimersByTimeAsync(1000)
  }
  // Both failed saves, of widths 4 and 5, lead to one message together.
  expect(showToast).toHaveBeenCalledOnce()
  expect(savedWidth()).toBe(3)
  full.mockRestore()
  changeWidth(6)
  await vi.advanceTimersByTimeAsync(1000)
  expect(savedWidth()).toBe(6)
})

test('a save is later than the one before it, whatever the phone’s clock says by then', () => {
  vi.setSystemTime(10_000_000)
  changeWidth(3)
  useChartStore().saveNow()
  const [{ updateTime }] = readStoredCharts()
  // The clock goes back by 9,000,000 ms, so the plain current time would make the second save look
  // older than the first.
  vi.setSystemTime(1_000_000)
  changeWidth(4)
  useChartStore().saveNow()
  expect(readStoredCharts()[0].updateTime).toBeGreaterThan(updateTime)
})

test('all that is on a chart which the server doesn’t have is this user’s, also when another device begins it anew', async () => {
  const chart = useChartStore()
  useMainStore().uid = '1'
  chart.openUserCharts()
  changeWidth(3)
  chart.saveNow()
  const [{ name }] = _drawObjArray
  // The changes are keyed by the name of the drawing.
  expect(Object.keys(unsentChanges('1').get('main') ?? {})).toEqual([name])
})

test('the address of a shared chart leaves with its user, though the chart stays on the page', () => {
  const chart = useChartStore()
  const main = useMainStore()
  const open = (uid: string) => {
    Object.assign(main, { uid })
    chart.openUserCharts()
  }
  open('1')
  Object.assign(chart.panelData, { share: true, shareId: 'public' })
  // Opening the charts for the same user again must keep the shared state. Only the change to user
  // 2 resets it.
  open('1')
  expect(chart.panelData.share).toBe(true)
  open('2')
  expect(chart.currentRecord()).toMatchObject({ name: 'main', share: false, shareId: '' })
})
