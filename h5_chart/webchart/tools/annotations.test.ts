import { expect, test } from 'vitest'
import { pointerTo } from '../paint/textBubble'
import { drawPriceNoteStartPoint, lineAround } from './annotation_price_note'
import { postAtBar } from './annotation_signpost'

test.each([
  ['above', 105, 20, [94, 50], [106, 50]],
  ['above to the right', 190, 20, [132, 50], [140, 58]],
  ['to the right', 190, 70, [140, 64], [140, 76]],
  ['below to the right', 190, 130, [140, 82], [132, 90]],
  ['below', 95, 130, [106, 90], [94, 90]],
  ['below to the left', 10, 130, [68, 90], [60, 82]],
  ['to the left', 10, 70, [60, 78], [60, 62]],
  ['above to the left', 10, 20, [60, 58], [68, 50]],
])('a callout points %s', (_name, x, y, from, to) => {
  const pointer = pointerTo({ x, y }, { x: 60, y: 50, width: 80, height: 40 })
  expect(pointer?.path.map((point) => [point.x, point.y])).toEqual([from, [x, y], to])
})

test('a callout over its own tip has no pointer', () => {
  expect(pointerTo({ x: 110, y: 60 }, { x: 60, y: 50, width: 80, height: 40 })).toBeUndefined()
})

test.each([
  ['to the right', 200, 90, 200, 80],
  ['to the left', 20, 90, -20, 80],
  ['above', 110, 20, 90, 0],
  ['below', 110, 180, 90, 180],
])('the price of a note that goes %s stands beyond its line', (_name, atX, atY, x, y) => {
  const box = drawPriceNoteStartPoint({ x: 100, y: 100 }, { x: atX, y: atY }, 40, 20)
  expect(box).toEqual({ x, y, width: 40, height: 20 })
})

test.each([
  ['in the middle', 40, 0.5, [0, 30, 70, 100]],
  ['at the left', 40, 0, [40, 100]],
  ['at the right', 40, 1, [0, 60]],
  ['longer than the line', 100, 0.5, []],
])('a line makes room for a comment %s', (_name, width, share, ends) => {
  const line = lineAround({ x: 0, y: 0 }, { x: 100, y: 0 }, width, share)
  expect(line.flat().map(({ x }) => x)).toEqual(ends)
})

/** The bar reaches from 100 down to 140, the box is 30 high. */
test.each([
  ['far over the bar', 20, { start: 100, end: 50, top: 20 }],
  ['just over it', 80, { start: 100, end: 100, top: 70 }],
  ['on it', 120, { start: 100, end: 100, top: 70 }],
  ['just under it', 150, { start: 140, end: 140, top: 140 }],
  ['far under it', 200, { start: 140, end: 170, top: 170 }],
])('a signpost that is put %s', (_name, y, post) => {
  expect(postAtBar(y, 30, 100, 140)).toEqual(post)
})
