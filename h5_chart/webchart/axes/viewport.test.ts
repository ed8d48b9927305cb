/*
 * Checks the conversions between x positions, slots and times, and then scrolling, zooming and
 * resizing, on a main panel with one sub-panel. Both panels are created anew before each test,
 * since the functions change them in place. Tests of special bars, periods or trading hours add a
 * panel of their own. Many conversions are checked in both directions, so that an index or a time
 * must survive the round trip. Expected positions are either in panel pixels or on the display
 * canvas, which differ by the panel's `x` of 10.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { engine, parentBoxInfoMap } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChartPanelType } from '../vocabulary/enumerations'
import {
  getElementByX,
  getNeedSyncPanelArray,
  getXaxisIdx,
  getXValueByIdx,
  indexOnEndlessAxis,
  limitPanelParamXOffset,
  slotOnEndlessAxis,
  webChart_ChangePanelDisplayArea,
  webChart_ChangePanelRateLevel,
  webChart_ChangePanelSize,
  webChart_EndChangeElemntPos,
  webChart_getTimeStampByXInPanel,
  webChart_getXInPanelByTimeStamp,
  webChart_SetMainPanelXOffset,
} from './viewport'

const hour = 3_600_000
let panel: _PanelParam
let child: _PanelParam

/**
 * Adds a chart with a sub-panel. The plot area is 360 px wide, each slot is 7.4 px wide, and the newest bar's centre is
 * at 320 px.
 */
beforeEach(() => {
  panel = addPanel('p', makeBars(1000), { width: 400, x: 10 })
  child = addPanel('child', [], { width: 400, panel_type: webChartPanelType.w_child, belong: 'p' })
  // Scrolling and zooming reach the sub-panels through this list, so a sub-panel that is missing
  // here would stay behind.
  panel.child.push(child)
})
afterEach(() => {
  clearCharts()
  vi.useRealTimers()
})

test('finds the slot and the bar at an x position', () => {
  expect(getXValueByIdx(10, panel)).toBeCloseTo(246, 9)
  expect(getXValueByIdx(-3, panel)).toBeCloseTo(342.2, 9)
  // Slot 0 reaches from 316.3 to 323.7 px. Its right border still belongs to it, while its left
  // border already belongs to slot 1.
  expect([323.7, 323.71, 316.3, 316.31].map((x) => getXaxisIdx(x, panel).idx)).toEqual([0, -1, 1, 0])
  expect(getXaxisIdx(320, panel)).toEqual({ idx: 0, x: 330 })
  expect(getElementByX(247, panel)).toEqual({ e: makeBars(11)[10], x: expect.closeTo(256, 9) })
  expect(getElementByX(342, panel), 'a future slot').toEqual({ e: undefined, x: expect.closeTo(352.2, 9) })
  expect(getElementByX(380, panel), 'the price axis').toEqual({ e: undefined, x: 390 })
  // The slot at -12 px has its centre at -13 px, more than one slot width outside the panel. The
  // result is therefore the given position, moved by the panel's `x`.
  expect(getElementByX(-12, panel), 'left of the panel').toEqual({ e: undefined, x: -2 })
})

test('the border between two slots belongs to the older slot at every zoom level and scroll position', () => {
  for (const wItem of [1, 3.2, 7.4, 12.8, 77]) {
    for (let xOffset = -40; xOffset < 4000; xOffset += 3.7) {
      Object.assign(panel, { wItem, xOffset })
      // This is the right edge of slot 7, which it shares with the newer slot 6. A rounding error
      // could turn the distance of 7 slots into 6.999…, which would be rounded down to 6.
      const boundary = getXValueByIdx(7, panel) + wItem / 2
      expect(getXaxisIdx(boundary, panel).idx).toBe(7)
    }
  }
})

test('a time is found in its bar, in a future slot, or in a slot before the oldest bar', () => {
  const bars = makeBars(4)
  const [newest, , barBeforeBreak, oldest] = bars
  // Leaves a gap of half an hour between this bar and the next newer one, like a break in trading.
  barBeforeBreak.te -= hour / 2
  const panel = addPanel('q', bars)
  const nextSession = newest.te + 10 * hour
  // The position in this array is the negated index: the first entry is the newest bar, and the
  // last one is slot -3.
  panel.x_stand_array = [
    { s: newest.t, e: newest.te },
    { s: nextSession, e: nextSession + hour },
    // This session begins while the last hour slot of the previous session is still running.
    { s: nextSession + hour / 2, e: nextSession + 1.5 * hour },
    { s: nextSession + 2 * hour, e: nextSession + 3 * hour },
  ]
  // At 0.7 hours into the next session, slots -1 and -2 overlap, and the one that is still running
  // wins. At exactly one hour, slot -1 has ended, so -2 follows. Ends are exclusive, except that
  // the end of the newest bar already counts as slot -1. NaN fails every comparison, and so finds
  // no slot.
  const cases = [
    { time: newest.t, idx: 0 },
    { time: barBeforeBreak.te + 1, idx: 2 },
    { time: newest.te, idx: -1 },
    { time: newest.te + 1, idx: 'N/A' },
    { time: nextSession, idx: -1 },
    { time: nextSession + 0.7 * hour, idx: -1 },
    { time: nextSession + hour, idx: -2 },
    { time: nextSession + 2.5 * hour, idx: -3 },
    { time: nextSession + 3 * hour, idx: 'N/A' },
    { time: oldest.t - 1, idx: 3 },
    { time: oldest.t - 1.5 * hour, idx: 4 },
    { time: Number.NaN, idx: 'N/A' },
  ]
  expect(cases.map(({ time }) => ({ time, idx: webChart_getXInPanelByTimeStamp(time, panel, true) }))).toEqual(cases)
  expect(webChart_getXInPanelByTimeStamp(nextSession, panel)).toBe(getXValueByIdx(-1, panel))
  expect(webChart_getXInPanelByTimeStamp(nextSession, addPanel('empty'))).toBe('N/A')

  // For drawings, a time in a break belongs to the slot before it, and the time axis has no end.
  const casesForDrawings = [
    { time: barBeforeBreak.te + 1, idx: 2 },
    { time: newest.te, idx: 0 },
    { time: nextSession - 1, idx: 0 },
    { time: nextSession, idx: -1 },
    { time: nextSession + 1.7 * hour, idx: -2 },
    { time: nextSession + 3 * hour, idx: -4 },
    { time: nextSession + 999.5 * hour, idx: -1000 },
    { time: oldest.t - 1.5 * hour, idx: 5 },
  ]
  // The last prepared slot, -3, begins two hours into the session. 999.5 hours are 997 whole slots
  // later, which gives -1000. Before the oldest bar, the slot that began earlier counts, so 1.5
  // hours lead to 5 here, but to 4 in the cases above.
  expect(casesForDrawings.map(({ time }) => ({ time, idx: indexOnEndlessAxis(time, panel) }))).toEqual(casesForDrawings)
  // Covers the three ways to find a slot: 4 is counted back from the oldest bar, 0 and -3 are
  // known slots, and -4 and -1000 are counted on from the last prepared slot.
  for (const idx of [4, 0, -3, -4, -1000]) {
    expect(indexOnEndlessAxis(slotOnEndlessAxis(idx, panel).s, panel)).toBe(idx)
  }
  expect(indexOnEndlessAxis(nextSession, addPanel('empty'))).toBeUndefined()
})

test('for drawings, a distant week has as many slots as a week of trading, in each period', () => {
  const [newest, oldest] = makeBars(2, undefined, 24 * hour)
  const panel = addPanel('stock', [newest, oldest], { x_stand_array: [{ s: newest.t, e: newest.te }] })
  // Both bars begin when the market opens.
  panel.trading_session.utc = -2.5
  const tradingDay = [
    { open: 930, close: 1130 },
    { open: 1300, close: 1530 },
  ]
  // The first and the last day of the week have no trading, which leaves five trading days.
  panel.trading_session.ori_array = [[], tradingDay, tradingDay, tradingDay, tradingDay, tradingDay, []]
  // Whole weeks keep the weekday and the time of day. Both times are thus an opening of the market
  // and the start of a slot in each period, so that the way back can return exactly the same
  // times.
  const times = [newest.t + 8 * 7 * 24 * hour, oldest.t - 8 * 7 * 24 * hour]
  const slotsPerWeek = {
    // A day has two full hours in the morning, and two and a half in the afternoon.
    H1: 5 * (2 + 3),
    H4: 5 * (1 + 1),
    // Slots of custom periods continue after the break at noon.
    H3: 5 * 2,
    H12: 5,
    D1: 5,
    D5: 1,
    W1: 1,
  }
  for (const [period, slotCount] of Object.entries(slotsPerWeek)) {
    panel.period = period
    // The newest bar has index 0 and the older one index 1, so the distances count from there. For
    // H1, 25 slots per week give -200 and 201.
    const indices = [-8 * slotCount, 1 + 8 * slotCount]
    expect(
      times.map((time) => indexOnEndlessAxis(time, panel)),
      period,
    ).toEqual(indices)
    expect(
      indices.map((idx) => slotOnEndlessAxis(idx, panel).s),
      period,
    ).toEqual(times)
  }
})

test('on a tick chart, the time axis of drawings continues in seconds on both sides, so that lines keep their slope', () => {
  const second = 1000
  const ticks = makeBars(100, undefined, second)
  // Prepared when the chart was opened. Ticks that arrive more slowly don't use up the slots of the past.
  const outdatedSlots = [0, 1, 2].map((i) => ticks[50].t + i * second).map((time) => ({ s: time, e: time }))
  // The prepared slots begin 50 seconds before the newest tick. Counted from the last of them, one
  // second after the newest tick would be slot -51 instead of -1.
  const panel = addPanel('ticks', ticks, { period: 'Tick', x_stand_array: outdatedSlots })
  const [newest, oldest] = [ticks[0].t, ticks[99].t]
  const times = [oldest - 2 * hour, oldest - 5 * second, newest, newest + second, newest + hour]
  const indices = [99 + 7200, 99 + 5, 0, -1, -3600]
  expect(times.map((time) => indexOnEndlessAxis(time, panel))).toEqual(indices)
  expect(indices.map((idx) => slotOnEndlessAxis(idx, panel).s)).toEqual(times)
})

test('a tick bar that ends when it begins still contains its own time', () => {
  const bars = makeBars(2)
  // No time is earlier than the end of such a bar without also being before its start, so the
  // start has to be compared separately.
  bars[0].te = bars[0].t
  expect(webChart_getXInPanelByTimeStamp(bars[0].t, addPanel('q', bars, { period: 'Tick' }), true)).toBe(0)
})

test('times are converted to x positions and back, also in sub-panels', () => {
  // 999 is the oldest bar, and 1005 is six periods before it. The sub-panel was created without
  // bars, so the way back relies on those of the main panel.
  for (const idx of [0, 42, 999, 1005]) {
    const { s } = webChart_getTimeStampByXInPanel(getXValueByIdx(idx, child), child)
    expect(webChart_getXInPanelByTimeStamp(s, child, true)).toBe(idx)
  }
})

// The lower limit is 1.5 * 7.4 - 360 = -348.9, and the upper one is (999 - 1.5) * 7.4 = 7381.5.
// Without bars, the oldest index is -1, and the upper limit of -18.5 lies below the lower one of
// 1.1. The upper limit is applied last, so it decides in both directions.
test.each([
  { bars: 1000, width: 400, low: -348.9, high: 7381.5 },
  { bars: 0, width: 50, low: -18.5, high: -18.5 },
])('$bars bars in a panel of $width px can be scrolled from $low px to $high px', ({ bars, width, low, high }) => {
  const panel = addPanel('q', makeBars(bars), { width })
  const limited = [-1e6, 1e6].map((xOffset) => {
    panel.xOffset = xOffset
    limitPanelParamXOffset(panel)
    return panel.xOffset
  })
  expect(limited).toEqual([expect.closeTo(low, 9), expect.closeTo(high, 9)])
})

test('a chart keeps its scroll position while the page is hidden', () => {
  // Limiting the position at a width of 0 would replace -40 with a positive offset, and the second
  // call would have no way to restore it.
  webChart_ChangePanelSize(panel, 0, 0, 0, 300)
  webChart_ChangePanelSize(panel, 0, 0, 400, 300)
  expect(panel.xOffset).toBe(-40)
})

test('a drag moves all panels of a chart, and starts where the previous drag ended', () => {
  expect(getNeedSyncPanelArray(child)).toEqual([panel])
  // Distances count from the start of the drag: -40 + 74 is 34. The start position stays at -40
  // until the drag ends, so repeated calls during a drag don't add up.
  webChart_ChangePanelDisplayArea(panel, 74, 30)
  expect([panel, child].map((chartPanel) => [chartPanel.xOffset, chartPanel.xOffset_prev])).toEqual([
    [34, -40],
    [34, -40],
  ])
  expect(panel.yOffset, 'an automatic price scale doesn’t move').toBe(0)
  webChart_EndChangeElemntPos(panel)
  panel.y_axis.fixed = false
  webChart_ChangePanelDisplayArea(panel, 1, 30)
  expect([panel.xOffset, child.xOffset, panel.yOffset]).toEqual([35, 35, 30])
})

test.each([
  { anchor: -1, xOffset: -42.7027027 },
  { anchor: 210, xOffset: -31.8918919 },
])('zooming in with the anchor $anchor keeps the time at the anchor in place', ({ anchor, xOffset }) => {
  webChart_ChangePanelRateLevel(panel, true, anchor)
  for (const chartPanel of [panel, child]) {
    expect(chartPanel).toMatchObject({ rateLevel: 21, wItem: 7.9, wItemRect: 5.5 })
    expect([chartPanel.xOffset, chartPanel.xOffset_prev]).toEqual([
      expect.closeTo(xOffset, 6),
      expect.closeTo(xOffset, 6),
    ])
  }
})

test('zooming to a given level stops at the highest level', () => {
  webChart_ChangePanelRateLevel(panel, false, -1, { rateLevel: 95 })
  expect(panel.rateLevel).toBe(90)
  webChart_ChangePanelRateLevel(panel, true)
  expect(panel.rateLevel).toBe(90)
  // Level 0 is a valid level and must not count as a missing option, which would zoom out by just
  // one level.
  webChart_ChangePanelRateLevel(panel, false, -1, { rateLevel: 0 })
  expect([panel.rateLevel, child.wItem]).toEqual([0, 1])
})

/** Adds the box of the chart to the page. */
function addBox(): HTMLElement {
  const box = document.createElement('div')
  box.style.cssText = 'position: absolute; left: 5px; top: 6px; border: 2px solid; width: 500px; height: 300px'
  box.innerHTML = '<div class="to-new"></div>'
  // The box needs a layout, because an element outside the document has offsets and border widths
  // of 0.
  document.body.append(box)
  // The key is the name of the main panel. Sub-panels find the box under this name, too.
  parentBoxInfoMap.p = { el: box, zIndex: 1, panelName: 'p', noDataType: 0 }
  return box
}

test('a panel gets the given position and size within the box of its chart', () => {
  addBox()
  webChart_ChangePanelSize(child, 0, 200, 380, 100)
  // `x` and `y` include the box's offset and its border of 2 px: 0 + 5 + 2 and 200 + 6 + 2. The
  // style of the canvas wrapper keeps the position relative to the box.
  expect(child).toMatchObject({ x: 7, y: 208, relativeX: 0, relativeY: 200, width: 380, height: 100 })
  expect(child.canvasWrap.style).toMatchObject({ left: '0px', top: '200px', width: '380px', height: '100px' })
  expect(child.offscreenCanvas.width).toBe(Math.round(380 * devicePixelRatio))
})

test('the button for the newest bar appears when this bar isn’t visible', () => {
  // Must come before the first scroll, so that the button's delay runs on the fake clock.
  vi.useFakeTimers()
  const button = addBox().querySelector<HTMLElement>('.to-new')
  const displays = [0, -0.1].map((xOffset) => {
    webChart_SetMainPanelXOffset(panel, xOffset)
    // The button changes only after this delay. Without the wait, the second scroll would also
    // find an update pending and schedule none of its own.
    vi.advanceTimersByTime(100)
    return button?.style.display
  })
  expect(displays).toEqual(['flex', 'none'])
  expect([child.xOffset_prev, engine.customXOffset]).toEqual([-0.1, true])
})
