/** Saved drawings that lack what newer ones have, or hold what none should: the chart goes on, and shows what it can. */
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

const tools = Object.entries<number>(T).filter(([, type]) => drawToolModules.find(type) && type < T.MEASURE)
const bars = makeBars(200)
let panel: _PanelParam

beforeAll(() => {
  panel = addPanel('main', bars, { stock: { symbolId: 'S' }, period: 'H1' })
  return clearCharts
})

function saved(type: number, changes: Partial<DrawObj> = {}): DrawObj {
  const points = Array.from({ length: getDrawObjTotalPointNum(type) || 4 }, (_, i) => {
    const { t, h, l } = bars[25 - 4 * i]
    return { x: 0, y: 0, t, xIdx: 25 - 4 * i, yPrice: i % 2 ? l : h }
  })
  return JSON.parse(JSON.stringify({ ...createNewDrawingObj(type, panel), points, ...changes }))
}

/** Brings drawings back, paints them, and touches the first. */
function show(...drawings: DrawObj[]): void {
  _drawObjArray.length = 0
  webChart_InitDraw(drawings, 'main', true)
  webChart_RedrawPanel(panel)
  isMouseInSomeObj(_drawObjArray[0], 150, 150, panel)
}

test.each(tools)('%s does without any of its options', (_name, type) => {
  const failures = vi.spyOn(console, 'error')
  for (const option of Object.keys(webChart_DrawToolOptionsDefault[type])) show(saved(type, { [option]: undefined }))
  expect(failures).not.toHaveBeenCalled()
})

test('a damaged drawing takes nothing with it', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const damages: Partial<DrawObj>[] = [
    { points: JSON.parse('[null]') },
    { points: JSON.parse('[1]') },
    { periodList: JSON.parse('[null, 1, 2, 3, 4, 5, 6]') },
    { lineColor: JSON.parse('5') },
  ]
  for (const damage of damages) {
    for (const type of [T.HORIZONTAL_LINE, T.CROSS_LINE, T.ICON]) {
      show(saved(type, damage), saved(T.HORIZONTAL_LINE))
      const line = _drawObjArray[_drawObjArray.length - 1]
      expect(isMouseInSomeObj(line, 150, line.points[0].y, panel)).toBe(true)
    }
  }
})
