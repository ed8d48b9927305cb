/** The switch between light and dark, and the default style of charts that may stand in the page's storage. */
import { webChart_ChangePanelRateLevel } from '../axes/viewport'
import { webChart_refresh_now } from '../render/frameLoop'
import { engine } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { store, storedText } from '../state/storage'
import { themeType, webchart_kLine_theme_options } from '../state/themes'
import { webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webchart_show_mainPanel_volumn } from './footVolume'
import { mainPanels, set_webchartBackground_logoColor_textColor } from './theme'

/** Holds fields of `_PanelParam` as JSON. Nothing here ever creates it. */
const storageKey = '_CHART_PANEL_DEFAULT_STYLE_'

const newTheme = (code: number) => webchart_kLine_theme_options(code)!

/** Puts every chart into the dark or the light theme, whatever its colours were. */
export function handleChangeWebchartTheme(isDark: boolean, noSync = false): void {
  engine.global_webchart_is_darkTheme = isDark
  const code = isDark ? themeType.dark : themeType.light
  for (const panel of mainPanels()) panel._themeOption = newTheme(code)
  const stored = storedText(storageKey)
  const style = stored ? parseStyle(stored) : undefined
  if (style) store(storageKey, { ...style, _themeOption: newTheme(code) })
  webchart_set_default_styles(undefined, true, true)
  if (!noSync) page.handleSyncAllPanelData?.()
}

/** Applies the stored default style, or with `onlyUpdateThemeOption` its colours, to a main panel or to all of them. */
export function webchart_set_default_styles(
  panelParam?: _PanelParam,
  isAllMainPanel = false,
  onlyUpdateThemeOption = false,
): void {
  if (panelParam && panelParam.panel_type !== webChartPanelType.main) return
  const stored = storedText(storageKey)
  for (const panel of isAllMainPanel ? mainPanels() : panelParam ? [panelParam] : []) {
    const previousLevel = panel.rateLevel
    // Parsed for each panel, so that no two share a record.
    const style = stored ? parseStyle(stored) : undefined
    if (style) copyStyle(onlyUpdateThemeOption ? { _themeOption: style._themeOption } : style, panel)
    else if (!stored) panel._themeOption = newTheme(0)
    if (onlyUpdateThemeOption) continue
    if (style && style.rateLevel !== previousLevel)
      webChart_ChangePanelRateLevel(panel, false, -1, { rateLevel: panel.rateLevel })
    webchart_show_mainPanel_volumn(panel)
  }
  set_webchartBackground_logoColor_textColor(isAllMainPanel ? undefined : panelParam)
  webChart_refresh_now()
}

function copyStyle(style: Partial<_PanelParam>, panel: _PanelParam): void {
  const given = Object.entries(style).filter(([, value]) => value !== undefined && value !== null)
  Object.assign(panel, Object.fromEntries(given))
}

/** A text that is no style stays as it is: it may be worth something to whoever wrote it. */
function parseStyle(text: string): Partial<_PanelParam> | undefined {
  try {
    const style: unknown = JSON.parse(text)
    if (style && typeof style === 'object' && !Array.isArray(style)) return style
    throw new Error('no record')
  } catch (error) {
    console.error('The stored default style of charts cannot be read.', error)
    return undefined
  }
}
