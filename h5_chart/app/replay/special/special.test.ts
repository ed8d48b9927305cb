/*
 * Operates the two tabs for special trainings through their buttons, with mocked answers from the
 * quotes service. A tab starts a training by sending an event on the shared event bus, so a
 * listener there shows whether and with which times it did. Several tests hold back an answer or
 * tap twice, to check what the tabs do while a request is under way.
 */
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

const container = document.body.appendChild(document.createElement('div'))
/**
 * Finds a button by its text or its label for screen readers. If there is none yet, the result is
 * undefined in spite of its type, so tests that wait for a button use `?.` or `toBeDefined`.
 */
const button = (name: string, index = 0) =>
  [...container.querySelectorAll('button')].filter(
    ({ textContent, ariaLabel }) => textContent?.trim() === name || ariaLabel === name,
  )[index]
const onTraining = vi.fn()
const close = vi.fn()

let unmount = () => {}
function show(tab: Component): void {
  const app = createApp(() => h(tab, { onClose: close })).directive('lazy', lazy)
  app.mount(container)
  unmount = () => app.unmount()
}
beforeEach(() => {
  setActivePinia(createPinia())
  useVarietyStore().setReplayStock({ symbolId: '7' })
  eventBus.on('replay_specialTraining', onTraining)
})
// The app goes first, so that nothing of it can reach the listener of the next test. `off` needs
// the same function that `on` got.
afterEach(() => {
  unmount()
  eventBus.off('replay_specialTraining', onTraining)
  onTraining.mockReset()
  close.mockReset()
  vi.restoreAllMocks()
})

/** Shows two market events. The second one has an unknown period. */
async function showEvents(): Promise<void> {
  const event = { flagUrl: '', startTime: 1000, period: 1, periodNum: 1, favour: true }
  const pageDatas: BigEvent[] = [
    { ...event, id: 1, title: 'First' },
    { ...event, id: 2, title: 'Second', periodNum: 7 },
  ]
  const attach = JSON.stringify([
    { catId: 0, catName: 'All' },
    { catId: 1, catName: 'Marked' },
  ])
  // Each request gets new copies of the events, so a mark that a tab changes in its own list is
  // set again in the next answer.
  vi.spyOn(quotesApi, 'getBigEvents').mockImplementation(async () => ({
    pageDatas: pageDatas.map((bigEvent) => ({ ...bigEvent })),
    totalCount: 2,
    attach,
  }))
  show(importantEvent)
  await expect.poll(() => container.textContent).toContain('Second')
}

test('a market event with an unknown period can’t be replayed', async () => {
  await showEvents()
  expect(button('Replay', 1).disabled).toBe(true)
  button('Replay').click()
  expect(onTraining).toHaveBeenCalledExactlyOnceWith({ startTime: 1000, endTime: expect.any(Number), periodName: 'H1' })
  expect(close).toHaveBeenCalledOnce()
})

test('a market event that the user removes from the favourites stays in the other categories', async () => {
  const markRequest = vi.spyOn(quotesApi, 'postFavourEvent').mockResolvedValue()
  await showEvents()
  // The mark doesn't change before the service responds, so the user taps again.
  button('Favorites').click()
  button('Favorites').click()
  await expect.poll(() => button('Favorites').ariaPressed).toBe('false')
  // The mark was still set at the second tap, so that tap too may only ask for status 0. A tap
  // that switched back would send 1.
  expect(markRequest).toHaveBeenLastCalledWith({ id: 1, status: 0 })
  expect(container.textContent).toContain('First')
  button('Marked').click()
  // The category is loaded anew, and the mocked answer has the mark set again. Here, in the
  // category with the id of the favourites, removing the mark also has to remove the event.
  await expect.poll(() => button('Favorites')?.ariaPressed).toBe('true')
  button('Favorites').click()
  await expect.poll(() => container.textContent).not.toContain('First')
  expect(container.textContent).toContain('Second')
})

const createGroups = (formDescription: string): FormGroup[] => [
  { catId: 2, formList: [{ formId: 3, formDescription, whiteImage: '', blackImage: '' }] },
]

test('if the user changes the period while chart patterns are loading, the tab shows the patterns of the new period', async () => {
  // The function given to `new Promise` runs at once, so `respondFirst` is the real resolver
  // before the tab sends its request.
  let respondFirst = (_: FormGroup[]) => {}
  const request = vi
    .spyOn(quotesApi, 'getClassicForm')
    .mockReturnValueOnce(
      new Promise((resolve) => {
        respondFirst = resolve
      }),
    )
    .mockResolvedValue(createGroups('of D1'))
  useChartStore().setPeriod('M2')
  show(classicForm)
  expect(request).toHaveBeenLastCalledWith({ symbolId: '7', period: 0, periodNum: 2 }, expect.anything())
  button('M2').click()
  // Searches the whole document, because the options needn't be inside the container of the tab.
  const dailyOption = () =>
    [...document.querySelectorAll<HTMLElement>('.option')].find((option) => option.textContent === 'D1')
  await expect.poll(dailyOption).toBeDefined()
  dailyOption()?.click()
  await expect.poll(() => container.textContent).toContain('of D1')
  respondFirst(createGroups('of M2'))
  // A timer runs after the waiting promise callbacks, so the late answer has been processed by
  // now. Without this pause, the check below would pass before the tab could make a mistake.
  await new Promise((done) => setTimeout(done))
  expect(container.textContent).not.toContain('of M2')
})

test('the tab with chart patterns starts no training after it has closed', async () => {
  vi.spyOn(quotesApi, 'getClassicForm').mockResolvedValue(createGroups('of M1'))
  let sendTimeRange = (_: { startTime: number; endTime: number }) => {}
  vi.spyOn(quotesApi, 'getRandomClassicForm').mockReturnValue(
    new Promise((resolve) => {
      sendTimeRange = resolve
    }),
  )
  show(classicForm)
  await expect.poll(() => button('Replay')).toBeDefined()
  button('Replay').click()
  // Closes the tab while its request is still open. The answer that follows must not send the
  // event.
  unmount()
  sendTimeRange({ startTime: 1, endTime: 2 })
  await new Promise((done) => setTimeout(done))
  expect(onTraining).not.toHaveBeenCalled()
})
