/** The sixteen languages of the page, in the order of the language menu. */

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

export type Language = keyof typeof LangIndex

interface LanguageRow {
  /** The language's own name. */
  readonly text: string
  readonly value: Language
  /** The language's code in requests to the services. */
  readonly serverValue: string
  readonly index: number
}

const row = (value: Language, text: string, serverValue: string = value): LanguageRow => ({
  text,
  value,
  serverValue,
  index: LangIndex[value],
})

export const languageTable: readonly LanguageRow[] = [
  row('en', 'English'),
  row('es', 'Español'),
  row('ar', 'العربية'),
  row('id', 'Bahasa Indonesia'),
  row('ms', 'Bahasa Melayu'),
  row('vi', 'Tiếng Việt'),
  row('th', 'ภาษาไทย'),
  row('fr', 'Français'),
  row('it', 'Italiano'),
  row('tr', 'Türkçe'),
  row('pt', 'Português'),
  row('ru', 'Русский язык'),
  row('jp', '日本語'),
  row('ko', '한국어'),
  row('cn', '简中', 'zh-cn'),
  row('tw', '繁中', 'zh-tw'),
]
