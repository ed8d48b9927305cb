/*
 * Checks the storage helpers against the page's `localStorage`, and makes it fail by replacing the
 * window property or by a `setItem` that throws. Texts that couldn't be stored stay in a map
 * inside the module, which `localStorage.clear()` doesn't empty. The tests therefore look at both
 * sides: what the page reads, and what is really stored.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { getUrlQuery } from '../pageAddress'
import {
  ensureStorage,
  getDeviceId,
  omitKeys,
  randomHex32,
  readStorage,
  removeStorage,
  writeFallbackText,
  writeStorage,
} from './storage'

beforeEach(() => localStorage.clear())

test('readStorage returns the written value, or the parsed value if a JSON text was written', () => {
  expect(readStorage('nothing')).toBe('')
  // Strings are stored without quotes, so the text `123` comes back as a number, while `abc` isn't
  // JSON and stays a string.
  for (const [written, read] of [
    ['123', 123],
    ['abc', 'abc'],
    [
      [1, 2],
      [1, 2],
    ],
    [true, true],
  ]) {
    writeStorage('key', written)
    expect(readStorage('key')).toEqual(read)
  }
  // An empty key is refused. Reading it gives undefined, unlike the "" of a key without a value.
  writeStorage('', 'x')
  expect([readStorage(''), localStorage.getItem('')]).toEqual([undefined, null])
})

test.each([
  ['throws', () => expect.fail('forbidden')],
  ['is missing', () => null],
  ['can’t be read', () => ({ getItem: () => expect.fail('forbidden') })],
])('if the local storage %s, the page keeps all values in memory', (_, get) => {
  const originalProperty = Object.getOwnPropertyDescriptor(window, 'localStorage')!
  // Registered before the property is replaced, so that it is restored even if the test fails.
  onTestFinished(() => void Object.defineProperty(window, 'localStorage', originalProperty))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  Object.defineProperty(window, 'localStorage', { get, configurable: true })
  ensureStorage()
  expect([writeStorage('a', 1), readStorage('a')]).toEqual([false, 1])
  removeStorage('a')
  expect(readStorage('a')).toBe('')
})

test('a value that doesn’t fit into the local storage can still be read, and is stored when there is enough space', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const oldValues = { new: '', list: [1], record: { a: 1, b: 1 }, left: 1, emptied: 1, removed: 1, parted: 'a' }
  const newValues = { new: 1, list: [2], record: { a: 2, b: 1 }, left: 2, emptied: 2, removed: 2, parted: 'a whole' }
  const readAll = () => Object.fromEntries(Object.keys(newValues).map((key) => [key, readStorage(key)]))
  const { new: _, ...stored } = oldValues
  for (const [key, value] of Object.entries(stored)) writeStorage(key, value)
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  for (const [key, value] of Object.entries(newValues)) expect(writeStorage(key, value)).toBe(false)
  expect(writeFallbackText('parted', 'a part')).toBe(false)
  expect(readAll()).toEqual(newValues)
  setItem.mockRestore()
  // The short text is now stored and becomes the `original` of the complete one, which this page
  // still reads.
  expect(writeFallbackText('parted', 'a part')).toBe(true)
  expect([localStorage.parted, readStorage('parted')]).toEqual(['a part', 'a whole'])

  // Another page of the app writes some keys, then this page removes or restores others.
  localStorage.setItem('list', '[3]')
  // This page has changed `a` from 1 to 2, and the other page changes `b` from 1 to 3, so the
  // merge is `{"a":2,"b":3}`. Lists aren't merged: the later `[3]` wins.
  localStorage.setItem('record', '{"a":1,"b":3}')
  localStorage.removeItem('emptied')
  removeStorage('removed')
  // The stored text is already `1`, so `left` isn't written again. But its unsaved 2 is dropped,
  // and the success makes the page store the other unsaved texts.
  writeStorage('left', 1)
  const expected = { new: 1, list: [3], record: { a: 2, b: 3 }, left: 1, emptied: '', removed: '', parted: 'a whole' }
  expect(readAll()).toEqual(expected)
  const { emptied, removed, ...storedValues } = expected
  const texts = Object.entries(storedValues).map(([key, value]) => [
    key,
    typeof value === 'string' ? value : JSON.stringify(value),
  ])
  expect({ ...localStorage }).toEqual({ ...Object.fromEntries(texts), lastChange: expect.any(String) })
})

test('a long text that doesn’t fit into the local storage isn’t written again until the page closes', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  ensureStorage()
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  // Longer than `maxRetriedTextLength`, so the write of `short` skips it. `pagehide` retries
  // without a limit.
  const longText = 'x'.repeat(1_000_000)
  writeStorage('long', longText)
  setItem.mockRestore()
  const writes = vi.spyOn(Storage.prototype, 'setItem')
  writeStorage('short', 1)
  expect(writes.mock.calls.map(([key]) => key)).not.toContain('long')
  dispatchEvent(new Event('pagehide'))
  expect(localStorage.long).toBe(longText)
})

test('getDeviceId keeps a stored id that can be sent in a header', () => {
  writeStorage('deviceId', '')
  const id = getDeviceId()
  expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/)
  // `12345` is parsed as a number and turned back into the same text. `Headers` strips the line
  // break of the fourth id, and throws for characters above U+00FF, as in the fifth. `null` and
  // the record both have the type "object", and `String` would throw for this record.
  for (const [stored, isValid] of [
    [id, true],
    ['12345', true],
    ['Pixel 7 (5)', true],
    ['näh\n', false],
    ['我的手机', false],
    ['null', false],
    ['{"toString":1}', false],
  ] as const) {
    writeStorage('deviceId', stored)
    const used = getDeviceId()
    expect(used === stored, stored).toBe(isValid)
    expect(getDeviceId()).toBe(used)
  }
})

test('randomHex32 returns 32 hexadecimal digits', () => {
  // In a UUID without hyphens, the version digit has index 12 and the variant digit index 16. They
  // move to 14 and 19.
  expect(randomHex32()).toMatch(/^[0-9a-f]{14}4[0-9a-f]{4}[89ab][0-9a-f]{12}$/)
})

test('URL parameters are decoded, empty ones are null, and invalid ones stay as they are', () => {
  expect(getUrlQuery('http://host/?a=1&b&c=&d=x%20y&e=p=q&f=%E0%A4%A')).toEqual({
    a: '1',
    b: null,
    c: null,
    d: 'x y',
    e: 'p',
    f: '%E0%A4%A',
  })
})

test('omitKeys returns a copy of a record without the given keys', () => {
  expect(omitKeys({ a: 1, b: 2 }, ['b'])).toEqual({ a: 1 })
  // A list isn't a plain record, and the text `a` isn't a list of keys.
  expect([omitKeys([1], ['0']), omitKeys({ a: 1 }, 'a')]).toEqual([{}, {}])
})
