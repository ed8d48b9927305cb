/** Line styles and theme colours of a chart that its saved record lacks. */
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, LineStyle, ThemeOption } from '../state/records'
import { webChart_FrameParam, webchart_kLine_theme_options } from '../state/themes'
import { webChart_LineType } from '../vocabulary/enumerations'

const completeThemes = new WeakSet<ThemeOption>()

/** Fills in what the main panel of a panel lacks, and returns the main panel. */
export function _set_mainPanel_some_default_options(panel: _PanelParam): _PanelParam | undefined {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return undefined
  // Every painter asks for this in every frame, and the themes are built anew for every call.
  if (!completeThemes.has(mainPanel._themeOption)) {
    const defaults = webchart_kLine_theme_options(0)
    mainPanel._themeOption = Object.assign(mainPanel._themeOption ?? {}, { ...defaults, ...mainPanel._themeOption })
    completeThemes.add(mainPanel._themeOption)
  }
  mainPanel._buyPrice_line ??= { ...webChart_FrameParam.buyPrice_line }
  mainPanel._sellPrice_line ??= { ...webChart_FrameParam.sellPrice_line }
  mainPanel._closePrice_line ??= { ...webChart_FrameParam.closePrice_line }
  mainPanel._crossLine ??= {
    lineWidth: webChart_FrameParam.cross_line_width,
    lineColor: webChart_FrameParam.cross_line_color,
    lineStyle: webChart_LineType.SOLID,
  }
  mainPanel._open_position ??= orderLine('#07a962')
  mainPanel._stop_profit_position ??= orderLine('#e02020')
  mainPanel._stop_loss_position ??= orderLine('#e02020')
  return mainPanel
}

const orderLine = (lineColor: string): LineStyle => ({
  lineWidth: 1,
  lineColor,
  lineStyle: webChart_LineType.DASHED_DOT,
})
