/**
 * Reads the levels of drawing tools, such as Fibonacci ratios. Each tool stores its levels in a list with field names
 * of its own, and with the values as the user has typed them.
 */
import type { LineStyle } from '../../paint/paths'

export type { LineStyle }

export interface Level<Entry> {
  readonly value: number
  /** The level's entry in the tool's list of levels. It also contains the style of the line that shows the level. */
  readonly style: Entry
}

/**
 * Parses the value of a level: a number, a string with a number, or a ratio such as "1/8".
 * Returns NaN for an empty field.
 */
export function parseLevel(input: unknown): number {
  const [dividend, divisor = 1] = String(input)
    .split('/')
    .map((part) => (part.trim() ? Number(part) : Number.NaN))
  return dividend / divisor
}

/** Returns the levels that are switched on and have a valid value, in the order of the list. */
export function visibleLevels<Entry extends LineStyle>(
  entries: readonly Entry[],
  visibleField: keyof Entry,
  valueField: keyof Entry,
): Level<Entry>[] {
  return entries
    .filter((entry) => entry[visibleField])
    .map((entry) => ({ value: parseLevel(entry[valueField]), style: entry }))
    .filter((level) => Number.isFinite(level.value))
}
