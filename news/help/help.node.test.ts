/*
 * Checks that the help files in this folder agree across languages in the order of their ids,
 * their main entries and the types of their content blocks, and that no text is blank.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

interface IndicatorHelpEntry {
  helpContent: { type: 1 | 2; value: string }[]
  id: number
  isMain: boolean
  title: string
}

const folder = new URL('.', import.meta.url)
const files = readdirSync(folder).filter((name) => name.endsWith('.json'))

test('the host finds the same indicators in the same order in all sixteen languages', () => {
  expect(files).toHaveLength(16)
  for (const file of files) {
    const entries: IndicatorHelpEntry[] = JSON.parse(readFileSync(new URL(file, folder), 'utf8'))
    expect(entries.map(({ id }) => id).join(), file).toBe('0,1,5,6,12,2,3,4,7,8,9,10,11')
    for (const { id, isMain, helpContent } of entries) {
      expect(isMain, file).toBe([0, 1, 5, 6, 12].includes(id))
      // Types 1 and 2 must alternate: entry 8 needs "1212", entry 2 needs "121212".
      const pairs = id === 8 || id === 12 ? 2 : 3
      expect(helpContent.map(({ type }) => type).join(''), `${file}, ${id}`).toBe('12'.repeat(pairs))
      expect(helpContent.every(({ value }) => value.trim())).toBe(true)
    }
  }
})
