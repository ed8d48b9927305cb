import { afterEach, expect, test } from 'vitest'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_initPanelParamConfig } from './panelParam'
import { notNeedSyncKey, webChart_GetPanelSyncInfo } from './storedPanel'

afterEach(clearCharts)

test('a saved chart holds its settings and nothing that belongs to the moment, and brings them back', () => {
  const panel = addPanel('A', makeBars(3), { period: 'M5', stock: { symbolId: '7' }, xOffset: 90, rateLevel: 40 })
  panel.child.push(addPanel('A_1', [], { belong: 'A', panel_type: webChartPanelType.w_child }))
  panel.vItemFixed = Number.NaN
  panel._load_one_line_time_s = 5
  panel.k_line_type = 1
  const saved = webChart_GetPanelSyncInfo('A')!
  expect(saved).toMatchObject({ period: 'M5', stock: { symbolId: '7' }, k_line_type: 1, vItemFixed: null })
  expect(notNeedSyncKey.filter((field) => field in saved)).toEqual([])
  expect(saved._themeOption).toEqual(panel._themeOption)
  expect(webChart_initPanelParamConfig('A', saved)).toMatchObject({ k_line_type: 1, xOffset: -40, rateLevel: 20 })
  expect(webChart_GetPanelSyncInfo('nobody')).toBeUndefined()
})
