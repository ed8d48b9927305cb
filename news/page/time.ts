/** Formats dates and times in the time zone that the host has chosen (`page.UTC`). */
import { languageOf } from './languages'
import { page } from './state'

const HOUR = 3_600_000

const monthNameLookup = (names: string) => {
  const months = names.split(' ')
  return (month: number) => months[month - 1] ?? ''
}
export const enMonth = monthNameLookup('Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec')
export const msMonth = monthNameLookup('Jan Feb Mar Apr Mei Jun Jul Ogos Sep Okt Nov Dis')
export const idMonth = monthNameLookup('Jan Feb Mar Apr Mei Jun Jul Agus Sept Okt Nov Des')
export const arMonth = monthNameLookup('يناير فبراير مارس أبريل مايو يونيو يوليو أغسطس سبتمبر أكتوبر نوفمبر ديسمبر')
export const thMonth = monthNameLookup('ม.ค. ก.พ. มี.ค. เม.ย. พ.ค. มิ.ย. ก.ค. ส.ค. ก.ย. ต.ค. พ.ย. ธ.ค.')

/** Adds a leading zero to numbers below 10. */
export const stirngZero = (n: number) => (n < 10 ? `0${n}` : `${n}`)

/**
 * Shifts a time from the page's time zone to the device's, so that the getters of a `Date` return what the page shows.
 */
export const changeTime = (time: number | string) => Number(time) + HOUR * (page.nowUTC - (page.UTC ?? 0))

/**
 * Returns a `Date` whose UTC getters return the time in the page's time zone.
 * The other getters would apply the device's daylight saving time, which may differ between today and the date of an
 * article.
 */
const wallClockDate = (time: number | string) => new Date(Number(time) - HOUR * (page.UTC ?? 0))

function dateText(date: Date, langId: number, showsYear: boolean): string {
  const year = date.getUTCFullYear()
  const month = date.getUTCMonth() + 1
  const day = date.getUTCDate()
  const [MM, DD] = [stirngZero(month), stirngZero(day)]
  const time = `${stirngZero(date.getUTCHours())}:${stirngZero(date.getUTCMinutes())}`
  switch (languageOf(langId).dates) {
    case 'english':
      return `${enMonth(month)} ${DD}${showsYear ? `, ${year}` : ''} ${time}`
    case 'malay':
      return `${DD} ${msMonth(month)}${showsYear ? ` ${year}` : ''} ${time}`
    case 'indonesian':
      return `${day} ${idMonth(month)}${showsYear ? ` ${year}` : ''} ${time}`
    case 'timeFirst':
      return `${time}, ${DD}/${MM}${showsYear ? `/${year}` : ''}`
    case 'numeric':
      return `${showsYear ? `${year}-` : ''}${MM}-${DD} ${time}`
  }
}

/**
 * Formats the time of publication, with the year only if it isn't the current one. Despite its name, never returns a
 * text such as "2 hours ago".
 */
export function timeAgo(time: number | string, langId: number): string {
  const date = wallClockDate(time)
  return dateText(date, langId, date.getUTCFullYear() !== wallClockDate(Date.now()).getUTCFullYear())
}

/** Formats a time without its year. `_form` has no effect: 16 is the only format. */
export const formatDates = (time: number | string | null | undefined, _form: 16, langId: number) =>
  Number(time) ? dateText(wallClockDate(time as number | string), langId, false) : ''
