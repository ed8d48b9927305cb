/*
 * Checks touches on orders against a painted chart. Each test puts an order in the shared list,
 * converts its prices and times to pixels with the axis functions that the touch code also uses,
 * and touches there. A drag needs the sequence touch, move, release: the move acts on the line
 * that the touch selected, and the release passes on the price that the move stored.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../axes/priceScale'
import { webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { engine } from '../state/engine'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { page } from '../vocabulary/page'
import { delete_all_order_list, update_chart_order_list } from './orders'
import { webchart_orderTouch as touch } from './orderTouch'
import { webChart_RedrawPanel } from './panelRedraw'

afterEach(() => {
  delete_all_order_list()
  clearCharts()
  vi.restoreAllMocks()
  delete page.webchart_order_toEdit
  // Tooltips are appended to the document body, not to the chart, so clearing the charts doesn't
  // remove them.
  for (const tip of document.querySelectorAll('.order-tip')) tip.remove()
})

function addChart() {
  const bars = makeBars(60)
  const panel = addPaintedPanel('main', bars, { stock: { symbolId: '7' } })
  webChart_RedrawPanel(panel)
  return { panel, bars }
}

const openOrder = { orderId: 1024, symbolId: '7', orderType: 0, orderStatus: 5, ticket: 0.01 }

test.each([
  ['a drag up sets a take profit for a buy position', 0, 1, 'takeProfit'],
  ['a drag down sets a stop loss for a buy position', 0, -1, 'stopLoss'],
  ['a drag down sets a take profit for a sell position', 1, -1, 'takeProfit'],
  ['a pending order gets a new price', 2, 1, 'realOpenPrice'],
])('dragging the line at an order’s open price changes the order: %s', (_, orderType, direction, key) => {
  const { panel, bars } = addChart()
  const price = bars[10].c
  update_chart_order_list([{ ...openOrder, orderType, realOpenPrice: price }])
  const y = getYaxisValue(price, panel)
  const onEdit = vi.fn()
  page.webchart_order_toEdit = onEdit

  expect(touch.isMouseIn(50, y + 1, 50, panel.y + y + 1, panel)).toBe(true)
  // Pixels grow downwards, so direction 1 moves the touch 20 px up, to a higher price. For a sell
  // position, direction -1 is the profitable one.
  touch.mouseDownAndMove(panel.y + y - 20 * direction, 0, panel)
  touch.mouseup()
  const [[{ params }]] = onEdit.mock.calls
  expect(params).toMatchObject({ orderId: 1024, [key]: expect.any(Number) })
  expect(Math.sign(params[key] - price)).toBe(direction)
  expect(params).not.toHaveProperty('selectLineType')
})

test('a touch on an icon or the line of a closed order selects the order and shows a tooltip', async () => {
  const { panel, bars } = addChart()
  const [opened, closed] = [bars[12], bars[6]]
  const trade = { realOpenPrice: opened.c, realClosePrice: closed.c, openTime: opened.t, closeTime: closed.t }
  update_chart_order_list([{ ...openOrder, ...trade, orderStatus: 9, comment: '<b>mine</b>' }])
  const positionOf = (bar: typeof opened) => [
    Number(webChart_getXInPanelByTimeStamp(bar.t, panel)),
    getYaxisValue(bar.c, panel),
  ]
  const [[x1, y1], [x2, y2]] = [positionOf(opened), positionOf(closed)]
  // Icons are tested before the line, so the midpoint must lie outside both icons to select the
  // line.
  expect(touch.isMouseIn((x1 + x2) / 2, (y1 + y2) / 2, 0, 0, panel)).toBe(true)
  expect(engine.webchart_cur_select_order_history_openCloseLine_info).toMatchObject({ orderId: 1024 })
  expect(touch.isMouseIn(x1 + 5, y1 + 5, 0, 0, panel)).toBe(true)
  expect(engine.webchart_cur_select_order_history_info).toMatchObject({ isOpen: true })
  expect(engine.webchart_cur_select_order_history_openCloseLine_info).toBeNull()
  // The tooltip appears only after 300 ms, hence the polling. Finding the tags in `textContent`
  // proves that the comment was inserted as text, because parsed markup would lose them.
  await expect.poll(() => document.querySelector('.order-tip')?.textContent).toContain('<b>mine</b>')
  expect(touch.isMouseIn(5, 5, 0, 0, panel)).toBe(false)
  expect(document.querySelector('.order-tip')).toBeNull()
})
