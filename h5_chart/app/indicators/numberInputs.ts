/**
 * Sanitizes and normalizes the numbers that the user types for the parameters and levels of indicators. The `sanitize…`
 * functions run while the user types, the `normalize…` functions when the user leaves the field.
 */

const maxNumber = 999_999_999

/** Limits the size of a number. Also removes the minus if the parameter can't be negative. */
export function sanitizeParameter(minimum: number, typedText: string): string {
  const text = minimum < 0 ? typedText : typedText.replace(/-/g, '')
  const number = Number(text)
  const isTooLarge = Math.abs(number) > maxNumber
  return isTooLarge ? String(Math.sign(number) * maxNumber) : text
}

/**
 * Returns the typed number. If the text isn't a number, or if the number is less than the
 * minimum, returns `initialValue`.
 */
export function normalizeParameter(minimum: number, text: string, initialValue: string): string {
  const trimmedText = text.trim()
  const number = Number(trimmedText)
  const isValid = trimmedText !== '' && Number.isFinite(number) && number >= minimum
  return isValid ? trimmedText : initialValue
}

/**
 * Removes everything except digits, one decimal point and a minus at the start. Cuts off all digits after the first
 * `decimals` decimals, without rounding.
 */
export function sanitizeLevel(text: string, decimals: number): string {
  const textWithOneMinus = text.replace(/(?!^)-/g, '')
  const [integerPart, ...decimalParts] = textWithOneMinus.replace(/[^\d.-]/g, '').split('.')
  if (decimalParts.length === 0) return integerPart

  const decimalDigits = decimalParts.join('').slice(0, decimals)
  return `${integerPart || '0'}.${decimalDigits}`
}

/** Returns the typed level, or 0 if the text isn't a number. */
export const normalizeLevel = (text: string, decimals: number): string =>
  text === '' || Number.isNaN(Number(text)) ? (0).toFixed(decimals) : text
