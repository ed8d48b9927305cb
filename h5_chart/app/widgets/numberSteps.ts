/**
 * Functions for number fields with a step, a minimum and a maximum, as in the order screens. They take and return the
 * texts of the fields, and calculate without rounding errors.
 */
import { DecimalAdd, DecimalModulo, DecimalSub, decimalsOf } from '../../webchart/engine'
import { normalizeNumberText } from '../format/parseNumberInput'
import { markSheetOrdersChanged } from './orderTap'

interface NumberLimits {
  readonly min: number
  readonly max: number
  readonly step: number
}

/** Formats a number with as many decimals as the step has. */
export const formatWithStep = (value: number, step: number): string => value.toFixed(decimalsOf(step))

const toNumberText = (text: string): string => normalizeNumberText(text).replace(/^\./, '0.')

/**
 * Converts the text of a field to a number, also while the user is typing. Returns 0 for an empty text, and `NaN` if
 * the text isn't a number.
 */
export const typedNumber = (text: string): number => Number(toNumberText(text))

/**
 * Adds `change` to the number in a text. Returns the same text if it isn't a number, or if the
 * result would exceed the limit.
 */
export function addStep(text: string, change: number, { min, max, step }: NumberLimits): string {
  const previousValue = typedNumber(text)
  if (Number.isNaN(previousValue)) return text
  const newValue = DecimalAdd(previousValue, change)
  const isWithinLimit = change > 0 ? newValue <= max : newValue >= min
  return isWithinLimit ? formatWithStep(newValue, step) : text
}

/**
 * Returns the text for a field that the user leaves: the number within its limits and on a step, or `previousText` if
 * the text isn't a number.
 */
export function normalizeFieldText(text: string, previousText: string, { min, max, step }: NumberLimits): string {
  const value = typedNumber(text)
  if (text === '' || Number.isNaN(value)) return previousText
  if (value > max) return formatWithStep(max, step)
  if (value < min) return formatWithStep(min, step)
  return formatWithStep(DecimalSub(value, DecimalModulo(value, step)), step)
}

/**
 * Whether a normalized text still contains the number that was typed. False if "0.057" was rounded to "0.05", or if a
 * minimum has turned "1" into "10".
 */
export const isSameNumber = (normalized: string, typed: string): boolean =>
  typed !== '' && normalized.startsWith(toNumberText(typed)) && Number(normalized) === typedNumber(typed)

/**
 * Returns the normalized text of a field that the user leaves. If it isn't the number that was typed, or the field was
 * empty, the field lights up, and the order buttons beside it ignore taps for a moment. Reads the text from the input
 * element, because `v-model` lacks text that the keyboard is still composing.
 */
export function normalizeField(input: HTMLInputElement, previousText: string, limits: NumberLimits): string {
  const normalized = normalizeFieldText(input.value, previousText, limits)
  if (!isSameNumber(normalized, input.value)) {
    markSheetOrdersChanged(input)
    // Animates with a CSS class, because some old web views have no `animate()`, and in others it fails
    // without a last keyframe.
    input.classList.add('corrected')
    input.addEventListener('animationend', () => input.classList.remove('corrected'), { once: true })
  }
  return normalized
}
