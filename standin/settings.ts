/** The settings that the page and its services share, read from the page's own environment files. */
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { type Settings, settingsOf } from '../h5_chart/settings'

export function readSettings(): Settings {
  const values: Record<string, string> = {}
  for (const name of ['.env', '.env.local']) {
    const file = fileURLToPath(new URL(`../h5_chart/${name}`, import.meta.url))
    if (!existsSync(file)) continue
    for (const [, key, value] of readFileSync(file, 'utf8').matchAll(/^(\w+)=(.*)$/gm)) values[key] = value.trim()
  }
  return settingsOf('test', values)
}
