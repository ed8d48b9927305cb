/** Finds what an operation has changed in a record. */
import type { Difference } from './entries'

export const _h_isSameObj = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b)

/**
 * The fields that both records have and that differ, as copies; none when nothing differs. Settings screens edit numbers
 * as text: such a value becomes a number again.
 */
export function _h_filterDifferentValue(
  obj: object | null | undefined,
  newObj: object | null | undefined,
  targetKeys: readonly string[] = [],
): Difference | undefined {
  if (typeof obj !== 'object' || typeof newObj !== 'object' || !obj || !newObj) return undefined
  const after = new Map<string, unknown>(Object.entries(newObj))
  const difference: Difference = { from: {}, to: {} }
  for (const [key, value] of Object.entries(obj)) {
    if (!after.has(key) || (targetKeys.length > 0 && !targetKeys.includes(key))) continue
    const [old, now] = [JSON.stringify(value), JSON.stringify(after.get(key))]
    // Functions and absent values have no text.
    if (old === now || old === undefined || now === undefined) continue
    difference.from[key] = JSON.parse(old)
    difference.to[key] = typeof value === 'number' ? numberFrom(JSON.parse(now)) : JSON.parse(now)
  }
  return Object.keys(difference.from).length > 0 ? difference : undefined
}

function numberFrom(value: unknown): unknown {
  const number = Number(value)
  // A setting that nobody has chosen yet is no zero.
  return value === null || value === '' || Number.isNaN(number) ? value : number
}
