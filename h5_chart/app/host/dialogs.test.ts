import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { useMainStore } from '../stores/main'
import { delDialog } from './dialogs'

beforeEach(() => setActivePinia(createPinia()))

const part = (name: string) => document.querySelector<HTMLElement>(`.van-dialog__${name}`)

test('a question that was asked twice by a double tap counts once, and not after its answer', async () => {
  const main = useMainStore()
  const first = delDialog('Delete', 'First tap')
  const answer = delDialog('Delete', 'Second tap')
  await expect(first).rejects.toBe('cancel')
  expect(main.dialogCount).toBe(1)
  // The kit loads late: a click before the second question stands would answer the first.
  await expect.poll(() => part('message')?.textContent).toBe('Second tap')
  part('cancel')?.click()
  await expect(answer).rejects.toBe('cancel')
  expect(main.dialogCount).toBe(0)
})
