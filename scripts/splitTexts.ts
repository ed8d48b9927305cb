/**
 * Splits the texts of each language into two files of the built page. The first file has the texts that the page needs
 * at its start. The second one, with the query `?lazy`, has the long introductions of indicators, and texts that only
 * hosts request. In development and in tests, one file has all texts.
 */
import { readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

type Texts = Record<string, string>

const pageFolder = new URL('../h5_chart/', import.meta.url)

/**
 * Returns a function that checks whether the page needs a text at its start. It does if the source code contains the
 * full name of the text (`chart.save`), the beginning of its name (`chart.week${day}`), or only its key (`save`, for
 * example in a table). For the introductions of indicators, the key alone isn't enough.
 */
export function createStartTextFilter(): (name: string, key: string) => boolean {
  const sourceCode = readdirSync(pageFolder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /(?<!\.test)\.(ts|vue)$/.test(name) && !/[\\/]testing[\\/]/.test(name))
    .map((name) => readFileSync(new URL(name, pageFolder), 'utf8'))
    .join('\n')
  const codeWords = new Set(sourceCode.match(/\w+/g))
  const wholeNames = new Set(sourceCode.match(/\b(chart|vn)\.\w+/g))
  const namePrefixes = [...sourceCode.matchAll(/\b((?:chart|vn)\.\w+)\$\{/g)].map(([, prefix]) => prefix)
  return (name, key) =>
    wholeNames.has(name) ||
    (codeWords.has(key) && !key.endsWith('Intro')) ||
    namePrefixes.some((prefix) => name.startsWith(prefix))
}

export function splitTexts(): Plugin {
  let isStartText: ReturnType<typeof createStartTextFilter>
  return {
    name: 'split-texts',
    apply: 'build',
    enforce: 'pre',
    buildStart() {
      isStartText = createStartTextFilter()
    },
    transform: {
      filter: { id: /\/locales\/\w+\.json/ },
      handler(json, moduleId) {
        const isLazyFile = moduleId.endsWith('?lazy')
        const groups = Object.entries<Texts>(JSON.parse(json)).map(([group, texts]) => {
          const selectedEntries = Object.entries(texts).filter(
            ([key]) => !key.startsWith('@') && isStartText(`${group}.${key}`, key) !== isLazyFile,
          )
          return [group, Object.fromEntries(selectedEntries)]
        })
        return { code: JSON.stringify(Object.fromEntries(groups)), moduleType: 'json' }
      },
    },
  }
}
