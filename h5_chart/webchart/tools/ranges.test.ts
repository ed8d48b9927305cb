/*
 * Checks what the range tools and the measure write on a canvas and where a range can be hit.
 * Tools are looked up by type in `drawToolModules`, which `./ranges` fills when it is imported, so
 * that import must stay although it binds no name. The tests build a panel and a drawing with
 * `makeRange`, then read the label from a spy on `fillText`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { getXValueByIdx } from '../axes/viewport'
import { createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import type { _PanelParam, DrawObj } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './measure'
import './ranges'

afterEach(clearCharts)

/** Creates a range that is eight bars wide and 60 px high. Its first point is the upper left corner. */
function makeRange(type: number): { panel: _PanelParam; drawing: DrawObj } {
  const panel = addPanel('main', makeBars(100), { stock: { symbolId: 'S' }, period: 'H1' })
  webChart_RedrawPanel(panel)
  const pointAt = (index: number, y: number) => ({ x: getXValueByIdx(index, panel), y })
  // Bar 0 is the newest, so bar 20 lies to the left of bar 12. As y grows downwards, the price
  // falls from point 1 to point 2, hence the minus signs expected in the price texts.
  return { panel, drawing: { ...createNewDrawingObj(type, panel), points: [pointAt(20, 80), pointAt(12, 140)] } }
}

test.each([
  [T.DATE_RANGE, [/^kLineCount, hour $/, /^Vol 9\d\d\.00$/]],
  [T.PRICE_RANGE, [/^-\d+\.\d\d \(-\d+\.\d\d%\) -\d+$/]],
  [T.DATE_PRICE_RANGE, [/^-\d.*%\) -\d+$/, /^kLineCount, hour $/, /^Vol /]],
  [T.MEASURE, [/^-\d.*%\) -\d+$/, /^kLineCount,hour $/, /^Vol /]],
])('a drawing of type %i shows the distance between its points', (type, lines) => {
  const { panel, drawing } = makeRange(type)
  const ctx = document.createElement('canvas').getContext('2d')!
  const write = vi.spyOn(ctx, 'fillText')
  drawToolModules.find(type)?.draw(ctx, drawing, panel)
  // Compares the whole list, so a missing, extra or reordered line fails too.
  expect(write.mock.calls.map(([text]) => text)).toEqual(lines.map((line) => expect.stringMatching(line)))
})

test.each([
  ['date range', T.DATE_RANGE],
  ['price range', T.PRICE_RANGE],
  ['date and price range', T.DATE_PRICE_RANGE],
  ['measure', T.MEASURE],
])('the label of a %s is on the far side of the second point, seen from the first point', (_name, type) => {
  const { panel, drawing } = makeRange(type)
  const ctx = document.createElement('canvas').getContext('2d')!
  const write = vi.spyOn(ctx, 'fillText')
  const [upper, lower] = drawing.points
  for (const [points, side] of [
    [[upper, lower], 1],
    [[lower, upper], -1],
  ] as const) {
    // Without this, the second pass would still see the calls of the first and find both signs.
    write.mockClear()
    drawToolModules.find(type)?.draw(ctx, { ...drawing, points: [...points] }, panel)
    const sides = write.mock.calls.map(([, , y]) => Math.sign(y - points[1].y))
    // The set merges equal signs, so every line must be on that side. A label without text gives
    // an empty set and fails.
    expect(new Set(sides)).toEqual(new Set([side]))
  }
})

test('a touch hits only the lines of a range, but the eraser also hits the area between its points', () => {
  const { panel, drawing } = makeRange(T.DATE_RANGE)
  Object.assign(drawing, { extendTop: true })
  const tool = drawToolModules.find(T.DATE_RANGE)!
  const ctx = document.createElement('canvas').getContext('2d')!
  const [{ x: left }, { x: right }] = drawing.points
  const hitResults = (x: number, y: number) => [
    tool.isMouseIn?.(x, y, drawing, panel),
    tool.isEraserIn?.(x, y, drawing, panel),
  ]
  // Before the first `draw` there are no recorded lines to touch, while the eraser needs only the
  // points.
  expect(hitResults(left, 80)).toEqual([false, true])
  tool.draw(ctx, drawing, panel)
  // `extendTop` starts the borders at y 0 instead of 80, so y 20 is on a line but outside the area
  // between the points.
  expect(hitResults(left, 20)).toEqual([true, true])
  expect(hitResults(left + 20, 20)).toEqual([false, false])
  expect(hitResults(right - 20, 125)).toEqual([false, true])
})
