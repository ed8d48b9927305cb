/**
 * Repairs stored records that may be damaged. Missing and invalid fields get their default values. Fields without a
 * default value stay unchanged.
 */

/**
 * Functions that check stored values, by field name. They also apply to nested records and lists. Needed for fields
 * whose valid values don't follow from the type of their default value.
 */
export type FieldChecks = Readonly<Record<string, ((stored: unknown) => boolean) | undefined>>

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
  const fields: Record<string, unknown> = isRecord(stored) ? { ...stored } : {}
  for (const [name, defaultValue] of Object.entries(defaults)) {
    fields[name] = repairField(fields[name], defaultValue, checks, name)
  }
  return fields
}

function repairField(storedValue: unknown, defaultValue: unknown, checks: FieldChecks, fieldName = ''): unknown {
  const check = checks[fieldName]
  if (check && !check(storedValue)) return defaultValue
  // Without a default value, the valid type is unknown, so every stored value is accepted.
  if (defaultValue === null || defaultValue === undefined) return storedValue ?? defaultValue
  if (Array.isArray(defaultValue)) {
    return Array.isArray(storedValue) ? repairRows(storedValue, defaultValue, checks) : defaultValue
  }
  if (isRecord(defaultValue)) return repairFields(storedValue, defaultValue, checks)
  // A single value that has passed its check may have another type than the default value.
  if (check) return storedValue
  return hasTypeOf(defaultValue, storedValue) ? storedValue : defaultValue
}

/**
 * Whether a stored value has the type of the default value. Numbers may be stored as texts, and switches as numbers.
 */
function hasTypeOf(defaultValue: unknown, storedValue: unknown): boolean {
  if (isNumeric(defaultValue)) return isNumeric(storedValue)
  const isNumericSwitch = typeof defaultValue === 'boolean' && typeof storedValue === 'number'
  return isNumericSwitch || typeof storedValue === typeof defaultValue
}

const getRowName = (row: unknown) => (isRecord(row) && typeof row.name === 'string' ? row.name : undefined)

/**
 * Returns the default row with the name of a stored row. For a row without a name, returns that at the same position.
 */
function findDefaultRow(row: unknown, position: number, defaultRows: readonly unknown[]): unknown {
  const name = getRowName(row)
  // A list may have more rows than by default. These are checked like the first row.
  if (name === undefined) return defaultRows[position] ?? defaultRows[0]
  return defaultRows.find((defaultRow) => getRowName(defaultRow) === name)
}

/**
 * Repairs the rows of a list, and adds missing rows that have a name. Missing rows without a name aren't added, because
 * the user may have deleted them.
 */
function repairRows(storedRows: readonly unknown[], defaultRows: readonly unknown[], checks: FieldChecks): unknown[] {
  const rows = storedRows.map((row, i) => repairField(row, findDefaultRow(row, i, defaultRows), checks))
  const storedNames = rows.map(getRowName)
  for (const defaultRow of defaultRows) {
    const name = getRowName(defaultRow)
    if (name !== undefined && !storedNames.includes(name)) rows.push(defaultRow)
  }
  return rows
}
