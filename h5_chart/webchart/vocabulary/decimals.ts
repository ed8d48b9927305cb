/** Arithmetic with exact decimals: 0.1 + 0.2 is 0.3. What is missing counts as 0. */
import Decimal from 'decimal.js'

type Operand = number | string | null | undefined

const exact = (value: Operand) => new Decimal(value || 0)

export const DecimalAdd = (a: Operand, b: Operand): number => exact(a).plus(exact(b)).toNumber()
export const DecimalSub = (a: Operand, b: Operand): number => exact(a).minus(exact(b)).toNumber()
/** The remainder has the sign of `a`; it is 0 when either is missing or 0. */
export const DecimalModulo = (a: Operand, b: Operand): number => (a && b ? exact(a).modulo(exact(b)).toNumber() : 0)
