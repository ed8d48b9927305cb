/** Applies colours to charts: the theme of each chart, and the page's colours for rising and falling prices. */
import { webChartRefreshPanelAndChild } from '../render/frameLoop'
import { parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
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
 * The price lines in the colour of rising or falling prices: the line's field in a panel, the field of this colour in a
 * theme, and the field of the line's current default style in `webChart_FrameParam`.
 */
const priceLines = [
  { field: '_buyPrice_line', themeColour: 'riseFrameColor', defaultStyle: 'buyPrice_line' },
  { field: '_tick_buyPrice_line', themeColour: 'riseFrameColor', defaultStyle: 'buyPrice_line' },
  { field: '_sellPrice_line', themeColour: 'fallFrameColor', defaultStyle: 'sellPrice_line' },
  { field: '_tick_sellPrice_line', themeColour: 'fallFrameColor', defaultStyle: 'sellPrice_line' },
] as const

/**
 * Updates a saved style with the light or the dark theme to the page's current mode. Its price lines get the current
 * colours, too, unless the user has changed them. A style with another theme stays as it is.
 */
export function withCurrentTheme<Style extends Partial<_PanelParam>>(style: Style): Style {
  const { _themeOption } = style
  if (!_themeOption || !hasLightOrDarkTheme({ _themeOption })) return style
  // Theme 0 is the light or the dark theme, whichever the page has now.
  const updatedStyle = { ...style, _themeOption: webchart_kLine_theme_options(0) }
  for (const { field, themeColour, defaultStyle } of priceLines) {
    const line = style[field]
    const savedThemeColour = _themeOption[themeColour]
    const currentColour = webChart_FrameParam[defaultStyle].lineColor
    const isUnchanged = line?.lineColor === savedThemeColour
    if (isUnchanged) Object.assign(updatedStyle, { [field]: { ...line, lineColor: currentColour } })
  }
  return updatedStyle
}

/**
 * Updates the theme of a saved chart to the page's current mode, light or dark. The chart may have been saved in the
 * other mode, or on another device.
 */
export function applyCurrentTheme(panel: _PanelParam): void {
  Object.assign(panel, withCurrentTheme(panel))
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
  for (const line of [panel._buyPrice_line, panel._tick_buyPrice_line]) line.lineColor = riseColor
  for (const line of [panel._sellPrice_line, panel._tick_sellPrice_line]) line.lineColor = fallColor
}
