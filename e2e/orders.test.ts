/** Orders from the chart: with one tap on the trading account, with the form in a replay, and elsewhere at the host's. */
import type { Locator } from 'playwright'
import { beforeEach, expect, test } from 'vitest'
import type { Visit } from '../standin/host/address'
import { users } from '../standin/users'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

const [user] = users
const [account] = user.accounts
const rectangle = 71

let chart: ChartPage
/** What the host was told. */
let told: [name: string, payload?: string][]

setStage()
async function open(visit: Visit): Promise<void> {
  chart = await ChartPage.open(browser, standin, { ...visit, more: { fullType: '1' } })
  told = []
  await chart.page.exposeFunction('tellTest', (name: string, payload?: string) => told.push([name, payload]))
  await chart.page.evaluate(
    (names) => {
      const page = Object(window)
      page.native = Object.fromEntries(names.map((name) => [name, (payload?: string) => page.tellTest(name, payload)]))
    },
    ['addOrderItem', 'authentication', 'createOrder', 'orderList'],
  )
  await chart.hasBars()
}
beforeEach(async () => {
  await open({ user, account })
})

const ordersOnChart = () =>
  chart.page.evaluate(
    (symbolId) =>
      Object(window)
        .chart_order_list.filter((order: { symbolId: string }) => order.symbolId === symbolId)
        .map(({ orderType, ticket, orderStatus }: Record<string, number>) => [orderType, ticket, orderStatus]),
    gold,
  )
/** The bar that trades with one tap. */
const placeBar = (quickTradePos: number) =>
  chart.page.evaluate((quickTradePos) => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    $pinia._s.get('chart').modifyChartSetting({ quickTradePos })
  }, quickTradePos)
const outcomes = () => told.filter(([name]) => name === 'addOrderItem').map(([, payload]) => JSON.parse(payload ?? ''))

test('one tap is one order, of the lots and the symbol on show, whatever the line does', async () => {
  const { page } = chart
  const buy = page.getByRole('button', { name: 'BUY' })
  const lots = page.getByRole('textbox', { name: 'Lots' })
  // Who enters the field writes a new number; a second tap sets the caret.
  await lots.tap()
  await page.keyboard.type('0,057')
  await page.getByRole('button', { name: 'Lots +' }).tap()
  expect(await lots.inputValue()).toBe('0.06')
  const selected = () =>
    lots.evaluate(({ selectionStart, selectionEnd }: HTMLInputElement) => Number(selectionEnd) - Number(selectionStart))
  await lots.tap()
  expect(await selected()).toBe(4)
  // Sooner, it would be a double tap.
  await page.waitForTimeout(500)
  await lots.tap()
  expect(await selected()).toBe(0)
  // What the trader didn't see isn't traded.
  await lots.fill('0..5')
  await buy.tap()
  expect(await lots.inputValue()).toBe('0.06')

  standin.control.delay({ ms: 2000, path: '/trade/order', times: 1 })
  await chart.tapSeen(buy)
  await buy.tap({ force: true })
  await page.getByRole('button', { name: 'SELL' }).tap({ force: true })
  await page.getByText('Placing order').waitFor()
  await expect.poll(outcomes).toMatchObject([{ state: 0, data: { symbolId: gold, orderType: 0, ticket: 0.06 } }])
  await buy.tap({ force: true })
  await expect.poll(ordersOnChart).toEqual([[0, 0.06, 5]])

  standin.control.fail({ path: '/trade/order', subCode: 'X1', message: 'Not today.', times: 1 })
  await page.getByRole('button', { name: 'SELL' }).tap()
  await expect
    .poll(outcomes)
    .toMatchObject([{ state: 0 }, { state: 1, data: { subCode: 'X1', message: 'Not today.' } }])
  expect(await ordersOnChart()).toHaveLength(1)

  // The sides are deaf beside the lots.
  const { x, y, width, height } = (await page.locator('.quick-trade .sell').boundingBox())!
  await page.touchscreen.tap(x + width - 20, y + height / 2)
  await page.locator('.trading-btn .trade').tap()
  await page.locator('.trading-btn .order').tap()
  await expect.poll(() => told.slice(2).map(([name]) => name)).toEqual(['createOrder', 'orderList'])
})

test('the second half of a double tap trades nothing, whatever the first half closed', async () => {
  const { page } = chart
  const hand = await Hand.on(page)
  const buy = page.getByRole('button', { name: 'BUY' })
  const middleOf = async (control: Locator) => {
    const { x, y, width, height } = (await control.boundingBox())!
    return { x: x + width / 2, y: y + height / 2 }
  }
  const bar = await middleOf(buy)
  const star = page.locator('[aria-label="watchlist" i]:visible')
  // What is on the watchlist leaves it after a question.
  await star.tap()
  const covers = [
    {
      gap: 120,
      open: () => page.locator('.full-toolbar').getByText('H1', { exact: true }).tap(),
      last: page.locator('.sheet').getByText('D1', { exact: true }).last(),
    },
    {
      gap: 300,
      open: () => chart.emit('createdOrder'),
      last: page.locator('.sheet').getByLabel('Close', { exact: true }),
    },
    { gap: 400, open: () => star.tap(), last: page.getByRole('button', { name: 'Cancel' }) },
    {
      gap: 300,
      open: () => chart.askScreen('toReplay'),
      last: page.getByRole('button', { name: 'Exit Replay Mode' }),
    },
  ]
  for (const { gap, open, last } of covers) {
    await open()
    await last.waitFor()
    // A trader reads before the first tap, and taps again by mistake, this much later.
    await page.waitForTimeout(400)
    await hand.tap(await middleOf(last))
    await page.waitForTimeout(gap)
    await hand.tap(bar)
    await last.waitFor({ state: 'detached' })
  }
  // Nor does a finger that came down on a sheet which the host has closed since.
  await chart.emit('createdOrder')
  await covers[1].last.waitFor()
  hand.put(bar)
  await chart.emit('closePopup')
  await covers[1].last.waitFor({ state: 'detached' })
  await hand.lift()

  await chart.tapSeen(buy)
  await expect.poll(ordersOnChart).toEqual([[0, 0.01, 5]])
  await expect.poll(outcomes).toHaveLength(1)

  // A screen reader taps without a finger, whatever the last one did.
  await hand.swipe([bar, { x: bar.x, y: bar.y - 200 }], 100)
  await expect.poll(() => buy.isEnabled()).toBe(true)
  await buy.evaluate((button: HTMLElement) => button.click())
  await expect.poll(ordersOnChart).toHaveLength(2)
})

test('beside open sheets, a tap that would trade closes the topmost one instead', async () => {
  const { page } = chart
  const hand = await Hand.on(page)
  await placeBar(1)
  await page.evaluate((tool) => Object(window).webChart_SetCurrentToolType(tool), rectangle)
  await expect.poll(() => page.evaluate(() => Object(window)._curDrawingToolType)).toBe(rectangle)
  await hand.tap({ x: 80, y: 500 })
  await hand.tap({ x: 220, y: 320 })
  const colour = () =>
    page.evaluate((tool) => {
      const { _drawObjArray } = Object(window)
      return _drawObjArray.find(({ type }: { type: number }) => type === tool)?.lineColor
    }, rectangle)
  const before = await colour()
  const sheets = page.locator('.sheet')
  await page.locator('.edit-tools').getByRole('button', { name: 'Settings' }).tap()
  await sheets.getByRole('button', { name: 'Customize' }).first().tap()
  await page.getByRole('button', { name: '#f44336' }).tap()
  await expect.poll(colour).toBe('#f44336ff')
  await sheets.getByRole('button', { name: 'Customize' }).first().tap()
  await expect.poll(() => sheets.count()).toBe(2)
  await page.waitForTimeout(700)

  const { x, y, width, height } = (await page.getByRole('button', { name: 'BUY' }).boundingBox())!
  const tapBuy = () => hand.tap({ x: x + width / 2, y: y + height / 2 })
  await tapBuy()
  await expect.poll(() => sheets.count()).toBe(1)
  expect(await colour()).toBe('#f44336ff')
  // What wasn't saved is taken back, and the second half of a double tap trades nothing either.
  await tapBuy()
  await page.waitForTimeout(100)
  await tapBuy()
  await expect.poll(() => sheets.count()).toBe(0)
  expect([await colour(), outcomes()]).toEqual([before, []])

  await page.waitForTimeout(700)
  await tapBuy()
  await expect.poll(outcomes).toHaveLength(1)
})

test('nobody trades at a dead price, and the first tap on what looks open counts', async () => {
  const { page } = chart
  const buy = page.getByRole('button', { name: 'BUY' })
  const submit = page.locator('.sheet .submit')
  const colours = async () => {
    const sides = await page.locator('.quick-trade .side').all()
    return new Set(await Promise.all(sides.map((side) => side.evaluate((it) => getComputedStyle(it).backgroundColor))))
  }
  standin.control.fail({ path: 'getSnapshot' })
  // The connection stands, but nothing comes through.
  const silence = { ms: 60_000 }
  standin.control.hold(silence)
  // Neither green nor red.
  await expect.poll(async () => (await colours()).size, { timeout: 15_000 }).toBe(1)
  await chart.emit('createdOrder')
  await page.locator('.sheet .submit:disabled').waitFor()
  // The ticks stay away, but a price can be had.
  standin.control.calm()
  standin.control.hold(silence)
  await page.locator('.sheet .submit:enabled').waitFor()
  await page.locator('.sheet').getByLabel('Close', { exact: true }).tap()
  await submit.waitFor({ state: 'detached' })
  await buy.tap()
  await expect.poll(outcomes).toHaveLength(1)

  for (const symbolId of ['5601', gold]) {
    await chart.emit('changeStock', standin.control.stock({ symbolId }))
    await expect.poll(() => chart.store('variety')).toMatchObject({ stock: { symbolId } })
    await buy.tap()
    await expect.poll(() => outcomes().at(-1)).toMatchObject({ state: 0, data: { symbolId } })
  }
  expect(outcomes()).toHaveLength(3)

  // A busy page shows the first price late: until then the trader sees none, and two grey sides.
  const hand = await Hand.on(page)
  const tapUnseenPrice = async (symbolId: string, control: Locator, open?: () => Promise<void>) => {
    standin.control.hold(silence)
    standin.control.fail({ path: 'getSnapshot', status: 503 })
    await chart.emit('changeStock', standin.control.stock({ symbolId }))
    await expect.poll(() => page.locator('.quick-trade .buy .num').textContent()).toBe('---')
    expect((await colours()).size).toBe(1)
    await open?.()
    // The order before is over.
    await page.waitForTimeout(700)
    expect(await control.isDisabled()).toBe(true)
    await control.evaluate((control) => {
      const news = new MutationObserver(() => {
        news.disconnect()
        Object(window).tellTest('busy')
        for (const end = performance.now() + 2000; performance.now() < end; );
      })
      news.observe(control, { attributeFilter: ['disabled'] })
    })
    const { x, y, width, height } = (await control.boundingBox())!
    standin.control.calm()
    await expect.poll(() => told.at(-1)?.[0], { interval: 10 }).toBe('busy')
    await page.waitForTimeout(600)
    await hand.tap({ x: x + width / 2, y: y + height / 2 })
    await page.waitForTimeout(300)
  }
  await tapUnseenPrice('5602', buy)
  expect(outcomes()).toHaveLength(3)
  await buy.tap()
  await expect.poll(outcomes).toHaveLength(4)

  // The form tells by itself, also where there is no bar.
  await tapUnseenPrice('5601', submit, async () => {
    await placeBar(0)
    await chart.emit('createdOrder')
    await submit.waitFor()
  })
  const success = page.getByText('Execution succeeded')
  expect(await success.count()).toBe(0)
  await submit.tap()
  await success.waitFor()
})

test('the form also serves the trading account: an order can wait there for its price', async () => {
  const { page } = chart
  await chart.emit('createdOrder')
  const submit = page.locator('.sheet .submit')
  await page.getByRole('button', { name: /^Type/ }).tap()
  await page.locator('.row', { hasText: 'Buy Limit' }).tap()
  const price = page.locator('.sheet .number-input', { hasText: 'Price' }).locator('input')
  expect(Number(await price.inputValue())).toBeGreaterThan(0)
  await price.fill('9000')
  await chart.tapSeen(submit)
  await page.getByText('Execution succeeded').waitFor()
  // A buyer who would pay 9000 gets what he wants at once.
  await expect.poll(ordersOnChart).toEqual([[0, 0.01, 5]])
  await chart.tapSeen(page.getByRole('button', { name: 'View order' }))
  await expect.poll(() => told).toEqual([['orderList', undefined]])
  await submit.waitFor({ state: 'detached' })

  await chart.emit('createdOrder')
  await page.getByRole('button', { name: 'Sell', exact: true }).tap()
  await page.getByRole('button', { name: /^Type/ }).tap()
  await page.locator('.row', { hasText: 'Sell Limit' }).tap()
  await price.fill('9000')
  await chart.tapSeen(submit)
  await page.getByText('Execution succeeded').waitFor()
  await expect.poll(ordersOnChart).toEqual([
    [0, 0.01, 5],
    [3, 0.01, 1],
  ])

  // What is wrong in the bar holds up the bar alone: one tap sends this order.
  await chart.emit('closePopup')
  await submit.waitFor({ state: 'detached' })
  await page.getByRole('textbox', { name: 'Lots' }).fill('0..5')
  const answers = [
    { state: 0, trouble: { times: 0 } },
    { state: 1, trouble: { subCode: 'X1', message: 'Not today.', times: 1 } },
  ]
  for (const [i, { state, trouble }] of answers.entries()) {
    await chart.emit('createdOrder')
    const path = 'POST /trade/order'
    standin.control.delay({ ms: 1500, path, times: 1 })
    standin.control.fail({ path, ...trouble })
    await chart.tapSeen(submit)
    // What was written for one account isn't sent to another, and a late answer isn't shown there: the host tells of it.
    const { id, bindId, token } = user.accounts[1 - i]
    await chart.call('changeAccount', JSON.stringify({ acctId: id, bindId, orvToken: token }))
    await submit.waitFor({ state: 'detached' })
    await expect.poll(() => outcomes().at(-1)).toMatchObject({ state })
    await page.waitForTimeout(300)
    expect(await page.getByText(/Execution succeeded|Not today/).count()).toBe(0)
  }
})

test('who may only look can’t trade, and a stranger to the real market is asked who he is first', async () => {
  await chart.close()
  await open({ user, account: user.accounts[2] })
  await expect.poll(() => chart.page.getByRole('button', { name: 'BUY' }).isDisabled()).toBe(true)
  await chart.close()
  await open({ user: users[1], account: users[1].accounts[0] })
  await chart.tapSeen(chart.page.getByRole('button', { name: 'BUY' }))
  await expect.poll(() => told).toEqual([['authentication', undefined]])
  expect(await ordersOnChart()).toEqual([])
})

test('the market closes an order at its take profit, and the chart follows', async () => {
  const wish = { accountId: account.id, symbolId: gold, orderType: 0, ticket: 0.1 }
  await standin.control.order({ ...wish, takeProfit: 9000 })
  await expect.poll(ordersOnChart).toEqual([[0, 0.1, 5]])
  await standin.control.order({ ...wish, takeProfit: 1 })
  await expect.poll(ordersOnChart).toEqual([
    [0, 0.1, 5],
    [0, 0.1, 9],
  ])
})

interface Account {
  userHoldOrderList: Record<'ticket' | 'takeProfit' | 'stopLoss' | 'comment' | 'realOpenPrice', unknown>[]
  userHistoryOrderList: { ticket: number }[]
}

test('in a replay an order opens once it has begun, changes, closes in part, and never reaches the real account', async () => {
  const { page } = chart
  const account = () => chart.store<Account>('order')
  const submit = page.locator('.sheet .submit')
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await chart.store<{ replayState: number }>('replay')).replayState).toBe(1)
  const quickLots = page.locator('.quick-trade input')
  await quickLots.fill('5')
  await page.locator('.trading-btn .trade').tap()
  await chart.tapSeen(submit)
  await page.getByText('Replay has not started yet').waitFor()

  // The service knows of no such replay.
  await page.route('**/review/**', (route) => route.abort())
  await page.evaluate(() => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    const { replay } = $pinia.state.value
    replay.replayState = 3
    Object.assign(replay.replayUserSetting, { balance: 10_000, netWorth: 10_000, remainMargin: 10_000 })
  })
  const field = (label: string) => page.locator('.sheet .number-input', { hasText: label }).last().locator('input')
  await field('Lots').fill('0,05')
  await field('Take Profit').fill('9000.12')
  await field('Stop Loss').fill('1')
  await page.locator('.sheet .comment input').fill('as planned')
  await chart.isRead()
  // A finger in a hurry. The result covers the button at once, so nothing may have to load for it.
  await page.route('**/*.js', (route) => route.abort())
  await submit.evaluate((button: HTMLElement) => {
    button.click()
    button.click()
  })
  await page.getByText('Execution succeeded').waitFor()
  await page.unroute('**/*.js')
  expect(await account()).toMatchObject({ userHoldOrderList: [{ ticket: 0.05, takeProfit: 9000.12, stopLoss: 1 }] })

  await chart.tapSeen(page.getByRole('button', { name: 'View order' }))
  await page.locator('.order-line').tap()
  await page.getByRole('button', { name: 'Modify Order' }).tap()
  expect(await field('Stop Loss').inputValue()).toBe('1')
  await field('Take Profit').fill('1')
  const change = page.getByRole('button', { name: 'Edit', exact: true })
  await chart.tapSeen(change)
  await page.getByText('Invalid TP price').waitFor()
  await field('Take Profit').fill('')
  await field('Stop Loss').fill('2')
  await chart.tapSeen(change)
  await page.getByText('Done', { exact: true }).waitFor()
  expect((await account()).userHoldOrderList).toMatchObject([{ takeProfit: null, stopLoss: 2, comment: 'as planned' }])
  await page.locator('.sheet').last().getByLabel('Close', { exact: true }).tap()

  await page.locator('.order-foot button').last().tap()
  await page.getByRole('button', { name: '1/2' }).tap()
  await page.getByText('0.03 lots left').waitFor()
  await chart.isRead()
  // The second half of a double tap doesn't answer a question that nobody has read. A timer would be late on a busy machine.
  await page.getByRole('button', { name: /^Close price/ }).evaluate(async (button: HTMLElement) => {
    button.click()
    const confirm = () => document.querySelector<HTMLElement>('.van-dialog__confirm')
    while (!confirm()) await new Promise(requestAnimationFrame)
    confirm()?.click()
  })
  await chart.tapSeen(page.getByRole('button', { name: 'Confirm' }))
  await expect
    .poll(account)
    .toMatchObject({ userHoldOrderList: [{ ticket: 0.03 }], userHistoryOrderList: [{ ticket: 0.02 }] })

  // A finger that bounces on the quick bar, where the answer is there at once.
  await chart.emit('closePopup')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await chart.isRead()
  await page.locator('.quick-trade .buy button').evaluate(async (button: HTMLElement) => {
    button.click()
    await new Promise(requestAnimationFrame)
    button.click()
  })
  const [{ realOpenPrice }, ...others] = (await account()).userHoldOrderList
  expect(others, 'one more, and not at the price of today').toMatchObject([{ realOpenPrice }])

  // The host opens another symbol: the replay ends, and its sheets go with it.
  await page.locator('.trading-btn .order').tap()
  await page.locator('.sheet').waitFor()
  await chart.openSymbol('5601')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await chart.hasBars()
  expect(await ordersOnChart()).toEqual([])
  await expect.poll(() => quickLots.inputValue()).toBe('0.01')
})
