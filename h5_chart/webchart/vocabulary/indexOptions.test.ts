/*
 * Checks the factory settings, built anew by each call, and the applied settings, a single table
 * shared by the whole module. Only fresh factory copies are modified here, so no test affects
 * another.
 */
import { expect, test } from 'vitest'
import { type IndexOptionItem, webChart_IndexOptions, webChart_IndexOptionsDefault } from './indexOptions'
import { webChart_ToolType as T } from './toolTypes'

/**
 * Maps parameter names to applied values. The type must have an array as `option`, otherwise `map`
 * throws.
 */
const valuesOf = (type: number) =>
  Object.fromEntries((webChart_IndexOptions[type].option as IndexOptionItem[]).map(({ name, value }) => [name, value]))

// Integer keys are listed in ascending order, so the expected types are sorted numerically. The
// JSON round trip drops undefined properties, as in the applied table.
test('every indicator type has settings, which are created anew on each call', () => {
  const [one, other] = [webChart_IndexOptionsDefault(), webChart_IndexOptionsDefault()]
  const kinds = Object.entries(T).filter(([name]) => /^INDEX_(?!ORV|TESSEL)/.test(name))
  expect(Object.keys(one).map(Number)).toEqual(kinds.map(([, type]) => type).sort((a, b) => a - b))
  expect(JSON.parse(JSON.stringify(one))).toEqual(webChart_IndexOptions)
  one[T.INDEX_SHOCK_STOCH].horizontals![0].value = '1'
  expect(other[T.INDEX_SHOCK_STOCH].horizontals!.map((level) => level.value)).toEqual(['20.00', '80.00'])
})

// `toEqual` separates '10' from 10, so the mix of text and numbers is fixed, too.
test('parameters have the default values that their indicators expect', () => {
  expect(valuesOf(T.INDEX_TREND_MA)).toEqual({ period: '10', shift: '0', calMode: 1, applyTo: 1 })
  expect(valuesOf(T.INDEX_EXTEND_HMA)).toEqual({ period: 26, shift: 0, calMode: 4, applyTo: 1 })
  expect(valuesOf(T.INDEX_CANDLE).formType).toEqual(Array.from({ length: 14 }, (_, i) => 1001 + i))
  expect(valuesOf(T.INDEX_CHART_ALL_STYLE).formType).not.toContain(T.INDEX_CHART_DIFFUSE_TRIANGLE)
  expect(webChart_IndexOptions[T.INDEX_PROFILES_VWAP].lineList).toHaveLength(9)
})

// An empty list, null and a missing property are three distinct states, and the JSON copy
// preserves each.
test('users can add levels to an indicator whose list of levels is empty, but not to one without a list', () => {
  expect(webChart_IndexOptions[T.INDEX_TREND_ADX].horizontals).toEqual([])
  expect(webChart_IndexOptions[T.INDEX_TREND_MA].horizontals).toBeNull()
  expect(webChart_IndexOptions[T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM]).not.toHaveProperty('horizontals')
})
