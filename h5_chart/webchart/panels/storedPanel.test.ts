import { afterEach, expect, test } from 'vitest'
import { webChart_FrameParam, webchart_kLine_theme_options } from '../state/themes'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChartPanelType } from '../vocabulary/enumerations'
import { notNeedSyncKey, webChart_initPanelParamConfig } from './panelParam'
import { readTemplateStyle, webChart_GetPanelSyncInfo } from './storedPanel'

afterEach(clearCharts)

test('a saved chart contains its settings but no transient fields, and can be restored from them', () => {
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

test.each<[type: number | '', keepsColours: boolean]>([
  [1, false],
  [4, false],
  [2, true],
  ['', true],
])('a template with theme "%s" keeps the saved colours: %s', (type, keepsColours) => {
  const savedTheme = { ...webchart_kLine_theme_options(0), type, backgroundColor: '#123456', riseFrameColor: '#111111' }
  const line = (lineColor: string) => ({ lineWidth: 3, lineColor, lineStyle: 1 })
  const stored = { _themeOption: savedTheme, _buyPrice_line: line('#111111'), _sellPrice_line: line('#222222') }
  expect(readTemplateStyle('A', { ...stored, vItemFixed: 5 })).toEqual({
    _themeOption: keepsColours ? savedTheme : webchart_kLine_theme_options(0),
    _buyPrice_line: line(keepsColours ? '#111111' : webChart_FrameParam.buyPrice_line.lineColor),
    // The user has chosen this colour.
    _sellPrice_line: line('#222222'),
  })
})
