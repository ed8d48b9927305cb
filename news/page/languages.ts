/**
 * The languages of the news pages, with their fonts, formats, labels and links. Their ids differ from those of the
 * chart page.
 */
import { type NewsTexts, texts } from './texts'

export const ENGLISH = 0
export const ARABIC = 8

type DateFormat = 'english' | 'malay' | 'indonesian' | 'timeFirst' | 'numeric'
type CountFormat =
  { form: 'tenThousands'; unit: string } | { form: 'thousands' | 'arabic'; thousand: string; million: string }

interface NewsLanguage {
  code: string
  /** The beginning of the path of share links. */
  sharePath: string
  fonts: string
  dates: DateFormat
  counts: CountFormat
  texts: NewsTexts
}

const systemFonts = '-apple-system,BlinkMacSystemFont,Inter, segoe ui,Roboto,Helvetica,Arial,sans-serif'
const arial = '"Arial","Roboto",sans-serif'
const thaiFonts = 'Sarabun,PingFangSC,Arial,"Microsoft YaHei","Roboto",sans-serif'
const arabicFonts = 'Arial,Times News Roman,PingFangSC,"Roboto","Microsoft YaHei",sans-serif'
const vietnameseFonts = 'Arial,Times News Roman,PingFangSC,"Microsoft YaHei","Roboto",sans-serif'

const latinCounts: CountFormat = { form: 'thousands', thousand: 'K', million: 'M' }
const simplifiedCounts: CountFormat = { form: 'tenThousands', unit: '万' }
const traditionalCounts: CountFormat = { form: 'tenThousands', unit: '萬' }
const arabicCounts: CountFormat = { form: 'arabic', thousand: 'ألف', million: 'مليون' }
const vietnameseCounts: CountFormat = { form: 'thousands', thousand: 'N', million: 'Tr' }
const indonesianCounts: CountFormat = { form: 'thousands', thousand: 'rb', million: 'jt' }

const language = (
  code: keyof typeof texts | 'zh',
  sharePath: string,
  fonts: string,
  dates: DateFormat,
  counts: CountFormat,
): NewsLanguage => ({ code, sharePath, fonts, dates, counts, texts: texts[code === 'zh' ? 'cn' : code] })

/**
 * All languages. The index is the language id. Id 12 is a second one for Simplified Chinese, but with the layout and
 * the share links of English.
 */
const languages: readonly NewsLanguage[] = [
  language('en', '', systemFonts, 'english', latinCounts),
  language('cn', '/cn', systemFonts, 'numeric', simplifiedCounts),
  language('tw', '/tw', systemFonts, 'numeric', traditionalCounts),
  language('ru', '/ru', arial, 'numeric', latinCounts),
  language('fr', '/fr', arial, 'numeric', latinCounts),
  language('ko', '/ko', arial, 'numeric', latinCounts),
  language('jp', '/jp', arial, 'numeric', latinCounts),
  language('th', '/th', thaiFonts, 'timeFirst', latinCounts),
  language('ar', '/ar', arabicFonts, 'numeric', arabicCounts),
  language('it', '/it', arial, 'numeric', latinCounts),
  language('vi', '/vi', vietnameseFonts, 'timeFirst', vietnameseCounts),
  language('es', '/es', arial, 'numeric', latinCounts),
  language('zh', '', systemFonts, 'numeric', simplifiedCounts),
  language('id', '/id', arial, 'indonesian', indonesianCounts),
  language('ms', '/ms', arial, 'malay', latinCounts),
  language('pt', '/pt', arial, 'numeric', latinCounts),
  language('tr', '/tr', arial, 'numeric', latinCounts),
]

export const languageOf = (langId: number | undefined) => languages[langId ?? ENGLISH] ?? languages[ENGLISH]!

/**
 * Whether a page uses the layout for Chinese, Korean and Japanese. Pages in other languages have the class
 * `en_main_box`.
 */
export const hasEastAsianLayout = (langId: number) => [1, 2, 5, 6].includes(langId)

type TextTable = Record<keyof NewsTexts | 'font_family' | 'font_family_regular', readonly string[]>

/** Maps the key of each label to its texts. The index of a text is the language id. */
export const langeuageText: TextTable = Object.assign(
  { font_family: languages.map((l) => l.fonts), font_family_regular: languages.map((l) => l.fonts) },
  ...(Object.keys(texts.en) as (keyof NewsTexts)[]).map((key) => ({ [key]: languages.map((l) => l.texts[key]) })),
)

/** Returns the beginning of the path of share links, such as "/cn/resource". */
export const mhost = (langId: number) => `${languages[langId]?.sharePath ?? ''}/resource`

export const langName = (langId: number) => languageOf(langId).code

const standardTags: Record<string, string> = { cn: 'zh-CN', zh: 'zh-CN', tw: 'zh-TW', jp: 'ja' }

/**
 * Returns the language tag for the browser, which needs it to choose between the Chinese and Japanese shapes of a
 * character.
 */
export const languageTag = (langId: number) => standardTags[langName(langId)] ?? langName(langId)
