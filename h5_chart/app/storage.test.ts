import { beforeEach, expect, test, vi } from 'vitest'
import { getUrlQuery } from '../pageAddress'
import { ensureStorage, getDeviceId, omitKeys, randomHex32, readStorage, writeStorage } from './storage'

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
])('a page whose storage %s goes on, and knows that nothing is kept', (_, get) => {
  const usual = Object.getOwnPropertyDescriptor(window, 'localStorage')!
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  Object.defineProperty(window, 'localStorage', { get, configurable: true })
  ensureStorage()
  expect([writeStorage('a', 1), readStorage('a')]).toEqual([false, ''])
  Object.defineProperty(window, 'localStorage', usual)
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
