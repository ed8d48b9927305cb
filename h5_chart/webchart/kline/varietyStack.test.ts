/*
 * Follows an overlaid symbol through creation, undo, redo and the deletion of the main panel, and
 * judges the painting by one pixel of the sub-panel's canvas. The imports without names matter for
 * their side effects: `varietyStack`, for example, registers the painter of the symbol.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { webChart_addSuperpositionPoints } from '../bars/overlaySeries'
import { webchart_history_center } from '../history/log'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { webChart_DeletePanel } from '../panels/deletion'
import '../panels/undoObjects'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, panelPointsMap } from '../state/engine'
import type { ChartStock } from '../state/records'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import './candlesticks'
import { webChart_CreateSuperpositionObj } from './seriesObjects'
import './varietyStack'

beforeAll(() => startChartPage())
afterEach(clearCharts)

test('an overlaid symbol has its own colours and price scale; undo removes the symbol and its panel, and redo restores both', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const main = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = makeBars(200)
  const overlay = webChart_CreateSuperpositionObj(main, { symbolId: '7' } as ChartStock)
  // All five bars have the same prices, so the fitted scale must span exactly 4990 to 5010.
  const batch = makeBars(5).map(({ t, te }) => [t, te, 5010, 5000, 4990, 5005])
  webChart_addSuperpositionPoints(main, '7', batch, 1)

  const bodyColor = () => {
    // Looked up at each call, because undo empties `main.child` and redo fills it again.
    const [subPanel] = main.child
    webChart_RedrawPanel(subPanel)
    expect([subPanel._yMaxPrice, subPanel._yMinPrice]).toEqual([5010, 4990])
    // `getImageData` ignores the canvas transform and counts device pixels, so the chart positions
    // are multiplied by the scale.
    const { a: ratio } = subPanel.offscreenCanvas.getContext('2d')!.getTransform()
    // 5002 lies between 5000 and 5005, inside the candle's body at index 0.
    const pixel = [getXValueByIdx(0, subPanel), getYaxisValue(5002, subPanel)].map((px) => Math.round(px * ratio))
    const { data } = subPanel.offscreenCanvas.getContext('2d')!.getImageData(pixel[0], pixel[1], 1, 1)
    return [...data]
  }
  const green = [0x52, 0xc4, 0x1a, 255]
  expect(bodyColor()).toEqual(green)
  webchart_history_center.cancel('main')
  expect([main.child, _drawObjArray.includes(overlay)]).toEqual([[], false])
  webchart_history_center.redo('main')
  expect(bodyColor()).toEqual(green)
  // Deleting the main panel must also remove the objects that belong to it, including the restored
  // symbol.
  webChart_DeletePanel('main')
  expect(_drawObjArray).toEqual([])
})
