/*
 * Opens sheets through `openSheet` with lazy loads whose timing the tests control, and compares
 * `openSheets` with the buttons that the mounted `SheetHost.vue` renders. The host is mounted once
 * and shares its Pinia with the tests, so store state carries over from one test to the next,
 * while the sheets are removed before each. Microtask order matters: closing a sheet in the same
 * turn as `openSheet` has another effect than closing it after `nextTick`.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createApp, defineComponent, h, nextTick } from 'vue'
import { eventBus } from './eventBus'
import { confirmDialog } from './host/dialogs'
import SheetHost from './SheetHost.vue'
import { isTapPending, openSheet, openSheets, removeSheet } from './sheets'
import { useReplayStore } from './stores/replay'
import { useVarietyStore } from './stores/variety'

/**
 * A click reports that the sheet has closed, on which the host removes it. The tests need two
 * components, because `openSheet` refuses one that is already open.
 */
const makeSheet = () =>
  defineComponent({
    props: { show: Boolean, text: { type: String, required: true } },
    emits: ['update:show', 'closed'],
    setup(props, { emit }) {
      return () => h('button', { class: props.show ? 'open' : 'closing', onClick: () => emit('closed') }, props.text)
    },
  })
const [First, Second] = [makeSheet(), makeSheet()]

const page = document.createElement('div')
beforeAll(() => {
  const pinia = createPinia()
  setActivePinia(pinia)
  document.body.append(page)
  createApp(SheetHost).use(pinia).mount(page)
})
beforeEach(() => {
  // Iterates over a copy, because `removeSheet` splices `openSheets`, and the loop would skip
  // entries.
  for (const { id } of [...openSheets]) removeSheet(id)
})

test('sheets load when they are opened, and all of them close when the user goes back in the host app', async () => {
  const load = async () => ({ default: First })
  await openSheet(load, { text: 'first' })
  // The second half of a double tap opens nothing.
  await openSheet(load, { text: 'first' })
  await openSheet(async () => ({ default: Second }), { text: 'second' })
  await nextTick()
  const visibleSheets = () =>
    [...page.querySelectorAll('button')].map((sheet) => `${sheet.textContent} ${sheet.className}`)
  expect(visibleSheets()).toEqual(['first open', 'second open'])
  const dialog = confirmDialog('Sure?', '')
  eventBus.emit('closePopup')
  await expect(dialog).rejects.toBe('cancel')
  // Going back has set `show` to false, but the sheets stay in the page until they emit `closed`.
  expect(visibleSheets()).toEqual(['first closing', 'second closing'])
  for (const sheet of page.querySelectorAll('button')) sheet.click()
  await nextTick()
  expect([visibleSheets(), openSheets]).toEqual([[], []])
})

test('a sheet opens even if it replaces the sheet from which it was opened', async () => {
  await openSheet(async () => ({ default: First }), { text: 'form' })
  const opening = openSheet(async () => ({ default: Second }), { text: 'list' })
  // Runs before the microtask in which `loadCodeAfterTap` looks for the sheet below. The form is
  // already hidden by then, so closing it doesn't cancel the tap.
  openSheets[0].show = false
  expect(await opening).toBe(true)
})

test('an error message appears if the code of a sheet can’t be loaded', async () => {
  vi.spyOn(console, 'error').mockReturnValueOnce()
  await openSheet<typeof First>(() => Promise.reject(new Error('offline')), { text: '' })
  await expect.poll(() => document.querySelector('.van-toast')?.textContent).toBe('Network Error')
})

test.each([
  ['taps something else', () => openSheet(async () => ({ default: Second }), { text: 'second' })],
  ['goes back in the host app', () => eventBus.emit('closePopup')],
  ['closes the sheet below it', () => Object.assign(openSheets[0], { show: false })],
  ['changes to another symbol', () => useVarietyStore().updateStock({ symbolId: '2' }, { isChange: true })],
  ['starts a replay', () => useReplayStore().setReplayMode(1)],
  ['deletes the object that it is for', (subject: { exists: boolean }) => Object.assign(subject, { exists: false })],
])('a sheet that is still loading doesn’t open if the user %s', async (_, userAction) => {
  await openSheet(async () => ({ default: makeSheet() }), { text: 'under' })
  const subject = { exists: true }
  let finishLoading = (_: { default: typeof First }) => {}
  const load = () =>
    new Promise<{ default: typeof First }>((resolve) => {
      finishLoading = resolve
    })
  const opening = openSheet(load, { text: 'late' }, () => subject.exists)
  // Lets the microtask record "under" as the sheet below. Without this wait, closing it would
  // count as making way for the new sheet, which would then open.
  await nextTick()
  expect(isTapPending.value).toBe(true)
  userAction(subject)
  finishLoading({ default: First })
  expect([await opening, isTapPending.value]).toEqual([false, false])
  // Filters by component, because other sheets may be open, such as `Second` in the first case.
  expect(openSheets.filter(({ component }) => component === First)).toEqual([])
})
