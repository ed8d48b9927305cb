/** Colours of the chart: constants for the whole engine, and the four themes made from them. */
import { webChart_LineType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { primaryColor } from '../vocabulary/primaryColor'
import { webchart_getChartLangStr } from '../vocabulary/symbolTexts'
import { engine } from './engine'
import type { LineStyle, ThemeOption } from './records'

export const webchart_green_color = '#26A69A'
export const webchart_red_color = '#EF5350'

const priceLineStyle = (lineColor: string, lineStyle: number): LineStyle => ({ lineWidth: 1, lineColor, lineStyle })

/**
 * Default styles. The page replaces the colours of rising and falling bars. New panels copy the
 * styles of the price lines.
 */
export const webChart_FrameParam = {
  /** Minimum distance between vertical grid lines in px. */
  min_gird_width: 100,
  candlestick_rise_color: webchart_green_color,
  candlestick_fall_color: webchart_red_color,
  linechart_line_width: 1,
  cross_line_width: 1,
  cross_line_color: '#97989a',
  /** Corner radius of the value tags on the axes. */
  radius: 2,
  buyPrice_line: priceLineStyle('#0066ca', webChart_LineType.SOLID),
  sellPrice_line: priceLineStyle('#eb3855', webChart_LineType.SOLID),
  closePrice_line: priceLineStyle('#f5a623', webChart_LineType.DOTTED),
}

export const themeType = { light: 1, greenBlack: 2, blackWhite: 3, dark: 4 } as const

/**
 * Returns all themes in the order of the theme picker. Each call creates new records, because a chart may change
 * the colours of its theme.
 */
function createThemes(): ThemeOption[] {
  const { candlestick_rise_color: rise, candlestick_fall_color: fall } = webChart_FrameParam
  const sharedColours = {
    riseFrameColor: rise,
    riseSolidColor: rise,
    fallFrameColor: fall,
    fallSolidColor: fall,
    lineColor: page.primaryColor ?? primaryColor,
  }
  return [
    {
      type: themeType.light,
      label: webchart_getChartLangStr('lightWhiteTheme', {}, '亮白主题'),
      backgroundColor: '#ffffff',
      coordGridLineColor: '#F2F3F4',
      foregroundColor: '#1f2533',
      axisColor: '#F2F3F4',
      timeDivisionLineColor: '#cccccc',
      ...sharedColours,
      crossTipBackground: '#373c46',
      crossTipTextColor: '#ffffff',
      crossLineColor: '#97989a',
    },
    {
      type: themeType.dark,
      label: webchart_getChartLangStr('darkTheme', {}, '暗黑主题'),
      backgroundColor: '#111214',
      coordGridLineColor: '#232429',
      foregroundColor: '#cccccc',
      axisColor: '#999aa1',
      timeDivisionLineColor: '#333333',
      ...sharedColours,
      crossTipBackground: '#d5d6d9',
      crossTipTextColor: '#1f2533',
      crossLineColor: '#9698a1',
    },
    {
      type: themeType.greenBlack,
      label: webchart_getChartLangStr('greenBlackTheme', {}, '绿黑主题'),
      backgroundColor: '#111214',
      coordGridLineColor: '#232429',
      foregroundColor: '#999aa1',
      axisColor: '#999aa1',
      timeDivisionLineColor: '#666872',
      riseFrameColor: '#1bcf3b',
      riseSolidColor: '#000014',
      fallFrameColor: '#1bcf3b',
      fallSolidColor: '#ffffff',
      lineColor: '#1bcf3b',
      crossTipBackground: '#d5d6d9',
      crossTipTextColor: '#1f2533',
      crossLineColor: '#ffffff',
    },
    {
      type: themeType.blackWhite,
      label: webchart_getChartLangStr('blackWhiteTheme', {}, '黑白主题'),
      backgroundColor: '#ffffff',
      coordGridLineColor: '#F2F3F4',
      foregroundColor: '#8A8F99',
      axisColor: '#F2F3F4',
      timeDivisionLineColor: '#cccccc',
      riseFrameColor: '#000014',
      riseSolidColor: '#ffffff',
      fallFrameColor: '#000014',
      fallSolidColor: '#000014',
      lineColor: '#000014',
      crossTipBackground: '#373c46',
      crossTipTextColor: '#ffffff',
      crossLineColor: '#000014',
    },
  ]
}

/**
 * Returns the theme with the given code, or undefined if there is none. 0 and "" select the default theme of the
 * current light or dark mode. Without a code, returns all themes.
 */
export function webchart_kLine_theme_options(): ThemeOption[]
export function webchart_kLine_theme_options(themeCode: 0): ThemeOption
export function webchart_kLine_theme_options(themeCode: number | string): ThemeOption | undefined
export function webchart_kLine_theme_options(themeCode?: number | string): ThemeOption | ThemeOption[] | undefined {
  if (themeCode === undefined) return createThemes()
  const defaultCode = engine.global_webchart_is_darkTheme ? themeType.dark : themeType.light
  const usedCode = Number(themeCode) === 0 ? defaultCode : Number(themeCode)
  return createThemes().find((theme) => theme.type === usedCode)
}
