import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { eventBus } from '../eventBus'
import { quotesApi } from '../net/quotesApi'
import type { SnapshotRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { usePriceFeed } from '../stores/priceFeed'
import { useVarietyStore } from '../stores/variety'
import { watchMissedTicks } from './missedTicks'

afterEach(() => {
  vi.restoreAllMocks()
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

const setHidden = (isHidden: boolean) => {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden)
  document.dispatchEvent(new Event('visibilitychange'))
}

test('a price of before the phone slept is old, though it tells so only as it wakes, but one of a short glance elsewhere isn’t', () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  setActivePinia(createPinia())
  const variety = useVarietyStore()
  watchMissedTicks(
    async () => true,
    async () => {},
  )
  const isStaleAfter = (seconds: number) => {
    usePriceFeed().trustPrice()
    for (const isHidden of [true, false]) {
      setHidden(isHidden)
      vi.setSystemTime(Date.now() + seconds * 1000)
    }
    vi.advanceTimersByTime(600)
    return variety.isStale
  }
  const setBack = -3600
  expect([1, 2, 0, setBack].map(isStaleAfter)).toEqual([false, true, true, true])
})

test('an old price lives again by what is asked for since the phone woke, not by an answer that it kept back', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  setActivePinia(createPinia())
  const variety = useVarietyStore()
  variety.updateStock({ symbolId: '7', close: '103', time: 1000 }, { isTick: true })
  const answers: (() => void)[] = []
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockImplementation(
    () => new Promise((give) => answers.push(() => give([{ symbolId: '7', close: '104', time: 9 } as SnapshotRecord]))),
  )
  const isStaleAfter = async (given: (() => void)[]) => {
    for (const give of given) give()
    await vi.advanceTimersByTimeAsync(600)
    return variety.isStale
  }
  const look = async () => {
    setHidden(true)
    vi.setSystemTime(Date.now() + 20_000)
    setHidden(false)
    return isStaleAfter([])
  }
  expect(await look()).toBe(true)
  const keptBack = answers.splice(0)
  await look()
  expect([await isStaleAfter(keptBack), await isStaleAfter(answers)]).toEqual([true, false])
})

test('on a connection that may not last, the price is asked for with the first frame: ticks may be missing', () => {
  setActivePinia(createPinia())
  watchMissedTicks(
    async () => true,
    async () => {},
  )
  const ask = vi.spyOn(useVarietyStore(), 'getSnapshotData').mockResolvedValue()
  const asksAfter = (...events: ('tick_socket_connected' | 'tick_socket_heard')[]) => {
    ask.mockClear()
    for (const event of events) eventBus.emit(event)
    return ask.mock.calls.length
  }
  expect(asksAfter('tick_socket_connected', 'tick_socket_connected')).toBe(0)
  expect(asksAfter('tick_socket_heard', 'tick_socket_heard')).toBe(1)
  expect(asksAfter('tick_socket_connected', 'tick_socket_heard')).toBe(1)
})
