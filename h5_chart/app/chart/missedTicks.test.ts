import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { eventBus } from '../eventBus'
import { useChartStore } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { watchMissedTicks } from './missedTicks'

afterEach(() => {
  vi.useRealTimers()
})

test('what is missed while a gap is being filled is fetched, too, and a failure is tried again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  setActivePinia(createPinia())
  Object.assign(useChartStore().panelData, { dataCount: 500, newFinish: true, newestTime: 7 })
  const fillGap = vi.fn(async () => {
    await new Promise((answer) => setTimeout(answer, 100))
    return true
  })
  const reload = vi.fn(async () => {})
  watchMissedTicks(fillGap, reload)
  eventBus.emit('tick_socket_opened')
  await vi.advanceTimersByTimeAsync(50)
  useChartStore().panelData.loading = true
  eventBus.emit('tick_socket_opened')
  await vi.advanceTimersByTimeAsync(100)
  useChartStore().panelData.loading = false
  fillGap.mockRejectedValueOnce(new Error('offline'))
  await vi.advanceTimersByTimeAsync(10)
  expect(fillGap).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fillGap.mock.calls).toEqual([[7], [7], [7]])
  fillGap.mockResolvedValueOnce(false)
  eventBus.emit('tick_socket_opened')
  await vi.advanceTimersByTimeAsync(0)
  expect(reload).toHaveBeenCalledOnce()
})

test('a price of before the phone slept is old, but one of a short glance elsewhere isn’t', () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  setActivePinia(createPinia())
  const variety = useVarietyStore()
  watchMissedTicks(
    async () => true,
    async () => {},
  )
  const hidden = vi.spyOn(document, 'hidden', 'get')
  const isStaleAfter = (seconds: number) => {
    for (const isHidden of [true, false]) {
      hidden.mockReturnValue(isHidden)
      document.dispatchEvent(new Event('visibilitychange'))
      vi.setSystemTime(Date.now() + seconds * 1000)
    }
    vi.advanceTimersByTime(600)
    return variety.isStale
  }
  expect([isStaleAfter(3), isStaleAfter(20)]).toEqual([false, true])
  hidden.mockRestore()
})
