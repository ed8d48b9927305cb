import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Component, createApp, h } from 'vue'
import { eventBus } from '../../eventBus'
import { lazy } from '../../lazyImages'
import { quotesApi } from '../../net/quotesApi'
import type { BigEvent, FormGroup } from '../../replayRecords'
import { useChartStore } from '../../stores/chart'
import { useVarietyStore } from '../../stores/variety'
import classicForm from './classicForm.vue'
import importantEvent from './importantEvent.vue'

const place = document.body.appendChild(document.createElement('div'))
const button = (name: string, from = 0) =>
  [...place.querySelectorAll('button')].filter(
    ({ textContent, ariaLabel }) => textContent?.trim() === name || ariaLabel === name,
  )[from]
const trained = vi.fn()
const close = vi.fn()

let unmount = () => {}
function show(tab: Component): void {
  const app = createApp(() => h(tab, { onClose: close })).directive('lazy', lazy)
  app.mount(place)
  unmount = () => app.unmount()
}
beforeEach(() => {
  setActivePinia(createPinia())
  useVarietyStore().setReplayStock({ symbolId: '7' })
  eventBus.on('replay_specialTraining', trained)
})
afterEach(() => {
  unmount()
  eventBus.off('replay_specialTraining', trained)
  trained.mockReset()
  close.mockReset()
  vi.restoreAllMocks()
})

test('an event without a known period starts nothing; one that loses its mark, also by two taps, leaves the favorites alone', async () => {
  const event = { flagUrl: '', startTime: 1000, period: 1, periodNum: 1, favour: true }
  const pageDatas: BigEvent[] = [
    { ...event, id: 1, title: 'First' },
    { ...event, id: 2, title: 'Second', periodNum: 7 },
  ]
  const attach = JSON.stringify([
    { catId: 0, catName: 'All' },
    { catId: 1, catName: 'Marked' },
  ])
  vi.spyOn(quotesApi, 'getBigEvents').mockImplementation(async () => ({
    pageDatas: pageDatas.map((known) => ({ ...known })),
    totalCount: 2,
    attach,
  }))
  const mark = vi.spyOn(quotesApi, 'postFavourEvent').mockResolvedValue()
  show(importantEvent)
  await expect.poll(() => place.textContent).toContain('Second')
  expect(button('Replay', 1).disabled).toBe(true)
  button('Replay').click()
  expect(trained).toHaveBeenCalledExactlyOnceWith({ startTime: 1000, endTime: expect.any(Number), periodName: 'H1' })
  expect(close).toHaveBeenCalledOnce()

  // Nothing has changed before the service answers, so it is tapped again.
  button('Favorites').click()
  button('Favorites').click()
  await expect.poll(() => button('Favorites').ariaPressed).toBe('false')
  expect(mark).toHaveBeenLastCalledWith({ id: 1, status: 0 })
  expect(place.textContent).toContain('First')
  button('Marked').click()
  await expect.poll(() => button('Favorites')?.ariaPressed).toBe('true')
  button('Favorites').click()
  await expect.poll(() => place.textContent).not.toContain('First')
  expect(place.textContent).toContain('Second')
})

test('patterns are those of the period that was chosen last, and a find comes too late for a closed sheet', async () => {
  const groupOf = (formDescription: string): FormGroup[] => [
    { catId: 2, formList: [{ formId: 3, formDescription, whiteImage: '', blackImage: '' }] },
  ]
  let answerFirst = (_: FormGroup[]) => {}
  const ask = vi
    .spyOn(quotesApi, 'getClassicForm')
    .mockReturnValueOnce(
      new Promise((done) => {
        answerFirst = done
      }),
    )
    .mockResolvedValue(groupOf('of D1'))
  let find = (_: { startTime: number; endTime: number }) => {}
  vi.spyOn(quotesApi, 'getRandomClassicForm').mockReturnValue(
    new Promise((done) => {
      find = done
    }),
  )
  useChartStore().setPeriod('M2')
  show(classicForm)
  expect(ask).toHaveBeenLastCalledWith({ symbolId: '7', period: 0, periodNum: 2 }, expect.anything())
  button('M2').click()
  const daily = () => [...document.querySelectorAll<HTMLElement>('.option')].find((each) => each.textContent === 'D1')
  await expect.poll(daily).toBeDefined()
  daily()?.click()
  await expect.poll(() => place.textContent).toContain('of D1')
  answerFirst(groupOf('of M2'))
  await new Promise((done) => setTimeout(done))
  expect(place.textContent).not.toContain('of M2')

  button('Replay').click()
  unmount()
  find({ startTime: 1, endTime: 2 })
  await new Promise((done) => setTimeout(done))
  expect(trained).not.toHaveBeenCalled()
})
