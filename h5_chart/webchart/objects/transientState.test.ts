/*
 * Checks that drawings lose their transient state on the way through saving, restoring and undo,
 * but keep what places them on the chart. Each restore case builds a drawing in the middle of an
 * interaction, stores it with and without cleaning, and reads it back from the engine's shared
 * `_drawObjArray`. That state and the page outlive a test, so both are cleared after each one.
 */
import { afterEach, expect, test } from 'vitest'
import { webChart_InitDraw } from '../panels/restoreObjects'
import { _drawObjArray } from '../state/engine'
import type { DrawObj } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { createNewDrawingObj, isDrawObjVisible } from './drawObj'
import { savedCopy, undoableState } from './transientState'

afterEach(() => {
  clearCharts()
  document.body.replaceChildren()
})

const [bar] = makeBars(1)

/**
 * The point has a value in each transient field, so a field that isn't removed shows up in the
 * results. `fields` is spread last, so that a case can replace the defaults of a new drawing.
 */
function createDrawing(type: number, fields: Partial<DrawObj>): DrawObj {
  const points = [{ x: 5, y: 6, t: bar.t, yPrice: 100, xIdx: 0, ing: 1, xEditing: 0.25, yEditing: 60 }]
  return { ...createNewDrawingObj(type), symbolId: 'S', belong: 'main', points, ...fields }
}

test.each([
  ['a text that is being written', T.TEXT, { status: webChart_DrawObjStatus.edit_ing, isEditing: true }],
  ['a dragged line', T.SLASH, { status: webChart_DrawObjStatus.edit_ing, _isDraging: true, _isMouseDowning: true }],
  ['a selected line', T.SLASH, { status: webChart_DrawObjStatus.be_selected, edit_status: 1 }],
  ['a new text that is anchored to the screen', T.ANCHORED_TEXT, { absolutePoints: [{ x: 40, y: 50, ing: 1 }] }],
  ['a new brush stroke', T.FREE_LINE_DRAWING, { status: webChart_DrawObjStatus.new_one }],
])('a saved drawing is restored visible and without transient state: %s', (_name, type, fields) => {
  const panel = addPaintedPanel('main', makeBars(50), { stock: { symbolId: 'S' } })
  const obj = createDrawing(type, fields)
  // `savedCopy` removes the transient state. `structuredClone` keeps it, so that restoring the
  // drawing has to remove it.
  for (const saved of [savedCopy(obj), structuredClone(obj)]) {
    webChart_InitDraw([saved], 'main', true)
    const restored = _drawObjArray.at(-1)!
    expect(isDrawObjVisible(restored, panel)).toBe(true)
    expect(restored).toMatchObject({ status: webChart_DrawObjStatus.normal, edit_status: '', dataRemember: {} })
    // Matches by prefix instead of by name, so a flag such as `_isDraging` fails the test if it
    // survives under any similar name.
    expect(Object.keys(restored).filter((field) => /^is|^_is/.test(field))).toEqual([])
    expect(restored.points[0]).toMatchObject({ ing: 0, t: bar.t, yPrice: 100 })
    // Only the anchored text has such points. Their x and y must survive, because no time or price
    // could restore them.
    for (const point of restored.absolutePoints ?? []) expect(point).toEqual({ x: 40, y: 50, ing: 0 })
    expect(restored.points[0].xEditing, 'position of a brush point within its slot').toBe(
      type === T.FREE_LINE_DRAWING ? 0.25 : undefined,
    )
  }
  // `resetTransientState` changes the object that it gets, so this fails if `savedCopy` passes it
  // the live drawing instead of a copy.
  expect(obj, 'the drawing on the chart is unchanged').toMatchObject(fields)
})

test('the undoable state of a drawing contains neither its selection nor its pixel coordinates', () => {
  const { points, status } = undoableState(createDrawing(T.SLASH, { lineColor: '#fff' }))
  // A line isn't a brush stroke, so its point loses `xEditing` as well as `yEditing`, `x`, `y` and
  // `ing`.
  expect([points, status]).toEqual([[{ t: bar.t, yPrice: 100, xIdx: 0 }], undefined])
})
