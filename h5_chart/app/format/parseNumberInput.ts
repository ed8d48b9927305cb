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
  // A single comma may be a decimal separator, but two commas can't. A point may be a typed comma.
  const mayBeDecimalSeparator = separator === '.' || (separator === ',' && groups.length === 2)
  if (mayBeDecimalSeparator && decimals === '') return text
  return groups.join('') + decimals.replace(',', '.')
}

/**
 * Converts Arabic digits, and the full-width characters of Japanese keyboards. The length of the text stays the same,
 * so the cursor keeps its place.
 */
export const normalizeCharacters = (text: string): string =>
  text
    .replace(/[！-～]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
    .replace(/٬/g, "'")
    .replace('、', ',')
    .replace(/[٫。]/, '.')
    .replace(/^[ー−]/, '-')

/**
 * Returns a number with a point before its decimals and without other separators. Other texts keep their separators.
 */
export const normalizeNumberText = (text: string): string => normalizeSeparators(normalizeCharacters(text.trim()))

/**
 * Removes the point of a text such as "2.741" if it was probably typed as a thousands separator: if 2741 is closer to
 * the previous value than 2.741. Compares the ratios, not the differences.
 */
export function dropThousandsPoint(text: string, previousValue: number): string {
  const isOneThousandsGroup = /^-?[1-9]\d{0,2}\.\d{3}$/.test(text)
  // The number without its point is 1000 times as large. In ratios, the middle between both is at the root of 1000.
  const isCloserWithoutPoint = Math.abs(previousValue) > Math.abs(Number(text)) * Math.sqrt(1000)
  return isOneThousandsGroup && isCloserWithoutPoint ? text.replace('.', '') : text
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
  return Number(`${integerPart}.${decimals.join('')}`)
}

/**
 * Whether a field may replace an entered text with `cleanedText`, the same text without invalid characters. The number
 * may lose digits, but must not become another one. So this function returns false, for example, in these cases:
 * - A field for whole numbers would turn a pasted "1.5" into 15.
 * - The points in "1.234." may separate thousands. So may the points in "1.23.", because a field with two decimals
 * shortens "1.234" to "1.23".
 */
export function isSafeCleanup(text: string, cleanedText: string): boolean {
  const hasOtherSeparator = /\d[^\d.]+\d/.test(text)
  const mayHaveThousandsPoints = /^\D*[1-9]\d{0,2}\.\d{2,3}\./.test(text)
  if (hasOtherSeparator || mayHaveThousandsPoints) return false

  const enteredNumber = parseLoosely(text)
  const cleanedNumber = Number(cleanedText)
  if (Number.isNaN(enteredNumber)) return true
  return enteredNumber * cleanedNumber >= 0 && Math.abs(cleanedNumber) <= Math.abs(enteredNumber)
}
