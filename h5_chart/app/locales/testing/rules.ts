/**
 * What a text file must keep to, so that the page can show every text. `texts.node.test.ts` runs this over the file of each
 * language; `README.md` tells translators the same in words.
 */
import { readFileSync } from 'node:fs'
import original from '../en.json' with { type: 'json' }
import fixedTexts from './fixed.json' with { type: 'json' }

type Texts = Record<string, string>
type Groups = Record<string, Texts>

interface Text {
  readonly language: string
  readonly key: string
  readonly text: string
  /** The English text, of two forms the second. */
  readonly english: string
}

/** The keys that every language has, shown or not: hosts know them. Later ones may wait for their translation. */
const given = new Set(
  readFileSync(new URL('given.txt', import.meta.url), 'utf8')
    .trim()
    .split(/\s+/),
)

const noTwap = ['chart.TrendindicatorsTWAP', 'chart.twapIntro']
const noSnapshot = [
  'chart.market_trade_unlimit',
  'chart.tdk_market_snapshot_title',
  'chart.tdk_market_snapshot_description',
]

/** The texts that a language leaves empty on purpose. */
const emptyTexts: Record<string, readonly string[]> = {
  en: ['chart.multiple', ...noTwap],
  th: noTwap,
  vi: noTwap,
  es: ['chart.setAsDetaultStyle'],
  ko: ['chart.market_trade_unlimit'],
  jp: noSnapshot,
  pt: [...noSnapshot, 'vn.market_pre_after_empty_tips', 'vn.market_forex_detail_currency_placeholder'],
}

/** Where lines may break: in every language, or only in those named. */
const lineBreaks: Record<string, true | readonly string[]> = {
  'chart.gapIntro': true,
  'chart.gravestoneIntro': true,
  'chart.marubozuIntro': true,
  'chart.dragonflyIntro': true,
  'chart.engulfingIntro': true,
  'chart.allChartTypeIntro': true,
  'chart.profilesVPIntro': true,
  'chart.profilesFootPrintIntro': true,
  'chart.myReplayAchievement': true,
  'chart.volumeFooterTip': true,
  'chart.thanksCreateAccount': true,
  'chart.profilesVWAPIntro': ['cn'],
  'chart.tdk_chart_description': ['en', 'ms'],
  'chart.accountCreateMsg': ['vi'],
}

/** Lists, whose entries stand on lines of their own. */
const sameLines = new Set(
  ['allChartTypeIntro', 'profilesVPIntro', 'profilesFootPrintIntro', 'myReplayAchievement'].map(
    (key) => `chart.${key}`,
  ),
)

/** The two characters that part the paragraphs of an introduction. */
const paragraphMark = '\\r'

const count = (text: string, part: string) => text.split(part).length - 1
const placeholders = (text: string) => (text.match(/\{[^{}]*\}/g) ?? []).sort()
const tags = (text: string) => (text.match(/<\/?[a-z][^>]*>/gi) ?? []).map((tag) => tag.toLowerCase()).sort()
const hasTitle = (text: string) => /[（(][^()（）]+[）)]/.test(text)
const visible = (characters: readonly string[]) =>
  characters.map((character) => `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`).join(', ')

/** Each rule tells what is wrong with a text, or nothing. */
const rules: readonly ((text: Text) => string | false | undefined)[] = [
  function empty({ language, key, text }) {
    const mayBeEmpty = emptyTexts[language]?.includes(key) ?? false
    if (mayBeEmpty !== (text === '')) return mayBeEmpty ? 'must stay empty in this language' : 'is empty'
  },

  function names({ language, key, text, english }) {
    const wanted = placeholders(english)
    const found = placeholders(text)
    if (text === '' || found.join() === wanted.join()) return
    const onceIsEnough = language === 'th' && key === 'chart.replayChangePeriodConfirm'
    if (onceIsEnough && found.join() === [...new Set(wanted)].join()) return
    return `holds ${found.join(' ') || 'no placeholder'} where English holds ${wanted.join(' ') || 'none'}`
  },

  ({ text }) => /[{}]/.test(text.replace(/\{[A-Za-z]+\}/g, '')) && 'holds a brace that belongs to no placeholder',

  function forms({ language, text }) {
    const hasTwo = count(text, '|') === 1 && /\S \| \S/.test(text)
    return (
      text.includes('|') && !(language === 'en' && hasTwo) && 'holds a bar, which English alone uses: "one | others"'
    )
  },

  function markUp({ text, english }) {
    const wanted = tags(english).join('')
    return tags(text).join('') !== wanted && `must hold the tags of English and no other: ${wanted || 'none'}`
  },

  function lines({ language, key, text, english }) {
    const allowed = lineBreaks[key]
    if (text.includes('\n') && allowed !== true && !allowed?.includes(language)) return 'must not hold a line break'
    const wanted = count(english, '\n')
    return sameLines.has(key) && count(text, '\n') !== wanted && `needs ${wanted} line breaks (\\n), as English`
  },

  function paragraphs({ language, key, text, english }) {
    const marked = english.includes(paragraphMark) || (key === 'chart.amaIntro' && ['cn', 'tw'].includes(language))
    if (marked && !text.includes(paragraphMark)) return 'must part its paragraphs with \\\\r, as English does'
    const others = marked ? text.replaceAll(paragraphMark, '') : text
    return others.includes('\\') && 'holds a backslash; only introductions do, as the paragraph mark \\\\r'
  },

  function characters({ language, key, text }) {
    // Marks for direction and joining, unusual blanks, control characters.
    const hidden = (text.match(/[\p{Cf}\p{Cc}\p{Zs}\p{Zl}\p{Zp}]/gu) ?? []).filter(
      (character) =>
        !' \n'.includes(character) && !(character === '\u200b' && language === 'th' && key === 'chart.dojiIntro'),
    )
    return hidden.length > 0 && `holds characters that nobody sees: ${visible(hidden)}`
  },

  ({ text }) => /(?![0-9])\p{Nd}/u.test(text) && 'must write numbers with the digits 0 to 9',

  // The picker shows what stands in the parentheses as the title of an indicator.
  function title({ key, text, english }) {
    const isName =
      /^chart\.(Trendindicators|Oscillators|(Volume|William)Indicators|Other|Profiles|Strategy|CandleForm|ChartForm|index_)./
    if (text !== '' && english !== '' && isName.test(key) && hasTitle(text) !== hasTitle(english))
      return hasTitle(english) ? 'needs a name in parentheses, as English' : 'must not hold parentheses'
  },
]

const isNote = (name: string) => name.startsWith('@')

/** English without its notes. */
export const english: Groups = JSON.parse(JSON.stringify(original, (name, value) => (isNote(name) ? undefined : value)))

const flatten = (groups: Groups): Texts =>
  Object.fromEntries(
    Object.entries(groups).flatMap(([group, texts]) =>
      Object.entries(texts).map(([key, text]) => [`${group}.${key}`, text]),
    ),
  )

const englishTexts = flatten(english)

/** A file is laid out by its keys alone, one a line, so that a change of a text is a change of one line. */
function layoutFaults(file: string, groups: Groups, texts: Texts): string[] {
  const keys = Object.keys(texts)
  const wanted = Object.keys(englishTexts).filter((key) => key in texts)
  const faults = [
    ...[...given].filter((key) => !(key in texts)).map((key) => `${key}: is missing`),
    ...keys.filter((key) => !(key in englishTexts)).map((key) => `${key}: English has no such key`),
  ]
  if (faults.length === 0) {
    const at = wanted.findIndex((key, index) => keys[index] !== key)
    if (at >= 0) faults.push(`${keys[at]}: stands where English has ${wanted[at]}`)
  }
  const lines = file.split('\n')
  const wantedLines = `${JSON.stringify(groups, null, 2)}\n`.split('\n')
  const at = lines.findIndex((line, index) => line !== wantedLines[index])
  if (at >= 0) faults.push(`line ${at + 1}: is written twice, or not as JSON.stringify(texts, null, 2) writes it`)
  return faults
}

/** A note stands over its text. The values of placeholders are always told. */
const noteFaults = (groups: Groups): string[] =>
  Object.values(groups).flatMap((texts) => {
    const names = Object.keys(texts)
    return names.flatMap((name, i) => {
      if (isNote(name)) return name === `@${names[i + 1]}` ? [] : [`${name}: must stand right over its text`]
      const untold = placeholders(texts[name]).filter((placeholder) => !texts[`@${name}`]?.includes(placeholder))
      return untold.length > 0 ? [`${name}: needs a note, "@${name}", that tells what ${untold.join(' ')} holds`] : []
    })
  })

function textFaults(text: Text): string[] {
  const fixed: Texts = (fixedTexts as Groups)[text.language] ?? {}
  // A settled text is right as it stands, whatever the rules say.
  if (text.key in fixed)
    return fixed[text.key] === text.text ? [] : [`is settled and reads ${JSON.stringify(fixed[text.key])}`]
  return rules.map((rule) => rule(text)).filter((fault) => typeof fault === 'string')
}

/** Everything that is wrong with the file of a language, a line each. */
export function faultsOf(language: string, file: string): string[] {
  const groups = JSON.parse(file) as Groups
  const texts = flatten(language === 'en' ? english : groups)
  return [
    ...layoutFaults(file, groups, texts),
    ...(language === 'en' ? noteFaults(groups) : []),
    ...Object.entries(texts).flatMap(([key, text]) =>
      textFaults({ language, key, text, english: englishTexts[key]?.split(' | ').at(-1) ?? text }).map(
        (fault) => `${key}: ${fault}`,
      ),
    ),
  ].map((fault) => `${language}.json, ${fault}`)
}

/** The new texts that a language doesn't have yet. */
export function untranslated(file: string): string[] {
  const texts = flatten(JSON.parse(file))
  return Object.keys(englishTexts).filter((key) => !(key in texts))
}
