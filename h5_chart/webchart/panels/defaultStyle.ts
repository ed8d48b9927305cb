/**
 * Switches between the light and the dark theme, and applies the default style for charts if the page's storage has
 * one.
 */
import { webChart_ChangePanelRateLevel } from '../axes/viewport'
import { webChart_refresh_now } from '../render/frameLoop'
import { engine } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { store, storedText } from '../state/storage'
import { themeType, webchart_kLine_theme_options } from '../state/themes'
import { webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webchart_show_mainPanel_volumn } from './footVolume'
import { getMainPanels, set_webchartBackground_logoColor_textColor, userThemeOf } from './theme'

/**
 * The stored default style is a JSON object with fields of `_PanelParam`. This module updates it, but never creates it.
 */
const storageKey = '_CHART_PANEL_DEFAULT_STYLE_'

const createTheme = (themeCode: number) => webchart_kLine_theme_options(themeCode)!

/**
 * Switches all charts to the dark or the light theme, including charts with another theme. With `noSync`, saved charts
 * keep the theme that the user has chosen.
 */
export function handleChangeWebchartTheme(isDark: boolean, noSync = false): void {
  const userThemes = getMainPanels().map((panel) => ({ panel, userTheme: userThemeOf(panel) }))
  engine.global_webchart_is_darkTheme = isDark
  const themeCode = isDark ? themeType.dark : themeType.light
  for (const panel of getMainPanels()) panel._themeOption = createTheme(themeCode)
  const style = parseStyle(storedText(storageKey))
  if (style) store(storageKey, { ...style, _themeOption: createTheme(themeCode) })
  // Applies only the colours, to all charts.
  webchart_set_default_styles(undefined, true, true)
  if (noSync) for (const { panel, userTheme } of userThemes) panel._themeOption.replacedTheme = userTheme
  else page.handleSyncAllPanelData?.()
}

/**
 * Applies the stored default style to a main panel, or to all of them. With `onlyUpdateThemeOption`, applies only its
 * colours.
 */
export function webchart_set_default_styles(
  panelParam?: _PanelParam,
  isAllMainPanel = false,
  onlyUpdateThemeOption = false,
): void {
  if (panelParam && panelParam.panel_type !== webChartPanelType.main) return
  const givenPanels = panelParam ? [panelParam] : []
  const panels = isAllMainPanel ? getMainPanels() : givenPanels
  for (const panel of panels) {
    applyStoredStyle(panel, onlyUpdateThemeOption)
    if (!onlyUpdateThemeOption) webchart_show_mainPanel_volumn(panel)
    set_webchartBackground_logoColor_textColor(panel)
  }
  webChart_refresh_now()
}

function applyStoredStyle(panel: _PanelParam, onlyTheme: boolean): void {
  const styleText = storedText(storageKey)
  if (!styleText) {
    // Theme 0 is the light or the dark theme, whichever the page has now.
    panel._themeOption = createTheme(0)
    return
  }
  // Parsed again for each panel, because panels must not share records.
  const style = parseStyle(styleText)
  if (!style) return
  const { _themeOption, rateLevel } = style
  const previousLevel = panel.rateLevel
  const fields = Object.entries(onlyTheme ? { _themeOption } : style)
  const definedFields = fields.filter(([, value]) => value !== undefined && value !== null)
  Object.assign(panel, Object.fromEntries(definedFields))
  if (onlyTheme || rateLevel === previousLevel) return
  // The panel already has the level of the style, if there is one. This computes the width of the bars for it. With -1,
  // the time at the right edge stays in place.
  webChart_ChangePanelRateLevel(panel, false, -1, { rateLevel: panel.rateLevel })
}

/**
 * Parses a stored style. Returns undefined if there is none, or if the text isn't a valid style. An invalid text stays
 * in the storage, because it may still be of use to its author.
 */
function parseStyle(text: string | null): Partial<_PanelParam> | undefined {
  if (!text) return undefined
  try {
    const style: unknown = JSON.parse(text)
    if (style && typeof style === 'object' && !Array.isArray(style)) return style
    throw new Error('no record')
  } catch (error) {
    console.error('The stored default style of charts cannot be read.', error)
    return undefined
  }
}
