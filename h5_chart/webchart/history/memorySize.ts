/**
 * Estimates the memory that a value needs, in bytes. For measuring the undo log. Objects that are referenced several
 * times are counted once.
 */
export function estimateMemorySize(value: unknown, countedObjects = new Set<object>()): number {
  switch (typeof value) {
    case 'boolean':
      return 4
    case 'string':
      return 2 * value.length
    case 'function':
      return 1792
    case 'object':
      return value ? sizeOfObject(value, countedObjects) : 8
    default:
      return 8
  }
}

function sizeOfObject(value: object, countedObjects: Set<object>): number {
  if (countedObjects.has(value)) return 0
  countedObjects.add(value)
  const totalSize = (values: Iterable<unknown>) => {
    let size = 0
    for (const item of values) size += estimateMemorySize(item, countedObjects)
    return size
  }
  if (value instanceof Date) return 8
  if (value instanceof RegExp) return 100
  if (Array.isArray(value)) return 32 + totalSize(value)
  if (value instanceof Set) return 80 + totalSize(value)
  if (value instanceof Map) return 80 + totalSize(value.keys()) + totalSize(value.values())
  return 32 + totalSize(Object.keys(value)) + totalSize(Object.values(value))
}
