/*
 * Drives the sheet for a custom period as a user does: characters arrive through `input` events,
 * leaving the field is a `change` event, and a click on Done creates the period. Each test has a
 * new store and a newly opened sheet. Sheets and stubbed globals are removed after it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { pageSettings } from '../../env'
import { createNewDrawingObj } from '../../webchart/engine'
import '../app.css'
import { useChartStore } from '../stores/chart'
import { clearSheets, openSettings, sheetButton } from '../testing/settingSheet'
import customPeriod from './customPeriod.vue'

const field = () => document.querySelector<HTMLInputElement>('.van-popup input')!
async function type(text: string): Promise<void> {
  for (const key of text) {
    // Waits for Vue after each character, because the component may rewrite the field before the
    // next one: after `007x`, the field shows `007`.
    field().value += key
    field().dispatchEvent(new Event('input'))
    await nextTick()
  }
}

beforeEach(async () => {
  setActivePinia(createPinia())
  await openSettings(customPeriod, createNewDrawingObj(0))
})
afterEach(() => {
  clearSheets()
  vi.unstubAllGlobals()
})

test.each([
  ['50000', '50000', '1440', 'M1440'],
  ['007x', '007', '7', 'M7'],
])(
  'the typed count %s is shown as %s, becomes %s when the user leaves the field, and creates the period %s',
  async (typed, shown, finalText, name) => {
    await type(typed)
    // The limit doesn't apply while the user types: 50000 stays until the `change` event turns it
    // into 1440.
    expect(field().value).toBe(shown)
    field().dispatchEvent(new Event('change'))
    await nextTick()
    expect(field().value).toBe(finalText)
    sheetButton('Done').click()
    expect(useChartStore().periodList.map((period) => period.name)).toContain(name)
  },
)

test('an access code can be typed or pasted, runs its command, and is removed from the field', async () => {
  const debugConsole = { show: vi.fn(), hide: vi.fn() }
  vi.stubGlobal('debugConsole', debugConsole)
  await type(pageSettings.consoleShowCode)
  // Replaces the whole text with a single event, as pasting does.
  field().value = pageSettings.consoleHideCode
  field().dispatchEvent(new Event('input'))
  await nextTick()
  expect([debugConsole.show.mock.calls.length, debugConsole.hide.mock.calls.length, field().value]).toEqual([1, 1, ''])
})
