/**
 * The range of the values that a panel shows. The price scale is fitted to this range. An empty range leaves the scale
 * unchanged.
 */

export interface ValueRange {
  max: number
  min: number
}

export const emptyRange = (): ValueRange => ({ max: -99_999_999_999, min: 999_999_999_999 })

/**
 * Widens a range to include a value. Indicators have gaps (too few bars, a division by zero), so missing and infinite
 * values are ignored: they would make the chart disappear.
 */
export function includeInRange(range: ValueRange, value: number | null | undefined): void {
  if (typeof value !== 'number' || !Number.isFinite(value)) return
  if (value > range.max) range.max = value
  if (value < range.min) range.min = value
}
