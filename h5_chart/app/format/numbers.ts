/** Formats numbers: with fixed decimals, as plain decimal texts, and large amounts with a unit word of the language. */
import Decimal from 'decimal.js'
import { parseDecimals } from '../../webchart/engine'
import { language } from '../locales/translator'

type Numeric = number | string | null | undefined

/**
 * Formats a number with exactly `digits` decimals, and rounds halves away from zero. Returns "--" without a value, and
 * null for a text that isn't a number. If `digits` isn't a valid number of decimals, the value stays as it is.
 */
export function formatFixed(value: Numeric, digits?: number | string | null): string | null {
  if (value === null || value === undefined) return '--'
  const decimals = parseDecimals(digits)
  if (decimals === undefined) return String(value)
  const number = Number(value)
  if (value === '' || Number.isNaN(number)) return null

  const factor = 10 ** decimals
  const absoluteValue = Math.round(Math.abs(number) * factor) / factor
  const sign = number < 0 && absoluteValue !== 0 ? '-' : ''
  return sign + absoluteValue.toFixed(decimals)
}

export const isNumeric = (value: Numeric): value is number | string =>
  value !== null && value !== undefined && value !== '' && !Number.isNaN(Number(value))

/**
 * Rounds a number as it is written. With 2 digits, 1.005 becomes "1.01", although its binary value is a
 * little smaller than 1.005.
 */
export function roundDecimalText(value: Numeric, digits = 0): string {
  return isNumeric(value) ? new Decimal(value).toFixed(digits, Decimal.ROUND_HALF_UP) : ''
}

/** Returns a number as a text without an exponent, or 0 without a value. */
export function toPlainNumberText(value: Numeric): number | string {
  if (!value || Number(value) === 0) return 0
  if (!isNumeric(value)) return value
  const text = String(value).trim()
  if (/e/i.test(text)) return new Decimal(text).toFixed()
  // Removes a plus, and adds the zero that is missing in ".5" and "-.5".
  return text.replace(/^\+/, '').replace(/^-?(?=\.)/, '$&0')
}

/** Returns the number that a unit word stands for, such as 1000 for "K". In Vietnamese, "T" is a billion (1e9). */
function unitSize(unitWord: string): number {
  if (['K', 'rb', 'N', 'ألف', 'آلاف'].includes(unitWord)) return 1e3
  if (unitWord === 'M') return language.value === 'id' ? 1e9 : 1e6
  if (['jt', 'Tr', 'مليون', 'ملايين'].includes(unitWord)) return 1e6
  if (['B', 'T', 'مليار', 'مليارات'].includes(unitWord)) return 1e9
  return unitWord === 'تريليون' ? 1e12 : 1
}

/** Formats a number with exactly `digits` decimals or, without `digits`, with up to three and no zeros at the end. */
function formatDecimals(value: number, digits?: number): string {
  if (digits === undefined) return String(Number(formatFixed(value, 3)))
  return formatFixed(value, digits) ?? ''
}

/**
 * Returns the number to show before a unit word, such as "1.5" for 1500 and "K". A whole number has no decimals, even
 * if `digits` asks for some.
 */
function scaleByUnit(amount: number, unitWord: string, digits?: number): string {
  const scaledAmount = amount / unitSize(unitWord)
  const text = String(scaledAmount)
  return text.includes('.') ? formatDecimals(scaledAmount, digits) : text
}

/**
 * The Arabic unit words, each with the minimum amount that uses it, largest first. Most units have several entries,
 * because their plural is used for 3 to 10 of them (for billions, 3 to 109).
 */
const arabicWords: readonly { readonly minAmount: number; readonly word: string }[] = [
  { minAmount: 999_999_499_000, word: 'تريليون' },
  { minAmount: 109_999_499_000, word: 'مليار' },
  { minAmount: 2_999_500_000, word: 'مليارات' },
  { minAmount: 999_999_499, word: 'مليار' },
  { minAmount: 10_999_499, word: 'مليون' },
  { minAmount: 2_999_500, word: 'ملايين' },
  { minAmount: 1_000_000, word: 'مليون' },
  { minAmount: 11_000, word: 'ألف' },
  { minAmount: 3000, word: 'آلاف' },
  { minAmount: 1000, word: 'ألف' },
]

/** The Chinese words for the powers of 10,000. */
const chineseWords: Readonly<Record<string, readonly string[]>> = {
  cn: ['', '万', '亿', '万亿'],
  tw: ['', '萬', '億', '萬億'],
}

/** Words for thousands, millions and billions (1e9), in languages that don't use K, M and B. */
const localUnitWords: Readonly<Record<string, readonly [string, string, string]>> = {
  id: ['rb', 'jt', 'M'],
  vi: ['N', 'Tr', 'T'],
}

function unitWordFor(amount: number, [thousand, million, billion]: readonly [string, string, string]): string {
  if (amount < 1000) return ''
  // An amount that rounds to 1000 of a unit gets the next larger unit.
  if (amount < 1e6) return Math.round(amount / 1000) >= 1000 ? million : thousand
  if (amount < 1e9) return Math.round(amount / 1e6) >= 1000 ? billion : million
  return billion
}

/**
 * Formats an amount: shortens it with the language's word for thousands, millions and so on, and adds the unit. An
 * amount below 0.01 gets an exponent instead, and no unit.
 */
export function formatBigNumber(value: Numeric, unit?: string | null, digits?: number): string {
  if (value === null || value === undefined || value === '' || value === '--') return '--'
  const number = Number(value)
  const suffix = unit ?? ''
  if (number === 0) return `${value}${suffix}`
  const absoluteValue = Math.abs(number)
  if (absoluteValue < 0.01) return number.toExponential(2).replace('e', 'E')

  if (language.value in chineseWords) return formatInChinese(number, suffix, digits)
  if (language.value === 'ar') return formatInArabic(number, suffix, digits)
  const unitWord = unitWordFor(absoluteValue, localUnitWords[language.value] ?? ['K', 'M', 'B'])
  const separator = suffix === '%' ? '' : ' '
  return scaleByUnit(number, unitWord, digits) + unitWord + separator + suffix
}

/** Formats an amount with the Chinese word for the largest power of 10,000 that it reaches. */
function formatInChinese(amount: number, suffix: string, digits?: number): string {
  const words = chineseWords[language.value]
  let scaledAmount = Math.abs(amount)
  let power = 0
  while (Math.trunc(scaledAmount) >= 10_000 && power < words.length - 1) {
    scaledAmount /= 10_000
    power += 1
  }

  const sign = amount < 0 ? '-' : ''
  return sign + formatDecimals(scaledAmount, digits) + words[power] + suffix
}

function formatInArabic(amount: number, suffix: string, digits?: number): string {
  const unit = arabicWords.find(({ minAmount }) => Math.abs(amount) >= minAmount)
  return formatWithUnit(amount, unit?.word ?? '', suffix, digits)
}

/** Formats an amount with a unit word and the suffix, all separated by spaces except for a percent sign. */
function formatWithUnit(amount: number, unitWord: string, suffix: string, digits?: number): string {
  const text = `${scaleByUnit(amount, unitWord, digits)} ${unitWord}`.trim()
  return suffix === '%' ? `${text}%` : `${text} ${suffix}`.trim()
}
