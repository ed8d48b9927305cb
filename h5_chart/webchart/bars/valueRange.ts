/** The range of values that a panel shows. Its price scale is fitted to it; an empty one leaves the scale as it is. */

export interface ValueRange {
  max: number
  min: number
}

export const emptyRange = (): ValueRange => ({ max: -99_999_999_999, min: 999_999_999_999 })

/** Series have holes (too few bars, a division by zero): one absent or endless value must not take the chart away. */
export function widenRange(range: ValueRange, value: number | null | undefined): void {
  if (typeof value !== 'number' || !Number.isFinite(value)) return
  if (value > range.max) range.max = value
  if (value < range.min) range.min = value
}
