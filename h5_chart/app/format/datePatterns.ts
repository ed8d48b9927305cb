/** The names of months and weekdays, and the patterns of all date formats, in each language. */
import type { Language } from '../tables/languages'

type ByLanguage<Value> = Partial<Record<Language, Value>>

const splitNames = (names: string) => names.split('|')

/** From January to December. Missing for languages that write months as numbers. */
export const monthNames: ByLanguage<string[]> = {
  en: splitNames('Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec'),
  ru: splitNames('Январь|Февраль|Март|Апрель|Май|Июнь|Июль|Август|Сентябрь|Октябрь|Ноябрь|Декабрь'),
  ar: splitNames('يناير|فبراير|مارس|أبريل|مايو|يونيو|يوليو|أغسطس|سبتمبر|أكتوبر|نوفمبر|ديسمبر'),
  es: splitNames('Ene.|Feb.|Mar.|Abr.|May.|Jun.|Jul.|Ago.|Sep.|Oct.|Nov.|Dic.'),
  id: splitNames('Jan|Feb|Mar|Apr|Mei|Jun|Jul|Agus|Sept|Okt|Nov|Des'),
  ms: splitNames('Jan|Feb|Mac|Apr|Mei|Jun|Jul|Ogos|Sep|Okt|Nov|Dis'),
  fr: splitNames('Jan|Fév|Mars|Avr|Mai|Juin|Juil|Août|Sep|Oct|Nov|Déc'),
  it: splitNames('Gen|Feb|Mar|Apr|Mag|Giu|Lug|Ago|Set|Ott|Nov|Dic'),
}

const chineseWeekdays = splitNames('星期天|星期一|星期二|星期三|星期四|星期五|星期六')

/** From Sunday to Saturday. */
export const weekdayNames: ByLanguage<string[]> = {
  cn: chineseWeekdays,
  tw: chineseWeekdays,
  en: splitNames('Sunday|Monday|Tuesday|Wednesday|Thursday|Friday|Saturday'),
  es: splitNames('Domingo|Lunes|Martes|Miércoles|Jueves|Viernes|Sábado'),
  ar: splitNames('الأحد|الاثنين|الثلاثاء|الأربعاء|الخميس|الجمعة|السبت'),
  id: splitNames('Minggu|Senin|Selasa|Rabu|Kamis|Jumat|Sabtu'),
  vi: splitNames('Chủ Nhật|Thứ 2|Thứ 3|Thứ 4|Thứ 5|Thứ 6|Thứ 7'),
  th: splitNames('วันอาทิตย์|วันจันทร์|วันอังคาร|วันพุธ|วันพฤหัสบดี|วันศุกร์|วันเสาร์'),
  fr: splitNames('Dimanche|Lundi|Mardi|Mercredi|Jeudi|Vendredi|Samedi'),
  it: splitNames('Domenica|Lunedì|Martedì|Mercoledì|Giovedì|Venerdì|Sabato'),
  tr: splitNames('Pazar|Pazartesi|Salı|Çarşamba|Perşembe|Cuma|Cumartesi'),
  ru: splitNames('Воскресенье|Понедельник|Вторник|Среда|Четверг|Пятница|Суббота'),
  ms: splitNames('Ahad|Isnin|Selasa|Rabu|Khamis|Jumaat|Sabtu'),
}

/**
 * The patterns of a date format. In a pattern, YYYY, MM, DD, HH, mm and ss are numbers with two or four digits, and
 * D is the day without a leading zero. Mon is the name of the month, Wd the name of the weekday, and MD the month
 * and the day as one text.
 */
export interface DatePatterns {
  readonly defaultPattern: string
  readonly byLanguage: ByLanguage<string>
}

/** Creates the patterns of a format. The keys of `exceptions` are lists of languages, such as "ms fr it". */
function createPatterns(defaultPattern: string, exceptions: Readonly<Record<string, string>> = {}): DatePatterns {
  const byLanguage: ByLanguage<string> = {}
  for (const [languages, pattern] of Object.entries(exceptions)) {
    for (const language of languages.split(' ')) byLanguage[language as Language] = pattern
  }
  return { defaultPattern, byLanguage }
}

const patternsOf7And13 = createPatterns('YYYY-MM-DD', {
  en: 'Mon DD, YYYY',
  'ms fr it': 'DD Mon YYYY',
  id: 'D Mon YYYY',
  'vi th tr': 'DD/MM/YYYY',
})

/** The formats that the page uses. Their numbers are the keys of `dateFormats`. */
export const DateFormat = {
  dateAndSeconds: 1,
  dateAndMinutes: 2,
  date: 3,
  monthAndDay: 10,
  monthDayAndMinutes: 16,
  sharedPicture: 19,
  month: 21,
} as const

/** The patterns of the numbered date formats, which `formatDate` uses. */
export const dateFormats: Readonly<Record<number, DatePatterns>> = {
  1: createPatterns('YYYY-MM-DD HH:mm:ss', {
    'en ms': 'Mon DD, YYYY HH:mm:ss',
    ru: 'DD.MM.YYYY HH:mm:ss',
    'th tr': 'DD/MM/YYYY HH:mm:ss',
    ar: 'HH:mm:ss, YYYY Mon DD',
    vi: 'HH:mm:ss, DD/MM/YYYY',
    es: 'DD Mon, YYYY HH:mm:ss',
    id: 'Mon D, YYYY HH:mm:ss',
    'fr it': 'DD Mon YYYY HH:mm:ss',
  }),
  2: createPatterns('YYYY-MM-DD HH:mm', {
    'en ms': 'Mon DD, YYYY HH:mm',
    ru: 'DD.MM.YYYY HH:mm',
    'th tr': 'DD/MM/YYYY HH:mm',
    ar: 'HH:mm, YYYY Mon DD',
    vi: 'HH:mm, DD/MM/YYYY',
    es: 'DD Mon, YYYY HH:mm',
    id: 'Mon YYYY HH:mm D',
    'fr it': 'DD Mon YYYY HH:mm',
  }),
  3: createPatterns('YYYY-MM-DD', {
    'en ms': 'Mon DD, YYYY',
    ru: 'DD.MM.YYYY',
    'th vi tr': 'DD/MM/YYYY',
    ar: 'YYYY Mon DD',
    es: 'DD Mon, YYYY',
    id: 'Mon YYYY D',
    'fr it': 'DD Mon YYYY',
  }),
  4: createPatterns('MM-DD'),
  5: createPatterns('HH:mm:ss'),
  6: createPatterns('HH:mm'),
  7: patternsOf7And13,
  8: createPatterns('MM-DD HH:mm'),
  9: createPatterns('YYYY-MM-DD', {
    'vi th ru': 'DD/MM/YYYY',
    'fr it': 'DD MM YYYY',
  }),
  10: createPatterns('MD'),
  11: createPatterns('YYYY-MM-DD HH:mm:ss', {
    en: 'Mon DD, YYYY HH:mm:ss',
    'ms fr it': 'DD Mon YYYY HH:mm:ss',
    id: 'D Mon YYYY HH:mm:ss',
    'vi th': 'HH:mm:ss, DD/MM/YYYY',
    tr: 'DD/MM/YYYY HH:mm:ss',
  }),
  12: createPatterns('YYYY-MM-DD HH:mm'),
  13: patternsOf7And13,
  14: createPatterns('YYYY-MM-DD HH:mm:ss'),
  15: createPatterns('MM-DD HH:mm:ss', {
    'en ms': 'Mon DD HH:mm:ss',
    ru: 'D Mon, HH:mm:ss',
    'th tr': 'DD/MM HH:mm:ss',
    ar: 'HH:mm:ss, Mon DD',
    vi: 'HH:mm:ss, DD/MM',
    'es fr it': 'DD Mon HH:mm:ss',
    id: 'Mon D HH:mm:ss',
  }),
  16: createPatterns('MM-DD HH:mm', {
    en: 'Mon DD, HH:mm',
    ms: 'Mon DD HH:mm',
    ru: 'D Mon, HH:mm',
    'th tr': 'DD/MM HH:mm',
    ar: 'HH:mm, Mon DD',
    vi: 'HH:mm, DD/MM',
    es: 'DD Mon, HH:mm',
    id: 'Mon D HH:mm',
    'fr it': 'DD Mon HH:mm',
  }),
  17: createPatterns('YYYY-MM-DD'),
  18: createPatterns('YYYY-MM', {
    'vi th tr': 'MM/YYYY',
    'fr it': 'MM YYYY',
  }),
  19: createPatterns('YYYY-MM-DD HH:mm', {
    'vi th': 'HH:mm, DD/MM/YYYY',
    'fr it': 'DD MM YYYY HH:mm',
    tr: 'DD/MM/YYYY HH:mm',
  }),
  20: createPatterns('MM-DD', {
    'en ms ar': 'Mon DD',
    ru: 'D Mon',
    'th vi tr': 'DD/MM',
    'es fr it': 'DD Mon',
    id: 'Mon D',
  }),
  21: createPatterns('YYYY-MM', {
    'en ru es id ms fr it': 'Mon YYYY',
    'th vi tr': 'MM/YYYY',
    ar: 'YYYY Mon',
  }),
  22: createPatterns('YYYY-MM'),
  23: createPatterns('', {
    'en es id ms vi fr ru': 'Wd, MD',
    'th it': 'Wd MD',
    'ar tr': 'MD, Wd',
    'cn tw': 'MD Wd',
  }),
}

/** `dateFormats` for dates of the current year. Format 11 then has no year. */
export const currentYearFormats: typeof dateFormats = {
  ...dateFormats,
  11: createPatterns('MM-DD HH:mm:ss', {
    en: 'Mon DD HH:mm:ss',
    'ms fr it': 'DD Mon HH:mm:ss',
    id: 'D Mon HH:mm:ss',
    'vi th': 'HH:mm:ss, DD/MM',
    tr: 'DD/MM HH:mm:ss',
  }),
}

const clockTime = createPatterns('HH:mm:ss')
/** `dateFormats` for today's dates. Some formats then have only the clock time. */
export const todayFormats: typeof dateFormats = { ...dateFormats, 7: clockTime, 11: clockTime, 13: clockTime }
