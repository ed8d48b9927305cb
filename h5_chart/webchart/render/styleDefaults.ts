/** Adds the line styles and theme colours that a saved chart lacks. */
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, LineStyle, ThemeOption } from '../state/records'
import { webChart_FrameParam, webchart_kLine_theme_options } from '../state/themes'
import { webChart_LineType } from '../vocabulary/enumerations'

const completeThemes = new WeakSet<ThemeOption>()

/** Adds the missing styles and colours to the main panel that `panel` belongs to, and returns that main panel. */
export function _set_mainPanel_some_default_options(panel: _PanelParam): _PanelParam | undefined {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return undefined
  // Each theme is completed only once, because this function is called several times with each redraw: by each painter
  // that hosts may also call alone.
  if (!completeThemes.has(mainPanel._themeOption)) {
    const theme: Partial<ThemeOption> = mainPanel._themeOption ?? {}
    // Adds missing colours after the existing ones, which replace the defaults. The order of the existing fields must
    // stay, because saved charts are compared as JSON.
    mainPanel._themeOption = Object.assign(theme, { ...webchart_kLine_theme_options(0), ...theme })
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
  mainPanel._open_position ??= orderLineStyle('#07a962')
  mainPanel._stop_profit_position ??= orderLineStyle('#e02020')
  mainPanel._stop_loss_position ??= orderLineStyle('#e02020')
  return mainPanel
}

function orderLineStyle(lineColor: string): LineStyle {
  return { lineWidth: 1, lineColor, lineStyle: webChart_LineType.DASHED_DOT }
}
