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
import { lotsFor, replayTrade } from './shared/positionPlan'
import './positions'

afterEach(() => {
  clearCharts()
  document.body.replaceChildren()
})

const prices = { entry: 100, target: 110, stop: 95 }
const future = { calculation: 3, contractSize: 100, tickPrice: 5, tickSize: 0.01 }

test.each([
  ['a quarter of the account', { risk: 25, riskMode: 1 }, { contractSize: 10 }, 95, '5.00'],
  ['an amount', { risk: 100, riskMode: 2 }, { contractSize: '10' }, 95, '2.00'],
  ['an amount in futures', { risk: 100_000, riskMode: 2 }, future, 95, '40.00'],
  ['nothing, without a way to the stop', { risk: 25, riskMode: 1 }, { contractSize: 10 }, 100, '0.00'],
  ['what nobody can say without a contract', { risk: 25, riskMode: 1 }, {}, 95, undefined],
])('the lots risk %s', (_what, risk, contract, stop, lots) => {
  expect(lotsFor({ acountSize: 1000, ...risk }, { ...prices, stop }, contract)).toBe(lots)
})

/** Oldest first, as time went: lows and highs. */
const barsOf = (...ranges: readonly (readonly [number, number])[]): KLinePoint[] =>
  makeBars(ranges.length).map((bar, i) => {
    const [l, h] = ranges[ranges.length - 1 - i]
    return { ...bar, l, h }
  })

test.each([
  ['never enters', barsOf([101, 105], [103, 120]), undefined],
  ['reaches its target', barsOf([99, 101], [101, 109], [108, 112], [90, 96]), { from: 3, to: 1, end: 'target' }],
  ['is stopped', barsOf([94, 96], [99, 101], [94, 99], [99, 112]), { from: 2, to: 1, end: 'stop' }],
  ['wins when one bar reaches both', barsOf([99, 101], [90, 120]), { from: 1, to: 0, end: 'target' }],
  ['ends in the bar in which it began', barsOf([98, 111], [90, 96]), { from: 1, to: 1, end: 'target' }],
  ['is still open', barsOf([105, 107], [99, 101], [98, 104]), { from: 1, to: 0, end: 'open' }],
])('a trade %s', (_what, bars, trade) => {
  expect(replayTrade(bars, { newest: 0, oldest: bars.length - 1 }, 100, 110, 95)).toEqual(trade)
})

/** Each puts 250 of 1000 at stake for twice as much, with 5 lots of 10, and enters at 100 in the bar before the newest. */
test.each([
  ['long', 'reaches its target', 111, 500],
  ['long', 'is stopped', 94, -250],
  ['long', 'is open above its entry', 103, 150],
  ['short', 'reaches its target', 89, 500],
  ['short', 'is stopped', 106, -250],
  ['short', 'is open above its entry', 103, -150],
] as const)('a %s plan that %s, at %i, comes to %i', (side, _how, c, result) => {
  const bars = makeBars(20).map((bar, k) => ({ ...bar, c, l: k ? 99 : Math.min(c, 101), h: k ? 101 : Math.max(c, 99) }))
  const panel = addPaintedPanel('main', bars, { stock: { symbolId: 'S' }, period: 'H1' })
  set_webchart_stock_detail_msg({ S: { symbolId: 'S', contractSize: 10 } }, true)
  const [type, upper, lower] = side === 'long' ? [T.LONG_POSITION, 110, 95] : [T.SHORT_POSITION, 105, 90]
  const places = [
    [1, 100],
    [0, 100],
    [1, upper],
    [1, lower],
  ] as const
  // The first paint finds how wide the price axis is.
  webChart_RedrawPanel(panel)
  const plan = addPaintedDrawing(panel, type, places, { showStatsMode: true, alwaysShowInfo: true })
  const ctx = document.createElement('canvas').getContext('2d')!
  const written = vi.spyOn(ctx, 'fillText')
  const fills: unknown[] = []
  for (const way of ['fillRect', 'fill'] as const)
    vi.spyOn(ctx, way).mockImplementation(() => fills.push(ctx.fillStyle))
  drawToolModules.find(type)?.draw(ctx, plan, panel)
  expect(written.mock.calls.map(([text]) => text)).toEqual([
    '1000 (10.00%) 1500.00',
    '500 (5.00%) 750.00',
    `100.00 5.00 ${result.toFixed(2)}`,
  ])
  const [target, stop, way] = fills
  expect(way, 'from its entry to its end').toBe(result > 0 ? target : stop)
})

describe('on the chart', () => {
  const ctx = document.createElement('canvas').getContext('2d')!
  let panel: _PanelParam
  let position: DrawObj

  beforeEach(() => {
    panel = addPanel('main', makeBars(100), { stock: { symbolId: 'S' }, period: 'H1' })
    set_webchart_stock_detail_msg({ S: { symbolId: 'S', contractSize: 1 } }, true)
    webChart_RedrawPanel(panel)
    position = createNewDrawingObj(T.LONG_POSITION, panel)
    position.points = [{ ...anchorAt({ x: getXValueByIdx(30, panel), y: 150 }, panel), ing: 1 }]
    drawToolModules.find(position.type)?.draw(ctx, position, panel)
  })

  function drag(handle: number, slots: number, down: number): void {
    position.edit_status = handle
    drawToolModules.find(position.type)?.drawInEditMode?.(ctx, position, panel, slots * panel.wItem, down, 0, 0)
  }
  const shape = () => {
    const [{ x, y }, ...others] = position.points
    return others.map((point) => [Math.round((point.x - x) / panel.wItem), Math.round(point.y - y)])
  }

  test('one tap makes zones of the same size', () => {
    const slots = Math.round((0.3 * panel.width) / panel.wItem)
    expect(shape()).toEqual([
      [slots, 0],
      [0, -45],
      [0, 45],
    ])
    const [entry, , upper, lower] = position.points.map(({ yPrice }) => Number(yPrice))
    expect(upper - entry).toBeCloseTo(entry - lower)
    expect(position).toMatchObject({ profitTicks: position.stopTicks, lotSize: (250 / (upper - entry)).toFixed(2) })
  })

  test('a zone closes at the entry, and opens again where the finger comes back', () => {
    drag(2, 3, 70)
    expect(shape()[1]).toEqual([0, 0])
    drag(2, 0, -30)
    expect(shape()[1]).toEqual([0, -5])
  })

  test('the right end stays one bar away, whichever end moves', () => {
    drag(1, -40, 20)
    expect(shape()[0]).toEqual([1, 0])
    drag(0, 5, 0)
    expect(shape()).toEqual([
      [1, 0],
      [0, -45],
      [0, 45],
    ])
  })
})
