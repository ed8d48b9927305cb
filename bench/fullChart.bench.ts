/**
 * Measures a chart with 1,000 drawings and 21 indicators: how long it takes to scroll, to process a tick
 * or a tap, and to be saved.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeAll, test, vi } from 'vitest'
import { useChartStore } from '../h5_chart/app/stores/chart'
import { set_webchart_panel_newPriceData } from '../h5_chart/webchart/live/ticks'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_refresh_now } from '../h5_chart/webchart/render/frameLoop'
import { _drawObjArray, panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, volatileBars } from '../h5_chart/webchart/testing/fixtures'
import { tapAt } from '../h5_chart/webchart/testing/touches'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { addDrawings, addIndicators } from './heavyCharts'
import { expectCost, measureCosts, paintingWork } from './measure'

const drawingCount = 1000
const barCount = 20_000

let panel: _PanelParam
// All tests of this file share one chart, because it is costly to build. Changes such as the
// scroll position carry over to the next test, and the chart is cleared only after the last one.
beforeAll(async () => {
  // The store is used outside a Vue component, so a Pinia instance must be active before
  // `useChartStore` is called.
  setActivePinia(createPinia())
  startChartPage()
  await document.fonts.ready
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = volatileBars(barCount)
  const barsObject = createNewDrawingObj(T.KLINE, panel)
  _drawObjArray.push(Object.assign(barsObject, { belong: 'main', draw_where: 'main', y_control: 'main' }))
  webChart_refresh_now(panel)
  addIndicators(panel)
  // Spreads the drawings over the whole series, about 20 bars apart: number 1 starts at bar 19,
  // number 999 at bar 19,930. The 50 bars kept free at the end leave room for the older points,
  // which follow at steps of five bars.
  addDrawings(panel, drawingCount, (i) => Math.floor((i * (barCount - 50)) / drawingCount))
  webChart_refresh_now(panel)
})
afterAll(clearCharts)

function scrollTo(barIndex: number): void {
  // The panels below the main one get the same offset, computed with the bar width of the main
  // panel, so that all of them show the same bars.
  for (const chartPanel of [panel, ...panel.child]) chartPanel.xOffset = barIndex * panel.wItem
  webChart_refresh_now(panel)
}

test(`a chart with ${drawingCount} drawings and 21 indicators scrolls to any bar within the time limit`, async () => {
  // Visits the bars 0, 950, 1,900 and so on up to 18,050. The test then checks the slowest of the
  // 20 positions.
  const scrollFunctions = Array.from({ length: 20 }, (_, i) => () => scrollTo(i * 950))
  const maxCost = Math.max(...(await measureCosts(paintingWork, scrollFunctions)))
  expectCost(`Scroll with ${drawingCount} drawings to the slowest bar`, maxCost, paintingWork, 1.6)
})

test('a tick and a tap are processed within their time limits on a chart with 1,000 drawings', async () => {
  // Returns to the newest bar, which a tick changes. The test before this one ends far back in the
  // series.
  scrollTo(0)
  const [newestBar] = panelPointsMap.main
  let eventCount = 0
  const addTickAndRedraw = () => {
    // The price changes with each tick by up to 0.06. The time advances by only a few milliseconds
    // in total, so all ticks belong to the newest bar.
    const price = newestBar.c + (++eventCount % 7) / 100
    const time = newestBar.t + eventCount
    // The order of the 21 entries is fixed, because the receiver reads them by position. `as
    // const` keeps the tuple type, which a plain array would lose.
    const tickArray = [
      'S',
      price,
      price,
      price,
      price,
      price,
      price,
      price,
      0,
      time,
      0,
      0,
      0,
      2,
      500,
      0,
      1,
      '1',
      1,
      0,
      time,
    ] as const
    set_webchart_panel_newPriceData(tickArray, 'main', true)
    webChart_refresh_now(panel)
  }
  const [tickCost, tapCost] = await measureCosts(paintingWork, [
    addTickAndRedraw,
    () => tapAt(60 + ((++eventCount * 37) % 250), 100),
  ])
  expectCost('Tick with 1,000 drawings', tickCost, paintingWork, 1.6)
  expectCost('Tap with 1,000 drawings', tapCost, paintingWork, 4.6)
})

test('a chart with 1,000 drawings is saved within the time limit', async () => {
  const chart = useChartStore()
  chart.panelData.panelName = 'main'
  chart.setShownVersion()
  const [drawing] = _drawObjArray.filter(({ type }) => type === T.SLASH)
  // Changes one drawing, so that no save gets the same chart as the save before.
  const widenDrawing = () => void Object.assign(drawing, { lineWidth: (drawing.lineWidth ?? 0) + 1 })
  widenDrawing()
  // Saves once before the measurement, because the reference work reads `chart.panelList[0]`.
  // Spreading a missing entry would give an empty object, and the costs would come out far too
  // high.
  chart.saveNow()
  // The limit is relative to the conversion of the same chart, so it also holds if the saved data
  // grows.
  const jsonConversion = {
    name: 'conversion of the chart to JSON',
    run: () => void JSON.stringify({ ...chart.panelList[0] }),
  }
  // `prepare` runs before each round and isn't timed. A round has one call here, so each measured
  // save follows a change.
  const [cost] = await measureCosts(jsonConversion, [() => chart.saveNow()], { prepare: widenDrawing })
  // Replaces the local storage, because the time that the browser takes to store a long text differs
  // widely between machines.
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} })
  const [costWithoutStorage] = await measureCosts(jsonConversion, [() => chart.saveNow()], { prepare: widenDrawing })
  // Restores the local storage before the limit is checked, so that a failure doesn't leave the
  // replacement in place.
  vi.unstubAllGlobals()
  // The limit may be longer than a frame, because a save usually waits until the chart stops moving.
  expectCost('Save with 1,000 drawings, without the local storage', costWithoutStorage, jsonConversion, 4)
  // Only prints the cost with the real storage. No limit applies to it.
  console.info(
    `Save with 1,000 drawings, with the local storage: ${cost.toFixed(1)} times the duration of the conversion to JSON`,
  )
})
