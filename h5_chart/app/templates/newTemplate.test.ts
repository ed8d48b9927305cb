import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { saveTemplate } from './newTemplate'

beforeEach(() => setActivePinia(createPinia()))

test('a new template without an id in the response gets its id from the list of templates, and saving fails if the list lacks the template', async () => {
  const save = (listAfterUpload: { id: number; name: string }[]) => {
    const lists = [[], listAfterUpload]
    return saveTemplate(
      'mine',
      async () => lists.shift() ?? [],
      async () => undefined,
      () => true,
    )
  }
  expect(await save([{ id: 7, name: 'mine' }])).toEqual({ id: 7, list: [] })
  await expect(save([{ id: 8, name: 'other' }])).rejects.toThrow('Unable to load')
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
