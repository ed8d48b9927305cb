/** The chart time zones that a trader can choose, from east to west. */

interface UtcOffset {
  /** "+05:30" */
  readonly label: string
  /** Hours. */
  readonly value: number
  /** "UTC +05:30" */
  readonly text: string
  /** "UTC+5:30" */
  readonly shortText: string
}

const hours = [
  14, 13.75, 13, 12.75, 12, 11, 10.5, 10, 9.5, 9, 8.75, 8.5, 8, 7, 6.5, 6, 5.75, 5.5, 5, 4.5, 4, 3.5, 3, 2, 1, 0, -1,
  -2, -2.5, -3, -3.5, -4, -5, -6, -7, -8, -9, -9.5, -10, -11,
]

export const utcOffsetOptions: readonly UtcOffset[] = hours.map((value) => {
  const sign = value < 0 ? '-' : '+'
  const whole = Math.trunc(Math.abs(value))
  const minutes = String((Math.abs(value) - whole) * 60).padStart(2, '0')
  const label = `${sign}${String(whole).padStart(2, '0')}:${minutes}`
  return { label, value, text: `UTC ${label}`, shortText: `UTC${sign}${whole}${minutes === '00' ? '' : `:${minutes}`}` }
})

/** The row of an offset, given as a number or its text. */
export function findUtcOffset(offset: number | string | null | undefined): UtcOffset | undefined {
  if (offset === '' || offset === null || offset === undefined) return undefined
  return utcOffsetOptions.find((option) => option.value === Number(offset))
}
