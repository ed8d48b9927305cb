/** The words and patterns of dates in the sixteen languages. */
import type { Language } from '../tables/languages'

type ByLanguage<Value> = Partial<Record<Language, Value>>

const split = (names: string) => names.split('|')

/** January first. Languages that write months as numbers have none. */
export const monthNames: ByLanguage<string[]> = {
  en: split('Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec'),
  ru: split('Январь|Февраль|Март|Апрель|Май|Июнь|Июль|Август|Сентябрь|Октябрь|Ноябрь|Декабрь'),
  ar: split('يناير|فبراير|مارس|أبريل|مايو|يونيو|يوليو|أغسطس|سبتمبر|أكتوبر|نوفمبر|ديسمبر'),
  es: split('Ene.|Feb.|Mar.|Abr.|May.|Jun.|Jul.|Ago.|Sep.|Oct.|Nov.|Dic.'),
  id: split('Jan|Feb|Mar|Apr|Mei|Jun|Jul|Agus|Sept|Okt|Nov|Des'),
  ms: split('Jan|Feb|Mac|Apr|Mei|Jun|Jul|Ogos|Sep|Okt|Nov|Dis'),
  fr: split('Jan|Fév|Mars|Avr|Mai|Juin|Juil|Août|Sep|Oct|Nov|Déc'),
  it: split('Gen|Feb|Mar|Apr|Mag|Giu|Lug|Ago|Set|Ott|Nov|Dic'),
}

const chineseWeekdays = split('星期天|星期一|星期二|星期三|星期四|星期五|星期六')

/** Sunday first. */
export const weekdayNames: ByLanguage<string[]> = {
  cn: chineseWeekdays,
  tw: chineseWeekdays,
  en: split('Sunday|Monday|Tuesday|Wednesday|Thursday|Friday|Saturday'),
  es: split('Domingo|Lunes|Martes|Miércoles|Jueves|Viernes|Sábado'),
  ar: split('الأحد|الاثنين|الثلاثاء|الأربعاء|الخميس|الجمعة|السبت'),
  id: split('Minggu|Senin|Selasa|Rabu|Kamis|Jumat|Sabtu'),
  vi: split('Chủ Nhật|Thứ 2|Thứ 3|Thứ 4|Thứ 5|Thứ 6|Thứ 7'),
  th: split('วันอาทิตย์|วันจันทร์|วันอังคาร|วันพุธ|วันพฤหัสบดี|วันศุกร์|วันเสาร์'),
  fr: split('Dimanche|Lundi|Mardi|Mercredi|Jeudi|Vendredi|Samedi'),
  it: split('Domenica|Lunedì|Martedì|Mercoledì|Giovedì|Venerdì|Sabato'),
  tr: split('Pazar|Pazartesi|Salı|Çarşamba|Perşembe|Cuma|Cumartesi'),
  ru: split('Воскресенье|Понедельник|Вторник|Среда|Четверг|Пятница|Суббота'),
  ms: split('Ahad|Isnin|Selasa|Rabu|Khamis|Jumaat|Sabtu'),
}

/**
 * A date's pattern in each language. YYYY, MM, DD, HH, mm and ss have two or four digits, D none to spare; Mon is the
 * month's name, Wd the weekday's, MD the month and day as one text.
 */
export interface DateForms {
  readonly other: string
  readonly own: ByLanguage<string>
}

/** The pattern of most languages, and those of the languages named. */
function forms(other: string, named: Readonly<Record<string, string>> = {}): DateForms {
  const own: ByLanguage<string> = {}
  for (const [languages, pattern] of Object.entries(named)) {
    for (const language of languages.split(' ')) own[language as Language] = pattern
  }
  return { other, own }
}

/** Formats that show only the clock for a time of today. */
export const clockToday: readonly number[] = [7, 11, 13]

const sameAs7 = forms('YYYY-MM-DD', {
  en: 'Mon DD, YYYY',
  'ms fr it': 'DD Mon YYYY',
  id: 'D Mon YYYY',
  'vi th tr': 'DD/MM/YYYY',
})

/** Format 11 leaves the year out of a time of this year. */
export const thisYearForms = forms('MM-DD HH:mm:ss', {
  en: 'Mon DD HH:mm:ss',
  'ms fr it': 'DD Mon HH:mm:ss',
  id: 'D Mon HH:mm:ss',
  'vi th': 'HH:mm:ss, DD/MM',
  tr: 'DD/MM HH:mm:ss',
})

/** The numbered formats that the screens ask for. */
export const dateFormats: Readonly<Record<number, DateForms>> = {
  1: forms('YYYY-MM-DD HH:mm:ss', {
    'en ms': 'Mon DD, YYYY HH:mm:ss',
    ru: 'DD.MM.YYYY HH:mm:ss',
    'th tr': 'DD/MM/YYYY HH:mm:ss',
    ar: 'HH:mm:ss, YYYY Mon DD',
    vi: 'HH:mm:ss, DD/MM/YYYY',
    es: 'DD Mon, YYYY HH:mm:ss',
    id: 'Mon D, YYYY HH:mm:ss',
    'fr it': 'DD Mon YYYY HH:mm:ss',
  }),
  2: forms('YYYY-MM-DD HH:mm', {
    'en ms': 'Mon DD, YYYY HH:mm',
    ru: 'DD.MM.YYYY HH:mm',
    'th tr': 'DD/MM/YYYY HH:mm',
    ar: 'HH:mm, YYYY Mon DD',
    vi: 'HH:mm, DD/MM/YYYY',
    es: 'DD Mon, YYYY HH:mm',
    id: 'Mon YYYY HH:mm D',
    'fr it': 'DD Mon YYYY HH:mm',
  }),
  3: forms('YYYY-MM-DD', {
    'en ms': 'Mon DD, YYYY',
    ru: 'DD.MM.YYYY',
    'th vi tr': 'DD/MM/YYYY',
    ar: 'YYYY Mon DD',
    es: 'DD Mon, YYYY',
    id: 'Mon YYYY D',
    'fr it': 'DD Mon YYYY',
  }),
  4: forms('MM-DD'),
  5: forms('HH:mm:ss'),
  6: forms('HH:mm'),
  7: sameAs7,
  8: forms('MM-DD HH:mm'),
  9: forms('YYYY-MM-DD', {
    'vi th ru': 'DD/MM/YYYY',
    'fr it': 'DD MM YYYY',
  }),
  10: forms('MD'),
  11: forms('YYYY-MM-DD HH:mm:ss', {
    en: 'Mon DD, YYYY HH:mm:ss',
    'ms fr it': 'DD Mon YYYY HH:mm:ss',
    id: 'D Mon YYYY HH:mm:ss',
    'vi th': 'HH:mm:ss, DD/MM/YYYY',
    tr: 'DD/MM/YYYY HH:mm:ss',
  }),
  12: forms('YYYY-MM-DD HH:mm'),
  13: sameAs7,
  14: forms('YYYY-MM-DD HH:mm:ss'),
  15: forms('MM-DD HH:mm:ss', {
    'en ms': 'Mon DD HH:mm:ss',
    ru: 'D Mon, HH:mm:ss',
    'th tr': 'DD/MM HH:mm:ss',
    ar: 'HH:mm:ss, Mon DD',
    vi: 'HH:mm:ss, DD/MM',
    'es fr it': 'DD Mon HH:mm:ss',
    id: 'Mon D HH:mm:ss',
  }),
  16: forms('MM-DD HH:mm', {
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
  17: forms('YYYY-MM-DD'),
  18: forms('YYYY-MM', {
    'vi th tr': 'MM/YYYY',
    'fr it': 'MM YYYY',
  }),
  19: forms('YYYY-MM-DD HH:mm', {
    'vi th': 'HH:mm, DD/MM/YYYY',
    'fr it': 'DD MM YYYY HH:mm',
    tr: 'DD/MM/YYYY HH:mm',
  }),
  20: forms('MM-DD', {
    'en ms ar': 'Mon DD',
    ru: 'D Mon',
    'th vi tr': 'DD/MM',
    'es fr it': 'DD Mon',
    id: 'Mon D',
  }),
  21: forms('YYYY-MM', {
    'en ru es id ms fr it': 'Mon YYYY',
    'th vi tr': 'MM/YYYY',
    ar: 'YYYY Mon',
  }),
  22: forms('YYYY-MM'),
  23: forms('', {
    'en es id ms vi fr ru': 'Wd, MD',
    'th it': 'Wd MD',
    'ar tr': 'MD, Wd',
    'cn tw': 'MD Wd',
  }),
}
