import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { useMainStore } from '../stores/main'
import { delDialog } from './dialogs'

beforeEach(() => setActivePinia(createPinia()))

const button = (name: string) => document.querySelector<HTMLElement>(`.van-dialog__${name}`)

test('a question that was asked twice by a double tap counts once, and not after its answer', async () => {
  const main = useMainStore()
  delDialog('Delete', 'This one?').catch(() => {})
  const answer = delDialog('Delete', 'This one?')
  expect(main.dialogCount).toBe(1)
  await expect.poll(() => button('cancel')?.textContent).toBe('Cancel')
  button('cancel')?.click()
  await expect(answer).rejects.toBe('cancel')
  expect(main.dialogCount).toBe(0)
})
