/*
 * Pins the codes and labels of the lookup tables, and runs the small functions that parse, sort or
 * format period names, trading sessions, rights masks, symbol names and UTC offsets. Each test
 * calls its functions directly with literal input, without a page or a store. Numeric codes are
 * written out as literals, so renumbering a table entry fails here even if the code that uses it
 * still compiles.
 */
import { expect, test } from 'vitest'
import { t } from '../locales/translator'
import { DrawToolType, drawToolLabel } from './drawTools'
import { IndexType, indicatorMenuGroups } from './indicatorMenu'
import { orderTypeLabels, orderTypeOptions, splitOrderRights, splitTradeRights } from './orders'
import { comparePeriodNames, defaultPeriods, parsePeriodName, periodMillis } from './periods'
import { symbolDisplayName } from './symbols'
import { parseTradeSessions } from './tradeSessions'
import { findUtcOffset } from './utcOffsets'

test('the name of a period determines its unit, its count and its length', () => {
  // Four hours of 3,600,000 ms make 14,400,000 ms.
  expect(parsePeriodName('H4')).toMatchObject({ peiod: 1, periodNum: 4, delete: false, millisecond: 14_400_000 })
  expect(parsePeriodName('M7')).toMatchObject({ peiod: 0, periodNum: 7, delete: true })
  // A name without digits counts as one unit.
  expect(parsePeriodName('MN')).toMatchObject({ peiod: 4, periodNum: 1, delete: true })
  expect(parsePeriodName('')).toBeUndefined()
  // Unit 3 is the week: 2 × 7 × 86,400,000 ms.
  expect(periodMillis(3, 2)).toBe(1_209_600_000)
})

test('the names of periods are sorted by unit, then by count', () => {
  // The unit outranks the count, so H1 comes after M45 and W52 before MN1. Counts are compared as
  // numbers, which makes M5 and M05 equal.
  expect([comparePeriodNames('H1', 'M45'), comparePeriodNames('M5', 'M05'), comparePeriodNames('W52', 'MN1')]).toEqual([
    1, 0, -1,
  ])
})

test('six of the default periods are selected', () => {
  expect(defaultPeriods.filter((period) => period.selected).map((period) => period.name)).toEqual([
    'M1',
    'M15',
    'H1',
    'D1',
    'W1',
    'MN1',
  ])
})

const tradingDay = (...hours: [number, number][]) => ({ trade: hours.map(([open, close]) => ({ open, close })) })
/**
 * Hours are clock times without a colon: 930 is 9:30. Sunday's only session opens and closes at 0,
 * which stands for a day without trading.
 */
const mondayOnly = JSON.stringify({ sunday: tradingDay([0, 0]), monday: tradingDay([930, 1130], [1300, 1600]) })

test('trading sessions are parsed into one list per weekday', () => {
  const { data } = parseTradeSessions(mondayOnly)
  // Index 0 is Sunday, so Monday's two sessions are at index 1.
  expect(data.trade.map((sessions) => sessions.length)).toEqual([0, 2, 0, 0, 0, 0, 0])
  // Without a session on any day, the result is one empty list instead of seven.
  expect(data.preMarket).toEqual([])
})

test('a trading day that crosses midnight is detected', () => {
  expect(parseTradeSessions(mondayOnly).state).toBe(false)
  // The first session opens at 2200 and the last closes at 2100, so the day crosses midnight. On
  // the Monday above, 930 is before 1600.
  expect(parseTradeSessions({ tuesday: tradingDay([2200, 2400], [0, 2100]) }).state).toBe(true)
})

test('each order type for buying and for selling has a label and a menu text', () => {
  const names = [1, 2].flatMap((side) =>
    orderTypeOptions(side).map(({ value, label }) => [value, orderTypeLabels[value], t(label)]),
  )
  // The trading service defines the numbers.
  expect(names).toEqual([
    [0, 'Buy', 'Market'],
    [2, 'Buy Limit', 'Limit'],
    [4, 'Buy Stop', 'Stop'],
    [1, 'Sell', 'Market'],
    [3, 'Sell Limit', 'Limit'],
    [5, 'Sell Stop', 'Stop'],
  ])
})

test('a bit mask of trading rights is split into its bits, unless it contains all rights or none', () => {
  // 127 has all seven bits set, and 255 is reduced to it. 5 is split into 1 + 4.
  expect([127, 255, 0, 5].map(splitOrderRights)).toEqual([127, 127, 0, [1, 4]])
  expect([7, 0, 3].map(splitTradeRights)).toEqual([7, 0, [1, 2]])
})

test('the name of a currency pair is shown with a slash', () => {
  expect(symbolDisplayName({ symbolType: 1, uniqueCode: 'EUR-USD' })).toBe('EUR/USD')
  // Type 5 is a stock, so its name is shown instead of its code. Only the first hyphen becomes a
  // slash.
  expect(symbolDisplayName({ symbolType: 5, name: 'A-B-C', uniqueCode: 'x' })).toBe('A/B-C')
})

test('a UTC offset is found by its number of hours', () => {
  expect(findUtcOffset('5.5')).toEqual({ label: '+05:30', value: 5.5, text: 'UTC +05:30', shortText: 'UTC+5:30' })
  // `Number('')` is 0, so an empty string would find UTC+0 if it weren't excluded first.
  expect([findUtcOffset(0)?.shortText, findUtcOffset(-2.5)?.label, findUtcOffset('')]).toEqual([
    'UTC+0',
    '-02:30',
    undefined,
  ])
})

test('indicators have the expected codes and menu groups', () => {
  expect(IndexType).toMatchObject({ INDEX_TREND_ADX: 200, INDEX_CHART_ALL_STYLE: 920 })
  expect(IndexType).not.toHaveProperty('INDEX_ORV_AR')
  expect(indicatorMenuGroups()[5].label).toBe(t('chart.Other'))
})

test('drawing tools have the expected codes and labels', () => {
  expect([DrawToolType.LINE_FREEDOM, DrawToolType.MEASURE, DrawToolType.ZOOMIN]).toEqual([80, 93, 94])
  expect(drawToolLabel({ type: DrawToolType.ICON, draw_icon_bigType: 2 })).toBe(t('chart.paster'))
  expect(drawToolLabel({ type: DrawToolType.MOUSE_ERASER })).toBeUndefined()
})
