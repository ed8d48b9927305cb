/**
 * Arithmetic with exact decimals: 0.1 + 0.2 is 0.3. Prices and money are counted with it, by the app, the engine and the
 * host's console alike. What is missing counts as 0; a text without a number is an error.
 */
import Decimal from 'decimal.js'

type Operand = number | string | null | undefined

/** To count on with; several steps in a row are faster and rounded once. */
export const exactDecimal = (value: Operand): Decimal => new Decimal(value || 0)

/** Numbers with up to eight decimals are whole ones in this unit. */
const perUnit = 1e8
const isShort = (value: Operand): value is number =>
  typeof value === 'number' && Math.abs(value) < 1e7 && Math.round(value * perUnit) / perUnit === value

/** Profiles add hundreds of thousands of volumes at once: short numbers are added exactly without a `Decimal`. */
export const DecimalAdd = (a: Operand, b: Operand): number =>
  isShort(a) && isShort(b) ? Math.round((a + b) * perUnit) / perUnit : exactDecimal(a).plus(exactDecimal(b)).toNumber()
export const DecimalSub = (a: Operand, b: Operand): number => exactDecimal(a).minus(exactDecimal(b)).toNumber()

/** Unlike the others it never fails: what it can't read makes the product 0. */
export function DecimalMul(a: Operand, b: Operand): number {
  try {
    return exactDecimal(a).times(exactDecimal(b)).toNumber()
  } catch (error) {
    console.error('DecimalMul', error)
    return 0
  }
}

export const DecimalDiv = (a: Operand, b: Operand): number => exactDecimal(a).div(exactDecimal(b)).toNumber()
/** The remainder has the sign of `a`; it is 0 when either is missing or 0. */
export const DecimalModulo = (a: Operand, b: Operand): number =>
  a && b ? exactDecimal(a).modulo(exactDecimal(b)).toNumber() : 0
export const DecimalPow = (a: number | string, b: number | string): number =>
  b === 0 ? 1 : new Decimal(a).pow(b).toNumber()
