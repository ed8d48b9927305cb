/**
 * The rules for text files, so that the page can show every text. `texts.node.test.ts` checks the file of each
 * language. `README.md` explains the rules to translators.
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
  /** The English text. If it has two forms, the second one. */
  readonly english: string
}

/**
 * Keys that every language must have, because hosts know them. Other keys are new, and may be missing
 * until they are translated.
 */
const requiredKeys = new Set(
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

/** Texts that must stay empty, by language. */
const emptyTexts: Record<string, readonly string[]> = {
  en: ['chart.multiple', ...noTwap],
  th: noTwap,
  vi: noTwap,
  es: ['chart.setAsDetaultStyle'],
  ko: ['chart.market_trade_unlimit'],
  jp: noSnapshot,
  pt: [...noSnapshot, 'vn.market_pre_after_empty_tips', 'vn.market_forex_detail_currency_placeholder'],
}

/** Texts that may contain line breaks, in every language or only in the listed ones. */
const textsWithLineBreaks: Record<string, true | readonly string[]> = {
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

/** Texts that are lists with one entry per line. They must have as many lines as in English. */
const listTexts = new Set(
  ['allChartTypeIntro', 'profilesVPIntro', 'profilesFootPrintIntro', 'myReplayAchievement'].map(
    (key) => `chart.${key}`,
  ),
)

/** The two characters between the paragraphs of an introduction. */
const paragraphMark = '\\r'

const countOf = (text: string, part: string) => text.split(part).length - 1
const placeholders = (text: string) => (text.match(/\{[^{}]*\}/g) ?? []).sort()
const tags = (text: string) => (text.match(/<\/?[a-z][^>]*>/gi) ?? []).map((tag) => tag.toLowerCase()).sort()
const hasTitle = (text: string) => /[（(][^()（）]+[）)]/.test(text)
const codePointNames = (characters: readonly string[]) =>
  characters.map((character) => `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`).join(', ')

/** Each rule returns what is wrong with a text, or nothing. */
const rules: readonly ((text: Text) => string | false | undefined)[] = [
  function checkEmpty({ language, key, text }) {
    const mayBeEmpty = emptyTexts[language]?.includes(key) ?? false
    if (mayBeEmpty !== (text === '')) return mayBeEmpty ? 'must stay empty in this language' : 'is empty'
  },

  function checkPlaceholders({ language, key, text, english }) {
    const expected = placeholders(english)
    const found = placeholders(text)
    if (text === '' || found.join() === expected.join()) return
    const onceIsEnough = language === 'th' && key === 'chart.replayChangePeriodConfirm'
    if (onceIsEnough && found.join() === [...new Set(expected)].join()) return
    return `holds ${found.join(' ') || 'no placeholder'} where English holds ${expected.join(' ') || 'none'}`
  },

  ({ text }) => /[{}]/.test(text.replace(/\{[A-Za-z]+\}/g, '')) && 'holds a brace that belongs to no placeholder',

  function checkForms({ language, text }) {
    const hasTwo = countOf(text, '|') === 1 && /\S \| \S/.test(text)
    return (
      text.includes('|') && !(language === 'en' && hasTwo) && 'holds a bar, which English alone uses: "one | others"'
    )
  },

  function checkTags({ text, english }) {
    const expected = tags(english).join('')
    return tags(text).join('') !== expected && `must hold the tags of English and no other: ${expected || 'none'}`
  },

  function checkLineBreaks({ language, key, text, english }) {
    const allowed = textsWithLineBreaks[key]
    if (text.includes('\n') && allowed !== true && !allowed?.includes(language)) return 'must not hold a line break'
    const expected = countOf(english, '\n')
    return listTexts.has(key) && countOf(text, '\n') !== expected && `needs ${expected} line breaks (\\n), as English`
  },

  function checkParagraphs({ language, key, text, english }) {
    const hasParagraphs =
      english.includes(paragraphMark) || (key === 'chart.amaIntro' && ['cn', 'tw'].includes(language))
    if (hasParagraphs && !text.includes(paragraphMark)) return 'must part its paragraphs with \\\\r, as English does'
    const remainingText = hasParagraphs ? text.replaceAll(paragraphMark, '') : text
    return remainingText.includes('\\') && 'holds a backslash; only introductions do, as the paragraph mark \\\\r'
  },

  function checkCharacters({ language, key, text }) {
    // Invisible characters: direction marks, joiners, unusual spaces and control characters.
    const hidden = (text.match(/[\p{Cf}\p{Cc}\p{Zs}\p{Zl}\p{Zp}]/gu) ?? []).filter(
      (character) =>
        !' \n'.includes(character) && !(character === '\u200b' && language === 'th' && key === 'chart.dojiIntro'),
    )
    return hidden.length > 0 && `holds characters that nobody sees: ${codePointNames(hidden)}`
  },

  ({ text }) => /(?![0-9])\p{Nd}/u.test(text) && 'must write numbers with the digits 0 to 9',

  // The page shows the text in the parentheses as the title of an indicator.
  function checkTitle({ key, text, english }) {
    const isName =
      /^chart\.(Trendindicators|Oscillators|(Volume|William)Indicators|Other|Profiles|Strategy|CandleForm|ChartForm|index_)./
    if (text !== '' && english !== '' && isName.test(key) && hasTitle(text) !== hasTitle(english))
      return hasTitle(english) ? 'needs a name in parentheses, as English' : 'must not hold parentheses'
  },
]

const isNote = (name: string) => name.startsWith('@')

/** The English texts without the notes for translators. */
export const english: Groups = JSON.parse(JSON.stringify(original, (name, value) => (isNote(name) ? undefined : value)))

const flatten = (groups: Groups): Texts =>
  Object.fromEntries(
    Object.entries(groups).flatMap(([group, texts]) =>
      Object.entries(texts).map(([key, text]) => [`${group}.${key}`, text]),
    ),
  )

const englishTexts = flatten(english)

/**
 * Checks the keys of a file and their order. Each key must be on its own line, so that changing a
 * text changes only one line.
 */
function layoutFaults(file: string, groups: Groups, texts: Texts): string[] {
  const keys = Object.keys(texts)
  const expectedKeys = Object.keys(englishTexts).filter((key) => key in texts)
  const faults = [
    ...[...requiredKeys].filter((key) => !(key in texts)).map((key) => `${key}: is missing`),
    ...keys.filter((key) => !(key in englishTexts)).map((key) => `${key}: English has no such key`),
  ]
  if (faults.length === 0) {
    const at = expectedKeys.findIndex((key, index) => keys[index] !== key)
    if (at >= 0) faults.push(`${keys[at]}: stands where English has ${expectedKeys[at]}`)
  }
  const lines = file.split('\n')
  const expectedLines = `${JSON.stringify(groups, null, 2)}\n`.split('\n')
  const at = lines.findIndex((line, index) => line !== expectedLines[index])
  if (at >= 0) faults.push(`line ${at + 1}: is written twice, or not as JSON.stringify(texts, null, 2) writes it`)
  return faults
}

/** Checks the notes for translators. Each note must be directly above its text, and explain all placeholders. */
const noteFaults = (groups: Groups): string[] =>
  Object.values(groups).flatMap((texts) => {
    const names = Object.keys(texts)
    return names.flatMap((name, i) => {
      if (isNote(name)) return name === `@${names[i + 1]}` ? [] : [`${name}: must stand right over its text`]
      const unexplained = placeholders(texts[name]).filter((placeholder) => !texts[`@${name}`]?.includes(placeholder))
      return unexplained.length > 0
        ? [`${name}: needs a note, "@${name}", that tells what ${unexplained.join(' ')} holds`]
        : []
    })
  })

function textFaults(text: Text): string[] {
  const fixed: Texts = (fixedTexts as Groups)[text.language] ?? {}
  // The texts in `fixedTexts` must not change, even if they break a rule.
  if (text.key in fixed)
    return fixed[text.key] === text.text ? [] : [`is settled and reads ${JSON.stringify(fixed[text.key])}`]
  return rules.map((rule) => rule(text)).filter((fault) => typeof fault === 'string')
}

/** Returns all faults of a language's file, one per line. */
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

/** Returns the keys of new texts that a language doesn't have yet. */
export function untranslated(file: string): string[] {
  const texts = flatten(JSON.parse(file))
  return Object.keys(englishTexts).filter((key) => !(key in texts))
}
