import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { eventBus } from '../eventBus'
import { deviceOffset, formatDateTime } from '../format/dates'
import { useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { ReplayMode } from '../tables/replay'
import modePicker from './modePicker.vue'

const hour = 3_600_000
const startTime = Date.UTC(2024, 0, 10, 12)
const endTime = startTime + 500 * hour

const sheet = () => document.querySelector('.sheet')?.textContent ?? ''
const tap = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.sheet button')]
    .find(({ textContent }) => textContent?.trim() === name)!
    .click()

let unmount = () => {}
const chosen = vi.fn()
function show(mode: number): void {
  setActivePinia(createPinia())
  useChartStore().curUtc = { label: '', value: deviceOffset(startTime) + 3 }
  const replay = useReplayStore()
  replay.setReplayMode(mode)
  Object.assign(replay, { startTime, endTime })
  eventBus.on('chart_replayTimeSelect', chosen)
  const app = createApp(() => h(modePicker, { show: true, picked: { startTime: 0, endTime: 0, quick: -1 } }))
  app.mount(document.createElement('div'))
  unmount = () => app.unmount()
}
afterEach(() => {
  unmount()
  eventBus.off('chart_replayTimeSelect', chosen)
  chosen.mockReset()
  document.body.replaceChildren()
})

test('the range is told by the clock of the chart’s zone, and begins anew as it was', () => {
  show(ReplayMode.DRILL)
  expect(sheet()).toContain(formatDateTime(startTime + 3 * hour, 'YYYY/MM/DD HH:mm'))
  expect(sheet()).not.toContain('Test')
  tap('Confirm')
  expect(chosen).toHaveBeenCalledExactlyOnceWith({ startTime, endTime, mode: ReplayMode.DRILL })
})

test('a replay can begin at a random bar of a period that the service doesn’t list', () => {
  show(ReplayMode.DRILL)
  const lastTime = Date.now()
  useReplayStore().kLineTimeRange = [
    { period: 'M5', firstTime: 0, lastTime },
    { period: 'M1', firstTime: startTime, lastTime },
  ]
  useChartStore().setPeriod('M7')
  tap('Random Candle')
  tap('Confirm')
  const [{ startTime: chosenStart = 0 } = {}] = chosen.mock.lastCall ?? []
  expect(chosenStart).toBeGreaterThanOrEqual(startTime)
  expect(chosenStart).toBeLessThan(lastTime - 179 * 24 * hour)
})

test('after an exam follows another one over its range, or a training', async () => {
  show(ReplayMode.EXAM)
  expect(sheet()).not.toContain('Past')
  tap('Confirm')
  expect(chosen).toHaveBeenLastCalledWith({ startTime, endTime, mode: ReplayMode.EXAM })

  unmount()
  show(ReplayMode.EXAM)
  tap('Training')
  await expect.poll(sheet).toContain('Past 3M')
  tap('Confirm')
  expect(chosen).toHaveBeenLastCalledWith({ startTime, endTime, mode: ReplayMode.DRILL })

  // Times that were chosen for a training aren't those of the exam.
  tap('Past 3M')
  tap('Test')
  tap('Confirm')
  expect(chosen).toHaveBeenLastCalledWith({ startTime, endTime, mode: ReplayMode.EXAM })
})
