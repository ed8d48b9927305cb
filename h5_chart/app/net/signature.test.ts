/*
 * Checks the headers and the order encryption with fixed inputs. `sessionHeaders` normally takes
 * the clock and random digits, so the first test passes its own time and nonce to get a signature
 * that can be compared exactly. It also writes to the shared `pageSettings`, and the later tests
 * don't depend on `Sign`.
 */
import { expect, test } from 'vitest'
import { pageSettings } from '../../env'
import { settingsOf } from '../../settings'
import { readOrder } from '../testing/readOrder'
import { encryptOrderPayload } from './orderCipher'
import type { RequestSession } from './session'
import { sessionHeaders } from './signature'

const guest: RequestSession = {
  deviceId: '00000000-0000-4000-8000-000000000000',
  clientType: 'H5',
  productId: 22,
  token: '',
  serverLang: 'en_US',
  isLogin: false,
  uid: '',
  acctId: '',
  bindId: '',
  orvToken: '',
}

test('requests are signed with the algorithm of the settings', () => {
  const headersOf = (digest: string) => {
    // `signDigest` looks up the algorithm at each call, so a change of the setting applies to the
    // next signature.
    Object.assign(pageSettings, { signDigest: settingsOf('prod', { VITE_PROD_SIGN_DIGEST: digest }).signDigest })
    return sessionHeaders(guest, 1_700_000_000_000, '12345678')
  }
  expect(headersOf('sha256').Sign).toBe('2b60d5ea969603ade7f9558b86737e7ddc8efc912bca57a1f31c595d7154352e')
  expect(headersOf('sha1').Sign).toBe('a40d6e990df022bf738cdcae183459ea1f0a46f6')
  expect(headersOf('md5').Sign).toBe('2e4b6e3d59b92d4215415467b29a44ea')
})

test('requests contain user and account only after sign-in', () => {
  const headers = sessionHeaders(guest)
  // A guest's ids are empty strings. The headers must be absent, not empty.
  expect(headers).not.toHaveProperty('Uid')
  expect(headers).not.toHaveProperty('Review')
  const user = { ...guest, isLogin: true, uid: 7, acctId: 880001, bindId: 1, orvToken: 'secret', review: '1' }
  expect(sessionHeaders(user)).toMatchObject({ Uid: '7', 'Acct-Id': '880001', 'ORV-Token': 'secret', Review: '1' })
})

test('an encrypted order can be decrypted with the same key', () => {
  const order = { symbolId: '5625', comment: 'größer → 2' }
  expect(readOrder(encryptOrderPayload(order))).toEqual(order)
})
