/** Signs requests. The services must use the same algorithm and the same constant (see `settings.ts`). */
import { md5, sha1 } from '@noble/hashes/legacy.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { pageSettings } from '../../env'
import type { RequestSession } from './session'

const digests = { md5, sha1, sha256 }
const clientVersion = '1.0.0'

/** Returns eight random digits. */
export const randomDigits = (): string => Math.random().toFixed(8).slice(2)

const signDigest = (text: string): string => bytesToHex(digests[pageSettings.signDigest](utf8ToBytes(text)))

/**
 * Returns the headers that identify the user and the device, with a signature. The signature includes the time and
 * random digits, so that it is different for each request.
 */
export function sessionHeaders(session: RequestSession, now = Date.now(), nonce = randomDigits()) {
  const headers: Record<string, string> = {
    'Device-Id': session.deviceId,
    'Client-Version': clientVersion,
    'Client-Type': session.clientType,
    'Product-Id': String(session.productId),
    Timestamp: String(now),
    Nonce: nonce,
    Token: session.token,
    Lang: session.serverLang,
    Sign: signDigest(session.clientType + clientVersion + now + session.deviceId + nonce + pageSettings.signConstant),
  }
  if (session.review) headers.Review = session.review
  if (session.gray) headers.Gray = session.gray
  if (session.isLogin) {
    headers.Uid = String(session.uid)
    headers['Acct-Id'] = String(session.acctId)
    headers['Bind-Id'] = String(session.bindId)
    headers['ORV-Token'] = session.orvToken
  }
  return headers
}
