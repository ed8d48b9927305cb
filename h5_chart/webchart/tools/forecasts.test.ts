import { expect, test } from 'vitest'
import { boxesAt, hasFailed } from './price_forecast'

test.each([
  { when: 'a rise is reached before the bar ends', target: 10.2, hasEnded: false, failed: false },
  { when: 'a rise is not reached yet', target: 10.3, hasEnded: false, failed: undefined },
  { when: 'a rise has been missed', target: 10.3, hasEnded: true, failed: true },
  { when: 'a fall is reached', target: 9.1, hasEnded: true, failed: false },
  { when: 'a fall has been missed', target: 8.9, hasEnded: true, failed: true },
  { when: 'the price was to stay', target: 9.5, hasEnded: true, failed: false },
])('$when', ({ target, hasEnded, failed }) => {
  expect(hasFailed({ h: 10.2, l: 9.1 }, 9.5, target, hasEnded)).toBe(failed)
})

test('the boxes of a forecast stand outside its way and inside the plot', () => {
  const plot = { left: 0, top: 0, right: 300, bottom: 300 }
  const placesOf = (target: { x: number; y: number }) =>
    boxesAt({ x: 50, y: 100 }, target, [80, 150], plot).map(({ x, y }) => [x, y])
  expect(placesOf({ x: 150, y: 60 })).toEqual([
    [20, 112],
    [120, 6],
  ])
  expect(placesOf({ x: 200, y: 160 })).toEqual([
    [20, 46],
    [150, 172],
  ])
  // No farther left than its pointer allows.
  expect(placesOf({ x: 290, y: 160 })[1]).toEqual([170, 172])
})
