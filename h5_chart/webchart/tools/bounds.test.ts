/** A drawing that is out of sight isn't painted: whatever the tool, its paint must have left the panel empty, too. */
import { beforeAll, expect, test } from 'vitest'
import { drawTools } from '../objects/dispatch'
import { convertPanelIdxPrice2PanelXy, createNewDrawingObj, isDrawObjVisible } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { factsOf, getDrawObjTotalPointNum } from '../vocabulary/toolFacts'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import './all'

const tools = Object.entries(webChart_ToolType).filter(([, type]) => drawToolModules.find(type)?.bounds)
/** Bars and prices of a drawing's points; the panel shows bars 300 to 350, and prices of about 85 to 115. */
const shapes = [
  [0, 0, 12, 9, 5, -6, 20, 3],
  [0, 0, -12, 9, 9, 14, -5, -3],
  [0, 0, 30, 1, 12, 2, 14, -2],
  [0, 0, -3, -30, 7, 10, 2, 5],
]
const corners = [200, 285, 325, 365, 450].flatMap((bar) => [-100, 70, 100, 130, 300].map((price) => [bar, price]))
let panel: _PanelParam

beforeAll(() => {
  clearCharts()
  panel = addPaintedPanel('main', makeBars(600), { stock: { symbolId: 'S' }, xOffset: 300 * 8, wItem: 8 })
  webChart_RedrawPanel(panel)
  return clearCharts
})

function drawingAt(type: number, [bar, price]: readonly number[], shape: readonly number[], options: object): DrawObj {
  const count = getDrawObjTotalPointNum(type) || 4
  const points = Array.from({ length: count }, (_, i) => {
    const xIdx = bar + shape[2 * i]
    return { x: 0, y: 0, t: panelPointsMap.main[xIdx].t, xIdx, yPrice: price + shape[2 * i + 1], ing: 0 }
  })
  return Object.assign(createNewDrawingObj(type, panel), { points, status: 0, value: 'Support' }, options)
}

function paint(drawing: DrawObj, ctx: CanvasRenderingContext2D): void {
  convertPanelIdxPrice2PanelXy(drawing, panel)
  drawTools(ctx, drawing, panel)
}

test.each(tools)('%s is left out only where it shows nothing', (_name, type) => {
  const { width, height } = panel
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const ctx = canvas.getContext('2d', { willReadFrequently: true })!
  for (const options of [{}, { extendRight: true, extendLine: true }, { extendLeft: true, extendRight: true }]) {
    for (const [shape, corner] of shapes.flatMap((each) => corners.map((place) => [each, place]))) {
      const drawing = drawingAt(type, corner, shape, options)
      // Some tools add points with their first paint.
      paint(drawing, ctx)
      if (isDrawObjVisible(drawing, panel)) continue
      // The others go by the times of their points alone.
      const isBeside = drawing.points.every(({ x }) => x <= 0) || drawing.points.every(({ x }) => x > width)
      if (isBeside && !factsOf(drawing).isAlwaysVisible) continue
      ctx.clearRect(0, 0, width, height)
      paint(drawing, ctx)
      const pixels = new Uint32Array(ctx.getImageData(0, 0, width, height).data.buffer)
      expect(pixels.some(Boolean), `${corner}, ${shape}, ${JSON.stringify(options)}`).toBe(false)
    }
  }
})
