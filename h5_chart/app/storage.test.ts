import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { getUrlQuery } from '../pageAddress'
import {
  ensureStorage,
  getDeviceId,
  omitKeys,
  randomHex32,
  readStorage,
  removeStorage,
  writePart,
  writeStorage,
} from './storage'

beforeEach(() => localStorage.clear())

test('what is stored comes back as it was written', () => {
  expect(readStorage('nothing')).toBe('')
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
  writeStorage('', 'x')
  expect([readStorage(''), localStorage.getItem('')]).toEqual([undefined, null])
})

test.each([
  ['throws', () => expect.fail('forbidden')],
  ['is missing', () => null],
  ['can’t be read', () => ({ getItem: () => expect.fail('forbidden') })],
])('a page whose storage %s keeps everything itself', (_, get) => {
  const usual = Object.getOwnPropertyDescriptor(window, 'localStorage')!
  onTestFinished(() => void Object.defineProperty(window, 'localStorage', usual))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  Object.defineProperty(window, 'localStorage', { get, configurable: true })
  ensureStorage()
  expect([writeStorage('a', 1), readStorage('a')]).toEqual([false, 1])
  removeStorage('a')
  expect(readStorage('a')).toBe('')
})

test('what finds no room is read as it was written, and stored as soon as there is some', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const before = { new: '', list: [1], record: { a: 1, b: 1 }, left: 1, emptied: 1, removed: 1, parted: 'a' }
  const written = { new: 1, list: [2], record: { a: 2, b: 1 }, left: 2, emptied: 2, removed: 2, parted: 'a whole' }
  const read = () => Object.fromEntries(Object.keys(written).map((key) => [key, readStorage(key)]))
  const { new: _, ...stored } = before
  for (const [key, value] of Object.entries(stored)) writeStorage(key, value)
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  for (const [key, value] of Object.entries(written)) expect(writeStorage(key, value)).toBe(false)
  expect(writePart('parted', 'a part')).toBe(false)
  expect(read()).toEqual(written)
  full.mockRestore()
  expect(writePart('parted', 'a part')).toBe(true)
  expect([localStorage.parted, readStorage('parted')]).toEqual(['a part', 'a whole'])

  // Another page of the app writes later than this one, which then takes some of it back.
  localStorage.setItem('list', '[3]')
  localStorage.setItem('record', '{"a":1,"b":3}')
  localStorage.removeItem('emptied')
  removeStorage('removed')
  writeStorage('left', 1)
  const last = { new: 1, list: [3], record: { a: 2, b: 3 }, left: 1, emptied: '', removed: '', parted: 'a whole' }
  expect(read()).toEqual(last)
  const { emptied, removed, ...kept } = last
  const texts = Object.entries(kept).map(([key, value]) => [
    key,
    typeof value === 'string' ? value : JSON.stringify(value),
  ])
  expect({ ...localStorage }).toEqual({ ...Object.fromEntries(texts), lastChange: expect.any(String) })
})

test('a long text without room is tried again when the page is left, and holds up no other one', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  ensureStorage()
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  const long = 'x'.repeat(1_000_000)
  writeStorage('long', long)
  full.mockRestore()
  const tried = vi.spyOn(Storage.prototype, 'setItem')
  writeStorage('short', 1)
  expect(tried.mock.calls.map(([key]) => key)).not.toContain('long')
  dispatchEvent(new Event('pagehide'))
  expect(localStorage.long).toBe(long)
})

test('ids: a device keeps its own, file names are always new', () => {
  writeStorage('deviceId', '')
  const id = getDeviceId()
  expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/)
  for (const [stored, isKept] of [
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
    expect(used === stored, stored).toBe(isKept)
    expect(getDeviceId()).toBe(used)
  }
  expect(randomHex32()).toMatch(/^[0-9a-f]{14}4[0-9a-f]{4}[89ab][0-9a-f]{12}$/)
})

test('the page address: empty values are null, and a text that can not be decoded stays', () => {
  expect(getUrlQuery('http://host/?a=1&b&c=&d=x%20y&e=p=q&f=%E0%A4%A')).toEqual({
    a: '1',
    b: null,
    c: null,
    d: 'x y',
    e: 'p',
    f: '%E0%A4%A',
  })
  expect(omitKeys({ a: 1, b: 2 }, ['b'])).toEqual({ a: 1 })
  expect([omitKeys([1], ['0']), omitKeys({ a: 1 }, 'a')]).toEqual([{}, {}])
})
