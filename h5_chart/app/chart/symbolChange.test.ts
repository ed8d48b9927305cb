import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { clearCharts } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { chooseHabit } from '../settings/preferences'
import { currentPanel, useChartStore } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { startLivePage } from '../testing/livePage'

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
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

test.each([
  { before: 0, choices: [1, 0] },
  { before: 1, choices: [1] },
])('another symbol comes with the adjustment that was chosen last for it: $choices after $before', async (story) => {
  const { before, choices } = story
  useVarietyStore().updateStock({ symbolId: '5701', close: '7', time: Date.now() }, { isChange: true })
  controller.createPanelParam()
  await pass(5000)
  chooseHabit('adjustment', before)
  await pass(5000)
  controller.changeStock({ symbolId: '5702' })
  await pass(100)
  for (const choice of choices) chooseHabit('adjustment', choice)
  await pass(5000)
  expect(currentPanel()).toMatchObject({ stock: { symbolId: '5702' }, adjustment: choices.at(-1) })
  expect(useChartStore().panelData.adjustment).toBe(choices.at(-1))
})
