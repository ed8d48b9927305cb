/*
 * Mounts the mode picker sheet in a page, taps its buttons by their text, and checks the time
 * range and mode that arrive with `chart_replayTimeSelect`. Each call of `show` creates new stores
 * with a known replay, so that a second call in the same test acts like opening the sheet again.
 * Only `pickedTimes` survives between the two, because the sheet writes the user's choice into
 * that object. The hook after each test has to unmount the sheet and remove the listener, or a
 * later test would find the old sheet or its calls.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { eventBus } from '../eventBus'
import { deviceOffset, formatDateTime } from '../format/dates'
import { closeToast } from '../host/uiKit'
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
/** The time range that the user picked last. The control bar passes it to the sheet each time. */
let pickedTimes: PickedTimes
const onConfirm = vi.fn()
const allTimes = [{ period: 'M1', firstTime: 0, lastTime: Date.now() }]
function show(mode: number, kLineTimeRange: ReturnType<typeof useReplayStore>['kLineTimeRange'] = allTimes): void {
  setActivePinia(createPinia())
  // Sets the chart three hours ahead of the device. The time 12:00 UTC is thus expected as
  // `startTime + 3 * hour`, formatted in the device's time zone, wherever the tests run.
  useChartStore().curUtc = { label: '', value: deviceOffset(startTime) + 3 }
  const replay = useReplayStore()
  replay.setReplayMode(mode)
  Object.assign(replay, { startTime, endTime, kLineTimeRange })
  useVarietyStore().setReplayStock({ symbolId: '7' })
  eventBus.on('chart_replayTimeSelect', onConfirm)
  const app = createApp(() => h(modePicker, { show: true, pickedTimes }))
  app.mount(document.createElement('div'))
  unmount = () => app.unmount()
}
beforeEach(() => {
  pickedTimes = { startTime: 0, endTime: 0, quickRange: -1 }
})
afterEach(() => {
  unmount()
  eventBus.off('chart_replayTimeSelect', onConfirm)
  onConfirm.mockReset()
  closeToast(true)
  document.body.replaceChildren()
})

test('the sheet for the next replay shows the current time range in the time zone of the chart, and confirms it unchanged', () => {
  show(ReplayMode.DRILL)
  expect(sheet()).toContain(formatDateTime(startTime + 3 * hour, 'YYYY/MM/DD HH:mm'))
  expect(sheet()).not.toContain('Test')
  tap('Confirm')
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith({ startTime, endTime, mode: ReplayMode.DRILL })
})

test('the user can choose a random start time for a replay even if the service doesn’t list the chart’s period', () => {
  const lastTime = Date.now()
  show(ReplayMode.DRILL, [
    { period: 'M5', firstTime: 0, lastTime },
    { period: 'M1', firstTime: startTime, lastTime },
  ])
  useChartStore().setPeriod('M7')
  tap('Random Candle')
  tap('Confirm')
  // If nothing was confirmed, the defaults give 0, which fails the next check instead of throwing
  // here.
  const [{ startTime: chosenStart = 0 } = {}] = onConfirm.mock.lastCall ?? []
  // The M5 range begins at 0 and the M1 range at `startTime`, so this lower limit shows that the
  // start was chosen from the M1 bars.
  expect(chosenStart).toBeGreaterThanOrEqual(startTime)
  expect(chosenStart).toBeLessThan(lastTime - 179 * 24 * hour)
})

test('each tap on "Random Candle" picks another start time, and so does opening the sheet again', () => {
  const randomNumbers = [0.1, 0.5, 0.9]
  // Fixed, distinct numbers, because real random numbers could pick the same start twice by
  // chance.
  vi.spyOn(Math, 'random').mockImplementation(() => randomNumbers.shift() ?? 0)
  show(ReplayMode.DRILL)
  const starts = [1, 2].map(() => {
    tap('Random Candle')
    return pickedTimes.startTime
  })
  unmount()
  show(ReplayMode.DRILL)
  // Nothing is tapped after the sheet opens again, so the third start can only come from opening
  // it.
  expect(new Set([...starts, pickedTimes.startTime]).size).toBe(3)
  vi.mocked(Math.random).mockRestore()
})

test('the user can’t confirm a time range before the service has sent the times of the first and last bars, and can retry this request', async () => {
  // The first request never gets a response, so the sheet has to offer the retry while it is still
  // waiting. Later requests succeed.
  const request = vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockReturnValueOnce(new Promise(() => {}))
  request.mockResolvedValue([{ period: 'H1', firstTime: startTime, lastTime: endTime }])
  show(ReplayMode.DRILL, [])
  tap('Past 5Y')
  tap('Confirm')
  expect(onConfirm).not.toHaveBeenCalled()
  await expect.poll(sheet).toContain('Please try again.')
  tap('Please try again.')
  // Taps again on each poll, because a tap has no effect until the response to the retry has
  // arrived.
  const confirm = () => {
    tap('Confirm')
    return onConfirm.mock.lastCall
  }
  await expect.poll(confirm).toMatchObject([{ startTime }])
})

test('a toast with the earliest possible start is in the time zone of the chart', async () => {
  show(ReplayMode.DRILL, [])
  // The first bar begins an hour after the start of the replay, so that start is too early. With
  // the chart's three hours, the toast must show `startTime` plus four hours.
  useReplayStore().kLineTimeRange = [{ period: 'M1', firstTime: startTime + hour, lastTime: endTime }]
  const clockTime = formatDateTime(startTime + 4 * hour, 'HH:mm:ss')
  await expect.poll(() => document.querySelector('.van-toast')?.textContent).toContain(clockTime)
})

test('after an exam, the user can take another exam over the same time range, or a training', async () => {
  show(ReplayMode.EXAM)
  expect(sheet()).not.toContain('Past')
  tap('Confirm')
  expect(onConfirm).toHaveBeenLastCalledWith({ startTime, endTime, mode: ReplayMode.EXAM })

  unmount()
  show(ReplayMode.EXAM)
  tap('Training')
  await expect.poll(sheet).toContain('Past 3M')
  tap('Confirm')
  expect(onConfirm).toHaveBeenLastCalledWith({ startTime, endTime, mode: ReplayMode.DRILL })

  // Times that were picked for a training don't change those of the exam.
  tap('Past 3M')
  tap('Test')
  tap('Confirm')
  expect(onConfirm).toHaveBeenLastCalledWith({ startTime, endTime, mode: ReplayMode.EXAM })
})
