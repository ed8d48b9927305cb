import { expect, test } from 'vitest'
import { webChart_initPanelParamConfig } from '../panels/panelParam'
import { getDigitsType, getValueByType, getValueFromIndexObj, simplePoint } from './indicatorOptions'

test('numeric settings are numbers, however they are stored', () => {
  const values = { text: '14', number: 3, empty: '', word: 'x', missing: undefined, on: true, none: null, list: [1] }
  const option = Object.entries(values).map(([name, value]) => ({ name, value }))
  expect(getValueFromIndexObj({ strandOption: { option } })).toEqual({
    ...values,
    text: 14,
    empty: 0,
    word: Number.NaN,
    missing: Number.NaN,
  })
  // Computing with lengths below 1 would not end, or give averages without end.
  const typed = { name: 'slowEma', value: '-' }
  expect(getValueFromIndexObj({ strandOption: { option: [typed] } })).toEqual({ slowEma: 1 })
  const names = ['slowing', 'fastEma', 'depth', 'tenkanSen', 'period', 'backstep', 'jawsShift', 'deviation']
  const negative = names.map((name) => ({ name, value: '-5' }))
  expect(Object.values(getValueFromIndexObj({ strandOption: { option: negative } }))).toEqual([
    1, 1, 1, 1, 0, 0, -5, -5,
  ])
  // A kind with a settings screen of its own has no list.
  expect(getValueFromIndexObj({ strandOption: { option: true } })).toEqual({})
})

test.each([
  [0, 3, 0],
  [4, 3, 5],
  [5, 3, 4],
  [6, 3, 5],
  [7, 3, 3],
  [undefined, 3, 3],
  [5, 0, 3],
])('decimals of kind %s on a chart with %i: %i', (type, precision, decimals) => {
  const panel = webChart_initPanelParamConfig('main')
  panel.y_axis.precision = precision
  expect(getDigitsType(type, panel)).toBe(decimals)
})

test('the price of a bar', () => {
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

test('thinning keeps the bends of a series, in their places', () => {
  expect(simplePoint([1, 2, 3, 4, 5])).toEqual([1, null, null, null, 5])
  expect(simplePoint([null, 0, 0, 0, 0, 9, Number.NaN])).toEqual([null, 0, null, null, 0, 9, null])
})
