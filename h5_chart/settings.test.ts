import { expect, test } from 'vitest'
import { settingsOf, unfitSettings } from './settings'

test('the stand-in back-end serves "dev" and "test"; "prod" says what it lacks', () => {
  expect(unfitSettings('dev')).toEqual([])
  expect(settingsOf('test').signConstant).toHaveLength(8)
  expect(unfitSettings('prod', { VITE_PROD_TL_API: 'https://api.example' })).toContain('VITE_PROD_EVENT_LIST_PATH')
  expect(unfitSettings('prod', { VITE_PROD_TL_API: 'https://api.example' })).not.toContain('VITE_PROD_TL_API')
})

test.each([
  [
    'QUOTE_WS',
    ['wss://push.example/quov_push', 'WS://push.example'],
    ['push.example/quov_push', 'https://push.example'],
  ],
  [
    'TICK_WS',
    ['wss://push.example', 'ws://push.example/ticks'],
    ['push.example', 'wss://push.example/', 'wss://push.example/tick'],
  ],
  ['SIGN_DIGEST', ['md5', 'MD5', 'sha1', 'sha256'], ['SHA256', 'sha-1', 'sha512']],
  ['ORDER_KEY', ['k'.repeat(16), 'k'.repeat(24), 'k'.repeat(32), 'ü'.repeat(8)], ['k'.repeat(31), 'ü'.repeat(17)]],
  ['ORDER_IV', ['i'.repeat(16)], ['i'.repeat(15), `${'i'.repeat(16)}\n`]],
])('a wrong %s is named with its form and without its value, and none that works', (ending, right, wrong) => {
  const named = (value: string) => {
    const name = `VITE_PROD_${ending}`
    return unfitSettings('prod', { [name]: value }).filter((text) => text.startsWith(name))
  }
  expect(right.flatMap(named)).toEqual([])
  for (const value of wrong) expect(named(value)).toEqual([expect.not.stringContaining(value)])
})
