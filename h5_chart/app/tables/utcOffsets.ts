/** The time zones that users can choose for the chart, from east to west. */

interface UtcOffset {
  /** Example: "+05:30". */
  readonly label: string
  /** The offset in hours. */
  readonly value: number
  /** Example: "UTC +05:30". */
  readonly text: string
  /** Example: "UTC+5:30". */
  readonly shortText: string
}

const offsetsInHours = [
  14, 13.75, 13, 12.75, 12, 11, 10.5, 10, 9.5, 9, 8.75, 8.5, 8, 7, 6.5, 6, 5.75, 5.5, 5, 4.5, 4, 3.5, 3, 2, 1, 0, -1,
  -2, -2.5, -3, -3.5, -4, -5, -6, -7, -8, -9, -9.5, -10, -11,
]

export const utcOffsetOptions: readonly UtcOffset[] = offsetsInHours.map((value) => {
  const sign = value < 0 ? '-' : '+'
  const wholeHours = Math.trunc(Math.abs(value))
  const minutes = String((Math.abs(value) - wholeHours) * 60).padStart(2, '0')
  const label = `${sign}${String(wholeHours).padStart(2, '0')}:${minutes}`
  return {
    label,
    value,
    text: `UTC ${label}`,
    shortText: `UTC${sign}${wholeHours}${minutes === '00' ? '' : `:${minutes}`}`,
  }
})

/** Returns the time zone with this offset in hours. */
export function findUtcOffset(offset: number | string | null | undefined): UtcOffset | undefined {
  if (offset === '' || offset === null || offset === undefined) return undefined
  return utcOffsetOptions.find((option) => option.value === Number(offset))
}
