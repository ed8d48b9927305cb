/*
 * Pins down the pixel geometry of three annotation tools by calling their layout helpers directly
 * with plain numbers, without a canvas or panel. Expected values are exact coordinates, so a
 * changed size or rounding in a helper fails here.
 */
import { expect, test } from 'vitest'
import { createTail } from '../paint/textBubble'
import { drawPriceNoteStartPoint, segmentsAroundComment } from './annotation_price_note'
import { stemAtBar } from './annotation_signpost'

// The box spans x 60 to 140 and y 50 to 90. The base is 12 px wide mid-side, or cuts 8 px off both
// sides of a corner, and its ends run clockwise.
test.each([
  ['above', 105, 20, [94, 50], [106, 50]],
  ['above and to the right of', 190, 20, [132, 50], [140, 58]],
  ['to the right of', 190, 70, [140, 64], [140, 76]],
  ['below and to the right of', 190, 130, [140, 82], [132, 90]],
  ['below', 95, 130, [106, 90], [94, 90]],
  ['below and to the left of', 10, 130, [68, 90], [60, 82]],
  ['to the left of', 10, 70, [60, 78], [60, 62]],
  ['above and to the left of', 10, 20, [60, 58], [68, 50]],
])('the tail of a callout leads from its box to a tip %s the box', (_name, x, y, baseStart, baseEnd) => {
  const tail = createTail({ x, y }, { x: 60, y: 50, width: 80, height: 40 })
  expect(tail?.path.map((point) => [point.x, point.y])).toEqual([baseStart, [x, y], baseEnd])
})

test('a callout whose box covers its tip has no tail', () => {
  expect(createTail({ x: 110, y: 60 }, { x: 60, y: 50, width: 80, height: 40 })).toBeUndefined()
})

// The box is centred across the line's main direction: pointing left, x is 20 - 40 = -20 and y is
// 90 - 10 = 80.
test.each([
  ['to the right', 200, 90, 200, 80],
  ['to the left', 20, 90, -20, 80],
  ['up', 110, 20, 90, 0],
  ['down', 110, 180, 90, 180],
])(
  'if the line of a price note points %s, the box with the price begins at the end of the line',
  (_name, endX, endY, x, y) => {
    const box = drawPriceNoteStartPoint({ x: 100, y: 100 }, { x: endX, y: endY }, 40, 20)
    expect(box).toEqual({ x, y, width: 40, height: 20 })
  },
)

test.each([
  ['in the middle', 40, 0.5, [0, 30, 70, 100]],
  ['at the left end', 40, 0, [40, 100]],
  ['at the right end', 40, 1, [0, 60]],
  ['as long as the line', 100, 0.5, []],
])("the line of a price note isn't painted behind a comment that is %s", (_name, width, fraction, ends) => {
  const segments = segmentsAroundComment({ x: 0, y: 0 }, { x: 100, y: 0 }, width, fraction)
  // Flattening also exposes empty segments, which would add extra ends.
  expect(segments.flat().map(({ x }) => x)).toEqual(ends)
})

/** In these cases, the bar extends from y 100 to y 140, and the box is 30 px high. */
test.each([
  ['far above the bar', 20, { startY: 100, endY: 50, boxTop: 20 }],
  ['just above the bar', 80, { startY: 100, endY: 100, boxTop: 70 }],
  ['on the bar', 120, { startY: 100, endY: 100, boxTop: 70 }],
  ['just below the bar', 150, { startY: 140, endY: 140, boxTop: 140 }],
  ['far below the bar', 200, { startY: 140, endY: 170, boxTop: 170 }],
])("the box of a signpost that was placed %s doesn't cover the bar", (_name, y, stem) => {
  // `y` is the box edge away from the bar: 200 gives a box from 170 to 200.
  expect(stemAtBar(y, 30, 100, 140)).toEqual(stem)
})
