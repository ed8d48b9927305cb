/** Reads and writes a setting by its path, "channel.lineColor"; no path means the record itself. */

const partOf = (value: unknown, name: string): unknown =>
  typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined

export const settingAt = (settings: object, path: string): unknown =>
  path === '' ? settings : path.split('.').reduce<unknown>(partOf, settings)

export function putSetting(settings: object, path: string, value: unknown): void {
  const names = path.split('.')
  const name = names.pop() ?? ''
  const owner = settingAt(settings, names.join('.'))
  if (typeof owner === 'object' && owner !== null) Reflect.set(owner, name, value)
}
