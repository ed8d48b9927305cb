/**
 * Reads and writes the local storage. If there is no space, the page keeps the texts in memory. Also has the id of the
 * device, and helpers for plain records.
 */
import { ref } from 'vue'
import { backUp, whenRestored } from '../storageBackup'
import { parseJson } from './net/json'

/**
 * Prepares the local storage. If the host or the browser forbids it, replaces it with one that never has any space, so
 * that the page keeps all texts in memory.
 */
export function ensureStorage(): void {
  // Tries again to store the texts for which the local storage had no space.
  addEventListener('pagehide', () => storeUnsavedTexts())
  addEventListener('storage', mergeRestoredBackup)
  try {
    localStorage.getItem('')
    return
  } catch {
    // The local storage is forbidden or missing.
  }
  const setItem = () => {
    throw new DOMException('The page has no storage', 'QuotaExceededError')
  }
  const value = { getItem: () => null, removeItem() {}, setItem }
  Object.defineProperty(window, 'localStorage', { value, configurable: true })
}

/**
 * Whether `storageBackup.ts` has finished. Until then, it may still restore changes that were lost
 * when the app last ended.
 */
export const isStorageRestored = ref(false)
whenRestored().then(() => {
  isStorageRestored.value = true
})

/** Parses a stored text as JSON. Returns any other text as it is. */
export function parseStoredText(text = ''): unknown {
  try {
    return parseJson(text)
  } catch {
    return text
  }
}

type Text = string | null | undefined

/**
 * Merges two texts that have both replaced the text `original`. Returns the later one, unless both are JSON records.
 * Then merges their fields: a field that only the earlier text has changed keeps that change.
 */
export function mergeTexts<Later extends Text>(earlier: Text, later: Later, original: Text): Later | string {
  const earlierRecord = parseStoredRecord(earlier)
  const laterRecord = parseStoredRecord(later)
  if (!earlierRecord || !laterRecord) return later
  const laterChanges = changedValues(parseStoredRecord(original) ?? {}, laterRecord)
  return JSON.stringify({ ...earlierRecord, ...laterChanges })
}

function parseStoredRecord(text: Text): Record<string, unknown> | undefined {
  const value = parseStoredText(text ?? '')
  return isPlainRecord(value) ? value : undefined
}

/** Returns the new values of the fields that differ between two records. A removed field is undefined. */
function changedValues(original: Record<string, unknown>, current: Record<string, unknown>): Record<string, unknown> {
  const changes: Record<string, unknown> = {}
  for (const field of Object.keys({ ...current, ...original })) {
    const hasChanged = JSON.stringify(current[field]) !== JSON.stringify(original[field])
    if (hasChanged) changes[field] = current[field]
  }
  return changes
}

/**
 * Texts that didn't fit into the local storage. The page uses them until there is enough space. `original` is the older
 * text that the local storage still has for the same key, or null.
 */
const unsavedTexts = new Map<string, { readonly text: string; readonly original: string | null }>()

/** Returns the text of a key, or null. Also finds texts for which the local storage has no space. */
export function readText(key: string): string | null {
  const stored = localStorage.getItem(key)
  const unsaved = unsavedTexts.get(key)
  if (!unsaved || unsaved.original === stored) return unsaved?.text ?? stored
  // Another page of the app has written this key meanwhile.
  const text = mergeTexts(unsaved.text, stored, unsaved.original)
  if (text === null || text === stored) unsavedTexts.delete(key)
  else unsavedTexts.set(key, { text, original: stored })
  return text
}

/**
 * Merges the texts that this page couldn't store with those that `storageBackup.ts` has restored. Where both have
 * changed, the text of this page is the newer one.
 */
function mergeRestoredBackup({ key }: StorageEvent): void {
  if (key !== null) return
  for (const [name, unsaved] of unsavedTexts) {
    const stored = localStorage.getItem(name)
    if (stored !== null)
      unsavedTexts.set(name, { text: mergeTexts(stored, unsaved.text, unsaved.original), original: stored })
  }
}

/** Returns the value of a key, or "" if nothing is stored. */
export const readStorage = (key: string): unknown => (key ? parseStoredText(readText(key) ?? '') : undefined)

function storeText(key: string, text: string): boolean {
  const previousText = localStorage.getItem(key)
  try {
    if (text !== previousText) localStorage.setItem(key, text)
  } catch (error) {
    if (!unsavedTexts.has(key)) console.warn(`There is no room for "${key}": the page keeps it`, error)
    unsavedTexts.set(key, { text, original: previousText })
    return false
  }
  unsavedTexts.delete(key)
  if (text !== previousText) backUp(key, text, previousText)
  return true
}

/**
 * Each successful write also tries again to store the unsaved texts up to this length, in characters. Longer texts
 * would slow down every write.
 */
const maxRetriedTextLength = 10_000

function storeUnsavedTexts(maxLength = Number.POSITIVE_INFINITY): void {
  for (const [key, { text }] of [...unsavedTexts]) {
    if (text.length > maxLength) continue
    const textToStore = readText(key)
    if (textToStore !== null) storeText(key, textToStore)
  }
}

/**
 * Stores a text as it is, and anything else as JSON. Returns false if there isn't enough space. The value then lasts
 * until the page is closed.
 */
export function writeStorage(key: string, value: unknown): boolean {
  if (!key) return false
  const isStored = storeText(key, typeof value === 'string' ? value : JSON.stringify(value))
  if (isStored) storeUnsavedTexts(maxRetriedTextLength)
  return isStored
}

/**
 * Stores a shorter text for a key whose complete text didn't fit into the local storage. Pages that open later get the
 * shorter text. This page continues to use the complete one.
 */
export function writeFallbackText(key: string, text: string): boolean {
  const unsaved = unsavedTexts.get(key)
  const isStored = storeText(key, text)
  if (unsaved) unsavedTexts.set(key, { ...unsaved, original: localStorage.getItem(key) })
  return isStored
}

export function removeStorage(key: string): void {
  unsavedTexts.delete(key)
  const previousText = localStorage.getItem(key)
  if (previousText === null) return
  localStorage.removeItem(key)
  backUp(key, undefined, previousText)
}

/** Returns a random UUID of version 4. */
function randomUuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  // The upper bits of these bytes are the version and the variant of the UUID.
  bytes[6] = (bytes[6] & 0x0f) | 0x40
  bytes[8] = (bytes[8] & 0x3f) | 0x80
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

/**
 * Whether a text can be the value of a header. Every request has the id of the device in a header, so an invalid id
 * would block all requests.
 */
function isValidHeaderValue(text: string): boolean {
  try {
    return new Headers({ id: text }).get('id') === text
  } catch {
    return false
  }
}

/** Returns the id of this device. Creates it on the first call, and stores it forever. */
export function getDeviceId(): string {
  const stored = readStorage('deviceId')
  // Ignores objects: they aren't valid ids, and `String` fails for some of them.
  const storedId = typeof stored === 'object' ? '' : String(stored)
  if (storedId && isValidHeaderValue(storedId)) return storedId
  const id = randomUuid()
  writeStorage('deviceId', id)
  return id
}

/**
 * Returns 32 random hexadecimal digits: those of a UUID, but with the version digit at the 15th place, and the
 * variant digit at the 20th.
 */
export function randomHex32(): string {
  const digits = randomUuid().replaceAll('-', '').split('')
  const moveDigit = (from: number, to: number) => digits.splice(to, 0, ...digits.splice(from, 1))
  moveDigit(12, 14)
  moveDigit(16, 19)
  return digits.join('')
}

export const isPlainRecord = (value: unknown): value is Record<string, unknown> =>
  Object.prototype.toString.call(value) === '[object Object]'

/** Returns an empty record if `record` isn't a record or `keys` isn't a list. */
export function omitKeys(record: unknown, keys: unknown): Record<string, unknown> {
  if (!isPlainRecord(record) || !Array.isArray(keys)) return {}
  const remainingEntries = Object.entries(record).filter(([key]) => !keys.includes(key))
  return Object.fromEntries(remainingEntries)
}
