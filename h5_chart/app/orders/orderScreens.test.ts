import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Component, createApp, h, nextTick, ref } from 'vue'
import { eventBus } from '../eventBus'
import { ApiError } from '../net/client'
import { client } from '../net/tradeApi'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { OrderType } from '../tables/orders'
import { ReplayMode } from '../tables/replay'
import { readOrder } from '../testing/readOrder'
import type { ReplayOrder } from '../trading/records'
import '../app.css'
import createdOrder from './createdOrder.vue'
import OrderRow from './OrderRow.vue'
import orderList from './orderList.vue'
import orderTypeSelect from './orderTypeSelect.vue'
import tradeSuccess from './tradeSuccess.vue'

setActivePinia(createPinia())
// It follows the stores from its first moment on.
const { default: quickTrade } = await import('./quickTrade.vue')

const quote = { symbolId: '7', close: '104', bidPrice: '104.1', askPrice: '103.9' }
const terms = { tradeRight: 7, minVolume: 0.1, maxVolume: 10, volumeStep: 0.1, contractSize: 100 }

let unmount = () => {}
beforeEach(() => {
  Object.assign(useMainStore(), { acctId: '70' })
  useVarietyStore().updateStock(quote, { isChange: true })
})
afterEach(() => {
  unmount()
  document.body.replaceChildren()
})
async function show(screen: Component, props: object = {}): Promise<void> {
  unmount()
  const app = createApp(() => h(screen, props))
  const place = document.createElement('div')
  document.body.append(place)
  app.mount(place)
  unmount = () => app.unmount()
  await nextTick()
}

test('an order waits for the terms of its symbol, which bring the lots, and a new price changes none of its fields', async () => {
  await show(createdOrder, { show: true, isOfReplay: false })
  const lots = document.querySelector<HTMLInputElement>('.sheet input')!
  const submit = document.querySelector<HTMLButtonElement>('.sheet .submit')!
  expect([lots.value, lots.disabled, submit.disabled]).toEqual(['', true, true])
  await expect.poll(() => submit.ariaDisabled).toBe(null)
  useVarietyStore().updateStock(terms)
  await nextTick()
  expect([lots.value, lots.disabled, submit.disabled]).toEqual(['0.1', false, false])
  expect(submit.ariaDisabled, 'they are read before they are traded').toBe('true')

  lots.value = '0.5'
  lots.dispatchEvent(new Event('input'))
  const addTo = (name: string) => document.querySelector<HTMLButtonElement>(`[aria-label="${name} +"]`)!.click()
  addTo('Take Profit')
  await nextTick()
  useVarietyStore().updateStock({ ...quote, close: '105' }, { isTick: true })
  await nextTick()
  addTo('Stop Loss')
  await nextTick()
  const fields = [...document.querySelectorAll<HTMLInputElement>('.sheet input')]
  expect(fields.map(({ value }) => value)).toEqual(['0.5', '104.00', '105.00', ''])
})

test('an order that waits for its price needs one, also while none of the market is known', async () => {
  useVarietyStore().updateStock({ symbolId: '7', ...terms }, { isChange: true })
  await show(createdOrder, { show: true, isOfReplay: false })
  eventBus.emit('changeTraderType', OrderType.buyLimit)
  await nextTick()
  const price = document.querySelector<HTMLInputElement>('.sheet input')!
  const submit = document.querySelector<HTMLButtonElement>('.sheet .submit')!
  expect([price.value, submit.disabled]).toEqual(['', true])
  price.parentElement!.querySelector<HTMLButtonElement>('button:last-of-type')!.click()
  await nextTick()
  expect([price.value, submit.disabled]).toEqual(['0.00', true])
  price.value = '90'
  price.dispatchEvent(new Event('input'))
  await nextTick()
  expect(submit.disabled).toBe(false)
})

test('an order goes out at the price of its side, or at its own, with the levels and the words of its form', async () => {
  useVarietyStore().updateStock(terms)
  // A refused one leaves the form open.
  const post = vi.spyOn(client, 'post').mockRejectedValue(new ApiError('1', 'X1', 'Not today.'))
  onTestFinished(() => post.mockRestore())
  const orderFrom = async (selector: string) => {
    const button = document.querySelector<HTMLButtonElement>(selector)!
    await expect.poll(() => button.disabled || button.ariaDisabled === 'true').toBe(false)
    button.click()
    await expect.poll(() => post.mock.calls.length).toBe(1)
    const [[, body]] = post.mock.calls
    post.mockClear()
    return readOrder(Object(body).param)
  }
  const own = { symbolId: '7', accountId: '70', ticketAmount: 10 }

  await show(quickTrade)
  expect(await orderFrom('.sell > button')).toMatchObject({ ...own, orderType: 1, operation: 1, price: '103.9' })
  expect(await orderFrom('.buy > button')).toMatchObject({ ...own, orderType: 0, operation: 0, price: '104.1' })

  await show(createdOrder, { show: true, isOfReplay: false })
  for (const [orderType, direction, price, takeProfit, stopLoss] of [
    [OrderType.buy, 1, 104.1, 110, 90],
    [OrderType.sell, 2, 103.9, 90, 110],
    [OrderType.buyLimit, 1, 100, 105, undefined],
    [OrderType.sellStop, 2, 101, undefined, 106],
  ] as const) {
    eventBus.emit('changeTraderType', orderType)
    await nextTick()
    const fields = [...document.querySelectorAll<HTMLInputElement>('.sheet input')]
    const texts = [takeProfit, stopLoss, `as ${orderType}`]
    if (fields.length > 4) fields[0].value = String(price)
    for (const [i, text] of texts.entries()) fields.slice(-3)[i].value = String(text ?? '')
    for (const field of fields) field.dispatchEvent(new Event('input'))
    const order = await orderFrom('.sheet .submit')
    expect(order).toMatchObject({ ...own, orderType, direction, price, count: 0.1, comment: `as ${orderType}` })
    expect([order.takeProfit, order.stopLoss]).toEqual([takeProfit, stopLoss])
  }
})

test('an order that has opened, and one that is over, tell each figure beside its name, and the account how safe it is', async () => {
  const figures = () =>
    Object.fromEntries(
      [...document.querySelectorAll('.sheet .row, dl > div')].map(({ children: [name, value] }) => [
        name.textContent,
        value?.textContent,
      ]),
    )
  const order = {
    orderId: 10_001,
    orderType: OrderType.sell,
    digits: 2,
    ticket: 0.3,
    realOpenPrice: 104,
  } as ReplayOrder
  Object.assign(order, { takeProfit: 90, stopLoss: 110, currentPrice: 104.1, latestPrice: 103.9 })
  const levels = { 'Take Profit': '90', 'Stop Loss': '110' }
  await show(tradeSuccess, { show: true, isOfReplay: false, order })
  expect(figures()).toMatchObject(levels)

  const replay = useReplayStore()
  replay.setReplayMode(ReplayMode.DRILL)
  onTestFinished(() => replay.setReplayMode(ReplayMode.NONE))
  replay.updateAccountInfo({ netWorth: 100_000, usedMargin: 12_500 })
  useOrderStore().updateOrderItem({ type: 'hold', data: order })
  useOrderStore().updateOrderItem({ type: 'history', data: { ...order, realClosePrice: 98.5 } })
  await show(orderList, { show: true })
  expect(figures()).toMatchObject({ 'Margin ratio': '800.00 %' })
  const ways = []
  for (const tab of document.querySelectorAll<HTMLElement>('.tabs > button')) {
    tab.click()
    await nextTick()
    ways.push([...document.querySelectorAll('.from-to > .num')].map(({ textContent }) => textContent))
  }
  expect(ways, 'held, then closed').toEqual([
    ['104.00', '104.10'],
    ['104.00', '98.50'],
  ])
  document.querySelector<HTMLElement>('.order-line')!.click()
  await nextTick()
  expect(figures()).toMatchObject(levels)
})

test('the list of order types goes with its form when the account does', async () => {
  const isOpen = ref(true)
  const follow = { 'onUpdate:show': (show: boolean) => (isOpen.value = show) }
  await show(() => h(orderTypeSelect, { show: isOpen.value, ...follow, direction: 1, orderType: 0 }))
  for (const [acctId, stays] of [
    // The host writes it as a number, too.
    [70, true],
    ['71', false],
  ] as const) {
    useMainStore().acctId = acctId
    await nextTick()
    expect(isOpen.value, `on ${acctId}`).toBe(stays)
  }
})

test('the lots of the bar stay when it goes to the other end of the chart, and are of one symbol, account and stay', async () => {
  useVarietyStore().updateStock(terms)
  const { setting, toggleChartFull } = useChartStore()
  const lots = () => document.querySelector('input')!
  const type = (text: string) => {
    lots().value = text
    lots().dispatchEvent(new Event('input'))
  }
  useChartStore().toggleChartFull(1, false)
  await show(quickTrade)
  expect(lots().value).toBe('0.1')
  // Full screen may end in the middle of a figure.
  type('')
  useChartStore().toggleChartFull(0, false)
  await nextTick()
  useChartStore().toggleChartFull(1, false)
  await show(quickTrade)
  expect(lots().value).toBe('0.1')
  type('0.5')
  for (const stay of [() => toggleChartFull(2, false), () => Object.assign(setting, { quickTradePos: 1 })]) {
    stay()
    await nextTick()
  }
  await show(quickTrade)
  expect(lots().value).toBe('0.5')
  // Only the bar goes; days may pass.
  for (const quickTradePos of [0, 1]) {
    Object.assign(setting, { quickTradePos })
    await nextTick()
  }
  await show(quickTrade)
  expect(lots().value).toBe('0.1')
  const symbol = { ...quote, ...terms }
  for (const change of [
    () => useVarietyStore().updateStock({ ...symbol, symbolId: '8' }, { isChange: true }),
    // What was tried on the demo account.
    () => Object.assign(useMainStore(), { acctId: '71' }),
    () => {
      useReplayStore().setReplayMode(ReplayMode.DRILL)
      useVarietyStore().setReplayStock({ ...symbol, symbolId: '8' })
    },
    () => useReplayStore().setReplayMode(ReplayMode.NONE),
  ]) {
    type('0.5')
    await nextTick()
    change()
    await nextTick()
    expect(lots().value, String(change)).toBe('0.1')
  }
})

test('a side of the market that dies or comes back holds up that side alone', async () => {
  useVarietyStore().updateStock(terms)
  await show(quickTrade)
  const [sell, buy] = document.querySelectorAll<HTMLButtonElement>('.side > button')
  const areDeaf = () => [sell, buy].map((side) => side.disabled || side.ariaDisabled === 'true')
  await expect.poll(areDeaf).toEqual([false, false])
  for (const askPrice of ['', quote.askPrice]) {
    useVarietyStore().updateStock({ ...quote, askPrice }, { isTick: true })
    await nextTick()
    expect(areDeaf()).toEqual([true, false])
  }
})

test('a large deposit is whole on a small phone with large letters', async () => {
  const { documentElement: root, body } = document
  root.style.fontSize = '130%'
  body.style.inlineSize = '320px'
  onTestFinished(() => {
    for (const element of [root, body]) element.removeAttribute('style')
  })
  await show(OrderRow, { entry: { orderId: '1', orderType: 21, orderStatus: 9, profit: 10_000_000 } })
  const amount = document.querySelector('.row > b')!
  expect(amount.textContent).toContain('10000000.00 USD')
  expect(amount.getBoundingClientRect().right).toBeLessThanOrEqual(320)
})
