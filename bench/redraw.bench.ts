/**
 * Measures how long a chart as large as a phone's screen takes to paint. The duration must not depend on the length of
 * the series, and must be short enough for every frame of a drag.
 */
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
import { costRatio, expectCost, measureCosts, paintingWork } from './measure'

// Paints panels of a phone's size and compares the durations with each other or with a fixed
// limit. Where only the additional cost of some objects matters, the tests exchange the contents
// of the shared _drawObjArray before each paint and subtract the duration without these objects.
// The objects that were in the array before the test added its own are kept in every variant, so
// the rest of the chart stays the same.
beforeAll(async () => {
  await document.fonts.ready
})
afterEach(clearCharts)

const screenSize = { width: 390, height: 700 }

// Both panels have the same size, so they differ only in the length of the series. A step that
// goes through all bars would do 20 times the work in the long chart and push the ratio over the
// limit.
test('painting a chart takes as long with 20,000 bars as with 1,000', () => {
  const longChart = addPaintedPanel('long', makeBars(20_000), screenSize)
  const shortChart = addPaintedPanel('short', makeBars(1000), screenSize)
  const ratio = costRatio(
    () => webChart_RedrawPanel(longChart),
    () => webChart_RedrawPanel(shortChart),
  )
  console.info(`Redraw: ${ratio.toFixed(2)} times as long with 20,000 bars as with 1,000 (limit: 1.2)`)
  expect(ratio).toBeLessThanOrEqual(1.2)
})

test.each(Object.entries(webChart_KLineType).filter(([, displayType]) => displayType <= 4))(
  'the bar display %s is painted within the time limit at every zoom level',
  async (name, k_line_type) => {
    const panel = addPaintedPanel('main', makeBars(20_000), { ...screenSize, k_line_type })
    // All functions share one panel, so each must set its zoom level immediately before it paints.
    // Set any earlier, the last level would apply to all of them.
    const paintFrames = webchart_rateLevel_range.map(({ wItem, wItemRect }) => () => {
      webChart_RedrawPanel(Object.assign(panel, { wItem, wItemRect }))
    })
    // The slowest level decides, because an average could hide it behind the fast ones.
    const maxCost = Math.max(...(await measureCosts(paintingWork, paintFrames)))
    expectCost(`Redraw of ${name} at the slowest zoom level`, maxCost, paintingWork, 0.6)
  },
)

test('painting 50 trend lines takes at most twice as long as their canvas calls alone', async () => {
  const strokeLine = (ctx: CanvasRenderingContext2D, [from, to]: readonly Point[]) => {
    ctx.strokeStyle = '#0066ca'
    ctx.lineWidth = 2
    ctx.beginPath()
    ctx.moveTo(from.x, from.y)
    ctx.lineTo(to.x, to.y)
    ctx.stroke()
  }
  // The tool draws with the same function as the bare comparison below. What remains between the
  // two is the work that the redraw does around each object.
  drawToolModules.register([webChart_ToolType.SLASH], { draw: (ctx, { points }) => strokeLine(ctx, points) })
  const panel = addPaintedPanel('main', makeBars(20_000), screenSize)
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const bars = panelPointsMap.main
  // This must be a copy, because the paint functions empty and refill the array itself.
  const otherObjects = [..._drawObjArray]
  const lines = Array.from({ length: 50 }, (_, i) => {
    // The time and the price fix each end in the series, 20 bars apart. The first line joins bars
    // 0 and 20, the last one bars 49 and 69.
    const points = [bars[i], bars[i + 20]].map(({ t, c }) => ({ x: 0, y: 0, t, yPrice: c }))
    return Object.assign(createNewDrawingObj(webChart_ToolType.SLASH, panel), { points, status: 0 })
  })
  // Reads a pixel, because the browser only records canvas calls until their result is needed.
  const flushCanvasCalls = () => ctx.getImageData(0, 0, 1, 1)
  const redrawFunctionFor = (objects: DrawObj[]) => () => {
    // Changes the array in place, because the chart's modules hold the same array and an import
    // can't be assigned.
    _drawObjArray.length = 0
    _drawObjArray.push(...objects)
    webChart_RedrawPanel(panel)
    flushCanvasCalls()
  }
  // The three variants are a redraw with the lines, a redraw without them followed by bare
  // strokes, and a redraw without them. The last is the base that is subtracted from the other
  // two.
  const paintFunctions = [
    redrawFunctionFor([...otherObjects, ...lines]),
    () => {
      redrawFunctionFor(otherObjects)()
      for (const { points } of lines) strokeLine(ctx, points)
      flushCanvasCalls()
    },
    redrawFunctionFor(otherObjects),
  ]
  const [withLines, withBareStrokes, withoutLines] = await measureCosts(paintingWork, paintFunctions, {
    callsPerRound: 5,
  })
  // If the three take 9, 7 and 4, the lines cost 5 and their bare strokes 3, which gives 1.67 and
  // passes.
  const ratio = (withLines - withoutLines) / (withBareStrokes - withoutLines)
  console.info(`50 trend lines: ${ratio.toFixed(2)} times the duration of their canvas calls alone (limit: 2)`)
  expect(ratio).toBeLessThanOrEqual(2)
})

test('1,000 drawings outside the visible range add little time to a redraw', async () => {
  // The tools are loaded only here, so the tests above run without them, and the trend lines keep
  // the draw function registered there.
  await import('../h5_chart/webchart/tools/all')
  const panel = addPaintedPanel('main', makeBars(20_000), { ...screenSize, stock: { symbolId: 'S' } })
  const bars = panelPointsMap.main
  const barsObjects = [..._drawObjArray]
  const { SLASH, HORIZONTAL_LINE, TEXT, RECTANGLE, GANN_ANGLE_LINE, GANN_SQUARE_FIXED, LONG_POSITION } =
    webChart_ToolType
  const { FIBONACCI_RETRACEMENT_LEVELS, FIBONACCI_TIME_CYCLE, FIBONACCI_CIRCLES } = webChart_ToolType
  const drawingTypes = [
    ...[SLASH, HORIZONTAL_LINE, TEXT, RECTANGLE, GANN_ANGLE_LINE, GANN_SQUARE_FIXED, LONG_POSITION],
    ...[FIBONACCI_RETRACEMENT_LEVELS, FIBONACCI_TIME_CYCLE, FIBONACCI_CIRCLES],
  ]
  const drawings = Array.from({ length: 1000 }, (_, i) => {
    // Goes through the ten types in turn, so there are 100 drawings of each.
    const type = drawingTypes[i % drawingTypes.length]
    // The points lie at bars 5000 to 6019, far from the newest bar at index 0. A long position
    // takes four points, the other types two.
    const pointBars = [
      bars[5000 + i],
      bars[5020 + i],
      ...(type === LONG_POSITION ? [bars[5000 + i], bars[5000 + i]] : []),
    ]
    // The added 1000 also moves the drawings far above the prices. This matters for a horizontal
    // line, which crosses the visible times wherever its points are. The third and fourth points
    // of a long position lie 10 above and 10 below its first: for a close of 100, at 1110 and 1090
    // around 1100.
    const points = pointBars.map(({ t, c }, pointIndex) => ({
      x: 0,
      y: 0,
      t,
      yPrice: c + 1000 + [0, 0, 10, -10][pointIndex],
    }))
    return Object.assign(createNewDrawingObj(type, panel), { points, status: 0, value: 'Support' })
  })
  const redrawFunctionFor = (objects: DrawObj[]) => () => {
    _drawObjArray.splice(0, _drawObjArray.length, ...barsObjects, ...objects)
    webChart_RedrawPanel(panel)
  }
  const [withDrawings, withoutDrawings] = await measureCosts(paintingWork, [
    redrawFunctionFor(drawings),
    redrawFunctionFor([]),
  ])
  expectCost('1,000 drawings outside the visible range', withDrawings - withoutDrawings, paintingWork, 0.5)
})
