import { expect, test } from 'vitest'
import { encodeText } from './share'

test.each([
  ['a & b', 'a%20%26%20b'],
  ['Gold 金 (1)!', 'Gold%20%E9%87%91%20(1)!'],
  // The host has cut this text in the middle of an emoji.
  ['up 📈'.slice(0, 4), 'up%20%EF%BF%BD'],
])('a shared text such as "%s" is percent-encoded, then converted to Base64', (text, encoded) => {
  expect(atob(encodeText(text))).toBe(encoded)
})
