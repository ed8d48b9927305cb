/**
 * The levels of a tool: the entries of its settings list that the user has switched on. The lists are stored with their own
 * field names, and with values as they were typed; tools read them here.
 */
import type { LineStyle } from '../../paint/paths'

export type { LineStyle }

export interface Level<Entry> {
  readonly value: number
  /** Its settings; `strokeSegments` takes them as its style. */
  readonly style: Entry
}

/** A number, a text with one, or a ratio such as "1/8". A field that is empty, for a new value to come, holds none. */
export function levelValue(typed: unknown): number {
  const [number, divisor = 1] = String(typed)
    .split('/')
    .map((part) => (part.trim() ? Number(part) : Number.NaN))
  return number / divisor
}

/** The levels that show, in the order of the list. What is no number has no place. */
export function shownLevels<Entry extends LineStyle>(
  entries: readonly Entry[],
  isShown: keyof Entry,
  value: keyof Entry,
): Level<Entry>[] {
  return entries
    .filter((entry) => entry[isShown])
    .map((entry) => ({ value: levelValue(entry[value]), style: entry }))
    .filter((level) => Number.isFinite(level.value))
}
