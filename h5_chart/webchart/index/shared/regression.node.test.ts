/*
 * Checks the regression helpers with small groups of points whose lines can be worked out by hand.
 * `pointsAt` places the given prices at x = 0, 1, 2 and so on.
 */
import { expect, test } from 'vitest'
import {
  webchart_checkDistances,
  webchart_findIntersection,
  webchart_getLinearRegression,
  webchart_includePricePointsGroup,
  webchart_linearRegression,
  webchart_pointToLineDistance,
  webchart_samePricePointsGroup,
} from './regression'

const pointsAt = (...prices: number[]) => prices.map((value, x) => ({ x, value }))

test('computes the points, distances and intersections of regression lines', () => {
  const rising = pointsAt(1, 3, 5)
  expect(webchart_linearRegression(rising)).toEqual({ slope: 2, intercept: 1, mathSlope: -2 })
  // A single point has no spread in x, so the slope is 0 / 0.
  expect(webchart_linearRegression([{ x: 2, value: 1 }]).slope).toBeNaN()
  const line = webchart_getLinearRegression(rising)
  expect([line.x(4), line.y(4)]).toEqual([
    { x: 4, y: 9 },
    { x: 1.5, y: 4 },
  ])
  expect(webchart_findIntersection(rising, pointsAt(7, 6))).toEqual({ x: 2, y: 5 })
  expect(webchart_findIntersection(rising, pointsAt(2, 4))).toBeNull()
  // The line has the price 1 at x = 0, so the difference is -5 and the shortest distance 5 / √5 =
  // √5.
  const below = { x: 0, value: -4 }
  expect([
    webchart_pointToLineDistance(below, 2, 1),
    webchart_pointToLineDistance(below, 2, 1, {}),
    webchart_pointToLineDistance(below, 2, 1, {}, false),
  ]).toEqual([Math.sqrt(5), 5, -5])
})

// For 0, 20, 2 the middle point is about 8.96 from the line: more than 5% of the price difference
// 2, but less than 15. Equal prices allow a distance of 0, and the comparison is strict.
test.each([
  ['all points near the line', pointsAt(0, 10.2, 20), undefined, true],
  ['a point far from the line', pointsAt(0, 20, 2), undefined, false],
  ['a point within the threshold', pointsAt(0, 20, 2), 15, true],
  ['a horizontal line, which allows no distance', pointsAt(5, 5, 5), undefined, false],
  ['no points', [], undefined, true],
])('decides whether points are near their regression line: %s', (_name, points, threshold, expected) => {
  expect(webchart_checkDistances(points, undefined, threshold)).toBe(expected)
})

test('groups of points are compared by their prices: they can be equal, or one can contain the other', () => {
  expect(webchart_samePricePointsGroup([{ x: 0, yPrice: 2, value: 3 }], pointsAt(2, 9))).toBe(true)
  // A `yPrice` of 0 is a set price, so `value` isn't used in its place.
  expect(webchart_samePricePointsGroup([{ x: 0, yPrice: 0, value: 3 }], pointsAt(3))).toBe(false)
  const relations = [
    [pointsAt(1.2, 1.3, 1.4), pointsAt(1.3, 1.4)],
    [pointsAt(1.3), pointsAt(1.2, 1.3)],
    [pointsAt(1.2), pointsAt(1.3)],
  ].map(([a, b]) => webchart_includePricePointsGroup(a, b))
  expect(relations).toEqual([1, 2, 0])
})
