/** Figures that move in steps between bounds, as the fields of orders do. All sums are exact; fields hold texts. */
import { DecimalAdd, DecimalModulo, DecimalSub, decimalsOf } from '../../webchart/engine'

export interface Steps {
  readonly min: number
  readonly max: number
  readonly step: number
}

/** With as many decimals as the step has. */
export const writtenInSteps = (value: number, step: number): string => value.toFixed(decimalsOf(step))

/** Half the world's keypads have a comma in the place of the point, and Arabic ones digits of their own. */
const typedNumber = (text: string): number =>
  Number(
    text
      .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
      .replace('٫', ',')
      .replace(/^([^.,]*),([^.,]*)$/, '$1.$2'),
  )

/** One step on. What would leave the bounds, or isn't a number, stays. */
export function stepOn(text: string, change: number, { min, max, step }: Steps): string {
  const typed = typedNumber(text)
  if (Number.isNaN(typed)) return text
  const value = DecimalAdd(typed, change)
  return (change > 0 ? value <= max : value >= min) ? writtenInSteps(value, step) : text
}

/** Some phones leave the cursor in a field while a button is tapped: what was typed has to settle before it counts. */
export function leaveField(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

/** What a field holds once it is left: within its bounds and on a step, or as it was before when it isn't a number. */
export function settleOnStep(text: string, before: string, { min, max, step }: Steps): string {
  const value = typedNumber(text)
  if (text === '' || Number.isNaN(value)) return before
  if (value > max) return writtenInSteps(max, step)
  if (value < min) return writtenInSteps(min, step)
  return writtenInSteps(DecimalSub(value, DecimalModulo(value, step)), step)
}
