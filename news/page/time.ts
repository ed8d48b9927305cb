/** Publication and end times, as wall clock of the zone that the host names. */
import { languageOf } from './languages'
import { page } from './state'

const HOUR = 3_600_000

const monthTable = (names: string) => {
  const months = names.split(' ')
  return (month: number) => months[month - 1] ?? ''
}
export const enMonth = monthTable('Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec')
export const msMonth = monthTable('Jan Feb Mar Apr Mei Jun Jul Ogos Sep Okt Nov Dis')
export const idMonth = monthTable('Jan Feb Mar Apr Mei Jun Jul Agus Sept Okt Nov Des')
export const arMonth = monthTable('يناير فبراير مارس أبريل مايو يونيو يوليو أغسطس سبتمبر أكتوبر نوفمبر ديسمبر')
export const thMonth = monthTable('ม.ค. ก.พ. มี.ค. เม.ย. พ.ค. มิ.ย. ก.ค. ส.ค. ก.ย. ต.ค. พ.ย. ธ.ค.')

export const stirngZero = (n: number) => (n < 10 ? `0${n}` : `${n}`)

/** The instant whose fields in the device's zone of page load show the reader's wall clock. */
export const changeTime = (time: number | string) => Number(time) + HOUR * (page.nowUTC - (page.UTC ?? 0))

/**
 * The reader's wall clock, to be read through the UTC getters. The device's own zone would bring in its daylight saving
 * time: its offset on the article's date need not be that of today.
 */
const wallClock = (time: number | string) => new Date(Number(time) - HOUR * (page.UTC ?? 0))

function dateText(clock: Date, langId: number, withYear: boolean): string {
  const year = clock.getUTCFullYear()
  const month = clock.getUTCMonth() + 1
  const day = clock.getUTCDate()
  const [MM, DD] = [stirngZero(month), stirngZero(day)]
  const time = `${stirngZero(clock.getUTCHours())}:${stirngZero(clock.getUTCMinutes())}`
  switch (languageOf(langId).dates) {
    case 'english':
      return `${enMonth(month)} ${DD}${withYear ? `, ${year}` : ''} ${time}`
    case 'malay':
      return `${DD} ${msMonth(month)}${withYear ? ` ${year}` : ''} ${time}`
    case 'indonesian':
      return `${day} ${idMonth(month)}${withYear ? ` ${year}` : ''} ${time}`
    case 'timeFirst':
      return `${time}, ${DD}/${MM}${withYear ? `/${year}` : ''}`
    case 'numeric':
      return `${withYear ? `${year}-` : ''}${MM}-${DD} ${time}`
  }
}

/** When an article appeared: always the time itself, with the year only when it is not this one. */
export function timeAgo(time: number | string, langId: number): string {
  const clock = wallClock(time)
  return dateText(clock, langId, clock.getUTCFullYear() !== wallClock(Date.now()).getUTCFullYear())
}

/** A time without its year. Form 16 is the only one there is. */
export const formatDates = (time: number | string | null | undefined, _form: 16, langId: number) =>
  Number(time) ? dateText(wallClock(time as number | string), langId, false) : ''
