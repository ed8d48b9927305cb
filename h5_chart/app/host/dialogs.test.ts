/*
 * Opens two dialogs in a row, and follows their promises and the shared `dialogCount` until both
 * are cancelled.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { useMainStore } from '../stores/main'
import { delDialog } from './dialogs'

// A new store for each test starts without the dialogs counted earlier.
beforeEach(() => setActivePinia(createPinia()))

/**
 * Searches anew on each call, and finds null until the dialog is rendered.
 */
const dialogPart = (name: string) => document.querySelector<HTMLElement>(`.van-dialog__${name}`)

test('a second dialog cancels the first one, and counts as open until it is closed', async () => {
  const main = useMainStore()
  const first = delDialog('Delete', 'First tap')
  const second = delDialog('Delete', 'Second tap')
  await expect(first).rejects.toBe('cancel')
  expect(main.dialogCount).toBe(1)
  // Dialogs are lazy-loaded. A click before the second one is visible would close the first one.
  await expect.poll(() => dialogPart('message')?.textContent).toBe('Second tap')
  dialogPart('cancel')?.click()
  await expect(second).rejects.toBe('cancel')
  expect(main.dialogCount).toBe(0)
})
