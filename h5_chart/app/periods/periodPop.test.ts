/*
 * Follows a favourite period through long presses and simulated restarts, for a guest and for a
 * signed-in user. The mocked service keeps its own list of periods, and each restart reads the
 * favourite back through a new store. The popup is mounted anew for each long press.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import { hScroll, longPress } from '../directives'
import { quotesApi } from '../net/quotesApi'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { defaultPeriods } from '../tables/periods'
import periodPop from './periodPop.vue'

test.each([
  ['guest', ''],
  ['user', '7'],
])(
  'a long press by a %s adds a period to the favourites, where it stays after a restart, and the next long press removes it',
  async (_who, uid) => {
    // A test file that ran before in the same browser may have left a list of periods.
    localStorage.clear()
    // Each id is the index of its period, so the mocked `putUserPeriodSelected` finds the period
    // by its id.
    const serverPeriods = defaultPeriods.map((period, id) => ({ ...period, id, selected: false }))
    // Returns a copy, so that changes in the store don't reach the server's list without a
    // request.
    vi.spyOn(quotesApi, 'getPeriodList').mockImplementation(async () => structuredClone(serverPeriods))
    vi.spyOn(quotesApi, 'putUserPeriodSelected').mockImplementation(async ({ periodId, selected }) => {
      serverPeriods[Number(periodId)].selected = selected === 1
    })
    onTestFinished(() => {
      vi.restoreAllMocks()
      localStorage.clear()
    })
    const isFavouriteAfterRestart = async () => {
      // A new Pinia forgets the state in memory. The favourite can then only come from the
      // device's storage or the service.
      setActivePinia(createPinia())
      useMainStore().uid = uid
      await useChartStore().getPeriodList()
      return useChartStore().getPeriodByName('M2').selected
    }
    const longPressPeriod = async () => {
      const app = createApp(() => h(periodPop, { show: true }))
      app.directive('hScroll', hScroll).directive('longPress', longPress).mount(document.createElement('div'))
      await nextTick()
      const buttons = [...document.querySelectorAll('.unit button')]
      buttons.find(({ textContent }) => textContent?.trim() === 'M2')?.dispatchEvent(new CustomEvent('longPress'))
      await nextTick()
      app.unmount()
      document.body.replaceChildren()
    }
    expect(await isFavouriteAfterRestart()).toBeFalsy()
    for (const isFavourite of [true, false]) {
      await longPressPeriod()
      expect(await isFavouriteAfterRestart()).toBe(isFavourite)
    }
  },
)
