import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { eventBus } from '../eventBus'
import { deviceOffset, formatDateTime } from '../format/dates'
import { quotesApi } from '../net/quotesApi'
import type { PickedTimes } from '../replayRecords'
import { useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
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
/** Kept by the control bar from one opening to the next. */
let picked: PickedTimes
const chosen = vi.fn()
const everyBar = [{ period: 'M1', firstTime: 0, lastTime: Date.now() }]
function show(mode: number, kLineTimeRange: ReturnType<typeof useReplayStore>['kLineTimeRange'] = everyBar): void {
  setActivePinia(createPinia())
  useChartStore().curUtc = { label: '', value: deviceOffset(startTime) + 3 }
  const replay = useReplayStore()
  replay.setReplayMode(mode)
  Object.assign(replay, { startTime, endTime, kLineTimeRange })
  useVarietyStore().setReplayStock({ symbolId: '7' })
  eventBus.on('chart_replayTimeSelect', chosen)
  const app = createApp(() => h(modePicker, { show: true, picked }))
  app.mount(document.createElement('div'))
  unmount = () => app.unmount()
}
beforeEach(() => {
  picked = { startTime: 0, endTime: 0, quick: -1 }
})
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
  const lastTime = Date.now()
  show(ReplayMode.DRILL, [
    { period: 'M5', firstTime: 0, lastTime },
    { period: 'M1', firstTime: startTime, lastTime },
  ])
  useChartStore().setPeriod('M7')
  tap('Random Candle')
  tap('Confirm')
  const [{ startTime: chosenStart = 0 } = {}] = chosen.mock.lastCall ?? []
  expect(chosenStart).toBeGreaterThanOrEqual(startTime)
  expect(chosenStart).toBeLessThan(lastTime - 179 * 24 * hour)
})

test('each tap on a random bar draws anew, and so does the next training', () => {
  const draws = [0.1, 0.5, 0.9]
  vi.spyOn(Math, 'random').mockImplementation(() => draws.shift() ?? 0)
  show(ReplayMode.DRILL)
  const starts = [1, 2].map(() => {
    tap('Random Candle')
    return picked.startTime
  })
  unmount()
  show(ReplayMode.DRILL)
  expect(new Set([...starts, picked.startTime]).size).toBe(3)
  vi.mocked(Math.random).mockRestore()
})

test('a range can be confirmed once the service has told its bars, and until then be asked for again', async () => {
  const ask = vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockReturnValueOnce(new Promise(() => {}))
  ask.mockResolvedValue([{ period: 'H1', firstTime: startTime, lastTime: endTime }])
  show(ReplayMode.DRILL, [])
  tap('Past 5Y')
  tap('Confirm')
  expect(chosen).not.toHaveBeenCalled()
  await expect.poll(sheet).toContain('Please try again.')
  tap('Please try again.')
  const confirmed = () => {
    tap('Confirm')
    return chosen.mock.lastCall
  }
  await expect.poll(confirmed).toMatchObject([{ startTime }])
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
