import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createApp, defineComponent, h, nextTick } from 'vue'
import { eventBus } from './eventBus'
import { confirmDialog } from './host/dialogs'
import SheetHost from './SheetHost.vue'
import { isComing, openSheet, openSheets, removeSheet } from './sheets'
import { useReplayStore } from './stores/replay'
import { useVarietyStore } from './stores/variety'

const makeNote = () =>
  defineComponent({
    props: { show: Boolean, text: { type: String, required: true } },
    emits: ['update:show', 'closed'],
    setup(props, { emit }) {
      return () => h('button', { class: props.show ? 'open' : 'closing', onClick: () => emit('closed') }, props.text)
    },
  })
const [First, Second] = [makeNote(), makeNote()]

const page = document.createElement('div')
beforeAll(() => {
  const pinia = createPinia()
  setActivePinia(pinia)
  document.body.append(page)
  createApp(SheetHost).use(pinia).mount(page)
})
beforeEach(() => {
  for (const { id } of [...openSheets]) removeSheet(id)
})

test('sheets load when they are opened, lie over each other, and close together when the host goes back', async () => {
  const load = async () => ({ default: First })
  await openSheet(load, { text: 'first' })
  // Of a double tap, one counts.
  await openSheet(load, { text: 'first' })
  await openSheet(async () => ({ default: Second }), { text: 'second' })
  await nextTick()
  const shown = () => [...page.querySelectorAll('button')].map((note) => `${note.textContent} ${note.className}`)
  expect(shown()).toEqual(['first open', 'second open'])
  const question = confirmDialog('Sure?', '')
  eventBus.emit('closePopup')
  await expect(question).rejects.toBe('cancel')
  expect(shown()).toEqual(['first closing', 'second closing'])
  for (const note of page.querySelectorAll('button')) note.click()
  await nextTick()
  expect([shown(), openSheets]).toEqual([[], []])
})

test('a sheet may close the one under it for the next', async () => {
  await openSheet(async () => ({ default: First }), { text: 'form' })
  const opening = openSheet(async () => ({ default: Second }), { text: 'list' })
  openSheets[0].show = false
  expect(await opening).toBe(true)
})

test('a sheet whose code does not come says so', async () => {
  vi.spyOn(console, 'error').mockReturnValueOnce()
  await openSheet<typeof First>(() => Promise.reject(new Error('offline')), { text: '' })
  await expect.poll(() => document.querySelector('.van-toast')?.textContent).toBe('Network Error')
})

test.each([
  ['has tapped something else', () => openSheet(async () => ({ default: Second }), { text: 'second' })],
  ['has gone back', () => eventBus.emit('closePopup')],
  ['has closed the sheet under it', () => Object.assign(openSheets[0], { show: false })],
  ['has another symbol', () => useVarietyStore().updateStock({ symbolId: '2' }, { isChange: true })],
  ['has begun or ended a replay', () => useReplayStore().setReplayMode(1)],
  ['has let go of what it is about', (subject: { isThere: boolean }) => Object.assign(subject, { isThere: false })],
])('a sheet on its way does not come to a trader who %s', async (_, goOn) => {
  await openSheet(async () => ({ default: makeNote() }), { text: 'under' })
  const subject = { isThere: true }
  let bring = (_: { default: typeof First }) => {}
  const load = () =>
    new Promise<{ default: typeof First }>((resolve) => {
      bring = resolve
    })
  const opening = openSheet(load, { text: 'late' }, () => subject.isThere)
  await nextTick()
  expect(isComing.value).toBe(true)
  goOn(subject)
  bring({ default: First })
  expect([await opening, isComing.value]).toEqual([false, false])
  expect(openSheets.filter(({ component }) => component === First)).toEqual([])
})
