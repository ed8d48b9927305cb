/*
 * Checks the catalogue against the picture files on disk and against keys that drawings already
 * store. One catalogue is built at import and only read, so the tests can run in any order.
 */
import { expect, test } from 'vitest'
import { wbchart_tools_icon_model_option } from './iconCatalog'

const { emotes, stickers, icons } = wbchart_tools_icon_model_option()
const itemsOf = (group: typeof emotes) => Object.values(group.types).flatMap(({ list }) => list)

test('the catalogue contains each picture file once', () => {
  expect([emotes, stickers, icons].map((group) => itemsOf(group).length)).toEqual([438, 50, 77])
  const keys = [emotes, stickers, icons].flatMap(itemsOf).map(({ key }) => key)
  expect(new Set(keys).size).toBe(keys.length)

  const drawn = [
    ...itemsOf(emotes).map(({ svg }) => svg),
    ...itemsOf(stickers).flatMap((item) => [item.src, item.longImg]),
  ]
  // Still stickers have no `longImg`, hence the filter. Sets are compared because files may
  // repeat: two flags share `flag_es`.
  const named = [...drawn, ...Object.values(stickers.types).map(({ svg }) => svg)].filter(Boolean)
  const files = Object.keys(import.meta.glob('../chartEmoji/*.svg')).map((path) => path.replace('..', 'webchart'))
  expect(new Set(named)).toEqual(new Set(files))
})

// These keys look wrong but must keep matching: a doubled category, a non-ASCII "ɑ", an empty own
// key that leaves a trailing underscore.
test.each([
  'emotes_smiling_face_portrait_smiling_face_portrait_heihei',
  'emotes_activity_男子摔跤',
  'emotes_flag_qiwulɑgui',
  'stickers_three_english_stickers_three_english_angry',
  'stickers_tobrin_stickers_column_tobrin_bye',
  'icons_symbol_and_flag_',
])('a stored drawing with %s finds its picture', (stored) => {
  expect([emotes, stickers, icons].flatMap(itemsOf).filter(({ key }) => key === stored)).toHaveLength(1)
})
