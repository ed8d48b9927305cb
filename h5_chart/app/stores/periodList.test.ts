import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useChartStore } from './chart'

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
