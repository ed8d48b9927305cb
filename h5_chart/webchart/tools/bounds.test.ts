/**
 * Tests the `bounds` of all drawing tools. A drawing whose bounds are outside the panel isn't painted, so everything
 * that a tool paints must be within its bounds, wherever the drawing is.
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
/**
 * Each row is a shape of a drawing: the distances of four points from the first one, as pairs of bars and prices. The
 * panel shows about the bars 300 to 343, and prices from about 85 to 115.
 */
const shapes = [
  [0, 0, 12, 9, 5, -6, 20, 3],
  [0, 0, -12, 9, 9, 14, -5, -3],
  [0, 0, 30, 1, 12, 2, 14, -2],
  [0, 0, -3, -30, 7, 10, 2, 5],
]
/** Returns options in which all switches are on, so that a tool paints everything it can. */
const withAllSwitchesOn = <Options>(options: Options): Options =>
  JSON.parse(JSON.stringify(options), (_name, value) => value === false || value)
const extensions = [{}, { extendRight: true, extendLine: true }, { extendLeft: true, extendRight: true }]
const startPositions = [200, 285, 325, 365, 450].flatMap((bar) =>
  [-100, 70, 100, 130, 300].map((price) => [bar, price]),
)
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
    // From the fifth point on, the shape repeats with an offset.
    const [shapeIndex, offset] = [2 * (i % 4), i - (i % 4)]
    const xIdx = bar + shape[shapeIndex] + offset
    return { x: 0, y: 0, t: panelPointsMap.main[xIdx].t, xIdx, yPrice: price + shape[shapeIndex + 1] - offset, ing: 0 }
  })
  return Object.assign(createNewDrawingObj(type, panel), { points, status: 0, value: 'Support' }, options)
}

function paint(drawing: DrawObj, ctx: CanvasRenderingContext2D): void {
  convertPanelIdxPrice2PanelXy(drawing, panel)
  drawTools(ctx, drawing, panel)
}

/** Returns the smallest box around everything that is painted on a canvas. */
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

test.each(tools)('the tool %s paints nothing outside the bounds of its drawing', (_name, type) => {
  const { width, height } = panel
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const ctx = canvas.getContext('2d', { willReadFrequently: true })!
  const tool = drawToolModules.find(type)
  for (const options of [...extensions, withAllSwitchesOn(toolRows[type]?.options ?? {})]) {
    for (const [shape, start] of shapes.flatMap((offsets) => startPositions.map((position) => [offsets, position]))) {
      const drawing = drawingAt(type, start, shape, options)
      // Some tools add points when a drawing is painted for the first time, so it is painted twice.
      paint(drawing, ctx)
      ctx.clearRect(0, 0, width, height)
      paint(drawing, ctx)
      const painted = paintedBox(ctx)
      const tags = tool?.priceTags?.(drawing, panel) ?? []
      const testCase = `${start}, ${shape}, ${JSON.stringify(options)}`
      if (painted || tags.some(({ y }) => y >= 0 && y <= height)) {
        expect(isDrawObjVisible(drawing, panel), testCase).toBe(true)
      }
      convertPanelIdxPrice2PanelXy(drawing, panel)
      const bounds = tool?.bounds?.(drawing, drawing.points, width)
      if (!painted || !bounds) continue
      const isWithinBounds =
        !(painted.left < bounds.left || painted.top < bounds.top) &&
        !(painted.right > bounds.right || painted.bottom > bounds.bottom)
      expect(isWithinBounds, `${testCase}: ${JSON.stringify([painted, bounds])}`).toBe(true)
    }
  }
})
