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
  for (const tip of document.querySelectorAll('.order-tip')) tip.remove()
})

function chart() {
  const bars = makeBars(60)
  const panel = addPaintedPanel('main', bars, { stock: { symbolId: '7' } })
  webChart_RedrawPanel(panel)
  return { panel, bars }
}

const held = { orderId: 1024, symbolId: '7', orderType: 0, orderStatus: 5, ticket: 0.01 }

test.each([
  ['above the open price becomes a take profit', 0, 1, 'takeProfit'],
  ['below it a stop loss', 0, -1, 'stopLoss'],
  ['below it a take profit, when the order sells', 1, -1, 'takeProfit'],
  ['of a pending order moves its price', 2, 1, 'realOpenPrice'],
])('an open line dragged %s', (_, orderType, way, key) => {
  const { panel, bars } = chart()
  const price = bars[10].c
  update_chart_order_list([{ ...held, orderType, realOpenPrice: price }])
  const y = getYaxisValue(price, panel)
  const edits = vi.fn()
  page.webchart_order_toEdit = edits

  expect(touch.isMouseIn(50, y + 1, 50, panel.y + y + 1, panel)).toBe(true)
  touch.mouseDownAndMove(panel.y + y - 20 * way, 0, panel)
  touch.mouseup()
  const [[{ params }]] = edits.mock.calls
  expect(params).toMatchObject({ orderId: 1024, [key]: expect.any(Number) })
  expect(Math.sign(params[key] - price)).toBe(way)
  expect(params).not.toHaveProperty('selectLineType')
})

test('a past trade is found by its icons and by its line, and explained', async () => {
  const { panel, bars } = chart()
  const [opened, closed] = [bars[12], bars[6]]
  const trade = { realOpenPrice: opened.c, realClosePrice: closed.c, openTime: opened.t, closeTime: closed.t }
  update_chart_order_list([{ ...held, ...trade, orderStatus: 9, comment: '<b>mine</b>' }])
  const place = (bar: typeof opened) => [
    Number(webChart_getXInPanelByTimeStamp(bar.t, panel)),
    getYaxisValue(bar.c, panel),
  ]
  const [[x1, y1], [x2, y2]] = [place(opened), place(closed)]
  expect(touch.isMouseIn((x1 + x2) / 2, (y1 + y2) / 2, 0, 0, panel)).toBe(true)
  expect(engine.webchart_cur_select_order_history_openCloseLine_info).toMatchObject({ orderId: 1024 })
  expect(touch.isMouseIn(x1 + 5, y1 + 5, 0, 0, panel)).toBe(true)
  expect(engine.webchart_cur_select_order_history_info).toMatchObject({ isOpen: true })
  expect(engine.webchart_cur_select_order_history_openCloseLine_info).toBeNull()
  await expect.poll(() => document.querySelector('.order-tip')?.textContent).toContain('<b>mine</b>')
  expect(touch.isMouseIn(5, 5, 0, 0, panel)).toBe(false)
  expect(document.querySelector('.order-tip')).toBeNull()
})
