/** Formats prices, rates and counts. */
import { languageOf } from './languages'
import { page } from './state'

/** A number as hosts send it: also as a text, or missing. */
export type Numeric = number | string | null | undefined

/** Returns the number in a field, or null if there is none. An empty field is not 0. */
export function parseNumber(value: Numeric): number | null {
  if (value === null || value === undefined || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

/**
 * Returns a price, or null if it is missing. Hosts send a missing price as an empty field or as 0. Taken as a real
 * price, 0 would close the trade of every opinion.
 */
export const parsePrice = (field: Numeric) => parseNumber(field) || null

export const roundHalfAwayFromZero = (value: number) => Math.sign(value) * Math.round(Math.abs(value))

/**
 * The maximum number of digits in a real price. Numbers with more digits contain the rounding error of a subtraction.
 */
const maxDigits = 15

/**
 * Formats a price with the decimals of its symbol. If their number is unknown or 0, returns the price as it is, but
 * without rounding errors.
 */
export function format450(value: Numeric, precision: Numeric): string {
  const number = parseNumber(value)
  if (number === null) return ''
  const decimals = Number(precision)
  if (!decimals) {
    const text = String(value)
    return text.replace(/\D/g, '').length > maxDigits ? String(Number(number.toPrecision(12))) : text
  }
  const factor = 10 ** decimals
  return (roundHalfAwayFromZero(number * factor) / factor).toFixed(decimals)
}

/** Returns the largest number of decimals among the prices. Use it if the decimals of the symbol are unknown. */
export const maxDecimals = (prices: readonly Numeric[]): number =>
  Math.max(0, ...prices.map((price) => format450(price, null).split('.')[1]?.length ?? 0))

/** Formats a price, or returns "--" if it is missing. */
export const priceText = (value: Numeric, precision: Numeric) => format450(value, precision) || '--'

/** Formats a fraction as a percentage without "%". The sign is that of `change`, if given. */
export function addPlusMinus(rate: Numeric, change?: Numeric): string {
  const percent = Number(rate) * 100
  if (!change) return `${percent > 0 ? '+' : ''}${percent.toFixed(2)}`
  const sign = Number(change) > 0 ? '+' : Number(change) < 0 ? '-' : ''
  return sign + (sign === '+' ? percent : Math.abs(percent)).toFixed(2)
}

/** Formats a fraction as a percentage with "%", or returns "--" if it is missing. */
export const rateText = (rate: Numeric, change?: Numeric) =>
  parseNumber(rate) === null ? '--' : `${addPlusMinus(rate, change)}%`

export const removePlusMinus = (value: string | number) => String(value).replace(/[+-]/g, '')

/** Shortens a large count as is usual in the language: 1250 becomes "1.3K" in English. */
export function nubString(count: number, langId = page.langId ?? 0): string {
  const countFormat = languageOf(langId).counts
  const inUnits = (unit: number) => Math.round(count / unit)
  const inUnitsWithDecimal = (unit: number) => Math.round(count / (unit / 10)) / 10

  if (countFormat.form === 'tenThousands') {
    if (count < 10_000) return String(count)
    if (count < 100_000) return inUnitsWithDecimal(10_000) + countFormat.unit
    if (count === 1_000_000) return `100${countFormat.unit}`
    return inUnits(10_000) < 100 ? inUnits(10_000) + countFormat.unit : `100${countFormat.unit}+`
  }

  const { thousand, million } = countFormat
  const isArabic = countFormat.form === 'arabic'
  const space = isArabic ? ' ' : ''
  if (count < 1000) return String(count)
  if (count > 1_000_000) return `1${space}${million}+`
  if (isArabic && count >= 3000 && count < 11_000) {
    // In Arabic, the word for "thousand" is a plural after the numbers from 3 to 10.
    return inUnitsWithDecimal(1000) === 11 ? `11 ${thousand}` : `${inUnitsWithDecimal(1000)} آلاف`
  }
  const thousands = count < (isArabic ? 3000 : 10_000) ? inUnitsWithDecimal(1000) : inUnits(1000)
  return thousands === 1000 ? `1${space}${million}` : `${thousands}${space}${thousand}`
}
