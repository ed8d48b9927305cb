/*
 * Takes a picture of a chart with a selected drawing and compares it, pixel by pixel, with the
 * engine's own canvas. The paint loop is halted first, so a new price can reach the canvas only if
 * taking the picture repaints it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import {
  _drawObjArray,
  createNewDrawingObj,
  panelPointsMap,
  selectObject,
  webChart_CreatePanelParam,
  webChart_refresh_now,
  webChart_ToolType,
  webChartUnselectedAll,
} from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import '../../webchart/tools/all'
import { eventBus } from '../eventBus'
import { useChartStore } from '../stores/chart'
import { captureChart } from './captureChart'

// captureChart looks up the chart by this id and throws an error if there is none.
beforeAll(() => {
  startChartPage().parentElement!.id = 'chartDetail'
})
afterEach(clearCharts)

test('a picture of the chart shows no handles of drawings, and has the newest price even before the next frame is painted', async () => {
  setActivePinia(createPinia())
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' } })
  useChartStore().panelData.panelName = 'main'
  const bars = makeBars(200)
  panelPointsMap.main = bars
  const line = createNewDrawingObj(webChart_ToolType.SLASH, panel)
  line.points = [40, 20].map((i) => ({ x: 0, y: 0, xIdx: i, t: bars[i].t, yPrice: String(bars[i].c), ing: 0 }))
  _drawObjArray.push(line)
  selectObject(line)

  // Stop the engine's paint loop after its next frame.
  vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0)
  await new Promise((done) => setTimeout(done, 50))
  // Paints the present state, so that the later difference from this image comes from the price
  // and not from an outstanding repaint.
  webChart_refresh_now(panel)
  const previousImage = panel.offscreenCanvas.toDataURL()
  // On the page, the legend deselects all objects before a picture is taken.
  eventBus.on('screenShots', () => webChartUnselectedAll())
  bars[0].c += 1
  const picture = await captureChart()
  expect(panel.offscreenCanvas.toDataURL()).not.toBe(previousImage)
  const chartArea = document.createElement('canvas')
  Object.assign(chartArea, { width: panel.offscreenCanvas.width, height: panel.offscreenCanvas.height })
  const ctx = chartArea.getContext('2d')!
  // The canvas has the size of the main panel, which cuts off whatever the picture contains beyond
  // it.
  ctx.drawImage(picture, 0, 0)
  const paintedImage = chartArea.toDataURL()
  // Rebuilds the expected image the way the picture is made, with the background below the
  // transparent parts. Anything else painted over the panel would make the two differ.
  ctx.fillStyle = panel._themeOption.backgroundColor
  ctx.fillRect(0, 0, chartArea.width, chartArea.height)
  ctx.drawImage(panel.offscreenCanvas, 0, 0)
  expect(paintedImage).toBe(chartArea.toDataURL())
})
