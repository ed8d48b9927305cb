/*
 * Checks how stored indicator settings become values to compute with: conversion and correction of
 * parameters, number of decimals, price source, and thinning out of a series. The functions get
 * plain objects, and only the decimals need a panel.
 */
import { expect, test } from 'vitest'
import { webChart_initPanelParamConfig } from '../panels/panelParam'
import { webChart_IndexOptions } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { getDigitsType, getValueByType, getValueFromIndexObj, simplePoint } from './indicatorOptions'

// Without an indicator type, no minimum applies here, so unreadable texts stay NaN. Booleans, null
// and lists are passed through unchanged, while an empty text becomes 0, as `Number('')` does.
test('settings that are stored as numeric texts become numbers', () => {
  const values = { text: '14', number: 3, empty: '', word: 'x', missing: undefined, on: true, none: null, list: [1] }
  const option = Object.entries(values).map(([name, value]) => ({ name, value }))
  expect(getValueFromIndexObj({ strandOption: { option } })).toEqual({
    ...values,
    text: 14,
    empty: 0,
    word: Number.NaN,
    missing: Number.NaN,
  })
  // An indicator with a settings screen of its own has no list.
  expect(getValueFromIndexObj({ strandOption: { option: true } })).toEqual({})
})

// Fails if a default lies below its own minimum or has a fraction where a whole number is
// required, because reading would then correct it.
test('reading the settings doesn’t change the default value of any parameter', () => {
  for (const [type, { option }] of Object.entries(webChart_IndexOptions)) {
    if (!Array.isArray(option)) continue
    const defaults = option.map(({ name, value, type }) => [name, type === 'input' ? Number(value) : value])
    expect(getValueFromIndexObj({ type: Number(type), strandOption: { option } })).toEqual(Object.fromEntries(defaults))
  }
})

// With lengths below 1, a calculation wouldn't end, or its values would grow to infinity.
test.each([
  [T.INDEX_SHOCK_MACD, { slowEma: '-', fastEma: '-5', macdEma: '0.5' }, { slowEma: 1, fastEma: 1, macdEma: 1 }],
  [T.INDEX_SHOCK_ATR, { period: '-5' }, { period: 0 }],
  [T.INDEX_EXTEND_ZIGZAG, { depth: '2.5', backstep: -5, deviation: -0.5 }, { depth: 2, backstep: 0, deviation: -0.5 }],
  [T.INDEX_WILLIAMS_GATOR, { jawsShift: '-5.5', lipsPeriod: 0 }, { jawsShift: -5, lipsPeriod: 1 }],
])('invalid parameters of indicator type %i are corrected: %j becomes %j', (type, stored, expected) => {
  // For example, "-" isn't a number and becomes the minimum 1, and 2.5 is cut to 2. Cutting goes
  // towards zero, so a shift of -5.5 becomes -5. A deviation of -0.5 stays, as neither rule
  // applies to it.
  const option = Object.entries(stored).map(([name, value]) => ({ name, value }))
  expect(getValueFromIndexObj({ type, strandOption: { option } })).toEqual(expected)
})

// In the last row, 0 decimals count as 2, and setting 5 adds one, which gives 3.
test.each([
  [0, 3, 0],
  [4, 3, 5],
  [5, 3, 4],
  [6, 3, 5],
  [7, 3, 3],
  [undefined, 3, 3],
  [5, 0, 3],
])(
  'with the decimals setting %s, on a chart with %i decimals, an indicator has %i decimals',
  (type, precision, decimals) => {
    const panel = webChart_initPanelParamConfig('main')
    panel.y_axis.precision = precision
    expect(getDigitsType(type, panel)).toBe(decimals)
  },
)

// The averages are (4 + 2) / 2, (4 + 2 + 3) / 3 and (2 * 3 + 4 + 2) / 4, which are all 3, and (1 +
// 4 + 2 + 3) / 4 = 2.5. No price belongs to 9.
test('the price source setting selects which price of a bar an indicator uses', () => {
  const bar = { o: 1, h: 4, l: 2, c: 3 }
  expect([1, 2, 3, 4, 5, 6, 7, 8, 9].map((type) => getValueByType(bar, type))).toEqual([
    3,
    1,
    4,
    2,
    3,
    3,
    3,
    2.5,
    undefined,
  ])
})

// In the second series, the last 0 is about 2.7 away from the line between the first 0 and the 9,
// more than the tolerance of 1, so it stays. Nulls and NaN are left out before thinning and end up
// as null.
test('thinning out a series keeps the points where its direction changes', () => {
  expect(simplePoint([1, 2, 3, 4, 5])).toEqual([1, null, null, null, 5])
  expect(simplePoint([null, 0, 0, 0, 0, 9, Number.NaN])).toEqual([null, 0, null, null, 0, 9, null])
})
