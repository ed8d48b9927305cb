/** How requests are signed, as agreed with the services; see the settings. */
import { md5, sha1 } from '@noble/hashes/legacy.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { pageSettings } from '../../env'
import type { RequestSession } from './session'

const digests = { md5, sha1, sha256 }
const clientVersion = '1.0.0'

/** Up to eight decimal digits of a random fraction. */
export const randomDigits = (): string => Math.random().toFixed(8).slice(2)

const signDigest = (text: string): string => bytesToHex(digests[pageSettings.signDigest](utf8ToBytes(text)))

/** The headers that tell the services who asks, with a signature over the ones that never repeat. */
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
