/** The page's local storage, its device id and small things around plain records. */
import { ref } from 'vue'
import { backUp, whenWhole } from '../lastChanges'
import { parseJson } from './net/json'

/** A host or a browser may forbid the page its storage. Then it is one that is always empty and full. */
export function ensureStorage(): void {
  try {
    if (localStorage) return
  } catch {
    // Forbidden.
  }
  const setItem = () => {
    throw new DOMException('The page has no storage', 'QuotaExceededError')
  }
  const value = { getItem: () => null, removeItem() {}, setItem }
  Object.defineProperty(window, 'localStorage', { value, configurable: true })
}

/** Until then, what the last page on this phone has stored may still come. */
export const isStorageWhole = ref(false)
whenWhole().then(() => {
  isStorageWhole.value = true
})

/** JSON read back, other text as it is. */
export function readText(text = ''): unknown {
  try {
    return parseJson(text)
  } catch {
    return text
  }
}

/** The value under a key, "" when nothing is stored. */
export const readStorage = (key: string): unknown => (key ? readText(localStorage.getItem(key) ?? '') : undefined)

/** A text is stored as it is, anything else as JSON. False when there is no room: then the old value stays. */
export function writeStorage(key: string, value: unknown): boolean {
  if (!key) return false
  const text = typeof value === 'string' ? value : JSON.stringify(value)
  const before = localStorage.getItem(key)
  if (before === text) return true
  try {
    localStorage.setItem(key, text)
    backUp(key, text, before)
    return true
  } catch (error) {
    // A full or closed storage must not stop the page; the change lives on in memory and on the server.
    console.warn(`"${key}" could not be stored`, error)
    return false
  }
}

export function removeStorage(key: string): void {
  const before = localStorage.getItem(key)
  if (before === null) return
  localStorage.removeItem(key)
  backUp(key, undefined, before)
}

/** A random version-4 UUID. */
function randomUuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6] & 0x0f) | 0x40
  bytes[8] = (bytes[8] & 0x3f) | 0x80
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

/** Every request names the device in a header, and one that can't be sent would fail them all. */
function fitsHeader(text: string): boolean {
  try {
    return new Headers({ id: text }).get('id') === text
  } catch {
    return false
  }
}

/** Made once on a device and kept for good. */
export function getDeviceId(): string {
  const stored = readStorage('deviceId')
  // Not every record has a text.
  const known = typeof stored === 'object' ? '' : String(stored)
  if (known && fitsHeader(known)) return known
  const id = randomUuid()
  writeStorage('deviceId', id)
  return id
}

/** 32 random hexadecimal digits, the 15th a 4 and the 20th one of 8, 9, a, b. */
export function randomHex32(): string {
  const digits = randomUuid().replaceAll('-', '').split('')
  const [four] = digits.splice(12, 1)
  digits.splice(14, 0, four)
  const [variant] = digits.splice(16, 1)
  digits.splice(19, 0, variant)
  return digits.join('')
}

export const isPlainRecord = (value: unknown): value is Record<string, unknown> =>
  Object.prototype.toString.call(value) === '[object Object]'

/** A shallow copy of a plain record without some keys. */
export function omitKeys(record: unknown, keys: unknown): Record<string, unknown> {
  if (!isPlainRecord(record) || !Array.isArray(keys)) return {}
  return Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key)))
}
