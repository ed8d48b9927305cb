/** A rough size in bytes of anything in memory, to watch what the operation log holds. What is shared counts once. */
export function estimateMemorySize(value: unknown, counted = new Set<object>()): number {
  switch (typeof value) {
    case 'boolean':
      return 4
    case 'string':
      return 2 * value.length
    case 'function':
      return 1792
    case 'object':
      return value ? sizeOfObject(value, counted) : 8
    default:
      return 8
  }
}

function sizeOfObject(value: object, counted: Set<object>): number {
  if (counted.has(value)) return 0
  counted.add(value)
  const sizeOfAll = (values: Iterable<unknown>) => {
    let size = 0
    for (const each of values) size += estimateMemorySize(each, counted)
    return size
  }
  if (value instanceof Date) return 8
  if (value instanceof RegExp) return 100
  if (Array.isArray(value) || value instanceof Set) return 32 + (value instanceof Set ? 48 : 0) + sizeOfAll(value)
  if (value instanceof Map) return 80 + sizeOfAll(value.keys()) + sizeOfAll(value.values())
  return 32 + sizeOfAll(Object.keys(value)) + sizeOfAll(Object.values(value))
}
