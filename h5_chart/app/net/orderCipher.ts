/** Encrypts orders. The trading service must use the same algorithm and the same key (see `settings.ts`). */
import { cbc } from '@noble/ciphers/aes.js'
import { utf8ToBytes } from '@noble/hashes/utils.js'
import { pageSettings } from '../../env'

/** Returns an order as encrypted JSON in Base64. */
export function encryptOrderPayload(order: unknown): string {
  const text = typeof order === 'string' ? order : JSON.stringify(order)
  const cipher = cbc(utf8ToBytes(pageSettings.orderKey), utf8ToBytes(pageSettings.orderIv))
  return btoa(String.fromCharCode(...cipher.encrypt(utf8ToBytes(text))))
}
