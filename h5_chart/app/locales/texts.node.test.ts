/**
 * Checks the texts of all languages, and that all texts which the page uses exist. To check one language, run `npx
 * vitest run --project node locales -t es.json`.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { afterAll, describe, expect, it } from 'vitest'
import { createStartTextFilter } from '../../../scripts/splitTexts.ts'
import { LangIndex } from '../tables/languages'
import { english, faultsOf, untranslated } from './testing/rules.ts'

/**
 * Resolves the name against this folder, so the tests read the same files from whatever directory
 * they are started.
 */
const read = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8')
/**
 * Takes names of exactly two lowercase letters, such as "es.json". The list is built while the
 * tests are being collected, because `it.each` below needs it to create one test per file.
 */
const files = readdirSync(new URL('.', import.meta.url)).filter((name) => /^[a-z]{2}\.json$/.test(name))

it('every language of the page has a text file', () => {
  // Sorting both lists makes the comparison work in both directions: a language without a file
  // fails, and so does a file without a language.
  expect(files.map((name) => name.slice(0, 2)).sort()).toEqual(Object.keys(LangIndex).sort())
})

it.each(files)('the text file %s follows the rules in testing/rules.ts', (name) => {
  // Comparing with an empty list, instead of checking its length, makes a failure print the faults
  // themselves.
  expect(faultsOf(name.slice(0, 2), read(name))).toEqual([])
})

// Writes the report directly, because Vitest hides the console output of tests that pass.
afterAll(() => {
  const missingTexts = files.map((name) => ({ language: name.slice(0, 2), keys: untranslated(read(name)) }))
  // The set joins the languages of a key in one entry. A key that `es` and `vi` both lack appears
  // once, as "chart.key (es vi)". Missing translations are only reported here and fail no test.
  const report = [...new Set(missingTexts.flatMap(({ keys }) => keys))].map((key) => {
    const languages = missingTexts.filter(({ keys }) => keys.includes(key)).map(({ language }) => language)
    return `${key} (${languages.join(' ')})`
  })
  if (report.length > 0) process.stdout.write(`\nIn English until they are translated: ${report.join(', ')}\n`)
})

describe('a file with faults', () => {
  /** Creates the file of an imaginary language. Its texts are the English ones, but for `texts`. */
  const createFile = (texts: Record<string, string>) => {
    // An imaginary language has no exceptions, so its texts must satisfy the strictest form of the
    // rules. Of two forms the last one stays, because a bar is allowed in English alone: "Day |
    // Days" becomes "Days". Texts that are empty in English become "text", because "xx" may not
    // have empty ones.
    const chart = Object.fromEntries(
      Object.entries(english.chart).map(([key, text]) => [key, text.split(' | ').at(-1)?.trimEnd() || 'text']),
    )
    // A key in `texts` that English has keeps its English position, so replacing a text causes no
    // fault about the order. An unknown key such as `savee` goes to the end. The indentation and
    // the final line break must match what `layoutFaults` expects.
    return `${JSON.stringify({ ...english, chart: { ...chart, ...texts } }, null, 2)}\n`
  }
  const validFile = createFile({})

  it.each([
    ['an empty text', { save: '' }, 'chart.save: is empty'],
    ['a translated placeholder', { hour: '{horas} h' }, 'chart.hour: holds {horas} where English holds {x}'],
    ['a stray brace', { save: 'Save}' }, 'chart.save: holds a brace that belongs to no placeholder'],
    ['a second form', { dayUnit: 'Día | Días' }, 'chart.dayUnit: holds a bar'],
    [
      'an HTML tag that English doesn’t have',
      { save: '<b>Save</b>' },
      'chart.save: must hold the tags of English and no other: none',
    ],
    ['a line break in a label', { save: 'Save\n' }, 'chart.save: must not hold a line break'],
    ['a list in one line', { profilesVPIntro: 'AVP, PVP' }, 'chart.profilesVPIntro: needs 7 line breaks'],
    ['a carriage return as paragraph mark', { maIntro: 'One\rtwo' }, 'chart.maIntro: must part its paragraphs'],
    ['a hidden character', { save: 'Save\u200f' }, 'chart.save: holds characters that nobody sees: U+200F'],
    ['digits of another script', { save: '١' }, 'chart.save: must write numbers with the digits 0 to 9'],
    [
      'an indicator name without a title in parentheses',
      { OscillatorsRSI: 'RSI' },
      'chart.OscillatorsRSI: needs a name in parentheses',
    ],
    ['an unknown key', { savee: 'Save' }, 'chart.savee: English has no such key'],
  ])('the check reports %s', (_, texts, fault) => {
    // The expected fault must be the first one, so the order of the rules matters. For example,
    // the carriage return in `maIntro` breaks the paragraph rule and also the later one about
    // hidden characters.
    expect(faultsOf('xx', createFile(texts))[0]).toContain(`xx.json, ${fault}`)
  })

  // These faults are made in the text of the file, because an object can't hold them all.
  // `JSON.parse` drops the first of two equal keys, so only the comparison of lines notices a key
  // written twice. The cases for `en` start from the real file, because `validFile` has no notes.
  it.each([
    ['a missing key', validFile.replace(/ {4}"save": .*\n/, ''), 'chart.save: is missing'],
    ['a key written twice', validFile.replace(/( {4}"save": .*\n)/, '$1$1'), 'is written twice'],
    [
      'keys in another order',
      validFile.replace(/( {4}"save": .*\n)(.*\n)/, '$2$1'),
      'chart.saveSuccess: stands where English has',
    ],
    ['a settled text that was changed', validFile, 'chart.indicator: is settled and reads "Indicador"', 'es'],
    [
      'a note without its text',
      read('en.json').replace('"@save"', '"@savee"'),
      '@savee: must stand right over its',
      'en',
    ],
    [
      'a placeholder that the note doesn’t explain',
      read('en.json').replace('{x}: symbol', 'symbol'),
      'that tells what {x} holds',
      'en',
    ],
  ])('the check reports %s', (_, file, fault, language = 'xx') => {
    // Searches all faults, because one edit can cause several. Rows without a fourth entry are
    // checked as "xx".
    expect(faultsOf(language, file).join('\n')).toContain(fault)
  })

  it('a valid file has no faults, even if a new text isn’t translated yet', () => {
    // This key isn't in the list of required keys, so a file without it is valid and the key
    // counts as untranslated.
    const olderFile = validFile.replace(/ {4}"timeframeAdded": .*\n/, '')
    expect([validFile, olderFile].map((file) => [faultsOf('xx', file), untranslated(file)])).toEqual([
      [[], []],
      [[], ['chart.timeframeAdded']],
    ])
  })
})

describe('texts that the page uses', () => {
  const source = new URL('../../', import.meta.url)
  // Finds keys written out between single quotes or backticks: `'chart.save'` gives the group
  // "chart" and the key "save". Keys in double quotes and assembled ones such as `chart.${key}`
  // aren't found. Tests and benchmarks are left out, because they may name keys that don't exist.
  const usedTexts = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter((name) => /(?<!\.test|\.bench)\.(ts|vue)$/.test(name) && !name.includes('/testing/'))
    .flatMap((name) =>
      [...readFileSync(new URL(name, source), 'utf8').matchAll(/(['`])(chart|vn)\.(\w+)\1/g)].map((match) => ({
        name,
        group: match[2],
        key: match[3],
      })),
    )

  it('every text that the page uses exists in English, with a note for translators', () => {
    // Reads the file again, because the imported `english` has lost its notes.
    const texts = JSON.parse(read('en.json'))
    // Without this check, a search that finds nothing would let the next one pass.
    expect(usedTexts.length).toBeGreaterThan(0)
    expect(usedTexts.filter(({ group, key }) => !(key in texts[group] && `@${key}` in texts[group]))).toEqual([])
  })

  it('every text that the page uses is loaded at the start, even if a table contains its key or the code assembles it', () => {
    const isLoadedAtStart = createStartTextFilter()
    expect(usedTexts.filter(({ group, key }) => !isLoadedAtStart(`${group}.${key}`, key))).toEqual([])
    const startKeys = ['OtherHMA', 'leftShoulder', 'week3', 'commissionsFixedByAll', 'sourceText', 'indicatorIntro']
    // The last two keys must be filtered out, as they belong to the texts that load later.
    // `indicatorIntro` must stay, although its name also ends in "Intro".
    expect([...startKeys, 'maIntro', 'exportTocsv'].filter((key) => isLoadedAtStart(`chart.${key}`, key))).toEqual(
      startKeys,
    )
  })

  // Each of these texts has the wrong meaning elsewhere. For example, "Arrow Marker" must not be above Buy and Sell,
  // and "Alert Created" must not appear when a timeframe was added.
  it.each([
    ['tool_marker_direction', 'direction', /tool|draw/i],
    ['type_cycle', 'timeframe', /tool|draw/i],
    ['createSuccess', 'timeframeAdded', /^$/],
  ])('the text %s isn’t used where %s is the right one', (key, _, allowedFiles) => {
    // The pattern is tested against the path of the source file. `/^$/` matches no path, so
    // `createSuccess` may not be used anywhere.
    expect(usedTexts.filter((text) => text.key === key && !allowedFiles.test(text.name))).toEqual([])
  })
})
