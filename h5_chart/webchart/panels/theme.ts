/** Applies colours to charts: the theme of each chart, and the page's colours for rising and falling prices. */
import { webChartRefreshPanelAndChild } from '../render/frameLoop'
import { parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, ThemeOption } from '../state/records'
import { themeType, webChart_FrameParam, webchart_kLine_theme_options } from '../state/themes'
import { webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'

export const getMainPanels = (): _PanelParam[] =>
  webChartPanelArray.filter((panel) => panel.panel_type === webChartPanelType.main)

/** Applies the theme of a panel's chart to its box and legend. Without a panel, updates all charts. */
export function set_webchartBackground_logoColor_textColor(panelParam?: _PanelParam): void {
  const panels = panelParam ? [webChart_GetMainPanelByPanel(panelParam)] : getMainPanels()
  for (const panel of panels) {
    if (!panel) continue
    const box: HTMLElement | undefined = parentBoxInfoMap[panel.name]?.el
    if (box) {
      box.style.background = panel._themeOption.backgroundColor
      // The texts over the chart inherit this colour.
      box.style.color = panel._themeOption.foregroundColor
    }
    webchart_set_logoColor(panel)
    page.webchart_setTopLeftTextColor?.(panel.name)
  }
}

/**
 * Only the light and the dark theme follow the page's mode. All other themes, and colours that the user has changed,
 * are the same in both modes. Such changed themes have an empty `type`.
 */
const hasLightOrDarkTheme = ({ _themeOption }: Pick<_PanelParam, '_themeOption'>): boolean =>
  [themeType.light, themeType.dark].some((type) => type === Number(_themeOption.type))

/**
 * Returns the theme that the user has chosen instead of the light or dark one, even if a switch of the page's mode has
 * replaced it.
 */
export const userThemeOf = (panel: _PanelParam): ThemeOption | undefined =>
  hasLightOrDarkTheme(panel) ? panel._themeOption.replacedTheme : panel._themeOption

/** The price lines of a panel in the colour of rising prices, and those in the colour of falling prices. */
const buyLines = ['_buyPrice_line', '_tick_buyPrice_line'] as const
const sellLines = ['_sellPrice_line', '_tick_sellPrice_line'] as const
type PriceLines = typeof buyLines | typeof sellLines

/**
 * Updates the light or dark theme of a saved style to the page's current mode, and the colours of its price lines.
 * Other themes stay as they are.
 */
export function withCurrentTheme<Style extends Partial<_PanelParam>>(style: Style): Style {
  const { _themeOption: savedTheme } = style
  if (!savedTheme || !hasLightOrDarkTheme({ _themeOption: savedTheme })) return style
  // Theme 0 is the light or the dark theme, whichever the page has now.
  const newStyle = { ...style, _themeOption: webchart_kLine_theme_options(0) }
  const { buyPrice_line, sellPrice_line } = webChart_FrameParam
  recolorLines(newStyle, buyLines, savedTheme.riseFrameColor, buyPrice_line.lineColor)
  recolorLines(newStyle, sellLines, savedTheme.fallFrameColor, sellPrice_line.lineColor)
  return newStyle
}

/**
 * Replaces the colour of price lines. Lines in another colour than `oldColor` stay, because the user has changed them.
 */
function recolorLines(style: Partial<_PanelParam>, fields: PriceLines, oldColor: string, lineColor: string): void {
  for (const field of fields) {
    const line = style[field]
    if (line?.lineColor === oldColor) Object.assign(style, { [field]: { ...line, lineColor } })
  }
}

/**
 * Updates the theme of a saved chart to the page's current mode, light or dark. The chart may have been saved in the
 * other mode, or on another device.
 */
export function applyCurrentTheme(panel: _PanelParam): void {
  const { replacedTheme } = panel._themeOption
  Object.assign(panel, withCurrentTheme(panel))
  panel._themeOption.replacedTheme = replacedTheme
  set_webchartBackground_logoColor_textColor(panel)
}

/** Sets the background of the reset buttons on the price axes. */
export function webchart_set_logoColor(panel: _PanelParam): void {
  document.documentElement.style.setProperty('--reset-bg-color', panel._themeOption.backgroundColor)
}

/**
 * Sets the colours of rising and falling prices for new charts. Open charts with the light or dark theme adopt them,
 * too, unless `needUpdatePanel` is false.
 */
export function setWebchart_green_red_risefall(riseColor: string, fallColor: string, needUpdatePanel = true): void {
  webChart_FrameParam.candlestick_rise_color = riseColor
  webChart_FrameParam.candlestick_fall_color = fallColor
  webChart_FrameParam.buyPrice_line.lineColor = riseColor
  webChart_FrameParam.sellPrice_line.lineColor = fallColor
  if (!needUpdatePanel) return
  for (const panel of getMainPanels().filter(hasLightOrDarkTheme)) {
    change_webchart_targetPanel_greenRedRiseFall(panel)
    webChartRefreshPanelAndChild(panel)
  }
}

/** Applies the current colours of rising and falling prices to the theme and the price lines of a main panel. */
export function change_webchart_targetPanel_greenRedRiseFall(panel: _PanelParam): void {
  if (panel.panel_type !== webChartPanelType.main) return
  const { candlestick_rise_color: riseColor, candlestick_fall_color: fallColor } = webChart_FrameParam
  Object.assign(panel._themeOption, {
    riseFrameColor: riseColor,
    riseSolidColor: riseColor,
    fallFrameColor: fallColor,
    fallSolidColor: fallColor,
  })
  // The saved chart has the user's theme, and its lines must keep matching it.
  if (panel._themeOption.replacedTheme) return
  for (const field of buyLines) panel[field].lineColor = riseColor
  for (const field of sellLines) panel[field].lineColor = fallColor
}
