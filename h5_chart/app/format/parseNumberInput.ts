/**
 * Parses numbers that users type or paste, with the separators of most countries. Rejects ambiguous texts, such as
 * "2,741", which is 2.741 in some countries and 2741 in others.
 */

/**
 * Matches a number with a separator between groups of three digits. Decimals may follow after a different separator.
 */
const groupedNumber =
  /^(?<integer>-?[1-9]\d{0,2}(?:(?<separator>[\s'’,.])\d{3}(?:\k<separator>\d{3})*))(?<decimals>(?!\k<separator>)[.,]\d+)?$/

/**
 * Converts "2,741.50", "2.741,50" and "2 741,50" to "2741.50". Ambiguous texts such as "2,741" stay as they are.
 * "1.234.567" is ambiguous, too, because number fields turn typed commas into points (see `widgets/numberFields.ts`).
 */
function normalizeSeparators(text: string): string {
  const match = groupedNumber.exec(text)
  // Without groups of digits, a single comma is the decimal separator.
  if (!match?.groups) return text.replace(/^([^.,]*),([^.,]*)$/, '$1.$2')

  const { integer, separator, decimals = '' } = match.groups
  const groups = integer.split(separator)
  // "2,741" may have decimals, but "1,234,567" can't.
  const isAmbiguousComma = separator === ',' && groups.length === 2
  // "2.741" may have decimals, too, and "1.234.567" may be a typed "1,234.567".
  const isPoint = separator === '.'
  if (decimals === '' && (isAmbiguousComma || isPoint)) return text
  return groups.join('') + decimals.replace(',', '.')
}

/**
 * Converts Arabic digits, and the full-width characters of Japanese keyboards. The length of the text stays the same,
 * so the cursor keeps its place.
 */
export const normalizeCharacters = (text: string): string =>
  text
    .replace(/[！-～]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    // The codes of both Arabic zeros are multiples of 16.
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
    .replace(/٬/g, "'")
    // The next two are decimal separators, of which a number has only one.
    .replace('、', ',')
    .replace(/[٫。]/, '.')
    .replace(/^[ー−]/, '-')

/**
 * Returns a number with a point before its decimals and without other separators. Other texts keep their separators.
 */
export const normalizeNumberText = (text: string): string => normalizeSeparators(normalizeCharacters(text.trim()))

/** Removes the point of a text such as "2.741", where it may separate thousands. Other texts stay as they are. */
export const joinThousands = (text: string): string => text.replace(/^(-?[1-9]\d{0,2})\.(\d{3})$/, '$1$2')

/**
 * Removes the point of a text such as "2.741" if it was probably typed as a thousands separator, because 2741 is closer
 * to the previous value than 2.741.
 */
export function dropThousandsPoint(text: string, previousValue: number): string {
  // Compares ratios: for "2.741" after 2469, the previous value is 901 times 2.741, but 2741 is only 1.1 times as large
  // as the previous value.
  const typedNumber = Math.abs(Number(text))
  const ratioWithPoint = Math.abs(previousValue) / typedNumber
  const ratioWithoutPoint = (typedNumber * 1000) / Math.abs(previousValue)
  return ratioWithoutPoint < ratioWithPoint ? joinThousands(text) : text
}

/**
 * Returns the digits of a whole number. Removes thousands separators only if they are unambiguous. Returns "" if a
 * point, a comma or a space is left between digits.
 */
export function wholeNumberDigits(text: string): string {
  const numberText = normalizeNumberText(text)
  return /\d[\s.,]+\d/.test(numberText) ? '' : numberText.replace(/\D/g, '')
}

/** Parses a text as a number. Ignores all characters except digits, minus signs and the first point. */
function parseLoosely(text: string): number {
  const [integerPart, ...decimals] = text.replace(/[^\d.-]/g, '').split('.')
  // Without decimals, the text ends with the point: "5." is still 5, and "." isn't a number.
  return Number(`${integerPart}.${decimals.join('')}`)
}

/**
 * Whether a text may contain thousands separators, such as "1,234" or "1.234.", the beginning of "1.234.567". While the
 * latter is typed, a field with two decimals has already shortened "1.234" to "1.23", so "1.23." also counts.
 */
const mayHaveThousandsSeparators = (text: string): boolean =>
  /\d[^\d.]+\d/.test(text) || /^\D*[1-9]\d{0,2}\.\d{2,3}\./.test(text)

/**
 * Whether a field may replace an entered text with `cleanedText`, the same text without invalid characters. The number
 * may lose digits, but must not become another one: a field for whole numbers must not turn a pasted "1.5" into 15.
 */
export function isSafeCleanup(text: string, cleanedText: string): boolean {
  if (mayHaveThousandsSeparators(text)) return false
  const enteredNumber = parseLoosely(text)
  if (Number.isNaN(enteredNumber)) return true

  const cleanedNumber = Number(cleanedText)
  const keepsSign = enteredNumber * cleanedNumber >= 0
  return keepsSign && Math.abs(cleanedNumber) <= Math.abs(enteredNumber)
}
