/**
 * Tests with saved drawings that lack options of newer releases or contain invalid values. The chart must go on
 * working, and show as much of them as possible.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { isMouseInSomeObj } from '../objects/hitTest'
import { drawToolModules } from '../objects/kinds'
import { webChart_InitDraw } from '../panels/restoreObjects'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_DrawToolOptionsDefault } from '../vocabulary/drawToolOptions'
import { getDrawObjTotalPointNum } from '../vocabulary/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './all'

/**
 * The import of './all' must have registered the modules by now, as types without one are dropped
 * here.
 */
const tools = Object.entries<number>(T).filter(([, type]) => drawToolModules.find(type) && type < T.MEASURE)
const bars = makeBars(200)
let panel: _PanelParam

beforeAll(() => {
  panel = addPanel('main', bars, { stock: { symbolId: 'S' }, period: 'H1' })
  // Vitest runs a function that `beforeAll` returns after the last test of the file.
  return clearCharts
})

function savedDrawing(type: number, changes: Partial<DrawObj> = {}): DrawObj {
  // The points go back from bar 25 in steps of 4 bars and alternate between a high and a low. If
  // the type has a point count of 0, 4 points are made. Seven points are the maximum, because the
  // eighth would need bar -3.
  const points = Array.from({ length: getDrawObjTotalPointNum(type) || 4 }, (_, i) => {
    const { t, h, l } = bars[25 - 4 * i]
    return { x: 0, y: 0, t, xIdx: 25 - 4 * i, yPrice: i % 2 ? l : h }
  })
  // The JSON round trip removes keys whose value is undefined, so `{ [option]: undefined }` really
  // becomes a missing option. `changes` comes last to replace defaults and points alike.
  return JSON.parse(JSON.stringify({ ...createNewDrawingObj(type, panel), points, ...changes }))
}

/** Restores saved drawings, paints them, and runs the hit test of the first one. */
function restoreAndPaint(...drawings: DrawObj[]): void {
  // The array is emptied in place because other modules hold the same one.
  _drawObjArray.length = 0
  webChart_InitDraw(drawings, 'main', true)
  webChart_RedrawPanel(panel)
  isMouseInSomeObj(_drawObjArray[0], 150, 150, panel)
}

test.each(tools)('a drawing of type %s is painted without an error if one of its options is missing', (_name, type) => {
  const failures = vi.spyOn(console, 'error')
  // The options come from the defaults of the type, and each is left out in turn while the others
  // stay intact.
  for (const option of Object.keys(webChart_DrawToolOptionsDefault[type]))
    restoreAndPaint(savedDrawing(type, { [option]: undefined }))
  expect(failures).not.toHaveBeenCalled()
})

test('a Gann square with an arc that has a negative radius is painted without this arc', () => {
  const failures = vi.spyOn(console, 'error')
  // A default circle supplies the other fields, so that the two radius values and the selection
  // are all that differs.
  const { circles } = savedDrawing(T.GANN_SQUARE)
  restoreAndPaint(savedDrawing(T.GANN_SQUARE, { circles: [{ ...circles[0], select: true, val1: -2, val2: 0 }] }))
  expect(failures).not.toHaveBeenCalled()
})

test("a damaged drawing doesn't affect other drawings", () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // `JSON.parse` returns `any`, which lets values through that the types forbid.
  const damages: Partial<DrawObj>[] = [
    { points: JSON.parse('[null]') },
    { points: JSON.parse('[1]') },
    { periodList: JSON.parse('[null, 1, 2, 3, 4, 5, 6]') },
    { lineColor: JSON.parse('5') },
  ]
  for (const damage of damages) {
    for (const type of [T.HORIZONTAL_LINE, T.CROSS_LINE, T.ICON]) {
      restoreAndPaint(savedDrawing(type, damage), savedDrawing(T.HORIZONTAL_LINE))
      // The intact line was restored last, so it is looked up from the end, whatever has become of
      // the damaged drawing before it.
      const intactLine = _drawObjArray[_drawObjArray.length - 1]
      // A horizontal line can be hit at any x, so only y has to be exact.
      expect(isMouseInSomeObj(intactLine, 150, intactLine.points[0].y, panel)).toBe(true)
    }
  }
})
