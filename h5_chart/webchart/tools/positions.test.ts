/*
 * Checks planned trades from the arithmetic up to the painted result. The first tests call the lot
 * calculation and the trade simulation directly with plain numbers. The later ones paint positions
 * on a panel and read back the texts, fill colours and line ends that reach the canvas, or the
 * points after a drag. A panel has to be redrawn before x positions are taken from it, and the
 * contract size has to be stored before a paint, which computes the lots from it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { getXValueByIdx } from '../axes/viewport'
import { createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { set_webchart_stock_detail_msg } from '../state/stockDetail'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedDrawing, addPaintedPanel } from '../testing/paintedPanel'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { anchorAt } from './shared/anchors'
import { calculateLots, simulateTrade } from './shared/positionPlan'
import './positions'

afterEach(() => {
  clearCharts()
  document.body.replaceChildren()
})

const prices = { entry: 100, target: 110, stop: 95 }
const futuresTerms = { calculation: 3, contractSize: 100, tickPrice: 5, tickSize: 0.01 }

// Lots are the money at risk divided by the loss of one lot at the stop. A quarter of 1000 is 250,
// and one lot loses 5 * 10 = 50, which gives 5.00. The futures lose 5 / 0.01 * 5 = 2500 per lot,
// so 100,000 buys 40.00; their `contractSize` would give 200.00 instead.
test.each([
  ['a quarter of the account', { risk: 25, riskMode: 1 }, { contractSize: 10 }, 95, '5.00'],
  ['an amount of money', { risk: 100, riskMode: 2 }, { contractSize: '10' }, 95, '2.00'],
  ['an amount of money with futures', { risk: 100_000, riskMode: 2 }, futuresTerms, 95, '40.00'],
  ['nothing if the stop is equal to the entry', { risk: 25, riskMode: 1 }, { contractSize: 10 }, 100, '0.00'],
  ['a quarter of the account, or undefined without contract terms', { risk: 25, riskMode: 1 }, {}, 95, undefined],
])('calculateLots returns the lots that risk %s', (_what, risk, contract, stop, lots) => {
  expect(calculateLots({ acountSize: 1000, ...risk }, { ...prices, stop }, contract)).toBe(lots)
})

/** Creates bars from their lows and highs. The parameters begin with the oldest bar, the result with the newest one. */
const barsOf = (...ranges: readonly (readonly [number, number])[]): KLinePoint[] =>
  makeBars(ranges.length).map((bar, i) => {
    // Index 0 is the newest bar, so it gets the last range.
    const [l, h] = ranges[ranges.length - 1 - i]
    return { ...bar, l, h }
  })

// Bars before the entry and after the exit must not count. In the stop case, the oldest bar
// already touches 95, but the trade only begins at index 2, and the later high of 112 can't turn
// the loss into a win.
test.each([
  ['never begins if no bar touches the entry price', barsOf([101, 105], [103, 120]), undefined],
  ['reaches its target', barsOf([99, 101], [101, 109], [108, 112], [90, 96]), { from: 3, to: 1, outcome: 'target' }],
  ['reaches its stop', barsOf([94, 96], [99, 101], [94, 99], [99, 112]), { from: 2, to: 1, outcome: 'stop' }],
  ['wins if one bar touches target and stop', barsOf([99, 101], [90, 120]), { from: 1, to: 0, outcome: 'target' }],
  ['can end in the bar of its entry', barsOf([98, 111], [90, 96]), { from: 1, to: 1, outcome: 'target' }],
  ['is still open at the newest bar', barsOf([105, 107], [99, 101], [98, 104]), { from: 1, to: 0, outcome: 'open' }],
])('a simulated trade %s', (_what, bars, trade) => {
  expect(simulateTrade(bars, { newest: 0, oldest: bars.length - 1 }, 100, 110, 95)).toEqual(trade)
})

/**
 * Each position risks 250 of 1000 to win 500, with 5 lots and a contract size of 10. The entry is at 100, in the
 * bar before the newest one.
 */
test.each([
  ['long', 'has reached its target', 111, 500],
  ['long', 'has reached its stop', 94, -250],
  ['long', 'is open above its entry price', 103, 150],
  ['short', 'has reached its target', 89, 500],
  ['short', 'has reached its stop', 106, -250],
  ['short', 'is open above its entry price', 103, -150],
] as const)('a label shows the profit of a %s position that %s (price %i, profit %i)', (side, _how, c, result) => {
  // Only the newest bar leaves the range from 99 to 101, and it reaches just as far as `c`. With
  // 111 it spans 101 to 111 and touches the target of 110; with 103 it touches neither price, so
  // the trade stays open.
  const bars = makeBars(20).map((bar, i) => ({ ...bar, c, l: i ? 99 : Math.min(c, 101), h: i ? 101 : Math.max(c, 99) }))
  const panel = addPaintedPanel('main', bars, { stock: { symbolId: 'S' }, period: 'H1' })
  set_webchart_stock_detail_msg({ S: { symbolId: 'S', contractSize: 10 } }, true)
  // For a short position, the upper price is the stop. Both sides keep 10 to the target and 5 to
  // the stop, so the first two labels are the same in all cases.
  const [type, upper, lower] = side === 'long' ? [T.LONG_POSITION, 110, 95] : [T.SHORT_POSITION, 105, 90]
  const indicesAndPrices = [
    [1, 100],
    [0, 100],
    [1, upper],
    [1, lower],
  ] as const
  // The first paint computes the width of the price axis.
  webChart_RedrawPanel(panel)
  // `showStatsMode` keeps translated words out of the labels, and `alwaysShowInfo` paints them
  // even without visible handles.
  const plan = addPaintedDrawing(panel, type, indicesAndPrices, { showStatsMode: true, alwaysShowInfo: true })
  const ctx = document.createElement('canvas').getContext('2d')!
  const fillText = vi.spyOn(ctx, 'fillText')
  const fills: unknown[] = []
  // The colour has to be noted during the call, since later steps of the same paint change
  // `fillStyle`.
  for (const method of ['fillRect', 'fill'] as const)
    vi.spyOn(ctx, method).mockImplementation(() => fills.push(ctx.fillStyle))
  drawToolModules.find(type)?.draw(ctx, plan, panel)
  // The order is target, stop, entry. The balances are 1000 + 500 and 1000 - 250, and an open long
  // at 103 has a profit of 3 * 5 * 10 = 150.
  expect(fillText.mock.calls.map(([text]) => text)).toEqual([
    '1000 (10.00%) 1500.00',
    '500 (5.00%) 750.00',
    `100.00 5.00 ${result.toFixed(2)}`,
  ])
  // Both zones are filled before the trade, and the labels come last, so the first three fills are
  // the ones to compare.
  const [targetColour, stopColour, tradeColour] = fills
  expect(tradeColour, 'colour of the area from the entry to the exit').toBe(result > 0 ? targetColour : stopColour)
})

test('the exit of a trade stays at its bar when live bars are added', () => {
  // Only bar 6 reaches the target of 110, between the entry at bar 8 and the right end at bar 4.
  const bars = makeBars(20).map((bar, i) => ({ ...bar, c: 100, l: 99, h: i === 6 ? 111 : 101 }))
  const panel = addPaintedPanel('main', bars, { stock: { symbolId: 'S' }, period: 'H1' })
  webChart_RedrawPanel(panel)
  const indicesAndPrices = [
    [8, 100],
    [4, 100],
    [8, 110],
    [8, 95],
  ] as const
  const plan = addPaintedDrawing(panel, T.LONG_POSITION, indicesAndPrices)
  for (const exitIndex of [6, 7]) {
    const ctx = document.createElement('canvas').getContext('2d')!
    const lineTo = vi.spyOn(ctx, 'lineTo')
    drawToolModules.find(T.LONG_POSITION)?.draw(ctx, plan, panel)
    expect(lineTo.mock.calls.map(([x]) => x)).toContain(getXValueByIdx(exitIndex, panel))
    const [newBar] = makeBars(1, bars[0].te)
    // Each bar moves up by one index, so the exit is at 7 in the second round. A cached trade that
    // still said 6 would end one bar too late.
    bars.unshift({ ...newBar, c: 100, l: 99, h: 101 })
    webChart_RedrawPanel(panel)
  }
})

describe('creating and dragging a long position', () => {
  const ctx = document.createElement('canvas').getContext('2d')!
  let panel: _PanelParam
  let position: DrawObj

  beforeEach(() => {
    panel = addPanel('main', makeBars(100), { stock: { symbolId: 'S' }, period: 'H1' })
    set_webchart_stock_detail_msg({ S: { symbolId: 'S', contractSize: 1 } }, true)
    webChart_RedrawPanel(panel)
    position = createNewDrawingObj(T.LONG_POSITION, panel)
    // Like a tap, this places only the entry. The draw below adds the other three points.
    position.points = [{ ...anchorAt({ x: getXValueByIdx(30, panel), y: 150 }, panel), ing: 1 }]
    drawToolModules.find(position.type)?.draw(ctx, position, panel)
  })

  // Handles are indices into the points: 0 is the entry, 1 the right end, 2 the upper price and 3
  // the lower one. A positive `down` lowers the price.
  function drag(handle: number, slots: number, down: number): void {
    position.edit_status = handle
    drawToolModules.find(position.type)?.drawInEditMode?.(ctx, position, panel, slots * panel.wItem, down, 0, 0)
  }
  const offsetsFromEntry = () => {
    const [{ x, y }, ...otherPoints] = position.points
    return otherPoints.map((point) => [Math.round((point.x - x) / panel.wItem), Math.round(point.y - y)])
  }

  test('one tap creates a long position with two zones of the same size', () => {
    const slots = Math.round((0.3 * panel.width) / panel.wItem)
    expect(offsetsFromEntry()).toEqual([
      [slots, 0],
      [0, -45],
      [0, 45],
    ])
    const [entry, , upper, lower] = position.points.map(({ yPrice }) => Number(yPrice))
    expect(upper - entry).toBeCloseTo(entry - lower)
    // 250 is the money at risk. With a contract size of 1, one lot loses the height of a zone.
    expect(position).toMatchObject({ profitTicks: position.stopTicks, lotSize: (250 / (upper - entry)).toFixed(2) })
  })

  test('a target that is dragged across the entry stays at the entry until it is dragged back', () => {
    // The upper price would land at -45 + 70 = 25 px below the entry and is held at 0. The three
    // slots sideways have no effect, because its time follows the entry.
    drag(2, 3, 70)
    expect(offsetsFromEntry()[1]).toEqual([0, 0])
    // The drag goes on from the unlimited position: 25 - 30 = -5. Counted from the entry, it would
    // be -30.
    drag(2, 0, -30)
    expect(offsetsFromEntry()[1]).toEqual([0, -5])
  })

  test('the right end of a position stays at least one slot away from the entry, whichever of them is dragged', () => {
    // The 20 px down are dropped as well, since the right end takes the price of the entry.
    drag(1, -40, 20)
    expect(offsetsFromEntry()[0]).toEqual([1, 0])
    // The entry passes the right end, takes it along and stops one slot to its left; both zones
    // follow at their old heights.
    drag(0, 5, 0)
    expect(offsetsFromEntry()).toEqual([
      [1, 0],
      [0, -45],
      [0, 45],
    ])
  })
})
