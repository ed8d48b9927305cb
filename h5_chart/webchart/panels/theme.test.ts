/*
 * Checks how the colours of rising and falling prices, the page's mode and the stored default
 * style reach new, open and saved charts. The tests change state that outlives a chart, such as
 * `webChart_FrameParam`, the dark flag of `engine` and `localStorage`, and then compare the theme
 * and the price lines of panels. Afterwards, the charts and the storage are cleared, and the page
 * returns to light mode.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { engine, parentBoxInfoMap } from '../state/engine'
import { webChart_FrameParam, webchart_kLine_theme_options } from '../state/themes'
import { startChartPage } from '../testing/chartPage'
import { clearCharts } from '../testing/fixtures'
import { webChart_CreatePanelParam } from './boxes'
import { handleChangeWebchartTheme, webchart_set_default_styles } from './defaultStyle'
import { applyCurrentTheme, setWebchart_green_red_risefall } from './theme'

const storageKey = '_CHART_PANEL_DEFAULT_STYLE_'

beforeAll(() => {
  startChartPage()
})
// Empties the storage before the mode switch, because the switch reads the stored style, and one
// test leaves text there that can't be parsed.
afterEach(() => {
  clearCharts()
  localStorage.clear()
  handleChangeWebchartTheme(false, true)
})

test('webchart_kLine_theme_options accepts the code of a theme as a number or a text', () => {
  expect(webchart_kLine_theme_options().map((theme) => theme.type)).toEqual([1, 4, 2, 3])
  expect(webchart_kLine_theme_options('3')?.type).toBe(3)
  expect(webchart_kLine_theme_options(5)).toBeUndefined()
  engine.global_webchart_is_darkTheme = true
  expect([webchart_kLine_theme_options(0).type, webchart_kLine_theme_options('')?.type]).toEqual([4, 4])
})

// A shared theme would spread colours between charts, because
// `change_webchart_targetPanel_greenRedRiseFall` writes them into the panel's theme object.
test('webchart_kLine_theme_options returns a new theme for each call', () => {
  expect(webchart_kLine_theme_options(1)).not.toBe(webchart_kLine_theme_options(1))
})

test('new rise and fall colours apply to new charts, and to open and saved charts with the light or dark theme', () => {
  setWebchart_green_red_risefall('#26A69A', '#EF5350')
  const light = webChart_CreatePanelParam('light')
  // `hasLightOrDarkTheme` turns the empty type into 0, which is neither 1 nor 4, so this chart
  // keeps #26A69A throughout.
  const custom = webChart_CreatePanelParam('own', {
    _themeOption: { ...webchart_kLine_theme_options(0), type: '' },
  })
  setWebchart_green_red_risefall('#00a480', '#e63c51')
  expect(light._themeOption).toMatchObject({ riseSolidColor: '#00a480', fallFrameColor: '#e63c51' })
  expect([light._buyPrice_line.lineColor, light._tick_sellPrice_line.lineColor]).toEqual(['#00a480', '#e63c51'])
  expect([custom._themeOption.riseSolidColor, custom._buyPrice_line.lineColor]).toEqual(['#26A69A', '#26A69A'])
  expect(webChart_CreatePanelParam('new')._sellPrice_line.lineColor).toBe('#e63c51')

  // With `false`, only the defaults for new charts change. The open chart still has #00a480, like
  // a chart that was saved earlier.
  setWebchart_green_red_risefall('#111111', '#222222', false)
  expect([webChart_FrameParam.candlestick_rise_color, light._themeOption.riseSolidColor]).toEqual([
    '#111111',
    '#00a480',
  ])
  // `recolorLines` compares each line with the theme's old colour. The sell line is no longer
  // #e63c51, so it stays #333333, while the buy line goes from #00a480 to #111111.
  light._sellPrice_line.lineColor = '#333333'
  applyCurrentTheme(light)
  applyCurrentTheme(custom)
  const shown = [light, custom].map((panel) => [panel._themeOption.riseSolidColor, panel._buyPrice_line.lineColor])
  expect([...shown, light._sellPrice_line.lineColor]).toEqual([
    ['#111111', '#111111'],
    ['#26A69A', '#26A69A'],
    '#333333',
  ])
})

test('the switch to dark mode replaces the theme of every chart and of the stored default style', () => {
  const panel = webChart_CreatePanelParam('A', { _themeOption: { ...webchart_kLine_theme_options(0), type: '' } })
  handleChangeWebchartTheme(true, true)
  expect(panel._themeOption.type).toBe(4)
  expect(parentBoxInfoMap.A.el.style.background).toBe('rgb(17, 18, 20)')
  expect(localStorage.getItem(storageKey)).toBeNull()

  // The lines are saved with the theme that the user has chosen.
  const { lineColor } = panel._buyPrice_line
  // The panel has a `replacedTheme` now, so the new colours go into its dark theme, but not into
  // its price lines.
  setWebchart_green_red_risefall('#333333', '#444444')
  expect([panel._themeOption.riseSolidColor, panel._buyPrice_line.lineColor]).toEqual(['#333333', lineColor])

  // The switch turns the stored theme 2 into 1 and keeps the 50. The open chart doesn't adopt the
  // stored style and stays at 35.
  localStorage.setItem(storageKey, JSON.stringify({ hItemFixed: 50, _themeOption: { type: 2 } }))
  handleChangeWebchartTheme(false, true)
  const stored = JSON.parse(localStorage.getItem(storageKey)!)
  expect([stored.hItemFixed, stored._themeOption.type, panel._themeOption.type, panel.hItemFixed]).toEqual([
    50, 1, 1, 35,
  ])
})

// Types 1 and 4 are replaced by the complete dark theme, so the background #123456 is lost. Type 2
// and the empty type keep it.
test.each<[number | '', number | '', string]>([
  [1, 4, '#111214'],
  [4, 4, '#111214'],
  [2, 2, '#123456'],
  ['', '', '#123456'],
])('on a dark page, a chart that was saved with theme "%s" has theme "%s"', (type, shown, ground) => {
  engine.global_webchart_is_darkTheme = true
  const _themeOption = { ...webchart_kLine_theme_options(0), type, backgroundColor: '#123456' }
  const panel = webChart_CreatePanelParam('A', { _themeOption })
  applyCurrentTheme(panel)
  expect(panel._themeOption).toMatchObject({ type: shown, backgroundColor: ground })
})

test('the stored default style sets the zoom level, and with it the widths of slots and bars', () => {
  const panel = webChart_CreatePanelParam('A')
  // The null isn't taken over: the panel ends with chart type 2. The widths 12.8 and 9 aren't
  // stored, but follow from level 35.
  localStorage.setItem(storageKey, JSON.stringify({ rateLevel: 35, hItemFixed: 50, k_line_type: null }))
  webchart_set_default_styles(panel)
  expect(panel).toMatchObject({ rateLevel: 35, wItem: 12.8, wItemRect: 9, hItemFixed: 50, k_line_type: 2 })
})

test('an unreadable default style changes nothing and stays stored', () => {
  const report = vi.spyOn(console, 'error').mockReturnValue()
  const panel = webChart_CreatePanelParam('A')
  localStorage.setItem(storageKey, '{broken')
  handleChangeWebchartTheme(true, true)
  webchart_set_default_styles(panel)
  expect([panel._themeOption.type, panel.hItemFixed, localStorage.getItem(storageKey)]).toEqual([4, 35, '{broken'])
  expect(report).toHaveBeenCalled()
})
