/** Numbers as the screens show them: fixed decimals, plain decimal text, and large amounts with the language's words. */
import Decimal from 'decimal.js'
import { decimalsIn } from '../../webchart/engine'
import { language } from '../locales/translator'

type Numeric = number | string | null | undefined

/**
 * Exactly `digits` decimals, halves away from zero; "--" for nothing, null for a text that is no number. Without a number of
 * decimals that makes sense, the value as it is.
 */
export function formatFixed(value: Numeric, digits?: number | string | null): string | null {
  if (value === null || value === undefined) return '--'
  const decimals = decimalsIn(digits)
  if (decimals === undefined) return String(value)
  const number = Number(value)
  if (value === '' || Number.isNaN(number)) return null
  const factor = 10 ** decimals
  const size = Math.round(Math.abs(number) * factor) / factor
  return `${number < 0 && size !== 0 ? '-' : ''}${size.toFixed(decimals)}`
}

export const isNumeric = (value: Numeric): value is number | string =>
  value !== null && value !== undefined && value !== '' && !Number.isNaN(Number(value))

/** A decimal text rounded by its digits, without the noise of binary fractions. */
export function roundDecimalText(value: Numeric, digits = 0): string {
  return isNumeric(value) ? new Decimal(value).toFixed(digits, Decimal.ROUND_HALF_UP) : ''
}

/** A number's decimal text without an exponent; 0 for nothing. */
export function toPlainNumberText(value: Numeric): number | string {
  if (!value || Number(value) === 0) return 0
  if (!isNumeric(value)) return value
  const text = String(value).trim()
  if (/e/i.test(text)) return new Decimal(text).toFixed()
  return text.replace(/^\+/, '').replace(/^(-?)\./, '$10.')
}

/** How many units a word stands for. Indonesian writes a milliard as "M". */
function stepOf(word: string): number {
  if (['K', 'rb', 'N', 'ألف', 'آلاف'].includes(word)) return 1e3
  if (word === 'M') return language.value === 'id' ? 1e9 : 1e6
  if (['jt', 'Tr', 'مليون', 'ملايين'].includes(word)) return 1e6
  if (['B', 'T', 'مليار', 'مليارات'].includes(word)) return 1e9
  return word === 'تريليون' ? 1e12 : 1
}

/** The number in front of a unit's word. A whole result has no decimals, even when some are asked for. */
function scaleByUnit(value: Numeric, word: string, digits?: number): string {
  if (value === '--') return '--'
  const scaled = Number(value) / stepOf(word)
  const fraction = String(scaled).split('.')[1]
  if (!fraction) return String(scaled)
  if (digits !== undefined) return formatFixed(scaled, digits) ?? ''
  return fraction.length <= 3 ? String(scaled) : String(Number(formatFixed(scaled, 3)))
}

/** Number, a blank and the word; a percent sign stands close. */
function formatWithUnit(value: Numeric, word: string, suffix: string, digits?: number): string {
  const unit = suffix || word
  return `${scaleByUnit(value, word, digits)}${unit === '%' ? '%' : ` ${unit}`}`.trim()
}

/** From which size on each Arabic word stands, largest first: the plural serves three to ten. */
const arabicWords: readonly (readonly [from: number, word: string])[] = [
  [999_999_499_000, 'تريليون'],
  [109_999_499_000, 'مليار'],
  [2_999_500_000, 'مليارات'],
  [999_999_499, 'مليار'],
  [10_999_499, 'مليون'],
  [2_999_500, 'ملايين'],
  [1_000_000, 'مليون'],
  [11_000, 'ألف'],
  [3000, 'آلاف'],
  [1000, 'ألف'],
]

const chineseWords: Readonly<Record<string, readonly string[]>> = {
  cn: ['', '万', '亿', '万亿'],
  tw: ['', '萬', '億', '萬億'],
}

/** Words for thousands, millions and milliards. */
const words: Readonly<Record<string, readonly [string, string, string]>> = {
  id: ['rb', 'jt', 'M'],
  vi: ['N', 'Tr', 'T'],
}

function westernWord(size: number, [thousand, million, milliard]: readonly [string, string, string]): string {
  if (size < 1000) return ''
  // What would round to 1000 of a unit is one of the next.
  if (size < 1e6) return Math.round(size / 1000) >= 1000 ? million : thousand
  if (size < 1e9) return Math.round(size / 1e6) >= 1000 ? milliard : million
  return milliard
}

/** An amount, shortened with the language's word for its size and followed by a unit. */
export function formatBigNumber(value: Numeric, unit?: string | null, digits?: number): string {
  if (value === null || value === undefined || value === '' || value === '--') return '--'
  const number = Number(value)
  const suffix = unit ?? ''
  if (number === 0) return `${value}${suffix}`
  const size = Math.abs(number)
  if (size < 0.01) return number.toExponential(2).replace('e', 'E')

  const steps = chineseWords[language.value]
  if (steps) {
    let [scaled, step] = [size, 0]
    while (Math.trunc(scaled) >= 10_000 && step < steps.length - 1) {
      scaled /= 10_000
      step += 1
    }
    const text = formatFixed(scaled, digits ?? 3) ?? ''
    return `${number < 0 ? '-' : ''}${digits === undefined ? Number(text) : text}${steps[step]}${suffix}`
  }
  if (language.value === 'ar') {
    const word = arabicWords.find(([from]) => size >= from)?.[1] ?? ''
    return formatWithUnit(value, word, suffix === '%' ? `${word}%` : `${word} ${suffix}`, digits)
  }
  const word = westernWord(size, words[language.value] ?? ['K', 'M', 'B'])
  return `${scaleByUnit(value, word, digits)}${word}${suffix === '%' ? '%' : ` ${suffix}`}`
}
