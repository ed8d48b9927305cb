/*
 * Runs the chart controller on a simulated live page and checks what happens between choosing a
 * symbol and the arrival of its bars. Timers are faked, so `wait` moves the clock and the tests
 * can act at an exact moment during a load. The controller and the stores are shared, and each
 * test therefore begins by setting symbol 5701 again.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { webChart_GetSuperpositionPoints } from '../../webchart/bars/barStore'
import { webChart_TryNeedMoreData } from '../../webchart/engine'
import { clearCharts } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import type { Stock } from '../records'
import { setPreference } from '../settings/preferences'
import { currentPanel, useChartStore } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { requestedTimes, startLivePage } from '../testing/livePage'

let controller: ReturnType<typeof startLivePage>['controller']
beforeAll(() => {
  controller = startLivePage(Date.UTC(2026, 2, 18, 14, 20)).controller
  eventBus.on('changeAdjustment', controller.changeAdjustment)
})
afterAll(() => {
  clearCharts()
  vi.restoreAllMocks()
  vi.useRealTimers()
})
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

// The first case returns to the initial value, so the last choice must win. The second chooses the
// value that the previous symbol already had, which must not be mistaken for no change.
test.each([
  { previous: 0, choices: [1, 0] },
  { previous: 1, choices: [1] },
])(
  'a price adjustment that is chosen while a new symbol loads applies to the new symbol: $choices after $previous',
  async (testCase) => {
    const { previous, choices } = testCase
    useVarietyStore().updateStock({ symbolId: '5701', close: '7', time: Date.now() }, { isChange: true })
    controller.createPanelParam()
    await wait(5000)
    setPreference('adjustment', previous)
    await wait(5000)
    controller.changeStock({ symbolId: '5702' })
    // After 100 ms the panel is meant to have the old symbol still, so `changeAdjustment` stores
    // the choice as pending. It replaces the `Adjustment.NONE` that the change of symbol has
    // stored.
    await wait(100)
    for (const choice of choices) setPreference('adjustment', choice)
    await wait(5000)
    expect(currentPanel()).toMatchObject({ stock: { symbolId: '5702' }, adjustment: choices.at(-1) })
    expect(useChartStore().panelData.adjustment).toBe(choices.at(-1))
  },
)

test.each([
  { person: 'the user', changeSymbol: (stock: Partial<Stock>) => controller.changeStock(stock) },
  {
    person: 'the host',
    changeSymbol: (stock: Partial<Stock>) => useVarietyStore().updateStock(stock, { isChange: true }),
  },
])(
  'the price of a symbol that $person selects is stale after half a second without a response',
  async ({ changeSymbol }) => {
    useVarietyStore().updateStock({ symbolId: '5701', close: '7' }, { isTick: true })
    changeSymbol({ symbolId: '5601', close: '9', bidPrice: '9.1' })
    await wait(300)
    // The second selection restarts the half second. At the first check 700 ms have passed since
    // the first selection but only 400 since the second, so the price is still fresh. At 600 ms it
    // is stale.
    changeSymbol({ symbolId: '5702', close: '8', bidPrice: '8.1' })
    await wait(400)
    expect(useVarietyStore().isPriceStale).toBe(false)
    await wait(200)
    expect(useVarietyStore().isPriceStale).toBe(true)
  },
)

test('while an overlaid symbol has no bars, the page doesn’t load more bars of the chart’s own symbol', async () => {
  useVarietyStore().updateStock({ symbolId: '5701', close: '7', time: Date.now() }, { isChange: true })
  controller.createPanelParam()
  await wait(5000)
  const panel = currentPanel()!
  // Registers an overlaid symbol on the panel without giving it bars.
  webChart_GetSuperpositionPoints(panel.name, 'overlaid')
  // Forgets the requests of the initial load, so that the final check sees only later ones.
  requestedTimes.length = 0
  webChart_TryNeedMoreData(panel)
  await wait(5000)
  expect(requestedTimes).toEqual([])
})
