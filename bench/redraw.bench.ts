/** What a redraw of a phone's screen costs: the same for any length of series, and little enough for every frame of a drag. */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { drawToolModules } from '../h5_chart/webchart/objects/kinds'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { _drawObjArray, panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { DrawObj, Point } from '../h5_chart/webchart/state/records'
import { clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { addPaintedPanel } from '../h5_chart/webchart/testing/paintedPanel'
import { webChart_KLineType } from '../h5_chart/webchart/vocabulary/enumerations'
import { webChart_ToolType } from '../h5_chart/webchart/vocabulary/toolTypes'
import { webchart_rateLevel_range } from '../h5_chart/webchart/vocabulary/zoomLevels'
import '../h5_chart/webchart/kline/area'
import '../h5_chart/webchart/kline/bars'
import '../h5_chart/webchart/kline/candlesticks'
import { costRatio, costs, expectCost, painting } from './measure'

beforeAll(async () => {
  await document.fonts.ready
})
afterEach(clearCharts)

const screen = { width: 390, height: 700 }

test('a redraw costs the same with 20,000 bars as with 1,000', () => {
  const long = addPaintedPanel('long', makeBars(20_000), screen)
  const short = addPaintedPanel('short', makeBars(1000), screen)
  const ratio = costRatio(
    () => webChart_RedrawPanel(long),
    () => webChart_RedrawPanel(short),
  )
  console.info(`Redraw: ${ratio.toFixed(2)} times the cost with 20,000 bars (at most 1.2)`)
  expect(ratio).toBeLessThanOrEqual(1.2)
})

test.each(Object.entries(webChart_KLineType).filter(([, kind]) => kind <= 4))(
  'a redraw of %s leaves time for the rest at every zoom level',
  async (name, k_line_type) => {
    const panel = addPaintedPanel('main', makeBars(20_000), { ...screen, k_line_type })
    const frames = webchart_rateLevel_range.map(({ wItem, wItemRect }) => () => {
      webChart_RedrawPanel(Object.assign(panel, { wItem, wItemRect }))
    })
    const slowest = Math.max(...(await costs(painting, frames)))
    expectCost(`Redraw of ${name} at the slowest zoom level`, slowest, painting, 0.6)
  },
)

test('50 trend lines add at most twice what it costs to stroke them with bare canvas calls', async () => {
  const strokeLine = (ctx: CanvasRenderingContext2D, [from, to]: readonly Point[]) => {
    ctx.strokeStyle = '#0066ca'
    ctx.lineWidth = 2
    ctx.beginPath()
    ctx.moveTo(from.x, from.y)
    ctx.lineTo(to.x, to.y)
    ctx.stroke()
  }
  drawToolModules.register([webChart_ToolType.SLASH], { draw: (ctx, { points }) => strokeLine(ctx, points) })
  const panel = addPaintedPanel('main', makeBars(20_000), screen)
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const bars = panelPointsMap.main
  const series = [..._drawObjArray]
  const lines = Array.from({ length: 50 }, (_, i) => {
    const points = [bars[i], bars[i + 20]].map(({ t, c }) => ({ x: 0, y: 0, t, yPrice: c }))
    return Object.assign(createNewDrawingObj(webChart_ToolType.SLASH, panel), { points, status: 0 })
  })
  // Canvas calls are only noted down; reading a pixel makes the browser carry them out.
  const finishPainting = () => ctx.getImageData(0, 0, 1, 1)
  const redrawWith = (objects: DrawObj[]) => () => {
    _drawObjArray.length = 0
    _drawObjArray.push(...objects)
    webChart_RedrawPanel(panel)
    finishPainting()
  }
  const runs = [
    redrawWith([...series, ...lines]),
    () => {
      redrawWith(series)()
      for (const { points } of lines) strokeLine(ctx, points)
      finishPainting()
    },
    redrawWith(series),
  ]
  const [all, bare, none] = await costs(painting, runs, { calls: 5 })
  const ratio = (all - none) / (bare - none)
  console.info(`50 trend lines: ${ratio.toFixed(2)} times the cost of their bare strokes (at most 2)`)
  expect(ratio).toBeLessThanOrEqual(2)
})

test('a thousand drawings out of sight take a small part of a redraw', async () => {
  await import('../h5_chart/webchart/tools/all')
  const panel = addPaintedPanel('main', makeBars(20_000), { ...screen, stock: { symbolId: 'S' } })
  const bars = panelPointsMap.main
  const series = [..._drawObjArray]
  const { SLASH, HORIZONTAL_LINE, TEXT, RECTANGLE, GANN_ANGLE_LINE, GANN_SQUARE_FIXED, LONG_POSITION } =
    webChart_ToolType
  const { FIBONACCI_RETRACEMENT_LEVELS, FIBONACCI_TIME_CYCLE, FIBONACCI_CIRCLES } = webChart_ToolType
  const kinds = [
    ...[SLASH, HORIZONTAL_LINE, TEXT, RECTANGLE, GANN_ANGLE_LINE, GANN_SQUARE_FIXED, LONG_POSITION],
    ...[FIBONACCI_RETRACEMENT_LEVELS, FIBONACCI_TIME_CYCLE, FIBONACCI_CIRCLES],
  ]
  const drawings = Array.from({ length: 1000 }, (_, i) => {
    const kind = kinds[i % kinds.length]
    const places = [bars[5000 + i], bars[5020 + i], ...(kind === LONG_POSITION ? [bars[5000 + i], bars[5000 + i]] : [])]
    const points = places.map(({ t, c }, k) => ({ x: 0, y: 0, t, yPrice: c + 1000 + [0, 0, 10, -10][k] }))
    return Object.assign(createNewDrawingObj(kind, panel), { points, status: 0, value: 'Support' })
  })
  const redrawWith = (objects: DrawObj[]) => () => {
    _drawObjArray.splice(0, _drawObjArray.length, ...series, ...objects)
    webChart_RedrawPanel(panel)
  }
  const [all, none] = await costs(painting, [redrawWith(drawings), redrawWith([])])
  expectCost('1,000 drawings out of sight', all - none, painting, 0.5)
})
