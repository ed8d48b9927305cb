import { expect, test, vi } from 'vitest'
import { createApp, defineComponent, h, nextTick } from 'vue'
import { eventBus } from './eventBus'
import SheetHost from './SheetHost.vue'
import { openSheet, openSheets } from './sheets'

const makeNote = () =>
  defineComponent({
    props: { show: Boolean, text: { type: String, required: true } },
    emits: ['update:show', 'closed'],
    setup(props, { emit }) {
      return () => h('button', { class: props.show ? 'open' : 'closing', onClick: () => emit('closed') }, props.text)
    },
  })

test('sheets load when they are opened, lie over each other, and close together when the host goes back', async () => {
  const page = document.createElement('div')
  document.body.append(page)
  createApp(SheetHost).mount(page)
  const [First, Second] = [makeNote(), makeNote()]
  const load = async () => ({ default: First })
  await openSheet(load, { text: 'first' })
  // Of a double tap, one counts.
  await openSheet(load, { text: 'first' })
  await openSheet(async () => ({ default: Second }), { text: 'second' })
  await nextTick()
  const shown = () => [...page.querySelectorAll('button')].map((note) => `${note.textContent} ${note.className}`)
  expect(shown()).toEqual(['first open', 'second open'])
  eventBus.emit('closePopup')
  await nextTick()
  expect(shown()).toEqual(['first closing', 'second closing'])
  for (const note of page.querySelectorAll('button')) note.click()
  await nextTick()
  expect([shown(), openSheets]).toEqual([[], []])
})

test('a sheet whose code does not come says so', async () => {
  vi.spyOn(console, 'error').mockReturnValueOnce()
  await openSheet<ReturnType<typeof makeNote>>(() => Promise.reject(new Error('offline')), { text: '' })
  await expect.poll(() => document.querySelector('.van-toast')?.textContent).toBe('Network Error')
})
