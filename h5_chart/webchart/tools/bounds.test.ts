/**
 * A drawing that is out of sight isn't painted. So whatever its tool paints in the panel must lie within the bounds that it
 * tells, wherever its points are.
 */
import { beforeAll, expect, test } from 'vitest'
import { drawTools } from '../objects/dispatch'
import { convertPanelIdxPrice2PanelXy, createNewDrawingObj, isDrawObjVisible } from '../objects/drawObj'
import { type Bounds, drawToolModules } from '../objects/kinds'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { getDrawObjTotalPointNum, toolRows } from '../vocabulary/toolFacts'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import './all'

const tools = Object.entries(webChart_ToolType).filter(([, type]) => drawToolModules.find(type))
/** Bars and prices of a drawing's points; the panel shows bars 300 to 350, and prices of about 85 to 115. */
const shapes = [
  [0, 0, 12, 9, 5, -6, 20, 3],
  [0, 0, -12, 9, 9, 14, -5, -3],
  [0, 0, 30, 1, 12, 2, 14, -2],
  [0, 0, -3, -30, 7, 10, 2, 5],
]
/** All that a tool can show besides is switched on. */
const everySwitch = <Options>(options: Options): Options =>
  JSON.parse(JSON.stringify(options), (_name, value) => value === false || value)
const extensions = [{}, { extendRight: true, extendLine: true }, { extendLeft: true, extendRight: true }]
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
    // What has more points goes on from the fifth as it began.
    const [k, turn] = [2 * (i % 4), i - (i % 4)]
    const xIdx = bar + shape[k] + turn
    return { x: 0, y: 0, t: panelPointsMap.main[xIdx].t, xIdx, yPrice: price + shape[k + 1] - turn, ing: 0 }
  })
  return Object.assign(createNewDrawingObj(type, panel), { points, status: 0, value: 'Support' }, options)
}

function paint(drawing: DrawObj, ctx: CanvasRenderingContext2D): void {
  convertPanelIdxPrice2PanelXy(drawing, panel)
  drawTools(ctx, drawing, panel)
}

/** The smallest box around all that a canvas shows. */
function paintedBox(ctx: CanvasRenderingContext2D): Bounds | undefined {
  const { width, height } = ctx.canvas
  const pixels = new Uint32Array(ctx.getImageData(0, 0, width, height).data.buffer)
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0, i = 0; y < height; y++) {
    for (let x = 0; x < width; x++, i++) {
      if (pixels[i] === 0) continue
      left = Math.min(left, x)
      top = Math.min(top, y)
      right = Math.max(right, x)
      bottom = y
    }
  }
  return bottom < 0 ? undefined : { left, top, right, bottom }
}

test.each(tools)('%s is left out only where it shows nothing', (_name, type) => {
  const { width, height } = panel
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const ctx = canvas.getContext('2d', { willReadFrequently: true })!
  const tool = drawToolModules.find(type)
  for (const options of [...extensions, everySwitch(toolRows[type]?.options ?? {})]) {
    for (const [shape, corner] of shapes.flatMap((each) => corners.map((place) => [each, place]))) {
      const drawing = drawingAt(type, corner, shape, options)
      // Some tools add points with their first paint.
      paint(drawing, ctx)
      ctx.clearRect(0, 0, width, height)
      paint(drawing, ctx)
      const painted = paintedBox(ctx)
      const tags = tool?.priceTags?.(drawing, panel) ?? []
      const what = `${corner}, ${shape}, ${JSON.stringify(options)}`
      if (painted || tags.some(({ y }) => y >= 0 && y <= height)) {
        expect(isDrawObjVisible(drawing, panel), what).toBe(true)
      }
      convertPanelIdxPrice2PanelXy(drawing, panel)
      const bounds = tool?.bounds?.(drawing, drawing.points, width)
      if (!painted || !bounds) continue
      const isInside =
        !(painted.left < bounds.left || painted.top < bounds.top) &&
        !(painted.right > bounds.right || painted.bottom > bounds.bottom)
      expect(isInside, `${what}: ${JSON.stringify([painted, bounds])}`).toBe(true)
    }
  }
})
