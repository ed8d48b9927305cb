/** Prices, rates and counts as text. */
import { languageOf } from './languages'
import { page } from './state'

/** What the host's records and quote lines hold where a number belongs. */
export type Numeric = number | string | null | undefined

/** The number in a field, or null where there is none: an empty field is no price of 0. */
export function numberIn(value: Numeric): number | null {
  if (value === null || value === undefined || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

/** A price that is missing arrives as an empty field or as 0, which would lie below every stop. */
export const knownPrice = (field: Numeric) => numberIn(field) || null

export const roundHalfAway = (value: number) => Math.sign(value) * Math.round(Math.abs(value))

/** What has more digits ends in the noise of a subtraction. */
const mostDigits = 15

/** A price with the symbol's decimals; without them the value stays as it is, but for such noise. */
export function format450(value: Numeric, precision: Numeric): string {
  const number = numberIn(value)
  if (number === null) return ''
  const decimals = Number(precision)
  if (!decimals) {
    const text = String(value)
    return text.replace(/\D/g, '').length > mostDigits ? String(Number(number.toPrecision(12))) : text
  }
  const unit = 10 ** decimals
  return (roundHalfAway(number * unit) / unit).toFixed(decimals)
}

/** How many decimals prices need, where nobody has told those of the symbol. */
export const decimalsIn = (prices: readonly Numeric[]): number =>
  Math.max(0, ...prices.map((price) => format450(price, null).split('.')[1]?.length ?? 0))

/** A price for the screen: "--" while there is none. */
export const priceText = (value: Numeric, precision: Numeric) => format450(value, precision) || '--'

/** A fraction in percent, without the sign of percent. The day's change, when given, decides the sign. */
export function addPlusMinus(rate: Numeric, change?: Numeric): string {
  const percent = Number(rate) * 100
  if (!change) return `${percent > 0 ? '+' : ''}${percent.toFixed(2)}`
  const sign = Number(change) > 0 ? '+' : Number(change) < 0 ? '-' : ''
  return sign + (sign === '+' ? percent : Math.abs(percent)).toFixed(2)
}

/** A rate for the screen: "--" while there is none. */
export const rateText = (rate: Numeric, change?: Numeric) =>
  numberIn(rate) === null ? '--' : `${addPlusMinus(rate, change)}%`

export const removePlusMinus = (value: string | number) => String(value).replace(/[+-]/g, '')

/** A large count, shortened as the language does it. */
export function nubString(count: number, langId = page.langId ?? 0): string {
  const counts = languageOf(langId).counts
  const whole = (unit: number) => Math.round(count / unit)
  const oneDecimal = (unit: number) => Math.round(count / (unit / 10)) / 10

  if (counts.form === 'tenThousands') {
    if (count < 10_000) return String(count)
    if (count < 100_000) return oneDecimal(10_000) + counts.unit
    if (count === 1_000_000) return `100${counts.unit}`
    return whole(10_000) < 100 ? whole(10_000) + counts.unit : `100${counts.unit}+`
  }

  const { thousand, million } = counts
  const arabic = counts.form === 'arabic'
  const blank = arabic ? ' ' : ''
  if (count < 1000) return String(count)
  if (count > 1_000_000) return `1${blank}${million}+`
  if (arabic && count >= 3000 && count < 11_000) {
    // From 3 to 10 the counted noun stands in the plural.
    return oneDecimal(1000) === 11 ? `11 ${thousand}` : `${oneDecimal(1000)} آلاف`
  }
  const thousands = count < (arabic ? 3000 : 10_000) ? oneDecimal(1000) : whole(1000)
  return thousands === 1000 ? `1${blank}${million}` : `${thousands}${blank}${thousand}`
}
