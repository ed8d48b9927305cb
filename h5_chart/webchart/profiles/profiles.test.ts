/*
 * Checks the calculations behind volume profiles with exact expected values: live ticks, volume
 * texts, bar lookup, calendar periods, request timing and the shapes of a histogram. Tests that
 * need a chart add a panel named `main`, often with hourly bars that are newest first, so the
 * start of a time range has a higher index than its end. The panels, the engine and `indexDataMap`
 * are shared between tests, which is why timers, language and charts are reset after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { engine, indexDataMap } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { findBarSpan, getHighLow } from './barSpans'
import { getStartOf } from './calendarStarts'
import { type Histogram, ProfileShapes, type ProfileStyle } from './histogram'
import { findXIdxByPrice, lineEndIndex } from './lineEnds'
import { addTickToRows } from './liveRows'
import { shouldRequestThisMinute } from './minuteGate'
import { getFontSize, labelSize, transFormNum } from './volumeTexts'

const noon = Date.UTC(2024, 0, 10, 12)
const hour = 3_600_000

beforeEach(() => {
  engine._displayCtx = document.createElement('canvas').getContext('2d')
})
afterEach(() => {
  clearCharts()
  vi.useRealTimers()
  engine.webchart_current_lang = 'en'
})

test.each([
  { place: 'inside', c: 10.05, price: [10, 10.1, 10.2], volume: [0.3, 2, 3], rate: 0.1 },
  { place: 'on an edge inside', c: 10.2, price: [10, 10.1, 10.2], volume: [0.1, 2, 3.2], rate: 0.1 / 3.2 },
  { place: 'on the upper edge of', c: 10.3, price: [10, 10.1, 10.2, 10.3], volume: [0.1, 2, 3, 0.2], high: 10.3 },
  { place: 'above', c: 10.55, price: [10, 10.1, 10.2, 10.3, 10.4, 10.5], volume: [0.1, 2, 3, 0, 0, 0.2], high: 10.5 },
  { place: 'below', c: 9.8, price: [9.8, 9.9, 10, 10.1, 10.2], volume: [0.2, 0, 0.1, 2, 3], low: 9.8 },
])(
  'the volume of a live tick is counted exactly once if its price is $place the existing price rows',
  ({ c, price, volume, high = 10.25, low = 9.95 }) => {
    const profile = { price: [10, 10.1, 10.2], volume: [0.1, 2, 3], high: 10.25, low: 9.95 }
    addTickToRows(profile, 0.1, { c, tickVol: '0.2' })
    // The numbers must match exactly. In the first case, plain addition of 0.1 and 0.2 would give
    // 0.30000000000000004 instead of 0.3. In the second, the largest volume grows to 3.2, which
    // changes the rates of all rows.
    expect(profile).toEqual({
      price,
      volume,
      high,
      low,
      isNeedRequest: true,
      volumeRate: volume.map((v) => v / Math.max(...volume)),
    })
  },
)

test('a live tick adds at most 100 price rows to a volume profile', () => {
  const profile = { price: [10, 11], volume: [1, 1], high: 12, low: 10 }
  addTickToRows(profile, 1, { c: 5000, tickVol: 7 })
  // The rows end at 10 + 101 = 111, far below the tick at 5000. Its volume of 7 isn't lost, but
  // goes into this last row.
  expect([profile.price.length, profile.volume[101], profile.high]).toEqual([102, 7, 111])
})

test('a live tick adds no price row to a volume profile whose row height is 0', () => {
  const flatProfile = { price: [10], volume: [1], isNeedRequest: false }
  addTickToRows(flatProfile, 0, { c: 12, tickVol: 7 })
  // The volume of the tick isn't counted here, but the rows are marked to be requested again.
  expect(flatProfile).toEqual({ price: [10], volume: [1], isNeedRequest: true })
})

// Chinese counts in units of 10,000, so 1,234,567 becomes 123.46 of them, and 5000 is too small
// for a unit. 999.999 also stays without a unit, although rounding takes it to 1000.00.
test.each([
  ['en', 1_234_567, true, '1.23M'],
  ['cn', 1_234_567, true, '123.46万'],
  ['th', 1_234_567, true, '1.23ล้าน'],
  ['cn', 5000, true, '5000'],
  ['en', 999.999, true, '1000.00'],
  ['de', 1e9, true, '1.00B'],
  ['en', 12.5, false, '12.5'],
])('in the language %s, the volume %d is formatted (abbreviated: %s) as %s', (language, volume, isLarge, text) => {
  engine.webchart_current_lang = language
  expect(transFormNum(volume, isLarge)).toBe(text)
})

test('a label has the largest font size at which it fits into its row', () => {
  const fits = (fontSize: number, width: number, height: number) => {
    const box = labelSize('12.5K', { fontSize, lineSpace: Math.round(0.4 * fontSize), paddingSize: [4, 2] })
    return box.clientWidth <= width && box.clientHeight <= height
  }
  const size = getFontSize(90, 40, { paddingSize: [4, 2] }, '12.5K')
  expect([fits(size, 90, 40), fits(size + 1, 90, 40)]).toEqual([true, false])
  // If no size fits, the result is one less than the minimum, as with 8 and 7 in the next check.
  // Without `minFontSize`, it is 11.
  expect(getFontSize(5, 5, {}, '12.5K')).toBe(11)
  expect(getFontSize(5, 5, { minFontSize: 8 }, '12.5K')).toBe(7)
  // However large the box is, the font size doesn't exceed 79.
  expect(getFontSize(5000, 5000, {}, '12.5K')).toBe(79)
})

test('getHighLow returns the bars of a time range, and their highest and lowest price', () => {
  const bars = makeBars(20, noon)
  const panel = addPanel('main', bars)
  const startTime = bars[8].t
  // The end lies one millisecond before bar 3 ends, so bar 3 still belongs to the range. `slice(3,
  // 9)` covers the same bars, 3 to 8.
  const inside = { startTime, endTime: bars[3].te - 1 }
  const [high, low] = [Math.max(...bars.slice(3, 9).map(({ h }) => h)), Math.min(...bars.slice(3, 9).map(({ l }) => l))]
  expect(getHighLow({ belong: 'main' }, panel, inside)).toEqual({
    state: true,
    high,
    low,
    startXIdx: 8,
    endXIdx: 3,
    ...inside,
  })
  const withoutEndBar = getHighLow({ belong: 'main' }, panel, { startTime, endTime: bars[3].te, exceptEnd: true })
  expect(withoutEndBar).toMatchObject({ endXIdx: 3, high, low })
  // An end too far in the future has no index, but the start is still found. `endXIdx` is NaN
  // then, which a comparison with `===` can't detect.
  const endsAfterTimeAxis = getHighLow({ belong: 'main' }, panel, { startTime, endTime: bars[0].te + 1000 * hour })
  expect(endsAfterTimeAxis).toMatchObject({ state: false, startXIdx: 8, endXIdx: Number.NaN })
  // A start before the oldest bar gives no indexes at all, unless `forceDraw` is set.
  const tooEarly = { startTime: bars[19].t - hour, endTime: bars[0].t }
  expect(getHighLow({ belong: 'main' }, panel, tooEarly)).toEqual({ state: false })
  expect(getHighLow({ belong: 'main' }, panel, { ...tooEarly, forceDraw: true })).toMatchObject({
    state: true,
    endXIdx: 0,
  })
})

test('a time range that starts while the market is closed begins with the next bar', () => {
  const bars = makeBars(20, noon)
  const panel = addPanel('main', bars)
  // Removes bars 7 and 8, as if the market had been closed for two hours. The older bar 9 becomes bar 7.
  bars.splice(7, 2)
  // The gap is two hours long, so one hour after the end of bar 7 no bar is open, and the range
  // begins with bar 6. One millisecond before that end, bar 7 is still open.
  expect(findBarSpan(panel, { startTime: bars[7].te + hour, endTime: noon })).toEqual({ startXIdx: 6, endXIdx: 0 })
  expect(findBarSpan(panel, { startTime: bars[7].te - 1, endTime: noon })).toEqual({ startXIdx: 7, endXIdx: 0 })
})

test('the extended line of a volume profile ends at the first closed bar that trades through the line', () => {
  const prices = [5, 9, 5, 7, 5, 5]
  const bars = makeBars(6, noon).map((bar, i) => ({ ...bar, h: prices[i] + 1, l: prices[i] - 1 }))
  // Only bar 3, from 6 to 8, contains the price 7. The jump from bar 2 (4 to 6) to bar 1 (8 to 10)
  // skips it and doesn't count. A search from bar 2 thus finds nothing, which gives 0, or -1 with
  // the last argument.
  expect([findXIdxByPrice(7, bars), findXIdxByPrice(7, bars, 2), findXIdxByPrice(7, bars, 2, true)]).toEqual([3, 0, -1])
  expect(lineEndIndex(7, bars, 4)).toBe(3)
  expect(lineEndIndex(7, bars, 2)).toBeUndefined()
  // The newest bar only ends a line after it has closed.
  Object.assign(bars[0], { h: 8, l: 6 })
  expect(lineEndIndex(7, bars, 2)).toBeUndefined()
  bars.unshift(makeBars(1, noon + hour)[0])
  // The new bar moves all others up by one index. The bar changed above is now closed at index 1
  // and ends the line, and the former bar 3 is found at 4.
  expect([lineEndIndex(7, bars, 3), lineEndIndex(7, bars, 5)]).toEqual([1, 4])
})

test('a calendar period begins and ends in the time zone of the exchange', () => {
  const panel = addPanel('main')
  panel.trading_session.timezone = 'America/New_York'
  // This is 22:00 on 15 May in New York, so the day must be the 15th, although it is already the
  // 16th in UTC.
  const time = Date.UTC(2024, 4, 16, 2)
  // With `true`, `getStartOf` returns the last millisecond of the period. Adding 1 gives the start
  // of the next one.
  const boundsOf = (type: number) => [getStartOf(time, type, 'main'), getStartOf(time, type, 'main', true) + 1]
  // Midnight in New York is 04:00 UTC in summer and 05:00 in winter, hence the offset of 5 for the
  // bounds of the year. Months count from 0.
  const newYorkTime = (month: number, day: number, year = 2024, offset = 4) => Date.UTC(year, month, day, offset)
  expect([2, 3, 4, 5, 6].map(boundsOf)).toEqual([
    [newYorkTime(4, 15), newYorkTime(4, 16)],
    [newYorkTime(4, 13), newYorkTime(4, 20)],
    [newYorkTime(4, 1), newYorkTime(5, 1)],
    [newYorkTime(3, 1), newYorkTime(6, 1)],
    [newYorkTime(0, 1, 2024, 5), newYorkTime(0, 1, 2025, 5)],
  ])
})

test('an indicator may request data once a minute, after a delay of some seconds', async () => {
  // Minute 1 would not work here, because it is the default for an indicator without an earlier
  // request.
  vi.useFakeTimers({ now: noon + 5 * 60_000 })
  const indicator = { name: 'tpo' }
  expect(await shouldRequestThisMinute(indicator)).toBe(false)
  indexDataMap.tpo = {}
  const first = shouldRequestThisMinute(indicator)
  // The first call stores the minute before it starts to wait, so a second call is refused even
  // while the first is pending.
  expect(await shouldRequestThisMinute(indicator)).toBe(false)
  await vi.advanceTimersByTimeAsync(3999)
  let result: boolean | undefined
  void first.then((value) => (result = value))
  // Lets pending promise callbacks run without moving the clock. Awaiting `first` directly would
  // hang, since the fake clock stands still.
  await vi.advanceTimersByTimeAsync(0)
  expect(result).toBeUndefined()
  await vi.advanceTimersByTimeAsync(2001)
  expect(result).toBe(true)
  delete indexDataMap.tpo
})

const style: ProfileStyle = {
  showRow: 1,
  showNum: 0,
  fontColor: '#000',
  paddingSize: [4, 2],
  width: 50,
  valueAreaColor: 'blue',
  disValueAreaColor: 'grey',
  showPOC: true,
  pocLineColor: 'red',
  pocLineWidth: 1,
  pocLineStyle: 1,
  showVAH: true,
  vahLineColor: 'green',
  vahLineWidth: 1,
  vahLineStyle: 1,
  showVAL: true,
  valLineColor: 'green',
  valLineWidth: 1,
  valLineStyle: 1,
}

/**
 * Builds a histogram of four rows, whose second row has the most volume. `changes` and `options`
 * come last in their objects, so they replace the defaults.
 */
function shapesOf(panel: _PanelParam, changes: Partial<Histogram>, options: Partial<ProfileStyle> = {}) {
  const shapes = new ProfileShapes(panel)
  const rows = { price: [100, 101, 102, 103], volume: [1, 4, 2, 0], volumeRate: [0.25, 1, 0.5, 0] }
  const position = { rowHeight: 20, left: 50, right: 250, growsFrom: 'left', baseWidth: 200 } as const
  const area = { beforeSize: 0, midSize: 1, afterSize: 4 }
  const rules = { emptyRows: 'lines', labelSizes: 'shared' } as const
  shapes.addHistogram({ rows, ...position, area: area, ...rules, ...changes }, { ...style, ...options })
  return shapes
}

test('a volume profile has a bar for each volume, and the lines of the value area', () => {
  // One price unit is 20 pixels high, and price 100 lies at y = 200. Row 100 thus covers 180 to
  // 200, and its bar is 19 pixels high, which leaves a gap of one.
  const panel = addPanel('main', [], { _yCurBottomPixel: 200, _yCurBottomValue: 100, vItemFixed: 1, hItemFixed: 20 })
  const bar = (x: number, y: number, width: number) => ({ x, y, width, height: 19 })
  const line = (y: number, from = 50, to = 250) => [
    { x: from, y },
    { x: to, y },
  ]
  // The longest bar takes 50 percent of the base width of 200, so the rates 0.25, 1 and 0.5 give
  // 25, 100 and 50 pixels. Row 103 has no volume and no bar, but still a line at its top, 120. The
  // line at 170 runs through the middle of the row with the most volume.
  const bars = [bar(50, 180, 25), bar(50, 160, 100), bar(50, 140, 50)]
  expect(shapesOf(panel, {}).hits).toEqual([...bars, line(170), line(120), line(180)])
  // With `emptyRows: 'nothing'`, a row without volume has no line either.
  expect(shapesOf(panel, { emptyRows: 'nothing' }).hits).toEqual([...bars, line(170), line(180)])
  const fromRight = shapesOf(
    panel,
    { growsFrom: 'right', lineRange: { left: 0, right: 390 } },
    { showVAH: false, showVAL: false },
  )
  expect(fromRight.hits).toEqual([bar(225, 180, 25), bar(150, 160, 100), bar(200, 140, 50), line(170, 0, 390)])
  expect(shapesOf(panel, { left: 360, right: 560 }).hits).toEqual([])
  expect(shapesOf(panel, { rowHeight: Number.NaN }).hits).toEqual([])
})

test('a volume profile paints only the longest of several rows within a pixel, and no rows outside the panel', () => {
  const panel = addPanel('main', [], { _yCurBottomPixel: 200, _yCurBottomValue: 100, vItemFixed: 1, hItemFixed: 20 })
  const price = Array.from({ length: 40_000 }, (_, i) => 90 + i / 100)
  const volumeRate = price.map((_, i) => (i === 1003 ? 1 : 0.1))
  const rows = { price, volumeRate, volume: volumeRate }
  const bars = shapesOf(panel, { rows, rowHeight: 0.2, area: undefined }).hits as {
    y: number
    width: number
    height: number
  }[]
  // Five rows share a pixel, so 40,000 rows would still give about 8000 bars if those outside the
  // panel weren't left out.
  expect(bars.length).toBeLessThan(400)
  // Row 1003 is the longest of rows 1000 to 1004. Its width is kept, but the bar is placed at the
  // top of row 1000, 200 - 0.2 = 199.8, and is one pixel high.
  expect(bars.filter(({ width }) => width === 100)).toEqual([expect.objectContaining({ y: 199.8, height: 1 })])
})
