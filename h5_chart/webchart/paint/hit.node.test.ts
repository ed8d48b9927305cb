/*
 * Pins down, with numbers just inside and just outside each tolerance, when a touch counts as a
 * hit on a handle, segment, box, arc, ellipse or polygon, and where lines and rays cross.
 * Coordinates are canvas pixels, so y grows downwards and angles grow clockwise. The first group
 * goes through `isMouseIn`, which returns a boolean and also writes the hit part into
 * `edit_status`, so both are checked. The later tests call the geometric functions directly with
 * plain numbers.
 */
import { describe, expect, it } from 'vitest'
import { objSelAssistMap } from '../state/engine'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { getLineSegIntersection, getPointOfIntersection, isPointInPolygon, isPointInPolygon3 } from './geometry'
import {
  _check_isMouseOnLine,
  isMouseIn,
  isMouseInArc,
  isMouseInEllipse,
  isMouseOnLine,
  webchart_isPointOnArc,
  webchart_isPointOnArcLine,
  webchart_isPointOnEllipseArc,
} from './hit'

const point = (x: number, y: number): Point => ({ x, y })
/**
 * The cast is needed because the object has just the fields that `isMouseIn` reads. Type 9 takes
 * the path for drawings, whose points are handles.
 */
const drawing = (points: Point[], assistSelect: unknown[] = [], type = 9) =>
  ({ name: 'tool', type, points, assistSelect, edit_status: '' }) as unknown as DrawObj

describe('the common hit test', () => {
  const segment = [point(0, 100), point(300, 100)]
  const box = { x: 40, y: 110, width: 20, height: 10 }

  // A handle reaches 25 / 2 = 12.5 px to each side and a segment 25 / 4 = 6.25 px, so 6 px hits
  // and 7 px misses. At x = 105 both handles are in reach, and the first one wins. The box spans
  // 40 to 60 and 110 to 120, edges included.
  it.each([
    ['12.5 px beside a handle', [point(100, 100)], [], [112.5, 100], 0],
    ['12.6 px beside a handle', [point(100, 100)], [], [112.6, 100], null],
    ['between two close handles', [point(100, 100), point(110, 100)], [], [105, 100], 0],
    ['on a handle that covers a segment', [point(0, 0), point(100, 100)], [segment], [100, 100], 1],
    ['6 px from a segment', [], [segment], [150, 106], 'move'],
    ['7 px from a segment', [], [segment], [150, 107], null],
    ['on the edge of a box', [], [segment, box], [60, 120], 'move'],
  ])('finds the part of a drawing that a touch hits: %s', (_case, points, shapes, [x, y], hitPart) => {
    // Handle index 0 is a valid hit but falsy, hence the comparison with null and the use of `??`.
    // A miss must leave `edit_status` untouched.
    const obj = drawing(points, shapes)
    expect(isMouseIn(x, y, obj)).toBe(hitPart !== null)
    expect(obj.edit_status).toBe(hitPart ?? '')
  })

  it('an indicator is hit on the shapes that its painter recorded, not on its points', () => {
    const indicator = drawing([point(150, 100)], [segment], 208)
    expect(isMouseIn(150, 100, indicator)).toBe(false)
    // The map is shared module state, looked up by the object's name "tool". The entry is deleted
    // afterwards so that it can't affect other tests.
    objSelAssistMap.tool = { list: [segment], begin: 0, end: 10 }
    expect(isMouseIn(150, 100, indicator)).toBe(true)
    delete objSelAssistMap.tool
  })
})

it('beyond the end of a segment, the distance of a point is measured to that end', () => {
  // The point (-3, 4) is 5 px from the end (0, 0), exactly half of the line width 10.
  // `_check_isMouseOnLine` allows the full width plus a tolerance, which is 10 by default: 11 <= 1
  // + 10, but 6 > 1 + 4.
  expect(isMouseOnLine(-3, 4, 0, 0, 10, 0, 10)).toBe(true)
  expect(isMouseOnLine(-3, 4.1, 0, 0, 10, 0, 10)).toBe(false)
  expect(isMouseOnLine(0, 0, 0, 0, 0, 0, 10)).toBe(false)
  expect(_check_isMouseOnLine(5, 11, 0, 0, 10, 0, 1)).toBe(true)
  expect(_check_isMouseOnLine(5, 6, 0, 0, 10, 0, 1, 4)).toBe(false)
})

it('points on arcs are found, even if the angle 0 lies within the arc', () => {
  const { PI, SQRT1_2 } = Math
  // This is the upper half of the circle. The end 2π is normalized to 0, so start exceeds end and
  // the range wraps around. A width of 4 allows 2 px to each side; (99, 8) is near enough but its
  // angle is just past 0.
  const isOnArc = (x: number, y: number, width = 4) => webchart_isPointOnArc(x, y, 0, 0, 100, PI, 2 * PI, width)
  expect([isOnArc(0, -102), isOnArc(-100, 0), isOnArc(100, 0)]).toEqual([true, true, true])
  expect([isOnArc(0, -102.1), isOnArc(0, 100), isOnArc(99, 8)]).toEqual([false, false, false])

  const isOnQuarter = (x: number, y: number) => webchart_isPointOnArcLine(x, y, 0, 0, 100, 1.5 * PI, 0)
  expect([isOnQuarter(0, -100), isOnQuarter(100 * SQRT1_2, -100 * SQRT1_2), isOnQuarter(105, 0)]).toEqual([
    true,
    true,
    true,
  ])
  expect([isOnQuarter(-5, -100), isOnQuarter(100, 5)]).toEqual([false, false])

  // The tolerance is 5 / 100 = 0.05 on the squared relative distance: 51 / 50 gives 1.04 and hits,
  // 53 / 50 gives 1.12 and misses. The point (0, -50) is on the ellipse but outside the angles.
  const isOnEllipse = (x: number, y: number) => webchart_isPointOnEllipseArc(point(0, 0), 100, 50, 0, PI, point(x, y))
  expect([isOnEllipse(0, 51), isOnEllipse(0, 53), isOnEllipse(0, -50)]).toEqual([true, false, false])
})

it('a touch on the outline of an arc or ellipse is distinguished from a touch inside', () => {
  const { PI } = Math
  // A quarter of a circle with an end angle above 2π, and the same quarter painted counter-clockwise.
  const quarter = { x: 0, y: 0, r: 100, startAngle: 1.75 * PI, endAngle: 2.25 * PI, angleState: false }
  const reversed = { ...quarter, startAngle: 0.25 * PI, endAngle: -0.25 * PI, angleState: true }
  for (const arc of [quarter, reversed]) {
    expect(isMouseInArc({ xm: 105, ym: 0 }, arc)).toEqual({ isOnLine: true, isInSide: false })
    expect(isMouseInArc({ xm: 50, ym: -40 }, arc)).toEqual({ isOnLine: false, isInSide: true })
    expect(isMouseInArc({ xm: 0, ym: 100 }, arc)).toEqual({ isOnLine: false, isInSide: false })
  }
  // The outline covers squared relative distances within 0.03 of 1: 1.01² = 1.02 is on it, 0.96² =
  // 0.92 is inside. With b = 0, 0 / 0 gives NaN, which fails both comparisons.
  const hitEllipse = (xm: number, ym: number, b = 50) => isMouseInEllipse({ xm, ym }, { x: 0, y: 0, a: 100, b })
  expect([hitEllipse(101, 0), hitEllipse(0, -48), hitEllipse(0, 52)]).toEqual(['online', 'inside', 'outside'])
  expect(hitEllipse(50, 0, 0)).toBe('outside')
})

it('a point inside a polygon is distinguished from a point outside', () => {
  const square = [point(0, 0), point(10, 0), point(10, 10), point(0, 10)]
  expect(isPointInPolygon(5, 5, square)).toBe(1)
  expect(isPointInPolygon(15, 5, square)).toBe(0)
  // The edges are passed out of order, so the result must not depend on their sequence.
  const edges = [2, 0, 3, 1].map((i) => ({ ...square[i], x1: square[(i + 1) % 4].x, y1: square[(i + 1) % 4].y }))
  expect([5, 15].map((x) => isPointInPolygon3(point(x, 5), edges))).toEqual([true, false])
  expect(isPointInPolygon(5, 0, [point(0, 0), point(10, 0)])).toBe(0)
})

it('two segments cross only if the crossing lies on both of them', () => {
  expect(getLineSegIntersection(point(0, 0), point(10, 10), point(0, 10), point(10, 0))).toEqual(point(5, 5))
  expect(getLineSegIntersection(point(0, 0), point(4, 4), point(0, 10), point(10, 0))).toBeNull()
  expect(getLineSegIntersection(point(0, 0), point(10, 0), point(0, 5), point(10, 5))).toBeNull()
})

describe('rays that cross the border of the plot area', () => {
  // The plot area is what the axes leave: 240 - 40 = 200 px wide and 124 - 24 = 100 px high.
  // Border lines count beyond its corners too, which is why (200, -50) and (260, 0) are valid
  // results.
  const panel = {
    width: 240,
    height: 124,
    x_axis: { visibility: true, height: 24 },
    y_axis: { visibility: true, width: 40 },
  } as _PanelParam

  it.each([
    ['that leads up', point(50, 50), point(50, 20), 0, point(50, 0)],
    ['that leads to the right', point(50, 50), point(60, 50), 0, point(200, 50)],
    ['that leaves the area at the top', point(100, 50), point(110, 40), 0, point(150, 0)],
    ['that starts on the border and leads into the area', point(0, 50), point(10, 45), 0, point(100, 0)],
    ['whose farthest crossing is requested', point(100, 50), point(110, 40), 2, point(200, -50)],
    ['that starts outside and crosses the area', point(-10, 60), point(0, 50), 0, point(200, -150)],
    ['that starts outside and leads away from the area (nowhere)', point(210, 110), point(220, 120), 0, undefined],
    ['that starts outside and misses the area', point(210, 50), point(220, 40), 0, point(260, 0)],
    ['between two points in the same pixel', point(10.2, 10), point(10.4, 10), 0, point(10.4, 10)],
  ])(
    'getPointOfIntersection finds where a ray %s crosses a border line of the plot area',
    (_case, start, end, type, borderPoint) => {
      expect(getPointOfIntersection(start, end, panel, type)).toEqual(borderPoint)
    },
  )
})
