/**
 * Reads stored records that may be damaged. What can be read stays; a field whose value it can't have gets the usual one,
 * and so does a missing one. Fields that aren't known here are none of our business: they stay as they are.
 */

/** The fields for which it isn't enough that a value is of the same kind as the usual one, or too much. */
export type Checks = Readonly<Record<string, (stored: unknown) => boolean>>

type Fields = Readonly<Record<string, unknown>>

/** Settings are numbers or texts of numbers. */
const isNumeric = (value: unknown): boolean =>
  typeof value === 'string' ? value.trim() !== '' && Number.isFinite(Number(value)) : Number.isFinite(value)

export const isWithin =
  (least: number, most: number) =>
  (stored: unknown): boolean =>
    isNumeric(stored) && Number(stored) >= least && Number(stored) <= most

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export function readFields(stored: unknown, usual: Fields, checks: Checks): Fields {
  const given = isRecord(stored) ? stored : {}
  const read = Object.entries(usual).map(([name, value]) => [name, readField(given[name], value, checks, name)])
  return { ...given, ...Object.fromEntries(read) }
}

function readField(stored: unknown, usual: unknown, checks: Checks, name = ''): unknown {
  if (checks[name] && !checks[name](stored)) return usual
  // Nothing tells what it may be.
  if (usual === null || usual === undefined) return stored ?? usual
  if (Array.isArray(usual)) return Array.isArray(stored) ? readRows(stored, usual, checks) : usual
  if (isRecord(usual)) return readFields(stored, usual, checks)
  if (checks[name]) return stored
  if (isNumeric(usual)) return isNumeric(stored) ? stored : usual
  const isSwitch = typeof usual === 'boolean' && typeof stored === 'number'
  return isSwitch || typeof stored === typeof usual ? stored : usual
}

const nameOf = (row: unknown) => (isRecord(row) && typeof row.name === 'string' ? row.name : undefined)

/** Rows with a name are all there, whatever their order. Of others the trader may have added some, or taken some away. */
function readRows(stored: readonly unknown[], usual: readonly unknown[], checks: Checks): unknown[] {
  const rows = stored.map((row, i) => {
    const name = nameOf(row)
    return readField(
      row,
      name === undefined ? (usual[i] ?? usual[0]) : usual.find((other) => nameOf(other) === name),
      checks,
    )
  })
  const names = rows.map(nameOf)
  return [...rows, ...usual.filter((row) => nameOf(row) !== undefined && !names.includes(nameOf(row)))]
}
