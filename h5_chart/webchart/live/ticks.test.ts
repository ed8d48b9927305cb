/*
 * Sends hand-made ticks to a chart panel named `p` and checks the resulting bars, time slots,
 * indicator updates and messages. `createChart` fills the panel with bars, `tick` builds the raw
 * array that a page would pass, and `addTick` applies it. Results are then read from
 * `panelPointsMap.p`, where the newest bar is first. The maps and lists behind this are shared by
 * the tests, so `beforeEach` adds a recording indicator and `afterEach` removes the state again.
 * Most expected volumes follow from one rule: the volume of a bar is that of the day minus
 * `lastVol`, the volume traded before the bar.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { indexModules } from '../objects/kinds'
import { webChart_addPoints } from '../panels/barBatches'
import { _drawObjArray, engine, indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import type { _PanelParam, KLinePoint, NewDataDetail } from '../state/records'
import { addPanel, clearCharts } from '../testing/fixtures'
import { type IndexNewDataType, indexNewDataType, webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { set_webchart_panel_newPriceData, type TickArray } from './ticks'

const { UPDATE, ADD } = indexNewDataType
const minute = 60_000
/**
 * Times are written as hours and minutes in one number. The gap from 11:30 to 13:00 is the trading
 * break that several tests below rely on.
 */
const sessions = [
  { open: 930, close: 1130 },
  { open: 1300, close: 1500 },
]

/** Returns the time of a UTC clock on Wednesday, 10 January 2024. */
function at(clock: string): number {
  // An empty clock gives an unparsable date and so NaN, which one test uses as a tick without a
  // known time.
  return Date.parse(`2024-01-10T${clock}Z`)
}

/**
 * Drops the date, so a bar of the previous day and one of this day look alike if their clocks
 * match.
 */
const clockOf = (time: number): string => new Date(time).toISOString().slice(11, 19)

/**
 * Creates a tick. By default, it is a real one (type 1, not virtual) with a volume of 1, and not the first of the day.
 */
function tick(
  clock: string,
  price: number,
  options: { symbol?: string; type?: number; v?: number; tickVol?: number } = {},
) {
  // Only `undefined` selects a default. A volume of NaN is therefore passed on as NaN, and stands
  // for a tick without a volume.
  const { symbol = 'EURUSD', type = 1, v = 1050, tickVol = 1 } = options
  // The ask price comes first, as in `TickArray`. A price of 1.201 gives an ask of 1.2012 (`sell`)
  // and a bid of 1.2009 (`buy`).
  const quotes = [price + 0.0002, price - 0.0001] as const
  // Values are recognized by position alone, so the order must match `TickArray`. The last price
  // is a string because the page may pass numbers that way. Turnovers are twice the volumes, which
  // is why the expected `a` is twice the expected `v` in these tests.
  const data: TickArray = [
    ...([symbol, '1.1900', ...quotes, 1.19, String(price), 1.3, 1.1, 2, null, 0.01, 0.008] as const),
    ...(['UTC', 4, v, v * 2, type, undefined, tickVol, tickVol * 2, at(clock)] as const),
  ]
  return data
}

/**
 * A length of 0 gives a bar whose start and end are equal. `fields` is spread last, so it can also
 * replace `t` and `te`.
 */
const bar = (clock: string, length: number, fields: Partial<KLinePoint> = {}): KLinePoint => ({
  t: at(clock),
  te: at(clock) + length,
  ...{ o: 1.2, h: 1.2005, l: 1.1995, c: 1.2, v: 300, a: 600, cha: 0, char: 0 },
  ...fields,
})

/**
 * Expects `bars` with the newest first. The same sessions apply to each of the seven entries, so
 * charts that start with a bar of the previous day have the same trading hours on both days.
 */
function createChart(period: string, bars: KLinePoint[], fields: Partial<_PanelParam> = {}): _PanelParam {
  const panel = addPanel('p', [], { period, cur_utc: 0, stock: { symbolId: 'EURUSD' }, ...fields })
  panel.trading_session.ori_array = Array.from({ length: 7 }, () => sessions)
  webChart_addPoints(panel, bars)
  return panel
}

/** Creates an M1 chart. Its newest bar begins at 10:03, and has 300 of the day's volume of 1000. */
const createMinuteChart = () =>
  createChart('M1', [bar('10:03', minute, { lastVol: 700, lastTurnOver: 1400 }), bar('10:02', minute)])

/**
 * The last argument makes the tick change the bars. It also serves as the default of
 * `hasNewestBars`, so tests that need the two to differ call the function directly.
 */
const addTick = (data: TickArray) => set_webchart_panel_newPriceData(data, 'p', true)
const barClocks = () => panelPointsMap.p.map((point) => clockOf(point.t))

/** The updates that the indicator on the chart has received. */
let updates: { kind: IndexNewDataType; t: number; hasOriginTick: boolean }[]

beforeEach(() => {
  // The report of a closed bar and the refresh of the legend are delayed. With fake timers, they
  // run when a test moves the clock forward.
  vi.useFakeTimers()
  updates = []
  const calcNewData = (_: unknown, kind: IndexNewDataType, { point, originTick }: NewDataDetail) => {
    // `hasOriginTick` is recorded because the raw tick is withheld from indicators after skipped
    // slots.
    updates.push({ kind, t: point.t, hasOriginTick: originTick !== undefined })
  }
  indexModules.register([1998], { calc: () => {}, calcNewData, draw: () => {} })
  const indicator = createNewDrawingObj(1998)
  Object.assign(indicator, { name: 'indicator', belong: 'p' })
  _drawObjArray.push(indicator)
  indexDataMap.indicator = {}
})

// The order matters: callbacks that are still waiting run first, while the fake clock is installed
// and before the charts are cleared. Otherwise, they could reach into the next test.
afterEach(() => {
  vi.runOnlyPendingTimers()
  clearCharts()
  delete indexDataMap.indicator
  webChart_registerMsgHandler('test')
  vi.useRealTimers()
})

// The tick comes exactly at the start of the bar, which still belongs to it. The volume becomes
// 1050 - 700 = 350, and the turnover 2100 - 1400 = 700. The change of 0.001 is measured from the
// previous bar's close of 1.2. It isn't the 0.01 that the tick itself carries.
test('a tick in the slot of the newest bar updates the bar', () => {
  createMinuteChart()
  addTick(tick('10:03:00', 1.201))
  expect(panelPointsMap.p[0]).toMatchObject({
    ...{ t: at('10:03'), te: at('10:04'), o: 1.2, h: 1.201, l: 1.1995, c: 1.201 },
    ...{ v: 350, a: 700, lastVol: 700, lastTurnOver: 1400, type: 1, state: 1, buy: 1.2009, sell: 1.2012 },
    cha: expect.closeTo(0.001, 9),
    char: expect.closeTo(0.001 / 1.2, 9),
  })
  expect(updates).toEqual([{ kind: UPDATE, t: at('10:03'), hasOriginTick: true }])
  addTick(tick('10:03:31', 1.2008))
  // Repeats the price of the tick before it, which gives a `state` of 0. The high of 1.201 stays
  // from the first tick.
  addTick(tick('10:03:32', 1.2008))
  expect(panelPointsMap.p[0]).toMatchObject({ h: 1.201, c: 1.2008, state: 0 })
})

test('the first real tick replaces the prices of a bar that had only virtual ticks (type 0)', () => {
  createMinuteChart()
  addTick(tick('10:03:30', 1.2004, { type: 0 }))
  // The loaded bar already has prices of its own, so this real tick doesn't replace its open, high
  // and low, although a virtual tick came before it.
  addTick(tick('10:03:31', 1.2001))
  expect(panelPointsMap.p[0]).toMatchObject({ o: 1.2, h: 1.2005, l: 1.1995, c: 1.2001 })
  // This bar is opened by a virtual tick. The first real tick at 1.21 discards 1.3 and 1.31 and
  // starts open, high and low afresh. This happens once: the later virtual tick at 1.22 raises the
  // high, and the open stays at 1.21.
  addTick(tick('10:04:01', 1.3, { type: 0 }))
  addTick(tick('10:04:02', 1.31, { type: 0 }))
  addTick(tick('10:04:03', 1.21))
  addTick(tick('10:04:04', 1.22, { type: 0 }))
  addTick(tick('10:04:05', 1.2))
  expect(panelPointsMap.p[0]).toMatchObject({ t: at('10:04'), o: 1.21, h: 1.22, l: 1.2, c: 1.2 })
})

// A minute bar has the day's volume minus what came before it: 1050 - 700 = 350. A daily bar has
// the whole 1050. For longer periods, `lastVol` is the volume of the earlier days in the bar and
// is added instead: 700 + 1050 = 1750.
test.each([
  { period: 'M1', length: minute, lastVol: 700, v: 350 },
  { period: 'D1', length: 1440 * minute, lastVol: 700, v: 1050 },
  { period: 'D2', length: 2880 * minute, lastVol: 700, v: 1750 },
  { period: 'W1', length: 10080 * minute, lastVol: 700, v: 1750 },
])(
  'when the day’s volume is 1050, a tick sets the volume of the newest $period bar to $v',
  ({ period, length, lastVol, v }) => {
    createChart(period, [bar('10:03', length, { lastVol }), bar('00:00', minute)])
    addTick(tick('10:03:40', 1.2))
    expect(panelPointsMap.p[0]).toMatchObject({ v, lastVol })
  },
)

test('a weekly bar counts the volume of each day once', () => {
  // Gold's day begins at 18:00 in New York, which is 23:00 UTC.
  const weekTimes = { t: at('10:00') - 86_400_000, te: at('10:00') + 3 * 86_400_000 }
  // Of the 350 in this bar, 200 are from earlier days, so 150 belong to the current day. A first
  // tick with 152 must give 200 + 152 = 352, not 350 + 152.
  const panel = createChart('W1', [
    { ...bar('10:00', 0), ...weekTimes, v: 350, lastVol: 200, endDay: at('23:00') - 86_400_000 },
  ])
  Object.assign(panel.trading_session, { timezone: 'America/New_York', trading_across_status: true, zoneDiff: 6 })
  const volumeAfter = (clock: string, v: number) => {
    addTick(tick(clock, 1.2, { v }))
    return panelPointsMap.p[0].v
  }
  expect(volumeAfter('21:59:58', 152)).toBe(352)
  // The volume of the day can decrease: a tick that was queued while bars were loading may be older than these bars.
  expect(volumeAfter('21:59:59', 150)).toBe(350)
  // A new trading day has begun, so the 350 reached before it become the base: 350 + 20 = 370. The
  // next ticks replace the day's part and don't add to it, which gives 368 and then 750.
  expect(volumeAfter('23:00:01', 20)).toBe(370)
  expect(volumeAfter('23:00:02', 18)).toBe(368)
  expect(volumeAfter('23:59:59', 400)).toBe(750)
})

// Before the tick, the day's volume is 700 + 300 = 1000, which normally becomes `lastVol` of the
// new bar. It is 0 instead if the count has started again: either the tick's own volume equals the
// day's volume (10 and 10), or the day's volume is below 1000 (30). A volume of 0 says nothing
// about the day, so 1000 stays.
test.each([
  { tick: 'without new volume', v: 1000, tickVol: 1, expected: { v: 0, lastVol: 1000 } },
  { tick: 'with new volume', v: 1010, tickVol: 10, expected: { v: 10, lastVol: 1000 } },
  { tick: 'that is the first of the day', v: 10, tickVol: 10, expected: { v: 10, lastVol: 0 } },
  { tick: 'after a missed first tick of the day', v: 30, tickVol: 10, expected: { v: 30, lastVol: 0 } },
  { tick: 'with a volume of 0', v: 0, tickVol: 0, expected: { v: 0, lastVol: 1000 } },
])(
  'a tick in the time slot after the newest bar opens a bar that doesn’t include the volume of earlier bars: tick $tick',
  ({ v, tickVol, expected }) => {
    const messages = vi.fn()
    const panel = createMinuteChart()
    webChart_registerMsgHandler('test', messages)
    // 10:04:00 is both the end of the newest bar and the start of the next slot. The end is
    // exclusive, so the tick opens a bar.
    addTick(tick('10:04:00', 1.206, { v, tickVol }))
    const openedBar = panelPointsMap.p[0]
    expect(openedBar).toMatchObject({
      t: at('10:04'),
      te: at('10:05'),
      o: 1.206,
      h: 1.206,
      l: 1.206,
      state: 1,
      ...expected,
    })
    expect(openedBar.cha).toBeCloseTo(0.006, 9)
    expect(openedBar).not.toHaveProperty('type')
    // The slot of the closed bar is gone. The first slot must be that of the newest bar, because
    // the search for the next slot starts at the second one.
    expect(panel.x_stand_array.slice(0, 2).map(({ s }) => clockOf(s))).toEqual(['10:04:00', '10:05:00'])
    expect(panel.new_data_count).toBe(1)
    addTick(tick('10:04:06', 1.207))
    expect(barClocks()).toEqual(['10:04:00', '10:03:00', '10:02:00'])
    expect(updates.map(({ kind }) => kind)).toEqual([ADD, UPDATE])

    const closedBar = { curRangeObj: { s: at('10:03'), e: at('10:04') }, panelParam: panel }
    // The message is due after 1000 ms. The further 5000 ms show that the second tick, which only
    // updated the bar, has caused no message of its own.
    vi.advanceTimersByTime(999)
    expect(messages).not.toHaveBeenCalled()
    vi.advanceTimersByTime(5000)
    expect(messages.mock.calls).toEqual([[webChart_msgType.LOAD_ONE_KLINE, expect.objectContaining(closedBar)]])
  },
)

// Calculating with NaN would spoil the volume of this bar and of later ones. Instead, the new bar
// starts at 0 with the known totals of 700 + 300 = 1000 and 1400 + 600 = 2000, so the next valid
// volume of 1010 gives 10.
test('a tick without a volume leaves the volume of the day unchanged', () => {
  createMinuteChart()
  addTick(tick('10:03:30', 1.2, { v: Number.NaN }))
  expect(panelPointsMap.p[0]).toMatchObject({ v: 300, a: 600 })
  addTick(tick('10:04:05', 1.2, { v: Number.NaN }))
  expect(panelPointsMap.p[0]).toMatchObject({ v: 0, a: 0, lastVol: 1000, lastTurnOver: 2000 })
  addTick(tick('10:04:06', 1.2, { v: 1010 }))
  expect(panelPointsMap.p[0]).toMatchObject({ v: 10, a: 20 })
})

// Subtracting `lastVol` from 0 would give -700 in the second case. The loaded bar keeps its 300,
// and the opened bar stays at 0.
test.each([0, 700])(
  'ticks with a volume of 0, as in markets without a central volume, make no volume negative: lastVol %s',
  (lastVol) => {
    createChart('M1', [bar('10:03', minute, { lastVol, lastTurnOver: 2 * lastVol })])
    for (const clock of ['10:03:30', '10:04:05', '10:04:06']) addTick(tick(clock, 1.2, { v: 0, tickVol: 0 }))
    expect(panelPointsMap.p.map(({ v, a }) => ({ v, a }))).toEqual([
      { v: 0, a: 0 },
      { v: 300, a: 600 },
    ])
  },
)

test('a bar after one that contains midnight has only its own volume', () => {
  // `lastVol` is negative, because 200 of the volume of 300 were traded before midnight.
  createChart('H5', [bar('00:00', 60 * minute, { t: at('00:00') - 240 * minute, lastVol: -200 })])
  // The volume of this day up to the end of the loaded bar is -200 + 300 = 100, which leaves 110 -
  // 100 = 10 for the new bar.
  addTick(tick('09:30:01', 1.21, { v: 110 }))
  expect(panelPointsMap.p[0].v).toBe(10)
})

test('the first bar of a day has its own volume, even if earlier quotes have that of the previous day', () => {
  const yesterday = at('14:59') - 86_400_000
  createChart('M1', [bar('14:59', minute, { t: yesterday, te: yesterday + minute, lastVol: 700 })])
  // This quote still carries yesterday's total of 700 + 300 = 1000. The following 50 is lower,
  // which shows that the count has started again, so all 50 belong to the new bar.
  addTick(tick('09:30:01', 1.21, { v: 1000 }))
  addTick(tick('09:30:30', 1.21, { v: 50 }))
  expect(panelPointsMap.p[0]).toMatchObject({ v: 50, a: 100 })
})

test('a bar has its own volume if the service begins to count at 0 again within the trading day', () => {
  createMinuteChart()
  // A volume of 0 alone doesn't reset the base of 1000. Only the 20 of the next tick shows that
  // counting has begun again.
  addTick(tick('10:04:01', 1.2, { v: 0, tickVol: 0 }))
  addTick(tick('10:04:30', 1.2, { v: 20 }))
  expect(panelPointsMap.p[0]).toMatchObject({ v: 20, a: 40 })
})

test('the turnover of a loaded bar counts towards the turnover of the day', () => {
  // The loaded bar has its turnover in `to` and none in `a`. It must still be counted: 1400 + 600
  // = 2000, and 2020 - 2000 leaves 20 for the new bar.
  createChart('M1', [bar('10:03', minute, { a: undefined, to: 600, lastVol: 700, lastTurnOver: 1400 })])
  addTick(tick('10:04:05', 1.2, { v: 1010 }))
  expect(panelPointsMap.p[0]).toMatchObject({ a: 20, lastTurnOver: 2000 })
})

test('after a pause without ticks, the next tick opens a bar in the time slot of the tick', () => {
  const panel = createMinuteChart()
  // The slot from 10:06 ends exactly at the time of this tick and counts as over. The slots of
  // 10:04 to 10:06 therefore get no bars, and the indicator receives no raw tick.
  addTick(tick('10:07:00', 1.21))
  expect(barClocks()).toEqual(['10:07:00', '10:03:00', '10:02:00'])
  expect(clockOf(panel.x_stand_array[0].s)).toBe('10:07:00')
  expect(updates).toEqual([{ kind: ADD, t: at('10:07'), hasOriginTick: false }])
})

test('a tick after the last of the prepared time slots still opens a bar', () => {
  const panel = createMinuteChart()
  // Leaves the slots from 10:03 to 10:07. The first tick is later than all of them, so new slots
  // must be created from its time on. The second tick shows that the new list continues after that
  // slot.
  panel.x_stand_array.length = 5
  addTick(tick('13:20:10', 1.21))
  addTick(tick('13:21:10', 1.21))
  expect(barClocks()).toEqual(['13:21:00', '13:20:00', '10:03:00', '10:02:00'])
})

test('a tick opens a bar in the time slot of the tick, even if an earlier slot overlaps the newest bar', () => {
  const panel = createChart('H1', [bar('10:00', 60 * minute)])
  const slot = (from: string, to: string) => ({ s: at(from), e: at(to) })
  // The second slot begins before the newest bar ends, but is over by 13:05. It has to be skipped
  // like any other passed slot, or the bar would open at 10:30.
  panel.x_stand_array.splice(0, 2, slot('10:00', '11:00'), slot('10:30', '11:30'), slot('13:00', '14:00'))
  addTick(tick('13:05', 1.21))
  expect(barClocks()).toEqual(['13:00:00', '10:00:00'])
})

test('a tick in a trading break updates the last bar before the break, which then has no bid and ask price', () => {
  createChart('M1', [bar('11:29', minute, { buy: 1, sell: 2 })])
  // 11:30:00 is already outside the bar, whose end is exclusive, and the next slot begins at
  // 13:00. The close changes, but the end of the bar stays at 11:30.
  addTick(tick('11:30:00', 1.21))
  expect(barClocks()).toEqual(['11:29:00'])
  expect(panelPointsMap.p[0]).toMatchObject({ c: 1.21, te: at('11:30') })
  expect(panelPointsMap.p[0]).not.toHaveProperty('buy')
  addTick(tick('13:00:00', 1.22))
  expect(barClocks()).toEqual(['13:00:00', '11:29:00'])
})

test('a tick in a break is marked, unlike ticks in a session', () => {
  const yesterday = at('14:59') - 86_400_000
  const panel = createChart('M1', [bar('14:59', minute, { t: yesterday, te: yesterday + minute })])
  const isMarkedAt = (clock: string) => {
    addTick(tick(clock, 1.21))
    return Boolean(panel._newPrice_obj.isInBreak)
  }
  // The mark is set after the bars have been updated. The tick at 11:29:50 has opened its own bar
  // by then and lies inside it.
  expect(['09:25:00', '11:29:50', '11:30:01'].map(isMarkedAt)).toEqual([true, false, true])
})

test('a quote before the opening is marked even if the previous day ended with minutes without trades', () => {
  const yesterday = at('14:57') - 86_400_000
  const panel = createChart('M1', [bar('14:57', minute, { t: yesterday, te: yesterday + minute })])
  // This call doesn't touch the bars, so the slots of 14:58 and 14:59 are still in the list
  // although they have ended. The search has to pass over them to find the slot of 09:30.
  set_webchart_panel_newPriceData(tick('09:25:00', 1.21), 'p', false, true)
  expect(panel._newPrice_obj.isInBreak).toBe(true)
})

test('a trade shortly after midnight belongs to the last bar if the market closed at midnight', () => {
  // The bar lasts from 23:59 to 00:00, so the tick has a later calendar date than the start of the
  // bar. It still counts towards the same day: 1050 - 700 = 350.
  createChart('M1', [bar('00:00', 0, { t: at('00:00') - minute, lastVol: 700 })])
  addTick(tick('00:00:01', 1.21))
  expect(panelPointsMap.p).toMatchObject([{ c: 1.21, v: 350 }])
})

test('a trade shortly after the close belongs to the last bar, even if ticks always have a volume of 0', () => {
  createChart('M1', [bar('14:58', minute, { lastVol: 700 })])
  addTick(tick('14:59:30', 1.2, { v: 0, tickVol: 0 }))
  // A volume of 0 is below the day's 1000, but mustn't be taken for the first volume of the next
  // day. Otherwise, the bar would miss its closing price.
  addTick(tick('15:00:01', 1.21, { v: 0, tickVol: 0 }))
  expect(panelPointsMap.p[0]).toMatchObject({ t: at('14:59'), c: 1.21 })
})

// Both volumes are below the day's 1000. With 4, the tick is left out of the bar. With 980, the
// tick counts as a correction within the same day, and the bar gets 980 - 700 = 280.
test.each([
  { tick: 'whose volume already belongs to the next day', v: 4, expected: { c: 1.2, v: 300 } },
  { tick: 'after a cancelled trade', v: 980, expected: { c: 1.21, v: 280 } },
])('shortly after the close, the last bar of a day has its own price and volume: tick $tick', ({ v, expected }) => {
  createChart('M1', [bar('14:59', minute, { lastVol: 700 })])
  addTick(tick('15:00:01', 1.21, { v }))
  expect(panelPointsMap.p[0]).toMatchObject(expected)
})

test('if the bars of a chart are loaded again without the bar that a tick has opened, the next tick opens it again', () => {
  const panel = createMinuteChart()
  addTick(tick('10:04:05', 1.21))
  // `openNextBar` remembers the start of the bar it has closed, here 10:03, and refuses a second
  // bar after it. If this memory outlived the reload, the tick at 10:04:10 would open nothing.
  delete panelPointsMap.p
  webChart_addPoints(panel, [bar('10:03', minute)])
  addTick(tick('10:04:10', 1.21))
  expect(barClocks()).toEqual(['10:04:00', '10:03:00'])
})

test('after a missed bar is loaded from the server, the next tick still opens a bar', () => {
  const panel = createChart('M1', [bar('11:28', minute)])
  // Skips the slot of 11:29 and stores its start in `_load_one_line_time_s`. The bar loaded next
  // has this same start, so the value must not survive the loading: `openNextBar` would take the
  // 11:29 bar for one that already has a successor.
  addTick(tick('11:30:01', 1.21))
  webChart_addPoints(panel, [bar('11:29', minute), bar('11:28', minute)], 1, at('11:28:30'))
  addTick(tick('13:00:01', 1.22))
  expect(barClocks()).toEqual(['13:00:00', '11:29:00', '11:28:00'])
})

// An older tick still changes the displayed last price. The other two are rejected before that.
// The repaint is requested in each case, because the flag is set before the tick is examined.
test.each([
  { case: 'older than the newest bar', data: tick('10:02:59', 1.25), price: 1.25 },
  { case: 'of another symbol', data: tick('10:03:30', 1.25, { symbol: 'GBPUSD' }), price: 1.2 },
  { case: 'without a price', data: tick('10:03:30', Number.NaN), price: 1.2 },
])('a tick $case changes no bar', ({ data, price }) => {
  const panel = createMinuteChart()
  // Ticks replace and insert bars in the same array, so a copy is needed for the comparison.
  const previousBars = [...panelPointsMap.p]
  engine.need_refresh = false
  addTick(data)
  expect(panelPointsMap.p).toEqual(previousBars)
  expect([panel._newPrice_obj.c, engine.need_refresh]).toEqual([price, true])
})

test('until the newest bars are loaded, a tick changes at most the last price', () => {
  const panel = createMinuteChart()
  set_webchart_panel_newPriceData(tick('10:03:30', 1.25), 'p')
  expect([panelPointsMap.p[0].c, panel._newPrice_obj.c]).toEqual([1.2, 1.25])
  // Without bars, the call returns before it reads the tick, so the last price stays at 1.25.
  panelPointsMap.p = []
  addTick(tick('10:03:31', 1.26))
  expect(panel._newPrice_obj.c).toBe(1.25)
})

test('the bid and ask price of the last tick stay when older bars are loaded', () => {
  const panel = createMinuteChart()
  addTick(tick('10:03:30', 1.201))
  webChart_addPoints(panel, [bar('10:01', minute)], 0)
  expect(panel._newPrice_obj).toMatchObject({ c: 1.201, buy: 1.2009, sell: 1.2012 })
})

test('if no time slots for future bars are prepared yet, a tick after the newest bar changes no bar', () => {
  const panel = createMinuteChart()
  // Only the slot of the newest bar is left. The tick is after that bar, but no next slot can be
  // found for it.
  panel.x_stand_array.length = 1
  addTick(tick('10:04:01', 1.25))
  expect(panelPointsMap.p[0].c).toBe(1.2)
})

// Comparisons with NaN are false. A tick without a time is therefore in no bar and no slot. A slot
// without times is passed over, and the tick at 10:04:30 counts as one in a break before the slot
// of 10:05.
test('a tick opens no bar if its own time or that of the next slot is unknown', () => {
  const panel = createMinuteChart()
  addTick(tick('', 1.3))
  panel.x_stand_array[1] = { s: Number.NaN, e: Number.NaN }
  addTick(tick('10:04:30', 1.3))
  expect(barClocks()).toEqual(['10:03:00', '10:02:00'])
})

test('in the Tick period, each new tick opens a bar, and repeated or late ticks are ignored', () => {
  createChart('Tick', [bar('10:03', 0, { endDay: at('10:03:20') })])
  // The loaded bar covers ticks before 10:03:20, so the first tick is ignored. The second is
  // exactly at that limit and opens a bar, the third repeats its time and is dropped, and the
  // fourth opens another. Each bar takes the volume of its own tick, here 5, and not that of the
  // day.
  for (const clock of ['10:03:10', '10:03:20', '10:03:20', '10:03:21']) addTick(tick(clock, 1.21, { tickVol: 5 }))
  expect(barClocks()).toEqual(['10:03:21', '10:03:20', '10:03:00'])
  const time = at('10:03:21')
  expect(panelPointsMap.p[0]).toMatchObject({ te: time + 1, endDay: time, v: 5, lastVol: 0, state: 0, buy: 1.2099 })
})

test('a new bar moves neither visible older bars nor the brush strokes on them', () => {
  const panel = createMinuteChart()
  const stroke = createNewDrawingObj(webChart_ToolType.HIGHLIGHTER, panel)
  stroke.points = [{ x: 0, y: 0, t: at('10:02'), xIdx: 1 }]
  _drawObjArray.push(stroke)
  addTick(tick('10:04:05', 1.21))
  expect([panel.xOffset, stroke.points[0].xIdx]).toEqual([-40, 2])
  // Stands for a user who has scrolled back by one bar. Now the view must shift by one bar width,
  // while in both cases the index of the stroke grows by one.
  panel.first_element_idx = 1
  addTick(tick('10:05:05', 1.21))
  expect([panel.xOffset, stroke.points[0].xIdx]).toEqual([-40 + panel.wItem, 3])
})

test('a tick updates the legend', () => {
  createMinuteChart()
  const updateLegend = vi.fn()
  page.webchart_update_topLeftData = updateLegend
  addTick(tick('10:03:30', 1.21))
  // The refresh is delayed, so the fake clock has to move before the call can be seen.
  vi.advanceTimersByTime(20)
  expect(updateLegend).toHaveBeenCalledOnce()
  page.webchart_update_topLeftData = undefined
})
