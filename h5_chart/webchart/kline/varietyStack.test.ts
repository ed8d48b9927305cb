import { afterEach, expect, test } from 'vitest'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { createNewDrawingObj } from '../objects/drawObj'
import { panelSuperpositionPointsMap } from '../state/engine'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './candlesticks'
import { special_index_varietyStack } from './varietyStack'

afterEach(clearCharts)

test('a second symbol shows in its own colours, scaled by its own visible prices in a panel below', () => {
  const main = addPanel('main', makeBars(200))
  const below = addPanel('below', [], { panel_type: webChartPanelType.w_child, belong: 'main' })
  const obj = createNewDrawingObj(T.SUPERPOSITION, main)
  Object.assign(obj, { belong: 'main', draw_where: 'below', y_control: 'below', stock: { symbolId: '7' } })
  panelSuperpositionPointsMap.main = { 7: makeBars(5).map((bar) => ({ ...bar, o: 5000, h: 5010, l: 4990, c: 5005 })) }

  Object.assign(below.offscreenCanvas, { width: 390, height: 300 })
  const ctx = below.offscreenCanvas.getContext('2d')!
  special_index_varietyStack.draw(ctx, main, obj)
  special_index_varietyStack.draw(ctx, below, obj)
  expect([below._yMaxPrice, below._yMinPrice]).toEqual([5010, 4990])
  const place = [getXValueByIdx(0, below), getYaxisValue(5002, below)].map(Math.round)
  expect([...ctx.getImageData(place[0], place[1], 1, 1).data]).toEqual([0x52, 0xc4, 0x1a, 255])
})
