/** The sixteen languages of the page. */

/** The number of each language. */
export const LangIndex = {
  cn: 1,
  tw: 2,
  en: 3,
  ar: 4,
  ms: 8,
  th: 9,
  vi: 10,
  es: 11,
  id: 13,
  jp: 14,
  ko: 15,
  pt: 16,
  ru: 17,
  fr: 18,
  it: 19,
  tr: 20,
} as const

/**
 * A key added to `LangIndex` becomes valid here, but the compiler doesn't demand a row in
 * `languageTable`.
 */
export type Language = keyof typeof LangIndex

interface LanguageRow {
  /** The language's own name. */
  readonly text: string
  readonly value: Language
  /** The language's code in requests to the services. */
  readonly serverValue: string
  /**
   * Taken from `LangIndex`, whose numbers have gaps, so it isn't a position in `languageTable`.
   */
  readonly index: number
}

/**
 * `serverValue` defaults to the page's code. Only Chinese differs: 'cn' gives `serverValue`
 * 'zh-cn' and `index` 1.
 */
const languageRow = (value: Language, text: string, serverValue: string = value): LanguageRow => ({
  text,
  value,
  serverValue,
  index: LangIndex[value],
})

/**
 * The order is independent of `index`: 'en' comes first but has number 3.
 */
export const languageTable: readonly LanguageRow[] = [
  languageRow('en', 'English'),
  languageRow('es', 'Español'),
  languageRow('ar', 'العربية'),
  languageRow('id', 'Bahasa Indonesia'),
  languageRow('ms', 'Bahasa Melayu'),
  languageRow('vi', 'Tiếng Việt'),
  languageRow('th', 'ภาษาไทย'),
  languageRow('fr', 'Français'),
  languageRow('it', 'Italiano'),
  languageRow('tr', 'Türkçe'),
  languageRow('pt', 'Português'),
  languageRow('ru', 'Русский язык'),
  languageRow('jp', '日本語'),
  languageRow('ko', '한국어'),
  languageRow('cn', '简中', 'zh-cn'),
  languageRow('tw', '繁中', 'zh-tw'),
]
