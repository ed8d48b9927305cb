/** The page's local storage, its device id and small things around plain records. */
import { ref } from 'vue'
import { backUp, whenWhole } from '../storageBackup'
import { parseJson } from './net/json'

/** A host or a browser may forbid the page its storage. Then it is one that is always empty and full. */
export function ensureStorage(): void {
  // There may be room by then for what had none.
  addEventListener('pagehide', () => storeKept())
  addEventListener('storage', keepNewer)
  try {
    localStorage.getItem('')
    return
  } catch {
    // Forbidden, or missing.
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

type Text = string | null | undefined

/** Two texts that were written over the same one. The later one counts, of a record each field that it has changed. */
export function joinTexts<Later extends Text>(earlier: Text, later: Later, before: Text): Later | string {
  const [first, last, old] = [earlier, later, before].map((text) => readText(text ?? ''))
  if (!isPlainRecord(first) || !isPlainRecord(last)) return later
  const known = isPlainRecord(old) ? old : {}
  const isSame = (field: string) => JSON.stringify(last[field]) === JSON.stringify(known[field])
  const fields = Object.keys({ ...first, ...last })
  return JSON.stringify(Object.fromEntries(fields.map((field) => [field, (isSame(field) ? first : last)[field]])))
}

/** What found no room, and what is stored in its place. The page reads it from here until there is room, or the page ends. */
const kept = new Map<string, { readonly text: string; readonly stored: string | null }>()

/** The text under a key. */
export function storedText(key: string): string | null {
  const stored = localStorage.getItem(key)
  const own = kept.get(key)
  if (!own || own.stored === stored) return own?.text ?? stored
  // Another page of the app has written since.
  const text = joinTexts(own.text, stored, own.stored)
  if (text === null || text === stored) kept.delete(key)
  else kept.set(key, { text, stored })
  return text
}

/** A slow database has brought back what was there before this page. What that keeps is later. */
function keepNewer({ key }: StorageEvent): void {
  if (key !== null) return
  for (const [name, own] of kept) {
    const stored = localStorage.getItem(name)
    if (stored !== null) kept.set(name, { text: joinTexts(stored, own.text, own.stored), stored })
  }
}

/** The value under a key, "" when nothing is stored. */
export const readStorage = (key: string): unknown => (key ? readText(storedText(key) ?? '') : undefined)

function store(key: string, text: string): boolean {
  const before = localStorage.getItem(key)
  try {
    if (text !== before) localStorage.setItem(key, text)
  } catch (error) {
    if (!kept.has(key)) console.warn(`There is no room for "${key}": the page keeps it`, error)
    kept.set(key, { text, stored: before })
    return false
  }
  kept.delete(key)
  if (text !== before) backUp(key, text, before)
  return true
}

/** Letters. A longer text that still finds no room would hold up the page with each other one that is stored. */
const shortText = 10_000

function storeKept(longest = Number.POSITIVE_INFINITY): void {
  for (const [key, { text }] of [...kept]) {
    if (text.length > longest) continue
    const joined = storedText(key)
    if (joined !== null) store(key, joined)
  }
}

/** A text is stored as it is, anything else as JSON. False when there is no room: then it lasts as long as the page. */
export function writeStorage(key: string, value: unknown): boolean {
  if (!key) return false
  const isStored = store(key, typeof value === 'string' ? value : JSON.stringify(value))
  if (isStored) storeKept(shortText)
  return isStored
}

/** Stores a part of what found no room, for the next page. This one goes on with the whole. */
export function writePart(key: string, text: string): boolean {
  const whole = kept.get(key)
  const isStored = store(key, text)
  if (whole) kept.set(key, { ...whole, stored: localStorage.getItem(key) })
  return isStored
}

export function removeStorage(key: string): void {
  kept.delete(key)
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
