/*
 * Checks that the account settings of a finished replay don't get into the user's own ones. The
 * tests share one preparation, which fills the store with both kinds of settings and then mounts
 * the sheet. They then read the sheet's text, or operate its fields and compare the store with a
 * copy made before.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import '../stores/order'
import { useReplayStore } from '../stores/replay'
import { ReplayMode } from '../tables/replay'
import replaySetting from './replaySetting.vue'

let unmount = () => {}
afterEach(() => {
  unmount()
  document.body.replaceChildren()
})

/** Opens the settings sheet after the user has viewed a finished replay with other account settings. */
async function openSheetAfterReplay() {
  setActivePinia(createPinia())
  const replay = useReplayStore()
  replay.changeAccountSettings({ leverage: 100, spreadsId: 4, spreads: 5 })
  // Has to come before `updateAccountInfo`: setting the mode restores the user's settings, which
  // would replace the leverage of 500 from the finished replay.
  replay.setReplayMode(ReplayMode.DRILL)
  replay.updateAccountInfo({ leverage: 500, spreads: 0, balance: 1, reviewId: 3 })
  // A copy, so that later changes in the store don't also change the expected values.
  const previousSettings = { ...replay.drillUserSetting }
  const app = createApp(() => h(replaySetting, { show: true }))
  app.mount(document.createElement('div'))
  unmount = () => app.unmount()
  await nextTick()
  return { replay, previousSettings }
}

test('after the user has viewed a finished replay, the settings sheet shows the user’s own account settings again', async () => {
  await openSheetAfterReplay()
  expect(document.querySelector('.sheet')?.textContent).toContain('1:100')
})

test('the settings sheet saves only the account settings that the user changes, not those of a finished replay that was viewed before', async () => {
  const { replay, previousSettings } = await openSheetAfterReplay()
  const commissionField = document.querySelector<HTMLInputElement>('.sheet input')!
  commissionField.value = '3'
  // Setting `value` in code fires no events, so the test sends those that typing and leaving the
  // field would cause.
  for (const event of ['input', 'change']) commissionField.dispatchEvent(new Event(event))
  expect(replay.drillUserSetting).toEqual({ ...previousSettings, commissions: 3 })
  expect(replay.replayUserSetting.commissions).toBe(3)

  const spreadSelector = [...document.querySelectorAll<HTMLElement>('.sheet [role="combobox"]')][1]
  spreadSelector.click()
  await nextTick()
  const options = [...document.querySelectorAll<HTMLElement>('.selector-option')]
  options.find(({ textContent }) => textContent?.trim() === '10')?.click()
  // The new option replaces both spread fields, 4 and 5, with 5 and 10. The leverage has to stay
  // 100, not 500.
  expect(replay.drillUserSetting).toMatchObject({ ...previousSettings, commissions: 3, spreadsId: 5, spreads: 10 })
  expect(replay.replayUserSetting.spreads).toBe(10)
})
