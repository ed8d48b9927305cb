/*
 * Checks which settings a mode reports as missing or invalid, mostly with variables handed in, so
 * that the outcome doesn't depend on the machine.
 */
import { expect, test } from 'vitest'
import { invalidSettings, settingsOf } from './settings'

test('the modes "dev" and "test" have all settings', () => {
  // Both modes read the `VITE_TEST_` variables. Without a second argument they come from the
  // environment of the test run.
  expect(invalidSettings('dev')).toEqual([])
  expect(settingsOf('test').signConstant).toHaveLength(8)
})

test('the mode "prod" reports missing settings', () => {
  expect(invalidSettings('prod', { VITE_PROD_TL_API: 'https://api.example' })).toContain('VITE_PROD_EVENT_LIST_PATH')
  expect(invalidSettings('prod', { VITE_PROD_TL_API: 'https://api.example' })).not.toContain('VITE_PROD_TL_API')
})

// Key lengths count bytes in UTF-8: eight "ü" make 16, which is valid, and 17 make 34.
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
])('reports an invalid %s without its value, and accepts a valid one', (settingName, validValues, invalidValues) => {
  // The other required settings are missing here and get reported too, so the filter keeps one
  // setting's reports.
  const reportsOf = (value: string) => {
    const name = `VITE_PROD_${settingName}`
    return invalidSettings('prod', { [name]: value }).filter((text) => text.startsWith(name))
  }
  expect(validValues.flatMap(reportsOf)).toEqual([])
  for (const value of invalidValues) expect(reportsOf(value)).toEqual([expect.not.stringContaining(value)])
})
