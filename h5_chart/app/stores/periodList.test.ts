/*
 * Checks how the chart store builds its period list from stored entries and from the service's
 * response for a user. Each test activates a fresh Pinia before it creates the store, so no store
 * state carries over.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { noResponseError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import type { Period } from '../tables/periods'
import { useChartStore } from './chart'
import { useMainStore } from './main'

test('damaged entries in the stored list of periods are skipped, and the others are shown', async () => {
  const validPeriod = { peiod: 0, periodNum: 7, delete: true }
  localStorage.setItem(
    'userPeriodList',
    JSON.stringify([null, 'M9', { peiod: 1 }, { peiod: 9, periodNum: 1 }, validPeriod]),
  )
  setActivePinia(createPinia())
  const chart = useChartStore()
  await chart.getPeriodList()
  const names = chart.periodList.map(({ name }) => name)
  expect(names).toContain('M7')
  // Catches a damaged entry that got in under a malformed name, such as letters without a number.
  expect(names.filter((name) => !/^(Tick|[A-Z]+\d+)$/.test(name))).toEqual([])
})

test('the user’s periods are requested until they arrive, and again after a change during the request', async () => {
  setActivePinia(createPinia())
  const chart = useChartStore()
  useMainStore().uid = '7'
  const serverPeriod = { peiod: 0, periodNum: 7, delete: true, selected: false } as Period
  const responses: (() => void)[] = []
  const request = vi.spyOn(quotesApi, 'getPeriodList').mockRejectedValueOnce(noResponseError())
  // The copy is made when a test resolves the response, so later changes to `serverPeriod` show up
  // in requests that are still pending.
  request.mockImplementation(() => new Promise((resolve) => responses.push(() => resolve([{ ...serverPeriod }]))))
  const isSelected = () => chart.periodList.find(({ name }) => name === 'M7')?.selected
  chart.getPeriodList()
  // The first request is rejected and adds nothing here, so a length of 1 proves the repetition.
  await expect.poll(() => responses.length, { timeout: 3000 }).toBe(1)
  expect([chart.canChangePeriods(), isSelected()]).toEqual([false, undefined])
  responses[0]()
  await expect.poll(isSelected).toBe(false)
  expect(chart.canChangePeriods()).toBe(true)

  chart.getPeriodList()
  serverPeriod.selected = true
  chart.savePeriodList(chart.periodList.map((period) => ({ ...period, selected: period.name === 'M7' })))
  // Response 1 stays pending: the list must not depend on the request from before the change.
  responses[2]()
  await expect.poll(isSelected).toBe(true)
  useMainStore().uid = '8'
  chart.getPeriodList()
  expect([chart.canChangePeriods(), isSelected()]).toEqual([false, undefined])
})
