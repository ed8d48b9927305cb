/** The texts of every language, and what the page asks for. One language alone: `npx vitest run --project node locales -t es.json`. */
import { readdirSync, readFileSync } from 'node:fs'
import { afterAll, describe, expect, it } from 'vitest'
import { whatSourcesName } from '../../../scripts/splitTexts.ts'
import { LangIndex } from '../tables/languages'
import { english, faultsOf, untranslated } from './testing/rules.ts'

const read = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8')
const files = readdirSync(new URL('.', import.meta.url)).filter((name) => /^[a-z]{2}\.json$/.test(name))

it('every language that the page offers has its texts', () => {
  expect(files.map((name) => name.slice(0, 2)).sort()).toEqual(Object.keys(LangIndex).sort())
})

it.each(files)('%s', (name) => {
  expect(faultsOf(name.slice(0, 2), read(name))).toEqual([])
})

// Written past the reporter, which keeps silent about what passes.
afterAll(() => {
  const lacking = files.map((name) => ({ language: name.slice(0, 2), keys: untranslated(read(name)) }))
  const list = [...new Set(lacking.flatMap(({ keys }) => keys))].map((key) => {
    const languages = lacking.filter(({ keys }) => keys.includes(key)).map(({ language }) => language)
    return `${key} (${languages.join(' ')})`
  })
  if (list.length > 0) process.stdout.write(`\nIn English until they are translated: ${list.join(', ')}\n`)
})

describe('a faulty file', () => {
  /** A language of its own, whose texts are those of English with one form each. */
  const asFile = (texts: Record<string, string>) => {
    const chart = Object.fromEntries(
      Object.entries(english.chart).map(([key, text]) => [key, text.split(' | ').at(-1)?.trimEnd() || 'text']),
    )
    return `${JSON.stringify({ ...english, chart: { ...chart, ...texts } }, null, 2)}\n`
  }
  const good = asFile({})

  it.each([
    ['an empty text', { save: '' }, 'chart.save: is empty'],
    ['a translated placeholder', { hour: '{horas} h' }, 'chart.hour: holds {horas} where English holds {x}'],
    ['a stray brace', { save: 'Save}' }, 'chart.save: holds a brace that belongs to no placeholder'],
    ['a second form', { dayUnit: 'Día | Días' }, 'chart.dayUnit: holds a bar'],
    ['mark-up of its own', { save: '<b>Save</b>' }, 'chart.save: must hold the tags of English and no other: none'],
    ['a line break in a label', { save: 'Save\n' }, 'chart.save: must not hold a line break'],
    ['a list in one line', { profilesVPIntro: 'AVP, PVP' }, 'chart.profilesVPIntro: needs 7 line breaks'],
    ['a carriage return as paragraph mark', { maIntro: 'One\rtwo' }, 'chart.maIntro: must part its paragraphs'],
    ['a hidden character', { save: 'Save\u200f' }, 'chart.save: holds characters that nobody sees: U+200F'],
    ['digits of another script', { save: '١' }, 'chart.save: must write numbers with the digits 0 to 9'],
    ['a name without title', { OscillatorsRSI: 'RSI' }, 'chart.OscillatorsRSI: needs a name in parentheses'],
    ['an unknown key', { savee: 'Save' }, 'chart.savee: English has no such key'],
  ])('%s', (_, texts, fault) => {
    expect(faultsOf('xx', asFile(texts))[0]).toContain(`xx.json, ${fault}`)
  })

  it.each([
    ['a missing key', good.replace(/ {4}"save": .*\n/, ''), 'chart.save: is missing'],
    ['a key written twice', good.replace(/( {4}"save": .*\n)/, '$1$1'), 'is written twice'],
    [
      'keys in another order',
      good.replace(/( {4}"save": .*\n)(.*\n)/, '$2$1'),
      'chart.saveSuccess: stands where English has',
    ],
    ['a settled text that was changed', good, 'chart.indicator: is settled and reads "Indicador"', 'es'],
    [
      'a note without its text',
      read('en.json').replace('"@save"', '"@savee"'),
      '@savee: must stand right over its',
      'en',
    ],
    ['a value that no note tells', read('en.json').replace('{x}: symbol', 'symbol'), 'that tells what {x} holds', 'en'],
  ])('%s', (_, file, fault, language = 'xx') => {
    expect(faultsOf(language, file).join('\n')).toContain(fault)
  })

  it('is told from a sound one, and from one that lacks a new text', () => {
    const older = good.replace(/ {4}"timeframeAdded": .*\n/, '')
    expect([good, older].map((file) => [faultsOf('xx', file), untranslated(file)])).toEqual([
      [[], []],
      [[], ['chart.timeframeAdded']],
    ])
  })
})

describe('the texts that the page names', () => {
  const source = new URL('../../', import.meta.url)
  const named = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter((name) => /(?<!\.test|\.bench)\.(ts|vue)$/.test(name) && !name.includes('/testing/'))
    .flatMap((name) =>
      [...readFileSync(new URL(name, source), 'utf8').matchAll(/(['`])(chart|vn)\.(\w+)\1/g)].map((match) => ({
        name,
        group: match[2],
        key: match[3],
      })),
    )

  it('are all there, each with a note for translators', () => {
    const texts = JSON.parse(read('en.json'))
    expect(named.length).toBeGreaterThan(0)
    expect(named.filter(({ group, key }) => !(key in texts[group] && `@${key}` in texts[group]))).toEqual([])
  })

  it('are there when the built page starts, also those that tables name and those put together', () => {
    const isNamed = whatSourcesName()
    expect(named.filter(({ group, key }) => !isNamed(`${group}.${key}`, key))).toEqual([])
    const shown = ['OtherHMA', 'leftShoulder', 'week3', 'commissionsFixedByAll', 'sourceText', 'indicatorIntro']
    expect([...shown, 'maIntro', 'exportTocsv'].filter((key) => isNamed(`chart.${key}`, key))).toEqual(shown)
  })

  // "Arrow Marker" over Buy and Sell, "Cycles" over the timeframes, "Alert Created" after adding one: each misleads there.
  it.each([
    ['tool_marker_direction', 'direction', /tool|draw/i],
    ['type_cycle', 'timeframe', /tool|draw/i],
    ['createSuccess', 'timeframeAdded', /^$/],
  ])('fit their place: %s, elsewhere %s', (key, _, home) => {
    expect(named.filter((text) => text.key === key && !home.test(text.name))).toEqual([])
  })
})
