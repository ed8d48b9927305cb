/*
 * Runs both power indicators through the chart page, from creation to the legend under the mouse.
 * Each case fills the main panel with 60 bars, adds the indicator, and reads its values from
 * `indexDataMap`. After another refresh, it looks up the indicator's own panel, whose axes turn a
 * bar into a mouse position.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { createIndicator, webChart_NewIndexType } from '../panels/addIndicator'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { webChart_refresh_now } from '../render/frameLoop'
import { indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { index_shock_bears, index_shock_bulls } from './shock_bears'

beforeAll(() => {
  startChartPage()
})
afterEach(clearCharts)

test.each([
  ['Bears', T.INDEX_SHOCK_BEARS, index_shock_bears, 'l'],
  ['Bulls', T.INDEX_SHOCK_BULLS, index_shock_bulls, 'h'],
] as const)('%s Power shows bars that begin at zero, in a panel of its own', (name, type, module, key) => {
  const panel = webChart_CreatePanelParam('main')
  panelPointsMap.main = makeBars(60)
  webChart_refresh_now(panel)
  const obj = createIndicator(type)
  webChart_NewIndexType(obj, panel)
  const bars = panelPointsMap.main
  const data = () => indexDataMap[obj.name]
  const oldest = bars[bars.length - 1]
  // Bars are newest first, so index 59 is the oldest. The average starts there at that bar's own
  // close.
  expect(data().array.at(-1)).toEqual({ x: 59, y: oldest[key] - oldest.c })

  webChart_refresh_now(panel)
  const subPanel = webChart_GetPanelParamByName(obj.draw_where)!
  expect(subPanel).not.toBe(panel)
  // Half of the value lies between zero and the end of the bar.
  const [x, y] = [getXValueByIdx(3, subPanel), getYaxisValue(data().array[3].y / 2, subPanel)]
  expect(module.isMouseIn?.(x, y, obj, subPanel)).toBe(true)
  module.calcCurrentMouseItem?.(obj, 3, 3, 0)
  const texts = data()._top_left_TextArr!.map(({ text }) => text)
  expect(texts[0]).toBe(`${name}(13)`)
  // A value is either negative or not, so one of the two legend entries stays N/A.
  expect(texts.slice(1).filter((text) => text !== 'N/A')).toHaveLength(1)
})
