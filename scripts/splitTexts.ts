/**
 * Divides the texts of every language for the built page. A file keeps what the page names; `?late` has the others, which
 * only hosts ask for, and the long introductions of indicators. In development and tests a file has everything.
 */
import { readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

type Texts = Record<string, string>

const folder = new URL('../h5_chart/', import.meta.url)

/** Whether the sources name a text: whole, by its bare key in a table, or by its beginning, as in `chart.week${day}`. */
export function whatSourcesName(): (name: string, key: string) => boolean {
  const sources = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /(?<!\.test)\.(ts|vue)$/.test(name) && !/[\\/]testing[\\/]/.test(name))
    .map((name) => readFileSync(new URL(name, folder), 'utf8'))
    .join('\n')
  const words = new Set(sources.match(/\w+/g))
  const wholeNames = new Set(sources.match(/\b(chart|vn)\.\w+/g))
  const beginnings = [...sources.matchAll(/\b((?:chart|vn)\.\w+)\$\{/g)].map(([, beginning]) => beginning)
  return (name, key) =>
    wholeNames.has(name) ||
    (words.has(key) && !key.endsWith('Intro')) ||
    beginnings.some((beginning) => name.startsWith(beginning))
}

export function textParts(): Plugin {
  let isNamed: ReturnType<typeof whatSourcesName>
  return {
    name: 'text-parts',
    apply: 'build',
    enforce: 'pre',
    buildStart() {
      isNamed = whatSourcesName()
    },
    transform: {
      filter: { id: /\/locales\/\w+\.json/ },
      handler(file, id) {
        const isLate = id.endsWith('?late')
        const groups = Object.entries<Texts>(JSON.parse(file)).map(([group, texts]) => {
          const part = Object.entries(texts).filter(
            ([key]) => !key.startsWith('@') && isNamed(`${group}.${key}`, key) !== isLate,
          )
          return [group, Object.fromEntries(part)]
        })
        return { code: JSON.stringify(Object.fromEntries(groups)), moduleType: 'json' }
      },
    },
  }
}
