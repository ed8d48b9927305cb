/** What the engine keeps for the user goes through the app, which sees to it that it lasts. */
import { page } from '../vocabulary/page'

export function store(key: string, value: object): void {
  if (page.writeStorage) page.writeStorage(key, value)
  else localStorage.setItem(key, JSON.stringify(value))
}

/** The text that was stored. */
export const storedText = (key: string): string | null =>
  page.storedText ? page.storedText(key) : localStorage.getItem(key)
