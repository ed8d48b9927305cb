/*
 * Renders an article with an analyst's opinion into the real page file, then reads the card back
 * as text, classes and inline styles. Quotes enter through `initMessageData`, as comma-separated
 * text, and change the card that is on the page. `openPage` runs before each test, and a test must
 * render before it sends a quote. `page.allNewsObj` holds the opinions that are still followed, so
 * some tests also check that an entry is gone.
 */
import { beforeEach, expect, test } from 'vitest'
import pageFile from '../analystNewsDetail.html?raw'
import { analystHtmlText } from './opinionPage'
import { initMessageData, quaOpenClose } from './quotes'
import type { AnalystOrder } from './record'
import { page } from './state'
import { $, colors, openPage, textOf } from './testing/openPage'

const buy: AnalystOrder = {
  tradeDirection: 1,
  tradeStatus: 2,
  stopPrice: 1.08,
  entryPrice: 1.085,
  profitPrice: 1.095,
  precision: 4,
  entryTime: 1,
  askPrice: 1.0873,
  bidPrice: 1.0871,
  close: 1.0872,
  change: 0.001,
  changeRate: 0.0009,
  stockId: 'FXeur',
  symbol: 'EURUSD',
  stockName: 'Euro',
  mainType: '1',
}
/**
 * Stop and target swap sides for a sale: the target of 1.07 is below the entry price of 1.085. A
 * sale is evaluated at the bid price, so 1.0873 is a loss of 23 points.
 */
const sell: AnalystOrder = { ...buy, tradeDirection: 2, stopPrice: 1.09, profitPrice: 1.07, bidPrice: 1.0873 }

const render = (opinion: AnalystOrder | null, langId = 0, pointPip = 1, newsId = 9) =>
  analystHtmlText(375, { newsId, title: 'Opinion', stockInfo: opinion }, 2, langId, 0, '', 2, pointPip, colors, 0)

/**
 * Sends a tick of the symbol, with the ask price, bid price, last price, change and rate in fields 2, 3, 5, 10 and 11.
 */
const sendTick = (ask: string, bid: string, close: string, change = '0.0012', rate = '0.0011') =>
  initMessageData(['FXeur', '', ask, bid, '', close, '', '', '', '', change, rate, '', '', '', '', '1'].join(','))
const afterTimers = () => new Promise((resolve) => setTimeout(resolve, 5))

const result = () => `${textOf('.analysis_type')} ${textOf('.orders_value')} ${textOf('.state_name')}`
/**
 * Strips the prefix that `analyst` writes. A segment that `analyst` hasn't painted has no
 * `speed_type`, so its class stays `speed_close`, which the table below expects for opinions
 * without a calculated result.
 */
const segmentClasses = () => $('.speed_close').className.replace('speed_type speed_close ', '')

beforeEach(() => openPage(pageFile))

// Points are the distance from the entry price in units of the last decimal: 1.0873 - 1.085 is 23
// with four decimals. A price beyond the range counts as the stop or target it passed, so both
// 1.0951 and an end price of 2 give +100. The status 9 has no text of its own: it is shown as
// expired, with the points that the host sent and without a sign.
test.each<[string, AnalystOrder, string, string]>([
  ['in trade above its entry price', buy, 'TRADING +23 Profit', 'profit'],
  ['to sell, in trade above its entry price', sell, 'TRADING -23 Loss', 'loss sell'],
  ['for a symbol with unknown decimals', { ...buy, precision: null }, 'TRADING -- Profit', 'profit'],
  ['at its entry price', { ...buy, askPrice: 1.085 }, 'TRADING 0 Flat', 'flat'],
  ['beyond its target', { ...buy, askPrice: 1.0951 }, 'CLOSED +100 Profit', 'sucssce'],
  ['at its stop price', { ...buy, askPrice: '1.0800' }, 'CLOSED -50 Loss', 'error'],
  ['closed beyond its range', { ...buy, tradeStatus: 3, endPrice: 2 }, 'CLOSED +100 Profit', 'sucssce'],
  [
    'to sell, closed inside its range',
    { ...sell, tradeStatus: 3, endPrice: 1.08 },
    'CLOSED +50 Profit',
    'profiterror sell',
  ],
  ['closed at a loss', { ...buy, tradeStatus: 3, endPrice: 1.084 }, 'CLOSED -10 Loss', 'losserror'],
  ['that was never entered', { ...buy, tradeStatus: 3, endPrice: 1.09, entryTime: null }, 'CLOSED 0 Flat', 'flat'],
  ['that is pending', { ...buy, tradeStatus: 1 }, 'PENDING -- PENDING', 'speed_close'],
  ['that has expired', { ...buy, tradeStatus: 4 }, 'EXPIRED -- EXPIRED', 'speed_close'],
  [
    'with a status that only the host knows',
    { ...buy, tradeStatus: 9, successStatus: 1, point: 12 },
    'EXPIRED 12 Profit',
    'speed_close',
  ],
  ['without an ask price', { ...buy, askPrice: '' }, 'TRADING -- TRADING', 'speed_close'],
  ['closed at an unknown price', { ...buy, tradeStatus: 3, endPrice: 0 }, 'CLOSED -- CLOSED', 'speed_close'],
])(
  'the card shows the status, the result and the range bar of an analyst’s opinion %s',
  (_, opinion, expected, look) => {
    render(opinion)
    expect(result()).toBe(expected)
    expect(segmentClasses()).toBe(look)
  },
)

// The bar of `buy` runs from 1.08 to 1.095, so the entry price is at 0.005 / 0.015 = 33.33%, and
// the segment up to 1.0873 is 15.33% long. The bar of `sell` runs from 1.07 to 1.09, which puts
// the same entry price at 75%. An entry price of 1.0822 is at 14.67%, below the limit of 15% for
// `left_pos`.
test('the range bar shows prices at their positions, which are measured from the right on an Arabic page', () => {
  render(buy)
  expect($('.speed_admission').getAttribute('style')).toBe('left:33.33%')
  expect(Number.parseFloat($('.speed_close').style.left)).toBeCloseTo(33.33, 1)
  expect(Number.parseFloat($('.speed_close').style.width)).toBeCloseTo(15.33, 1)
  render(sell, 8)
  expect($('.speed_admission').getAttribute('style')).toBe('right:75.00%')
  expect($('.speed_close').style.right).not.toBe('')
  render({ ...buy, entryPrice: 1.0822 })
  expect($('.speed_admission').className).toBe('speed_admission left_pos')
  expect($('.news_qua_bottom').classList).toContain('top_el')
})

test('a quote updates the prices on the card, and closes the opinion at its target', async () => {
  render(buy, 0, 2)
  expect(result()).toBe('TRADING +2.3 Profit')
  sendTick('1.0880', '1.0878', '1.0879')
  await afterTimers()
  expect(result()).toBe('TRADING +3.0 Profit')
  expect(textOf('.close_change')).toBe('1.0879+0.11%+0.0012')
  expect($('.news_qua_top .close').className).toBe('close green')
  sendTick('1.0880', '1.0878', '1.0879')
  await afterTimers()
  expect($('.news_qua_top .close').className).toBe('close green')

  // The ask price reaches the target while the last price equals the stop. The opinion closes with
  // a profit, because a purchase is evaluated at its ask price. The result is there without
  // waiting for timers.
  sendTick('1.0950', '1.0948', '1.0800', '-0.002', '-0.0018')
  expect(result()).toBe('CLOSED +10.0 Profit')
  expect(page.allNewsObj[9]).toBeUndefined()
  // An ask price below the stop no longer matters after the opinion has closed, but the last price
  // is still updated. It turns red although the change in this tick is positive.
  sendTick('1.0700', '1.0698', '1.0700')
  await afterTimers()
  expect(result()).toBe('CLOSED +10.0 Profit')
  expect(textOf('.news_qua_top .close')).toBe('1.0700')
  expect($('.news_qua_top .close').className).toBe('close red')
})

test('quotes without a price, of other symbols, or after the card was removed don’t change the result of an opinion', async () => {
  render(buy)
  for (const missing of ['', '0', 'n/a']) sendTick(missing, missing, '')
  // This id differs from `FXeur` only in its capitals. An ask price of 1.07 is below the stop, so
  // the card would show CLOSED -50 if it took this quote.
  initMessageData('FXEUR,,1.07,1.07,,1.07,,,,,0,0')
  await afterTimers()
  expect(result()).toBe('TRADING +23 Profit')
  expect(textOf('.news_qua_top .close')).toBe('--')

  // The second article replaces the card of article 9. The entry of article 9 is dropped when its
  // opinion is next evaluated and no card is found.
  render(buy, 0, 1, 10)
  sendTick('1.0860', '1.0858', '1.0859')
  expect(result()).toBe('TRADING +10 Profit')
  expect(page.allNewsObj[9]).toBeUndefined()
})

test('a symbol receives its quotes also if its id is a number', () => {
  render({ ...buy, stockId: 42 })
  initMessageData('42,,1.0950,1.0948,,1.0949,,,,,0.1,0.01,,,,,1')
  expect(result()).toBe('CLOSED +100 Profit')
})

test('a new trading day clears the change of the price, and keeps the price', () => {
  render({ ...buy, precision: 5 })
  quaOpenClose('MARKET_1,FXeur')
  expect(textOf('.chang_data')).toBe('0.00100')
  quaOpenClose('MARKET_4,FXeur')
  expect(textOf('.close_change')).toBe('1.087200.00%0.00000')
  expect($('.chang_data').className).toBe('chang_data')
})

// Renders a valid opinion first, so that the test also proves that the old card is removed.
// `toFixed` throws for 500 decimals, so such an opinion must be rejected before any price is
// formatted.
test.each([
  ['no opinion', null],
  ['an opinion whose target equals its stop', { ...buy, profitPrice: buy.stopPrice }],
  ['an opinion with more decimals than a number can have', { ...buy, precision: 500 }],
])('an article with %s is shown without an opinion card', (_, opinion) => {
  render(buy)
  render(opinion)
  expect($('.news_qua_box')).toBeNull()
  expect(textOf('.news_title')).toBe('Opinion')
  expect(textOf('.btn_box')).toBe('Font sizeShare')
})
