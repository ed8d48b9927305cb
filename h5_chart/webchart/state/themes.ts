/** The chart's colours: the engine-wide style constants, and the four themes made from them. */
import { webChart_LineType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { primaryColor } from '../vocabulary/primaryColor'
import { webchart_getChartLangStr } from '../vocabulary/symbolTexts'
import { engine } from './engine'
import type { LineStyle, ThemeOption } from './records'

export const webchart_green_color = '#26A69A'
export const webchart_red_color = '#EF5350'

const priceLine = (lineColor: string, lineStyle: number): LineStyle => ({ lineWidth: 1, lineColor, lineStyle })

/** The app's rise and fall colours replace four of these; new panels copy the price lines. */
export const webChart_FrameParam = {
  /** Distance in px that the vertical grid aims at. */
  min_gird_width: 100,
  candlestick_rise_color: webchart_green_color,
  candlestick_fall_color: webchart_red_color,
  linechart_line_width: 1,
  cross_line_width: 1,
  cross_line_color: '#97989a',
  /** Corners of the value tags on the axes. */
  radius: 2,
  buyPrice_line: priceLine('#0066ca', webChart_LineType.SOLID),
  sellPrice_line: priceLine('#eb3855', webChart_LineType.SOLID),
  closePrice_line: priceLine('#f5a623', webChart_LineType.DOTTED),
}

export const themeType = { light: 1, greenBlack: 2, blackWhite: 3, dark: 4 } as const

/** All themes in the order of the theme picker, built anew for every call: each chart may change its own colours. */
function allThemes(): ThemeOption[] {
  const { candlestick_rise_color: rise, candlestick_fall_color: fall } = webChart_FrameParam
  const marketColours = {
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
      ...marketColours,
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
      ...marketColours,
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

/** The theme of a code, 0 and "" meaning that of the current mode; undefined for an unknown code. Without a code, all. */
export function webchart_kLine_theme_options(): ThemeOption[]
export function webchart_kLine_theme_options(type: 0): ThemeOption
export function webchart_kLine_theme_options(type: number | string): ThemeOption | undefined
export function webchart_kLine_theme_options(type?: number | string): ThemeOption | ThemeOption[] | undefined {
  if (type === undefined) return allThemes()
  const currentMode = engine.global_webchart_is_darkTheme ? themeType.dark : themeType.light
  const code = Number(type) === 0 ? currentMode : Number(type)
  return allThemes().find((theme) => theme.type === code)
}
