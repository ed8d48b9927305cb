/**
 * The range of the values that a panel shows. The price scale is fitted to this range. An empty range leaves the scale
 * unchanged.
 */

export interface ValueRange {
  max: number
  min: number
}

/** The limits are finite, because saved charts contain the range, and JSON has no infinite numbers. */
export const emptyRange = (): ValueRange => ({ max: -Number.MAX_VALUE, min: Number.MAX_VALUE })

/**
 * Widens a range to include a value. Indicators have gaps (too few bars, a division by zero), so missing and infinite
 * values are ignored: they would make the chart disappear.
 */
export function includeInRange(range: ValueRange, value: number | null | undefined): void {
  if (typeof value !== 'number' || !Number.isFinite(value)) return
  if (value > range.max) range.max = value
  if (value < range.min) range.min = value
}
