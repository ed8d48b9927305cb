/**
 * Exact decimal arithmetic, in which 0.1 + 0.2 is 0.3. Used for prices and amounts of money, and available to hosts on
 * `window`. Missing values count as 0. A text that isn't a number throws, except in `DecimalMul`.
 */
import Decimal from 'decimal.js'

type Operand = number | string | null | undefined

/** Returns a `Decimal` for calculations with several steps, which are then faster and rounded only once. */
export const exactDecimal = (value: Operand): Decimal => new Decimal(value || 0)

/** Numbers with up to eight decimals become integers when they are multiplied by this. */
const scale = 1e8
const hasFewDigits = (value: Operand): value is number =>
  typeof value === 'number' && Math.abs(value) < 1e7 && Math.round(value * scale) / scale === value

/**
 * Adds two numbers. Numbers with few digits are added without a `Decimal`, because profiles add hundreds of
 * thousands of volumes at once.
 */
export const DecimalAdd = (a: Operand, b: Operand): number =>
  hasFewDigits(a) && hasFewDigits(b)
    ? Math.round((a + b) * scale) / scale
    : exactDecimal(a).plus(exactDecimal(b)).toNumber()
export const DecimalSub = (a: Operand, b: Operand): number => exactDecimal(a).minus(exactDecimal(b)).toNumber()

/** Multiplies two numbers. Unlike the other functions, returns 0 instead of throwing for a text that isn't a number. */
export function DecimalMul(a: Operand, b: Operand): number {
  try {
    return exactDecimal(a).times(exactDecimal(b)).toNumber()
  } catch (error) {
    console.error('DecimalMul', error)
    return 0
  }
}

export const DecimalDiv = (a: Operand, b: Operand): number => exactDecimal(a).div(exactDecimal(b)).toNumber()
/** Returns the remainder with the sign of `a`, or 0 if either number is missing or 0. */
export const DecimalModulo = (a: Operand, b: Operand): number =>
  a && b ? exactDecimal(a).modulo(exactDecimal(b)).toNumber() : 0
export const DecimalPow = (a: number | string, b: number | string): number =>
  b === 0 ? 1 : new Decimal(a).pow(b).toNumber()
