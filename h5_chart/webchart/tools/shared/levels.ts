/**
 * Reads the levels of drawing tools, such as Fibonacci ratios. Each tool stores its levels in a list with field names
 * of its own, and with the values as the user has typed them.
 */
import type { HitSegment } from '../../paint/hit'
import type { LineStyle } from '../../paint/paths'

export type { LineStyle }

/** A level that is switched on. A tool adds the line, arc or other shape that shows the level. */
export interface Level {
  readonly ratio: number
  /** The ratio as the user has typed it. */
  readonly text: string
  readonly style: LineStyle
}

/** A straight line with its style. */
export interface StyledLine {
  readonly line: HitSegment
  readonly style: LineStyle
}

/** A level that is shown by a straight line. */
export type LineLevel = Level & StyledLine

/** A level of the Gann box, the Gann fan and the pitchforks, as the drawing stores it. */
export interface StepLevel extends LineStyle {
  select: boolean
  val: number | string
}

/**
 * Parses the ratio of a level: a number, a string with a number, or a fraction such as "1/8".
 * Returns NaN for an empty field.
 */
export function parseLevel(input: unknown): number {
  const [dividend, divisor = 1] = String(input)
    .split('/')
    .map((part) => (part.trim() ? Number(part) : Number.NaN))
  return dividend / divisor
}

/** Returns the levels that are switched on and have a valid ratio, in the order of the list. */
export function visibleLevels<Entry extends LineStyle>(
  entries: readonly Entry[],
  visibleField: keyof Entry,
  ratioField: keyof Entry,
): Level[] {
  return entries
    .filter((entry) => entry[visibleField])
    .map((entry) => ({ ratio: parseLevel(entry[ratioField]), text: `${entry[ratioField]}`, style: entry }))
    .filter(({ ratio }) => Number.isFinite(ratio))
}
