/**
 * Repairs stored records that may be damaged. Missing and invalid fields get their default values. Fields without a
 * default value stay unchanged.
 */

/**
 * Functions that check stored values, by field name. Needed for fields whose valid values don't follow from the
 * type of their default value.
 */
export type FieldChecks = Readonly<Record<string, (stored: unknown) => boolean>>

type Fields = Readonly<Record<string, unknown>>

/** Whether a value is a number, or a text with a number, because settings store both. */
const isNumeric = (value: unknown): boolean =>
  typeof value === 'string' ? value.trim() !== '' && Number.isFinite(Number(value)) : Number.isFinite(value)

export const isWithin =
  (min: number, max: number) =>
  (stored: unknown): boolean =>
    isNumeric(stored) && Number(stored) >= min && Number(stored) <= max

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export function repairFields(stored: unknown, defaults: Fields, checks: FieldChecks): Fields {
  const storedFields = isRecord(stored) ? stored : {}
  const repairedFields = Object.entries(defaults).map(([name, defaultValue]) => [
    name,
    repairField(storedFields[name], defaultValue, checks, name),
  ])
  return { ...storedFields, ...Object.fromEntries(repairedFields) }
}

function repairField(storedValue: unknown, defaultValue: unknown, checks: FieldChecks, fieldName = ''): unknown {
  if (checks[fieldName] && !checks[fieldName](storedValue)) return defaultValue
  // Without a default value, the valid type is unknown, so every stored value is accepted.
  if (defaultValue === null || defaultValue === undefined) return storedValue ?? defaultValue
  if (Array.isArray(defaultValue))
    return Array.isArray(storedValue) ? repairRows(storedValue, defaultValue, checks) : defaultValue
  if (isRecord(defaultValue)) return repairFields(storedValue, defaultValue, checks)
  if (checks[fieldName]) return storedValue
  if (isNumeric(defaultValue)) return isNumeric(storedValue) ? storedValue : defaultValue
  const isNumericSwitch = typeof defaultValue === 'boolean' && typeof storedValue === 'number'
  return isNumericSwitch || typeof storedValue === typeof defaultValue ? storedValue : defaultValue
}

const getRowName = (row: unknown) => (isRecord(row) && typeof row.name === 'string' ? row.name : undefined)

/**
 * Repairs the rows of a list, and adds missing rows that have a name. Missing rows without a name aren't added, because
 * the user may have deleted them.
 */
function repairRows(storedRows: readonly unknown[], defaultRows: readonly unknown[], checks: FieldChecks): unknown[] {
  const repairedRows = storedRows.map((row, i) => {
    const name = getRowName(row)
    return repairField(
      row,
      name === undefined
        ? (defaultRows[i] ?? defaultRows[0])
        : defaultRows.find((defaultRow) => getRowName(defaultRow) === name),
      checks,
    )
  })
  const names = repairedRows.map(getRowName)
  return [
    ...repairedRows,
    ...defaultRows.filter((row) => getRowName(row) !== undefined && !names.includes(getRowName(row))),
  ]
}
