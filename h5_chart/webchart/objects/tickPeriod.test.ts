import { afterEach, expect, test } from 'vitest'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { checkPeriodDrawInPanel } from './tickPeriod'

afterEach(() => {
  page.abledIndexInTick = undefined
  page.disabledDrawInTick = undefined
})

test('the app says which indicators a tick chart may show, and which drawings it may not', () => {
  const barred = () =>
    [T.INDEX_SHOCK_RSI, T.INDEX_SHOCK_CCI, T.SLASH, T.GHOST_FEED, T.KLINE].map(checkPeriodDrawInPanel)
  expect(barred()).toEqual([false, false, false, false, false])
  page.abledIndexInTick = [T.INDEX_SHOCK_RSI]
  page.disabledDrawInTick = [T.GHOST_FEED]
  expect(barred()).toEqual([false, true, false, true, false])
})
