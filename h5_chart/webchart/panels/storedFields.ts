/**
 * Repairs stored records that may be damaged. Missing and invalid fields get their default values. Fields without a
 * default value stay unchanged.
 */

/** Checks by field name. Needed for fields whose valid values don't follow from the type of their default value. */
export type FieldChecks = Readonly<Record<string, (stored: unknown) => boolean>>

type Fields = Readonly<Record<string, unknown>>

/** Whether a value is a number, or a text with a number, because settings store both. */
const isNumeric = (value: unknown): boolean =>
  typeof value === 'string' ? value.trim() !== '' && Number.isFinite(Number(value)) : Number.isFinite(value)

/** Creates a check for numbers between `min` and `max`. */
export const isWithin =
  (min: number, max: number) =>
  (stored: unknown): boolean =>
    isNumeric(stored) && Number(stored) >= min && Number(stored) <= max

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export function repairFields(stored: unknown, defaults: Fields, checks: FieldChecks): Fields {
  const storedFields = isRecord(stored) ? stored : {}
  const repaired = Object.entries(defaults).map(([name, defaultValue]) => [
    name,
    repairField(storedFields[name], defaultValue, checks, name),
  ])
  return { ...storedFields, ...Object.fromEntries(repaired) }
}

function repairField(stored: unknown, defaultValue: unknown, checks: FieldChecks, name = ''): unknown {
  if (checks[name] && !checks[name](stored)) return defaultValue
  // Without a default value, the valid type is unknown, so every stored value is accepted.
  if (defaultValue === null || defaultValue === undefined) return stored ?? defaultValue
  if (Array.isArray(defaultValue))
    return Array.isArray(stored) ? repairRows(stored, defaultValue, checks) : defaultValue
  if (isRecord(defaultValue)) return repairFields(stored, defaultValue, checks)
  if (checks[name]) return stored
  if (isNumeric(defaultValue)) return isNumeric(stored) ? stored : defaultValue
  const isNumericSwitch = typeof defaultValue === 'boolean' && typeof stored === 'number'
  return isNumericSwitch || typeof stored === typeof defaultValue ? stored : defaultValue
}

const nameOf = (row: unknown) => (isRecord(row) && typeof row.name === 'string' ? row.name : undefined)

/**
 * Repairs the rows of a list. Missing rows are added if they have a name. Rows without a name may differ in number,
 * because the user can add and delete them.
 */
function repairRows(stored: readonly unknown[], defaultRows: readonly unknown[], checks: FieldChecks): unknown[] {
  const rows = stored.map((row, i) => {
    const name = nameOf(row)
    return repairField(
      row,
      name === undefined
        ? (defaultRows[i] ?? defaultRows[0])
        : defaultRows.find((defaultRow) => nameOf(defaultRow) === name),
      checks,
    )
  })
  const names = rows.map(nameOf)
  return [...rows, ...defaultRows.filter((row) => nameOf(row) !== undefined && !names.includes(nameOf(row)))]
}
