import { afterEach, expect, test } from 'vitest'
import { webChart_InitDraw } from '../panels/restoreObjects'
import { _drawObjArray } from '../state/engine'
import type { DrawObj } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { createNewDrawingObj, isDrawObjVisible } from './drawObj'
import { atRest, contentOf } from './transientState'

afterEach(() => {
  clearCharts()
  document.body.replaceChildren()
})

const [bar] = makeBars(1)

function drawing(type: number, fields: Partial<DrawObj>): DrawObj {
  const points = [{ x: 5, y: 6, t: bar.t, yPrice: 100, xIdx: 0, ing: 1, xEditing: 0.25, yEditing: 60 }]
  return { ...createNewDrawingObj(type), symbolId: 'S', belong: 'main', points, ...fields }
}

test.each([
  ['being written', T.TEXT, { status: webChart_DrawObjStatus.edit_ing, isEditing: true }],
  ['held by a finger', T.SLASH, { status: webChart_DrawObjStatus.edit_ing, _isDraging: true, _isMouseDowning: true }],
  ['selected', T.SLASH, { status: webChart_DrawObjStatus.be_selected, edit_status: 1 }],
  ['a fresh copy on the screen', T.ANCHORED_TEXT, { absolutePoints: [{ x: 40, y: 50, ing: 1 }] }],
  ['a stroke', T.FREE_LINE_DRAWING, { status: webChart_DrawObjStatus.new_one }],
])('a drawing saved while it is %s comes back visible and at rest', (_name, type, fields) => {
  const panel = addPaintedPanel('main', makeBars(50), { stock: { symbolId: 'S' } })
  const obj = drawing(type, fields)
  // Whether it was settled when it was saved, or only now that it returns.
  for (const saved of [atRest(obj), structuredClone(obj)]) {
    webChart_InitDraw([saved], 'main', true)
    const restored = _drawObjArray.at(-1)!
    expect(isDrawObjVisible(restored, panel)).toBe(true)
    expect(restored).toMatchObject({ status: webChart_DrawObjStatus.normal, edit_status: '', dataRemember: {} })
    expect(Object.keys(restored).filter((field) => /^is|^_is/.test(field))).toEqual([])
    expect(restored.points[0]).toMatchObject({ ing: 0, t: bar.t, yPrice: 100 })
    for (const place of restored.absolutePoints ?? []) expect(place).toEqual({ x: 40, y: 50, ing: 0 })
    expect(restored.points[0].xEditing, 'the place of a brush point in its slot').toBe(
      type === T.FREE_LINE_DRAWING ? 0.25 : undefined,
    )
  }
  expect(obj, 'the live drawing stays as it is').toMatchObject(fields)
})

test('what an edit can change is neither selection nor pixels', () => {
  const { points, status } = contentOf(drawing(T.SLASH, { lineColor: '#fff' }))
  expect([points, status]).toEqual([[{ t: bar.t, yPrice: 100, xIdx: 0 }], undefined])
})
