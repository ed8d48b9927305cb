/*
 * Draws each of the four pitchforks through its registered module and checks the hit lines that
 * the drawing records. The bare import of `./pitchforks` is needed because loading it registers
 * the tools that `drawToolModules.find` looks up. All cases share three points and one set of
 * levels, so only the start of the median differs.
 */
import { afterEach, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import type { Point } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { hitLinesOf } from './shared/hitLines'
import './pitchforks'

afterEach(clearCharts)

const style = { lineColor: '#ffffff', lineWidth: 2, lineStyle: 1 }
/**
 * Level 0 is left out, '1' repeats 1 and 2 isn't selected, so 0.5 and 1 remain, sorted.
 */
const steps = [
  { ...style, val: 1, select: true },
  { ...style, val: 0, select: true },
  { ...style, val: '0.5', select: true },
  { ...style, val: '1', select: true },
  { ...style, val: 2, select: false },
]
const at = (x: number, y: number): Point => ({ x, y })

test.each<[string, number, Point]>([
  ['at point 1', T.ANDREW_S_BIFURCATION_LINE, at(40, 100)],
  ['at the time of point 1, halfway to the price of point 2', T.SCHIFF_PITCHFORK, at(40, 80)],
  ['halfway to point 2', T.MODIFIED_SCHIFF_PITCHFORK, at(70, 80)],
  ['after three quarters of the way to point 2', T.INSIDE_PITCHFORK, at(85, 70)],
])(
  'a pitchfork whose median begins %s has two lines per level, from the inside to the outside',
  (_name, type, origin) => {
    const panel = addPanel('main', makeBars(100))
    const drawing = createNewDrawingObj(type, panel)
    Object.assign(drawing, { steps, points: [at(40, 100), at(100, 60), at(100, 140)] })
    drawToolModules.find(type)?.draw(document.createElement('canvas').getContext('2d')!, drawing, panel)
    const lines = hitLinesOf(drawing)
    // The middle of points 2 and 3 is (100, 100), so level 0.5 starts 20 px above and below it.
    const starts = [at(100, 80), at(100, 120), at(100, 60), at(100, 140), at(40, 100), at(100, 60), origin]
    expect(lines.map(([start]) => start)).toEqual(starts)

    const slope = (100 - origin.y) / (100 - origin.x)
    // Skips 4 and 5, the connections between the points, which aren't parallel to the median.
    for (const i of [0, 1, 2, 3, 6]) {
      const [from, to] = lines[i]
      expect(to.x).toBeGreaterThan(from.x)
      expect((to.y - from.y) / (to.x - from.x)).toBeCloseTo(slope, 6)
      expect(to.x >= panel.width || to.y <= 0 || to.y >= panel.height).toBe(true)
    }
  },
)
