/**
 * Stores a setting with the page's own storage functions, which keep it in memory while the local storage is full. Uses
 * the local storage directly if the page has no such functions, for example in tests.
 */
import { page } from '../vocabulary/page'

export function store(key: string, value: object): void {
  if (page.writeStorage) page.writeStorage(key, value)
  else localStorage.setItem(key, JSON.stringify(value))
}

export const storedText = (key: string): string | null =>
  page.storedText ? page.storedText(key) : localStorage.getItem(key)
