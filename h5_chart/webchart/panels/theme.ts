/** Puts colours on charts: the theme of a box, and the app's colours for rising and falling prices. */
import { webChartRefreshPanelAndChild } from '../render/frameLoop'
import { parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { themeType, webChart_FrameParam, webchart_kLine_theme_options } from '../state/themes'
import { webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'

export const mainPanels = (): _PanelParam[] =>
  webChartPanelArray.filter((panel) => panel.panel_type === webChartPanelType.main)

/** Colours the box and the legend of a panel's chart, or of every chart, after the theme. */
export function set_webchartBackground_logoColor_textColor(panelParam?: _PanelParam): void {
  const mainPanel = webChart_GetMainPanelByPanel(panelParam)
  for (const panel of panelParam ? (mainPanel ? [mainPanel] : []) : mainPanels()) {
    const box: HTMLElement | undefined = parentBoxInfoMap[panel.name]?.el
    if (box) {
      box.style.background = panel._themeOption.backgroundColor
      // For the texts over the chart.
      box.style.color = panel._themeOption.foregroundColor
    }
    webchart_set_logoColor(panel)
    page.webchart_setTopLeftTextColor?.(panel.name)
  }
}

/** The light and the dark theme follow the page; the others, and what a trader has changed in any, are the chart's own. */
const followsPage = ({ _themeOption }: Pick<_PanelParam, '_themeOption'>): boolean =>
  [themeType.light, themeType.dark].some((type) => type === Number(_themeOption.type))

/** The price lines that rise and fall give a colour. */
const colouredLines = [
  ['_buyPrice_line', 'riseFrameColor', 'buyPrice_line'],
  ['_tick_buyPrice_line', 'riseFrameColor', 'buyPrice_line'],
  ['_sellPrice_line', 'fallFrameColor', 'sellPrice_line'],
  ['_tick_sellPrice_line', 'fallFrameColor', 'sellPrice_line'],
] as const

/** A look that was kept, with the page's own theme and the colours of today, also for the price lines that had those of then. */
export function inPageColours<Look extends Partial<_PanelParam>>(look: Look): Look {
  const { _themeOption } = look
  if (!_themeOption || !followsPage({ _themeOption })) return look
  const lines = colouredLines.flatMap(([field, then, now]) => {
    const line = look[field]
    const { lineColor } = webChart_FrameParam[now]
    return line?.lineColor === _themeOption[then] ? [[field, { ...line, lineColor }]] : []
  })
  return { ...look, ...Object.fromEntries(lines), _themeOption: webchart_kLine_theme_options(0) }
}

/** Shows a chart that was saved, perhaps in the other mode or on another device, in its colours. */
export function showSavedTheme(panel: _PanelParam): void {
  Object.assign(panel, inPageColours(panel))
  set_webchartBackground_logoColor_textColor(panel)
}

/** The ground of the reset buttons on the price axes. */
export function webchart_set_logoColor(panel: _PanelParam): void {
  document.documentElement.style.setProperty('--reset-bg-color', panel._themeOption.backgroundColor)
}

/** Sets the engine's rise and fall colours. Charts with a light or dark theme take them on, all others keep their own. */
export function setWebchart_green_red_risefall(riseColor: string, fallColor: string, needUpdatePanel = true): void {
  webChart_FrameParam.candlestick_rise_color = riseColor
  webChart_FrameParam.candlestick_fall_color = fallColor
  webChart_FrameParam.buyPrice_line.lineColor = riseColor
  webChart_FrameParam.sellPrice_line.lineColor = fallColor
  if (!needUpdatePanel) return
  for (const panel of mainPanels().filter(followsPage)) {
    change_webchart_targetPanel_greenRedRiseFall(panel)
    webChartRefreshPanelAndChild(panel)
  }
}

export function change_webchart_targetPanel_greenRedRiseFall(panel: _PanelParam): void {
  if (panel.panel_type !== webChartPanelType.main) return
  const { candlestick_rise_color: rise, candlestick_fall_color: fall } = webChart_FrameParam
  Object.assign(panel._themeOption, {
    riseFrameColor: rise,
    riseSolidColor: rise,
    fallFrameColor: fall,
    fallSolidColor: fall,
  })
  for (const line of [panel._buyPrice_line, panel._tick_buyPrice_line]) line.lineColor = rise
  for (const line of [panel._sellPrice_line, panel._tick_sellPrice_line]) line.lineColor = fall
}
