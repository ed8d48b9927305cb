/** The news pages' own numbering of their languages, and what depends on nothing but the language. */
import { type NewsTexts, texts } from './texts'

export const ENGLISH = 0
export const ARABIC = 8

type DateForm = 'english' | 'malay' | 'indonesian' | 'timeFirst' | 'numeric'
type CountForm =
  { form: 'tenThousands'; unit: string } | { form: 'thousands' | 'arabic'; thousand: string; million: string }

interface NewsLanguage {
  code: string
  /** The language's part of a share link. */
  sharePath: string
  fonts: string
  dates: DateForm
  counts: CountForm
  texts: NewsTexts
}

const systemFonts = '-apple-system,BlinkMacSystemFont,Inter, segoe ui,Roboto,Helvetica,Arial,sans-serif'
const arial = '"Arial","Roboto",sans-serif'
const thaiFonts = 'Sarabun,PingFangSC,Arial,"Microsoft YaHei","Roboto",sans-serif'
const arabicFonts = 'Arial,Times News Roman,PingFangSC,"Roboto","Microsoft YaHei",sans-serif'
const vietnameseFonts = 'Arial,Times News Roman,PingFangSC,"Microsoft YaHei","Roboto",sans-serif'

const letters: CountForm = { form: 'thousands', thousand: 'K', million: 'M' }
const simplified: CountForm = { form: 'tenThousands', unit: '万' }
const traditional: CountForm = { form: 'tenThousands', unit: '萬' }
const arabic: CountForm = { form: 'arabic', thousand: 'ألف', million: 'مليون' }
const vietnamese: CountForm = { form: 'thousands', thousand: 'N', million: 'Tr' }
const indonesian: CountForm = { form: 'thousands', thousand: 'rb', million: 'jt' }

const language = (
  code: keyof typeof texts | 'zh',
  sharePath: string,
  fonts: string,
  dates: DateForm,
  counts: CountForm,
): NewsLanguage => ({ code, sharePath, fonts, dates, counts, texts: texts[code === 'zh' ? 'cn' : code] })

/** By news language id. Id 12 is a second Simplified Chinese with the look and the share links of English. */
const languages: readonly NewsLanguage[] = [
  language('en', '', systemFonts, 'english', letters),
  language('cn', '/cn', systemFonts, 'numeric', simplified),
  language('tw', '/tw', systemFonts, 'numeric', traditional),
  language('ru', '/ru', arial, 'numeric', letters),
  language('fr', '/fr', arial, 'numeric', letters),
  language('ko', '/ko', arial, 'numeric', letters),
  language('jp', '/jp', arial, 'numeric', letters),
  language('th', '/th', thaiFonts, 'timeFirst', letters),
  language('ar', '/ar', arabicFonts, 'numeric', arabic),
  language('it', '/it', arial, 'numeric', letters),
  language('vi', '/vi', vietnameseFonts, 'timeFirst', vietnamese),
  language('es', '/es', arial, 'numeric', letters),
  language('zh', '', systemFonts, 'numeric', simplified),
  language('id', '/id', arial, 'indonesian', indonesian),
  language('ms', '/ms', arial, 'malay', letters),
  language('pt', '/pt', arial, 'numeric', letters),
  language('tr', '/tr', arial, 'numeric', letters),
]

export const languageOf = (langId: number | undefined) => languages[langId ?? ENGLISH] ?? languages[ENGLISH]!

/** Chinese, Korean and Japanese set text in their own way; every other page has the class `en_main_box`. */
export const hasEastAsianLook = (langId: number) => [1, 2, 5, 6].includes(langId)

type TextTable = Record<keyof NewsTexts | 'font_family' | 'font_family_regular', readonly string[]>

/** Every label of the pages, by key and news language id. */
export const langeuageText: TextTable = Object.assign(
  { font_family: languages.map((l) => l.fonts), font_family_regular: languages.map((l) => l.fonts) },
  ...(Object.keys(texts.en) as (keyof NewsTexts)[]).map((key) => ({ [key]: languages.map((l) => l.texts[key]) })),
)

/** The language's part of a share link and the folder behind it. */
export const mhost = (langId: number) => `${languages[langId]?.sharePath ?? ''}/resource`

export const langName = (langId: number) => languageOf(langId).code

const standardTags: Record<string, string> = { cn: 'zh-CN', zh: 'zh-CN', tw: 'zh-TW', jp: 'ja' }

/** The language as the browser knows it: Chinese and Japanese share characters, but not their shapes. */
export const languageTag = (langId: number) => standardTags[langName(langId)] ?? langName(langId)
