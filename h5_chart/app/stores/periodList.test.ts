import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { noAnswer } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import type { Period } from '../tables/periods'
import { useChartStore } from './chart'
import { useMainStore } from './main'

test('damaged entries leave the user the other periods of the list', async () => {
  const own = { peiod: 0, periodNum: 7, delete: true }
  localStorage.setItem('userPeriodList', JSON.stringify([null, 'M9', { peiod: 1 }, { peiod: 9, periodNum: 1 }, own]))
  setActivePinia(createPinia())
  const chart = useChartStore()
  await chart.getPeriodList()
  const names = chart.periodList.map(({ name }) => name)
  expect(names).toContain('M7')
  expect(names.filter((name) => !/^(Tick|[A-Z]+\d+)$/.test(name))).toEqual([])
})

test('a user’s periods are asked for until they come, and a change on the way is asked for again', async () => {
  setActivePinia(createPinia())
  const chart = useChartStore()
  useMainStore().uid = '7'
  const own = { peiod: 0, periodNum: 7, delete: true, selected: false } as Period
  const hasAnswered: (() => void)[] = []
  const ask = vi.spyOn(quotesApi, 'getPeriodList').mockRejectedValueOnce(noAnswer())
  ask.mockImplementation(() => new Promise((resolve) => hasAnswered.push(() => resolve([{ ...own }]))))
  const isFavourite = () => chart.periodList.find(({ name }) => name === 'M7')?.selected
  chart.getPeriodList()
  await expect.poll(() => hasAnswered.length, { timeout: 3000 }).toBe(1)
  expect([chart.canChangePeriods(), isFavourite()]).toEqual([false, undefined])
  hasAnswered[0]()
  await expect.poll(isFavourite).toBe(false)
  expect(chart.canChangePeriods()).toBe(true)

  chart.getPeriodList()
  own.selected = true
  chart.keepPeriods(chart.periodList.map((period) => ({ ...period, selected: period.name === 'M7' })))
  hasAnswered[2]()
  await expect.poll(isFavourite).toBe(true)
  useMainStore().uid = '8'
  chart.getPeriodList()
  expect([chart.canChangePeriods(), isFavourite()]).toEqual([false, undefined])
})
