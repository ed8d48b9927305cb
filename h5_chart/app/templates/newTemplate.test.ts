import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { saveTemplate } from './newTemplate'

beforeEach(() => setActivePinia(createPinia()))

test('a new template whose id the service keeps to itself has it from the list; one that isn’t there isn’t saved', async () => {
  const save = (after: { id: number; name: string }[]) => {
    const lists = [[], after]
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

test('without a name nothing is saved', async () => {
  const send = vi.fn(async () => 7)
  const saved = saveTemplate(
    '',
    async () => [],
    send,
    () => true,
  )
  await expect(saved).rejects.toThrow('Please set template name')
  expect(send).not.toHaveBeenCalled()
})
