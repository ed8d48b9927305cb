/** Reads and writes a setting by its path, such as "channel.lineColor". An empty path means the whole record. */

const fieldOf = (record: unknown, name: string): unknown =>
  typeof record === 'object' && record !== null ? Reflect.get(record, name) : undefined

export const readSetting = (settings: object, path: string): unknown =>
  path === '' ? settings : path.split('.').reduce<unknown>(fieldOf, settings)

export function writeSetting(settings: object, path: string, value: unknown): void {
  const parentNames = path.split('.')
  const fieldName = parentNames.pop() ?? ''
  const parent = parentNames.reduce<unknown>(fieldOf, settings)
  if (typeof parent === 'object' && parent !== null) Reflect.set(parent, fieldName, value)
}
