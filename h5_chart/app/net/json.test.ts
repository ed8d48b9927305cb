/*
 * Checks which symbol ids `parseJson` turns into strings, and which values it leaves alone.
 */
import { expect, test } from 'vitest'
import { parseJson } from './json'

// The long id exceeds 2^53, above which numbers can't hold every integer. In the last row, the
// escaped quotes prevent a match.
test.each([
  ['{"symbolId":562512062912135168,"id":7}', { symbolId: '562512062912135168', id: 7 }],
  ['[{"a":{"symbolId" : 5625 }},{"symbolId":"5625"}]', [{ a: { symbolId: '5625' } }, { symbolId: '5625' }]],
  ['{"data":{"stockIds":[562512062912135168, 7]}}', { data: { stockIds: ['562512062912135168', '7'] } }],
  // Values that stay as they are: invalid ids, and a string that contains JSON.
  ['{"symbolId":null}', { symbolId: null }],
  ['{"symbolId":0}', { symbolId: 0 }],
  ['{"symbolId":5.5}', { symbolId: 5.5 }],
  ['{"text":"{\\"symbolId\\":7}"}', { text: '{"symbolId":7}' }],
])('parseJson returns valid symbol ids as strings, even if they are numbers in the text %s', (text, expected) => {
  expect(parseJson(text)).toEqual(expected)
})
