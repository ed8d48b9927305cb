/*
 * Checks which object types are forbidden on tick charts, using one fixed set of types under
 * different page lists.
 */
import { afterEach, expect, test } from 'vitest'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { checkPeriodDrawInPanel } from './tickPeriod'

afterEach(() => {
  page.abledIndexInTick = undefined
  page.disabledDrawInTick = undefined
})

/**
 * The results keep this order, so the second value stands for `INDEX_SHOCK_CCI` and the fourth for
 * `GHOST_FEED`.
 */
const areForbidden = () =>
  [T.INDEX_SHOCK_RSI, T.INDEX_SHOCK_CCI, T.SLASH, T.GHOST_FEED, T.KLINE].map(checkPeriodDrawInPanel)

test('tick charts show only the indicators that the page allows', () => {
  // Without a list, each indicator counts as allowed.
  expect(areForbidden()).toEqual([false, false, false, false, false])
  page.abledIndexInTick = [T.INDEX_SHOCK_RSI]
  expect(areForbidden()).toEqual([false, true, false, false, false])
})

test('the page can forbid types of drawings on tick charts', () => {
  page.disabledDrawInTick = [T.GHOST_FEED]
  expect(areForbidden()).toEqual([false, false, false, true, false])
})
