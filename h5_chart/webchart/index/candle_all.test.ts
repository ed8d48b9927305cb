/** Tests the marks of candlestick patterns: on past bars, on live bars, and when they are touched. */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { calcIndexNewData } from '../objects/indicatorUpdates'
import { createIndicator, webChart_NewIndexType } from '../panels/addIndicator'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { webChart_DeleteGraph } from '../panels/deletion'
import { webChart_refresh_now } from '../render/frameLoop'
import { engine, indexDataMap, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { tapAt, touchAt } from '../testing/touches'
import { indexNewDataType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './candle_all'

/**
 * Start of the newest bar. The bar ends one `hour` later.
 */
const newest = Date.UTC(2024, 0, 10, 12)
const hour = 3_600_000

let panel: _PanelParam
let obj: DrawObj
const showToast = vi.fn()

beforeAll(() => {
  const container = startChartPage()
  container.parentElement!.className = 'detail-layer'
  container.parentElement!.style.position = 'relative'
})
beforeEach(() => {
  showToast.mockClear()
  const t = (key: string, { y }: { y?: string } = {}) => y ?? `<b>${key}</b>`
  Object.assign(page, { showToast, t })
  // Only `Date` is faked, so timers still run. At this time the newest bar is still open, and a
  // full calculation begins at bar 1.
  vi.useFakeTimers({ toFake: ['Date'], now: newest + 1 })
  panel = webChart_CreatePanelParam('A')
  panelPointsMap.A = makeBars(300, newest)
})
afterEach(() => {
  vi.useRealTimers()
  engine.webChart_ReplayMode = 0
  Object.assign(page, { showToast: undefined, t: undefined })
  clearCharts()
})

/** If all bars are like this one, each of them matches four patterns. */
const flat = { o: 100, h: 100, l: 100, c: 100 }
/**
 * Gives the bars equal prices, so a test can predict the marks from the bar indexes alone.
 */
const flatBars = (count: number) => makeBars(count, newest).map((bar) => ({ ...bar, ...flat }))

/**
 * Adds an indicator and makes it the one that `marks` reads. Settings are written before the
 * indicator joins the panel, because the marks are computed when it is added. Options that aren't
 * named in `settings` keep their defaults.
 */
function add(type: number, settings: Readonly<Record<string, unknown>> = {}): void {
  const created = createIndicator(type)
  for (const option of created.strandOption.option) option.value = settings[option.name] ?? option.value
  webChart_NewIndexType(created, panel)
  obj = created
}

/**
 * Opens a bar where the newest one ends, with the same prices unless `change` has others. The bar
 * must be in the store before the update is sent, because the indicator reads its bars from there.
 * The former newest bar then has index 1.
 */
function openBar(change: Partial<KLinePoint> = {}): void {
  const [{ te: t }] = panelPointsMap.A
  panelPointsMap.A.unshift({ ...panelPointsMap.A[0], ...change, t, te: t + hour })
  calcIndexNewData(panel, indexNewDataType.ADD, { point: panelPointsMap.A[0] })
}

/** Returns the bar, the pattern and the stack position of each mark. */
const marks = () =>
  indexDataMap[obj.name].array.map((mark: { x: number; indexType: number; index: number }) => [
    mark.x,
    mark.indexType,
    mark.index,
  ])
/**
 * The marks of one bar in the order of their stack, which counts from 1.
 */
const expectedStack = (x: number) => [1005, 1011, 1012, 1014].map((type, k) => [x, type, k + 1])

// The six bars have indexes 0 to 5, newest first. Bar 5 is left out because it has no earlier bar
// to compare with. A bar counts as closed from the exact millisecond of its end, hence the pair of
// times one millisecond apart. Marks are listed from the oldest bar to the newest.
test.each([
  ['all except the oldest one, and the newest one, which is still open', newest + hour - 1, true, [4, 3, 2, 1]],
  ['all except the oldest one, if the newest one has closed', newest + hour, true, [4, 3, 2, 1, 0]],
  ['without history, the last closed one', newest + hour - 1, false, [1]],
  ['without history, the newest one, if it has closed', newest + hour, false, [0]],
])('past bars are checked for candlestick patterns: %s', (_, now, checkHistory, expected) => {
  vi.setSystemTime(now)
  panelPointsMap.A = flatBars(6)
  add(T.INDEX_CANDLE, { checkHistory })
  expect(marks()).toEqual(expected.flatMap(expectedStack))
  expect(showToast).not.toHaveBeenCalled()
})

test('invalid settings of a saved chart are replaced by default settings', () => {
  panelPointsMap.A = flatBars(6)
  add(T.INDEX_CANDLE)
  // Must be read before the next `add`, which makes `marks` read the new indicator.
  const defaultMarks = marks()
  add(T.INDEX_CANDLE, { quality: 'high', checkHistory: 'true', formType: 'all' })
  expect(marks()).toEqual(defaultMarks)
  // An invalid quality setting must not turn every bar into a match.
  panelPointsMap.A = makeBars(300, newest)
  add(T.INDEX_CANDLE_DOJI, { quality: 7 })
  expect(marks()).toEqual([])
})

test('a live bar is checked for patterns once, when it has closed, and each match is announced', () => {
  panelPointsMap.A = flatBars(6)
  add(T.INDEX_CANDLE, { checkHistory: false, formType: [T.INDEX_CANDLE_GAP, T.INDEX_CANDLE_DOJI] })
  expect(marks()).toHaveLength(2)
  // A price update of the open bar adds no marks. Only a newly opened bar triggers a check.
  calcIndexNewData(panel, indexNewDataType.UPDATE, { point: panelPointsMap.A[0] })
  expect(marks()).toHaveLength(2)
  openBar()
  // The marks found at first have moved from bar 1 to bar 2, and the bar that has just closed adds
  // its own at index 1.
  expect(marks()).toEqual([
    [2, T.INDEX_CANDLE_GAP, 1],
    [2, T.INDEX_CANDLE_DOJI, 2],
    [1, T.INDEX_CANDLE_GAP, 1],
    [1, T.INDEX_CANDLE_DOJI, 2],
  ])
  const announced = ['<b>chart.CandleFormGap</b>', '<b>chart.CandleFormDoji</b>']
  expect(showToast.mock.calls.flat()).toEqual(announced)

  // During a weekend, the newest bar has already closed.
  vi.setSystemTime(newest + 48 * hour)
  // The clock is past the end of bar 0, so this full calculation includes that bar and remembers
  // it as checked. When the next bar opens, its marks only move to index 1 and the count stays the
  // same.
  add(T.INDEX_CANDLE_GAP)
  const previousCount = marks().length
  showToast.mockClear()
  openBar()
  expect([marks().length, marks().at(-1)]).toEqual([previousCount, [1, T.INDEX_CANDLE_GAP, 1]])
  // Only the first indicator announces its matches. The second indicator already checked this bar when it was added.
  expect(showToast.mock.calls.flat()).toEqual(announced)
})

test('a bar that only seemed closed because of a fast clock is checked for patterns again', () => {
  panelPointsMap.A = flatBars(6)
  vi.setSystemTime(newest + 2 * hour)
  add(T.INDEX_CANDLE_GAP)
  expect(marks().at(-1)).toEqual([0, T.INDEX_CANDLE_GAP, 1])
  // Changes the stored bar in place. The indicator kept a copy of the old prices, so it notices
  // the difference when the next bar opens. The new range of 99 to 103 includes the 100 of the
  // earlier bars, so there is no gap any more and the mark is removed. The last mark left is that
  // of bar 2.
  Object.assign(panelPointsMap.A[0], { o: 100, h: 103, l: 99, c: 102 })
  openBar()
  expect(marks().at(-1)).toEqual([2, T.INDEX_CANDLE_GAP, 1])
  expect(showToast).not.toHaveBeenCalled()
})

test('a new bar in a replay is checked for patterns at once', () => {
  panelPointsMap.A = flatBars(6)
  engine.webChart_ReplayMode = 1
  vi.setSystemTime(newest + 48 * hour)
  add(T.INDEX_CANDLE_GAP)
  // The low of 110 lies above the earlier bars at 100, which makes a gap. In a replay the new bar
  // itself is checked, so its mark has index 0 instead of 1.
  openBar({ o: 110, h: 120, l: 110, c: 120 })
  expect(marks().at(-1)).toEqual([0, T.INDEX_CANDLE_GAP, 1])
  expect(showToast).toHaveBeenCalledOnce()
})

test('a touch on the mark of a candlestick pattern opens an explanation, and the next touch or a move of the chart closes it', () => {
  panelPointsMap.A[20] = { ...panelPointsMap.A[20], o: 120, h: 122, l: 119, c: 121 }
  add(T.INDEX_CANDLE_GAP)
  // Painting stores the positions of the marks that touches are compared with, so it has to come
  // before the first tap.
  webChart_refresh_now(panel)
  const x = getXValueByIdx(20, panel)
  // The first mark of a bar is centred 20 pixels above its high: twice the radius of 8, plus 4.
  const y = getYaxisValue(122, panel) - 20
  const note = () => document.querySelector<HTMLElement>('.candle-form-intro')
  const isOpen = () => note()?.style.display === 'block'

  // A distance of 9 pixels misses the circle. The next tap is √61 ≈ 7.8 pixels from the centre and
  // hits it.
  tapAt(x + 9, y)
  expect(isOpen()).toBe(false)
  tapAt(x + 6, y - 5)
  expect(isOpen()).toBe(true)
  const texts = Array.from(note()!.children, ({ textContent }) => textContent)
  // The tags appear in `textContent`, so the note shows translations as plain text and doesn't
  // parse them as HTML.
  expect(texts).toEqual(['<b>chart.CandleFormGap</b>', '<b>chart.gapIntro</b>'])
  const { left, width, top } = note()!.getBoundingClientRect()
  // The note is centred below the mark, but moves left where its width of 240 pixels would pass
  // the right edge of the window.
  expect([left, width, Math.round(top)]).toEqual([Math.min(x - 120, innerWidth - 240), 240, Math.round(y + 16)])

  // The tap that opened the note has also shown the indicator's buttons. The next touch must only close the note, even
  // if it hits one of these buttons.
  const button = document.querySelector('.detail-layer')!.appendChild(document.createElement('button'))
  // Returns false if a listener has cancelled the event.
  const isPressed = () => button.dispatchEvent(new Event('touchstart', { bubbles: true, cancelable: true }))
  // The order matters: the first press is cancelled and closes the note, and the second one
  // reaches the button normally.
  expect([isPressed(), isOpen(), isPressed()]).toEqual([false, false, true])
  button.remove()

  tapAt(x, y)
  tapAt(x + 40, y)
  expect(isOpen()).toBe(false)
  // The note opens as soon as the finger is down, before it is lifted.
  const finger = touchAt(x, y)
  expect(isOpen()).toBe(true)
  finger.moveTo(x + 20, y)
  expect(isOpen()).toBe(false)
  finger.lift(100)

  webChart_refresh_now(panel)
  // The position is computed again, because dragging may have moved the bars.
  tapAt(getXValueByIdx(20, panel), y)
  expect(isOpen()).toBe(true)
  // Deleting the indicator must also close its open note.
  webChart_DeleteGraph(obj)
  expect(isOpen()).toBe(false)
})
