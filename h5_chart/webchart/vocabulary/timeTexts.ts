/** Formats of dates and times in each language, with the names of months and weekdays. */

export const webchart_timeFormat_type = {
  YYYY: 1,
  YYYY_MM: 2,
  YYYY_MM_DD: 3,
  MM_DD: 4,
  MM_DD_HH: 5,
  MM_DD_HH_MM: 6,
  HH_MM: 7,
  YYYY_MM_DD_HH_MM: 8,
  YYYY_MM_DD_HH_MM_SS: 9,
} as const

/**
 * Language codes, which are also the keys of the tables below. They are the app's own codes, not
 * all of them ISO language codes: Japanese is 'jp', not 'ja', and Chinese is split into 'cn' and
 * 'tw'. A new language whose patterns contain Mon also needs an entry in
 * `webchart_lang_12_MonthMap`; cn, tw, jp, ko, th, vi and tr have none, because their patterns use
 * only numbers for months.
 */
export const webchart_lang_cn = 'cn'
export const webchart_lang_tw = 'tw'
export const webchart_lang_en = 'en'
/**
 * Arabic patterns put the time before the date and enclose the name of the month in left-to-right
 * marks. These marks are invisible, so keep them when editing a pattern.
 */
export const webchart_lang_ar = 'ar'
export const webchart_lang_th = 'th'
export const webchart_lang_vi = 'vi'
export const webchart_lang_id = 'id'
export const webchart_lang_ms = 'ms'
/**
 * Russian is the only language whose patterns use D, and it mixes two styles: the 9th of March is
 * '9 Март' without a year, but '09.03.2024' in a full date.
 */
export const webchart_lang_ru = 'ru'
export const webchart_lang_it = 'it'
export const webchart_lang_fr = 'fr'
export const webchart_lang_tr = 'tr'
/**
 * The names for jp, ko and pt begin with `webChart`, the others with `webchart`. Imports must
 * match this spelling.
 */
export const webChart_lang_jp = 'jp'
export const webChart_lang_ko = 'ko'
/**
 * The full stop of a shortened month comes from different places. Portuguese has it in the
 * pattern, so 'DD de Mon.' and the name 'Mar' give '09 de Mar.'. Spanish has it in the names, so
 * 'DD Mon' and 'Mar.' give '09 Mar.', while 'May' has none.
 */
export const webChart_lang_pt = 'pt'
export const webchart_lang_es = 'es'

/**
 * Numbers the names by their position, beginning with 1: 'Jan Feb Mar' gives 1: 'Jan', 2: 'Feb',
 * 3: 'Mar'. The text is split at each single space, so a name can't contain a space, and a double
 * space would add an empty name and move all later months by one. Look names up with the plain
 * number, since a key such as '03' finds nothing.
 */
const monthNames = (names: string): Readonly<Record<number, string>> =>
  Object.fromEntries(names.split(' ').map((name, i) => [i + 1, name]))

/** Names of the months by language and number (1 to 12), for languages that use names in dates. */
export const webchart_lang_12_MonthMap: Readonly<Record<string, Readonly<Record<number, string>>>> = {
  en: monthNames('Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'),
  pt: monthNames('Jan Fev Mar Abr Mai Jun Jul Ago Set Out Nov Dez'),
  ar: monthNames('يناير فبراير مارس أبريل مايو يونيو يوليو أغسطس سبتمبر أكتوبر نوفمبر ديسمبر'),
  ms: monthNames('Jan Feb Mac Apr Mei Jun Jul Ogos Sep Okt Nov Dis'),
  id: monthNames('Jan Feb Mar Apr Mei Jun Jul Agu Sep Okt Nov Des'),
  ru: monthNames('Янв Февр Март Апр Май Июнь Июль Авг Сент Окт Нояб Дек'),
  es: monthNames('Ene. Feb. Mar. Abr. May Jun. Jul. Ago. Sep. Oct. Nov. Dic.'),
  it: monthNames('Gen Feb Mar Apr Mag Giu Lug Ago Set Ott Nov Dic'),
  fr: monthNames('Jan Fév mars Avr Mai Juin Juil Août Sep Oct Nov Déc'),
}

/** Text keys of the weekdays, beginning with Sunday. */
export const weekStrList: readonly string[] = [
  'vn.uilib_week_by_sun',
  'vn.uilib_week_by_mon',
  'vn.uilib_week_by_tues',
  'vn.uilib_week_by_wed',
  'vn.uilib_week_by_thur',
  'vn.uilib_week_by_fri',
  'vn.uilib_week_by_sat',
]

/**
 * Only these six formats have patterns. YYYY, MM_DD_HH and HH_MM are in no table below, so looking
 * them up there gives undefined, and code that formats them can't rely on `timePatterns`.
 */
const { YYYY_MM, YYYY_MM_DD, MM_DD, MM_DD_HH_MM, YYYY_MM_DD_HH_MM, YYYY_MM_DD_HH_MM_SS } = webchart_timeFormat_type

/**
 * Date patterns by format code. Y is the year; MM DD hh mm ss have two digits; D is the day without a leading zero; Mon
 * is the name of the month; W is the weekday, which may be omitted together with the space beside it. \u200E is the
 * left-to-right mark, \u060C the Arabic comma.
 */
type Patterns = Readonly<Record<number, string>>

/**
 * One object for cn, tw and jp, so a change here affects all three. For 9 March 2024, 10:04,
 * format 5 + 1 = 6 gives '03-09 10:04', and format 8 gives '2024-03-09 10:04' followed by the
 * weekday. The formats without a full date have no W.
 */
const hyphenated: Patterns = {
  [YYYY_MM]: 'Y-MM',
  [YYYY_MM_DD]: 'Y-MM-DD W',
  [MM_DD]: 'MM-DD',
  [MM_DD_HH_MM]: 'MM-DD hh:mm',
  [YYYY_MM_DD_HH_MM]: 'Y-MM-DD hh:mm W',
  [YYYY_MM_DD_HH_MM_SS]: 'Y-MM-DD hh:mm:ss W',
}

/** Patterns by language. Languages without an entry use the English ones. */
export const timePatterns: Readonly<Record<string, Patterns>> = {
  cn: hyphenated,
  tw: hyphenated,
  jp: hyphenated,
  ko: {
    [YYYY_MM]: 'Y년MM월',
    [YYYY_MM_DD]: 'Y년MM월DD일',
    [MM_DD]: 'MM월DD일',
    [MM_DD_HH_MM]: 'MM월DD일 hh:mm',
    [YYYY_MM_DD_HH_MM]: 'Y년MM월DD일 hh:mm',
    [YYYY_MM_DD_HH_MM_SS]: 'Y년MM월DD일 hh:mm:ss',
  },
  ar: {
    [YYYY_MM]: 'Y \u200EMon\u200E',
    [YYYY_MM_DD]: 'Y \u200EMon\u200E DD W',
    [MM_DD]: '\u200EMon\u200E DD',
    [MM_DD_HH_MM]: 'hh:mm \u060C\u200EMon\u200E DD',
    [YYYY_MM_DD_HH_MM]: 'hh:mm \u060C Y \u200EMon\u200E DD W',
    [YYYY_MM_DD_HH_MM_SS]: 'hh:mm:ss \u060C Y \u200EMon\u200E DD W',
  },
  th: {
    [YYYY_MM]: 'MM/Y',
    [YYYY_MM_DD]: 'W DD/MM/Y',
    [MM_DD]: 'DD/MM',
    [MM_DD_HH_MM]: 'DD/MM hh:mm',
    [YYYY_MM_DD_HH_MM]: 'W DD/MM/Y hh:mm',
    [YYYY_MM_DD_HH_MM_SS]: 'W DD/MM/Y hh:mm:ss',
  },
  vi: {
    [YYYY_MM]: 'MM/Y',
    [YYYY_MM_DD]: 'W DD/MM/Y',
    [MM_DD]: 'DD/MM',
    [MM_DD_HH_MM]: 'hh:mm,DD/MM',
    [YYYY_MM_DD_HH_MM]: 'W hh:mm, DD/MM/Y',
    [YYYY_MM_DD_HH_MM_SS]: 'W hh:mm:ss, DD/MM/Y',
  },
  ms: {
    [YYYY_MM]: 'Mon Y',
    [YYYY_MM_DD]: 'W Mon DD, Y',
    [MM_DD]: 'Mon DD',
    [MM_DD_HH_MM]: 'Mon DD hh:mm',
    [YYYY_MM_DD_HH_MM]: 'W Mon DD, Y hh:mm',
    [YYYY_MM_DD_HH_MM_SS]: 'W DD Mon Y hh:mm:ss',
  },
  id: {
    [YYYY_MM]: 'Mon Y',
    [YYYY_MM_DD]: 'W Mon Y DD',
    [MM_DD]: 'Mon DD',
    [MM_DD_HH_MM]: 'Mon DD hh:mm',
    [YYYY_MM_DD_HH_MM]: 'W Mon Y hh:mm DD',
    [YYYY_MM_DD_HH_MM_SS]: 'W Mon DD, Y hh:mm:ss',
  },
  es: {
    [YYYY_MM]: 'Mon, Y',
    [YYYY_MM_DD]: 'W DD Mon, Y',
    [MM_DD]: 'DD Mon',
    [MM_DD_HH_MM]: 'DD Mon hh:mm',
    [YYYY_MM_DD_HH_MM]: 'W DD Mon, Y hh:mm',
    [YYYY_MM_DD_HH_MM_SS]: 'W DD Mon, Y hh:mm:ss',
  },
  pt: {
    [YYYY_MM]: 'Mon. de Y',
    [YYYY_MM_DD]: 'DD de Mon. de Y',
    [MM_DD]: 'DD de Mon.',
    [MM_DD_HH_MM]: 'DD de Mon. hh:mm',
    [YYYY_MM_DD_HH_MM]: 'DD de Mon. de Y hh:mm',
    [YYYY_MM_DD_HH_MM_SS]: 'DD de Mon. de Y hh:mm:ss',
  },
  ru: {
    [YYYY_MM]: 'Mon Y',
    [YYYY_MM_DD]: 'W DD.MM.Y',
    [MM_DD]: 'D Mon',
    [MM_DD_HH_MM]: 'D Mon, hh:mm',
    [YYYY_MM_DD_HH_MM]: 'W DD.MM.Y hh:mm',
    [YYYY_MM_DD_HH_MM_SS]: 'W DD.MM.Y hh:mm:ss',
  },
  it: {
    [YYYY_MM]: 'Mon Y',
    [YYYY_MM_DD]: 'W DD Mon Y',
    [MM_DD]: 'DD Mon',
    [MM_DD_HH_MM]: 'DD Mon hh:mm',
    [YYYY_MM_DD_HH_MM]: 'W DD Mon Y hh:mm',
    [YYYY_MM_DD_HH_MM_SS]: 'W DD Mon Y hh:mm:ss',
  },
  fr: {
    [YYYY_MM]: 'Mon Y',
    [YYYY_MM_DD]: 'W DD Mon Y',
    [MM_DD]: 'Mon DD',
    [MM_DD_HH_MM]: 'Mon DD hh:mm',
    [YYYY_MM_DD_HH_MM]: 'W DD Mon Y hh:mm',
    [YYYY_MM_DD_HH_MM_SS]: 'W DD Mon Y hh:mm:ss',
  },
  tr: {
    [YYYY_MM]: 'MM/Y',
    [YYYY_MM_DD]: 'DD/MM/Y W',
    [MM_DD]: 'DD/MM',
    [MM_DD_HH_MM]: 'DD/MM hh:mm',
    [YYYY_MM_DD_HH_MM]: 'DD/MM/Y hh:mm W',
    [YYYY_MM_DD_HH_MM_SS]: 'DD/MM/Y hh:mm:ss W',
  },
  en: {
    [YYYY_MM]: 'Mon Y',
    [YYYY_MM_DD]: 'W Mon DD, Y',
    [MM_DD]: 'Mon DD',
    [MM_DD_HH_MM]: 'Mon DD hh:mm',
    [YYYY_MM_DD_HH_MM]: 'W Mon DD, Y hh:mm',
    [YYYY_MM_DD_HH_MM_SS]: 'W Mon DD, Y hh:mm:ss',
  },
}
