/** Compares records before and after an operation, for the undo log. */
import type { Difference } from './entries'

export const _h_isSameObj = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b)

/**
 * Returns the values of the fields that differ between the old record `obj` and the new record `newObj`, or undefined
 * if there are none. Leaves out fields that only one of the records has, and all fields that a non-empty `targetKeys`
 * doesn't contain. Settings screens store typed numbers as text: such a value becomes a number again if the old value
 * was a number.
 */
export function _h_filterDifferentValue(
  obj: object | null | undefined,
  newObj: object | null | undefined,
  targetKeys: readonly string[] = [],
): Difference | undefined {
  if (!isObject(obj) || !isObject(newObj)) return undefined
  const newFields = new Map<string, unknown>(Object.entries(newObj))
  const difference: Difference = { from: {}, to: {} }
  for (const [key, value] of Object.entries(obj)) {
    const isCompared = targetKeys.length === 0 || targetKeys.includes(key)
    if (!isCompared || !newFields.has(key)) continue
    const oldText = JSON.stringify(value)
    const newText = JSON.stringify(newFields.get(key))
    // Functions and undefined values have no JSON text.
    if (oldText === undefined || newText === undefined) continue
    if (oldText === newText) continue

    // Copies of the values, because the records may change later.
    const newValue: unknown = JSON.parse(newText)
    difference.from[key] = JSON.parse(oldText)
    // If a number has become a text, `to` contains the number, even the same one. The caller writes it to the record.
    difference.to[key] = typeof value === 'number' ? toNumberIfNumeric(newValue) : newValue
  }
  return Object.keys(difference.from).length > 0 ? difference : undefined
}

const isObject = (value: object | null | undefined): value is object => typeof value === 'object' && value !== null

function toNumberIfNumeric(value: unknown): unknown {
  // An empty setting stays empty. `Number` would turn it into 0.
  if (value === null || value === '') return value
  const number = Number(value)
  return Number.isNaN(number) ? value : number
}
