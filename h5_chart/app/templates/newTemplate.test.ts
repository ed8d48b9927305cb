import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { saveTemplate } from './newTemplate'

beforeEach(() => setActivePinia(createPinia()))

/** Saves a template "mine". The response to the upload has no id. */
function saveWithoutId(listAfterUpload: { id: number; name: string }[]) {
  const lists = [[], listAfterUpload]
  return saveTemplate(
    'mine',
    async () => lists.shift() ?? [],
    async () => undefined,
    () => true,
  )
}

test('a new template without an id in the response gets its id from the list of templates', async () => {
  expect(await saveWithoutId([{ id: 7, name: 'mine' }])).toEqual({ id: 7, list: [] })
})

test('saving a template fails if neither the response nor the list of templates contains its id', async () => {
  await expect(saveWithoutId([{ id: 8, name: 'other' }])).rejects.toThrow('Unable to load')
})

test('a template without a name is not saved', async () => {
  const upload = vi.fn(async () => 7)
  const saved = saveTemplate(
    '',
    async () => [],
    upload,
    () => true,
  )
  await expect(saved).rejects.toThrow('Please set template name')
  expect(upload).not.toHaveBeenCalled()
})
