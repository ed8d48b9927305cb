/*
 * Turns an encrypted order back into an object, using the key and IV from the page settings.
 */
import { cbc } from '@noble/ciphers/aes.js'
import { utf8ToBytes } from '@noble/hashes/utils.js'
import { pageSettings } from '../../env'

/** Decrypts an order, as the trading service does. */
export function readOrder(encryptedOrder: string) {
  const cipher = cbc(utf8ToBytes(pageSettings.orderKey), utf8ToBytes(pageSettings.orderIv))
  // `atob` returns one character per byte, so the character codes are the encrypted bytes.
  const bytes = Uint8Array.from(atob(encryptedOrder), (character) => character.charCodeAt(0))
  return JSON.parse(new TextDecoder().decode(cipher.decrypt(bytes)))
}
