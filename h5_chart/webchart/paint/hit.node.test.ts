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

const at = (x: number, y: number): Point => ({ x, y })
const drawing = (points: Point[], assistSelect: unknown[] = [], type = 9) =>
  ({ name: 'tool', type, points, assistSelect, edit_status: '' }) as unknown as DrawObj

describe('the common hit test', () => {
  const segment = [at(0, 100), at(300, 100)]
  const box = { x: 40, y: 110, width: 20, height: 10 }

  it.each([
    ['12.5 px beside an anchor', [at(100, 100)], [], [112.5, 100], 0],
    ['12.6 px beside an anchor', [at(100, 100)], [], [112.6, 100], null],
    ['between two close anchors', [at(100, 100), at(110, 100)], [], [105, 100], 0],
    ['on an anchor above the body', [at(0, 0), at(100, 100)], [segment], [100, 100], 1],
    ['6 px from a segment', [], [segment], [150, 106], 'move'],
    ['7 px from a segment', [], [segment], [150, 107], null],
    ['on the edge of a box', [], [segment, box], [60, 120], 'move'],
  ])('%s', (_case, points, shapes, [x, y], edited) => {
    const obj = drawing(points, shapes)
    expect(isMouseIn(x, y, obj)).toBe(edited !== null)
    expect(obj.edit_status).toBe(edited ?? '')
  })

  it('takes an indicator’s shapes from its last paint, and never its points', () => {
    const indicator = drawing([at(150, 100)], [segment], 208)
    expect(isMouseIn(150, 100, indicator)).toBe(false)
    objSelAssistMap.tool = { list: [segment], begin: 0, end: 10 }
    expect(isMouseIn(150, 100, indicator)).toBe(true)
    delete objSelAssistMap.tool
  })
})

it('measures the distance to the nearest end beyond a segment', () => {
  expect(isMouseOnLine(-3, 4, 0, 0, 10, 0, 10)).toBe(true)
  expect(isMouseOnLine(-3, 4.1, 0, 0, 10, 0, 10)).toBe(false)
  expect(isMouseOnLine(0, 0, 0, 0, 0, 0, 10)).toBe(false)
  expect(_check_isMouseOnLine(5, 11, 0, 0, 10, 0, 1)).toBe(true)
  expect(_check_isMouseOnLine(5, 6, 0, 0, 10, 0, 1, 4)).toBe(false)
})

it('finds points on arcs, also where they wrap through 0', () => {
  const { PI, SQRT1_2 } = Math
  const onArc = (x: number, y: number, width = 4) => webchart_isPointOnArc(x, y, 0, 0, 100, PI, 2 * PI, width)
  expect([onArc(0, -102), onArc(-100, 0), onArc(100, 0)]).toEqual([true, true, true])
  expect([onArc(0, -102.1), onArc(0, 100), onArc(99, 8)]).toEqual([false, false, false])

  const onQuarter = (x: number, y: number) => webchart_isPointOnArcLine(x, y, 0, 0, 100, 1.5 * PI, 0)
  expect([onQuarter(0, -100), onQuarter(100 * SQRT1_2, -100 * SQRT1_2), onQuarter(105, 0)]).toEqual([true, true, true])
  expect([onQuarter(-5, -100), onQuarter(100, 5)]).toEqual([false, false])

  const onEllipse = (x: number, y: number) => webchart_isPointOnEllipseArc(at(0, 0), 100, 50, 0, PI, at(x, y))
  expect([onEllipse(0, 51), onEllipse(0, 53), onEllipse(0, -50)]).toEqual([true, false, false])
})

it('tells the line of an arc or ellipse from its inside', () => {
  const { PI } = Math
  // A quarter that ends past a full turn, and the same one drawn the other way round.
  const quarter = { x: 0, y: 0, r: 100, startAngle: 1.75 * PI, endAngle: 2.25 * PI, angleState: false }
  const back = { ...quarter, startAngle: 0.25 * PI, endAngle: -0.25 * PI, angleState: true }
  for (const arc of [quarter, back]) {
    expect(isMouseInArc({ xm: 105, ym: 0 }, arc)).toEqual({ isOnLine: true, isInSide: false })
    expect(isMouseInArc({ xm: 50, ym: -40 }, arc)).toEqual({ isOnLine: false, isInSide: true })
    expect(isMouseInArc({ xm: 0, ym: 100 }, arc)).toEqual({ isOnLine: false, isInSide: false })
  }
  const inEllipse = (xm: number, ym: number, b = 50) => isMouseInEllipse({ xm, ym }, { x: 0, y: 0, a: 100, b })
  expect([inEllipse(101, 0), inEllipse(0, -48), inEllipse(0, 52)]).toEqual(['online', 'inside', 'outside'])
  expect(inEllipse(50, 0, 0)).toBe('outside')
})

it('tells inside from outside of a polygon', () => {
  const square = [at(0, 0), at(10, 0), at(10, 10), at(0, 10)]
  expect(isPointInPolygon(5, 5, square)).toBe(1)
  expect(isPointInPolygon(15, 5, square)).toBe(0)
  const edges = [2, 0, 3, 1].map((i) => ({ ...square[i], x1: square[(i + 1) % 4].x, y1: square[(i + 1) % 4].y }))
  expect([5, 15].map((x) => isPointInPolygon3(at(x, 5), edges))).toEqual([true, false])
  expect(isPointInPolygon(5, 0, [at(0, 0), at(10, 0)])).toBe(0)
})

it('crosses segments, not their extensions', () => {
  expect(getLineSegIntersection(at(0, 0), at(10, 10), at(0, 10), at(10, 0))).toEqual(at(5, 5))
  expect(getLineSegIntersection(at(0, 0), at(4, 4), at(0, 10), at(10, 0))).toBeNull()
  expect(getLineSegIntersection(at(0, 0), at(10, 0), at(0, 5), at(10, 5))).toBeNull()
})

describe('a ray to the border', () => {
  const panel = {
    width: 240,
    height: 124,
    x_axis: { visibility: true, height: 24 },
    y_axis: { visibility: true, width: 40 },
  } as _PanelParam

  it.each([
    ['up', at(50, 50), at(50, 20), 0, at(50, 0)],
    ['right', at(50, 50), at(60, 50), 0, at(200, 50)],
    ['out of the top', at(100, 50), at(110, 40), 0, at(150, 0)],
    ['from the edge, into the area', at(0, 50), at(10, 45), 0, at(100, 0)],
    ['to the later border', at(100, 50), at(110, 40), 2, at(200, -50)],
    ['from outside, across the whole area', at(-10, 60), at(0, 50), 0, at(200, -150)],
    ['away from the area', at(210, 110), at(220, 120), 0, undefined],
    ['past the area', at(210, 50), at(220, 40), 0, at(260, 0)],
    ['without a direction', at(10.2, 10), at(10.4, 10), 0, at(10.4, 10)],
  ])('%s', (_case, start, end, type, exit) => {
    expect(getPointOfIntersection(start, end, panel, type)).toEqual(exit)
  })
})
