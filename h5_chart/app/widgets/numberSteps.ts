/** Figures that move in steps between bounds, as the fields of orders do. All sums are exact; fields hold texts. */
import { DecimalAdd, DecimalModulo, DecimalSub, decimalsOf } from '../../webchart/engine'
import { plainFigure } from '../format/parseNumberInput'
import { noteNewFigure } from './orderTap'

interface Steps {
  readonly min: number
  readonly max: number
  readonly step: number
}

/** With as many decimals as the step has. */
export const writtenInSteps = (value: number, step: number): string => value.toFixed(decimalsOf(step))

const plainText = (text: string): string => plainFigure(text).replace(/^\./, '0.')

/** What a text says while it is being typed; `NaN` when it isn't a number. */
export const typedNumber = (text: string): number => Number(plainText(text))

/** One step on. What would leave the bounds, or isn't a number, stays. */
export function stepOn(text: string, change: number, { min, max, step }: Steps): string {
  const typed = typedNumber(text)
  if (Number.isNaN(typed)) return text
  const value = DecimalAdd(typed, change)
  return (change > 0 ? value <= max : value >= min) ? writtenInSteps(value, step) : text
}

/** What a field holds once it is left: within its bounds and on a step, or as it was before when it isn't a number. */
export function settleOnStep(text: string, before: string, { min, max, step }: Steps): string {
  const value = typedNumber(text)
  if (text === '' || Number.isNaN(value)) return before
  if (value > max) return writtenInSteps(max, step)
  if (value < min) return writtenInSteps(min, step)
  return writtenInSteps(DecimalSub(value, DecimalModulo(value, step)), step)
}

/** "0.057" was rounded, and of "1" a larger minimum makes a "10". */
export const saysTheSame = (settled: string, text: string): boolean =>
  text !== '' && settled.startsWith(plainText(text)) && Number(settled) === typedNumber(text)

/**
 * Settles a field that is left, by what it shows: a figure may have been composed just now. When it then says something else
 * than what was typed, it lights up, also when it is empty now, and no tap trades yet.
 */
export function settleField(input: HTMLInputElement, before: string, steps: Steps): string {
  const settled = settleOnStep(input.value, before, steps)
  if (!saysTheSame(settled, input.value)) {
    noteNewFigure(input)
    // Old web views have no `animate()`, or one that fails without a last frame.
    input.classList.add('corrected')
    input.addEventListener('animationend', () => input.classList.remove('corrected'), { once: true })
  }
  return settled
}
