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
// Imported here, because the module of the quick-trade bar needs the stores.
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
/** Shows a component on the page instead of the previous one. */
async function showScreen(screen: Component, props: object = {}): Promise<void> {
  unmount()
  const app = createApp(() => h(screen, props))
  const container = document.createElement('div')
  document.body.append(container)
  app.mount(container)
  unmount = () => app.unmount()
  await nextTick()
}

test('the order form is enabled when the contract terms arrive, and a new price doesn’t change its fields', async () => {
  await showScreen(createdOrder, { show: true, isReplaySheet: false })
  const lots = document.querySelector<HTMLInputElement>('.sheet input')!
  const submit = document.querySelector<HTMLButtonElement>('.sheet .submit')!
  expect([lots.value, lots.disabled, submit.disabled]).toEqual(['', true, true])
  await expect.poll(() => submit.ariaDisabled).toBe(null)
  useVarietyStore().updateStock(terms)
  await nextTick()
  expect([lots.value, lots.disabled, submit.disabled]).toEqual(['0.1', false, false])
  expect(submit.ariaDisabled, 'the user must read the lots first').toBe('true')

  lots.value = '0.5'
  lots.dispatchEvent(new Event('input'))
  const tapPlus = (name: string) => document.querySelector<HTMLButtonElement>(`[aria-label="${name} +"]`)!.click()
  tapPlus('Take Profit')
  await nextTick()
  useVarietyStore().updateStock({ ...quote, close: '105' }, { isTick: true })
  await nextTick()
  tapPlus('Stop Loss')
  await nextTick()
  const fields = [...document.querySelectorAll<HTMLInputElement>('.sheet input')]
  expect(fields.map(({ value }) => value)).toEqual(['0.5', '104.00', '105.00', ''])
})

test('a pending order can’t be sent without a price, even if the market price is unknown', async () => {
  useVarietyStore().updateStock({ symbolId: '7', ...terms }, { isChange: true })
  await showScreen(createdOrder, { show: true, isReplaySheet: false })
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

test('market orders are sent with the price of their side, and pending orders with the price from the form', async () => {
  useVarietyStore().updateStock(terms)
  // The service refuses each order, so that the form stays open.
  const post = vi.spyOn(client, 'post').mockRejectedValue(new ApiError('1', 'X1', 'Not today.'))
  onTestFinished(() => post.mockRestore())
  const placeOrder = async (selector: string) => {
    const button = document.querySelector<HTMLButtonElement>(selector)!
    await expect.poll(() => button.disabled || button.ariaDisabled === 'true').toBe(false)
    button.click()
    await expect.poll(() => post.mock.calls.length).toBe(1)
    const [[, body]] = post.mock.calls
    post.mockClear()
    return readOrder(Object(body).param)
  }
  const common = { symbolId: '7', accountId: '70', ticketAmount: 10 }

  await showScreen(quickTrade)
  expect(await placeOrder('.sell > button')).toMatchObject({ ...common, orderType: 1, operation: 1, price: '103.9' })
  expect(await placeOrder('.buy > button')).toMatchObject({ ...common, orderType: 0, operation: 0, price: '104.1' })

  await showScreen(createdOrder, { show: true, isReplaySheet: false })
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
    const order = await placeOrder('.sheet .submit')
    expect(order).toMatchObject({ ...common, orderType, direction, price, count: 0.1, comment: `as ${orderType}` })
    expect([order.takeProfit, order.stopLoss]).toEqual([takeProfit, stopLoss])
  }
})

/** Maps the labels on the screen to their values. */
const visibleValues = () =>
  Object.fromEntries(
    [...document.querySelectorAll('.sheet .row, dl > div')].map(({ children: [name, value] }) => [
      name.textContent,
      value?.textContent,
    ]),
  )
const order = {
  ...{ orderId: 10_001, orderType: OrderType.sell, digits: 2, ticket: 0.3, realOpenPrice: 104 },
  ...{ takeProfit: 90, stopLoss: 110, currentPrice: 104.1, latestPrice: 103.9 },
} as ReplayOrder
const levels = { 'Take Profit': '90', 'Stop Loss': '110' }

test('the confirmation of an order shows its take profit and stop loss', async () => {
  await showScreen(tradeSuccess, { show: true, isReplaySheet: false, order })
  expect(visibleValues()).toMatchObject(levels)
})

test('the order list of a replay shows the margin ratio and the prices of each order', async () => {
  const replay = useReplayStore()
  replay.setReplayMode(ReplayMode.DRILL)
  onTestFinished(() => replay.setReplayMode(ReplayMode.NONE))
  replay.updateAccountInfo({ netWorth: 100_000, usedMargin: 12_500 })
  useOrderStore().updateOrderItem({ type: 'hold', data: order })
  useOrderStore().updateOrderItem({ type: 'history', data: { ...order, realClosePrice: 98.5 } })
  await showScreen(orderList, { show: true })
  expect(visibleValues()).toMatchObject({ 'Margin ratio': '800.00 %' })
  const visiblePrices = []
  for (const tab of document.querySelectorAll<HTMLElement>('.tabs > button')) {
    tab.click()
    await nextTick()
    visiblePrices.push([...document.querySelectorAll('.from-to > .num')].map(({ textContent }) => textContent))
  }
  expect(visiblePrices, 'open orders, then closed orders').toEqual([
    ['104.00', '104.10'],
    ['104.00', '98.50'],
  ])
  document.querySelector<HTMLElement>('.order-line')!.click()
  await nextTick()
  expect(visibleValues()).toMatchObject(levels)
})

test('the list of order types closes when the user switches to another account', async () => {
  const isListOpen = ref(true)
  const updateIsOpen = { 'onUpdate:show': (show: boolean) => (isListOpen.value = show) }
  await showScreen(() => h(orderTypeSelect, { show: isListOpen.value, ...updateIsOpen, direction: 1, orderType: 0 }))
  for (const [acctId, staysOpen] of [
    // The host may also write the same account as a number.
    [70, true],
    ['71', false],
  ] as const) {
    useMainStore().acctId = acctId
    await nextTick()
    expect(isListOpen.value, `on ${acctId}`).toBe(staysOpen)
  }
})

test('the quick-trade bar keeps the typed lots when it moves, but not when it is hidden or when the symbol or the account changes', async () => {
  useVarietyStore().updateStock(terms)
  const { setting, toggleChartFull } = useChartStore()
  const lots = () => document.querySelector('input')!
  const typeLots = (text: string) => {
    lots().value = text
    lots().dispatchEvent(new Event('input'))
  }
  useChartStore().toggleChartFull(1, false)
  await showScreen(quickTrade)
  expect(lots().value).toBe('0.1')
  // Full screen may end while the field is empty.
  typeLots('')
  useChartStore().toggleChartFull(0, false)
  await nextTick()
  useChartStore().toggleChartFull(1, false)
  await showScreen(quickTrade)
  expect(lots().value).toBe('0.1')
  typeLots('0.5')
  for (const moveBar of [() => toggleChartFull(2, false), () => Object.assign(setting, { quickTradePos: 1 })]) {
    moveBar()
    await nextTick()
  }
  await showScreen(quickTrade)
  expect(lots().value).toBe('0.5')
  // Hides the bar and shows it again. Days may pass in between.
  for (const quickTradePos of [0, 1]) {
    Object.assign(setting, { quickTradePos })
    await nextTick()
  }
  await showScreen(quickTrade)
  expect(lots().value).toBe('0.1')
  const symbol = { ...quote, ...terms }
  for (const change of [
    () => useVarietyStore().updateStock({ ...symbol, symbolId: '8' }, { isChange: true }),
    // The new account may be a real one, after a demo account.
    () => Object.assign(useMainStore(), { acctId: '71' }),
    () => {
      useReplayStore().setReplayMode(ReplayMode.DRILL)
      useVarietyStore().setReplayStock({ ...symbol, symbolId: '8' })
    },
    () => useReplayStore().setReplayMode(ReplayMode.NONE),
  ]) {
    typeLots('0.5')
    await nextTick()
    change()
    await nextTick()
    expect(lots().value, String(change)).toBe('0.1')
  }
})

test('without a sell price, the quick-trade bar disables only its sell button, until shortly after the price is back', async () => {
  useVarietyStore().updateStock(terms)
  await showScreen(quickTrade)
  const [sell, buy] = document.querySelectorAll<HTMLButtonElement>('.side > button')
  const areDisabled = () => [sell, buy].map((button) => button.disabled || button.ariaDisabled === 'true')
  await expect.poll(areDisabled).toEqual([false, false])
  for (const askPrice of ['', quote.askPrice]) {
    useVarietyStore().updateStock({ ...quote, askPrice }, { isTick: true })
    await nextTick()
    expect(areDisabled()).toEqual([true, false])
  }
})

test('a large deposit is fully visible on a small phone with a large font', async () => {
  const { documentElement: root, body } = document
  root.style.fontSize = '130%'
  body.style.inlineSize = '320px'
  onTestFinished(() => {
    for (const element of [root, body]) element.removeAttribute('style')
  })
  await showScreen(OrderRow, { entry: { orderId: '1', orderType: 21, orderStatus: 9, profit: 10_000_000 } })
  const amount = document.querySelector('.row > b')!
  expect(amount.textContent).toContain('10000000.00 USD')
  expect(amount.getBoundingClientRect().right).toBeLessThanOrEqual(320)
})
