/** Applies the language, the theme and the colours of the session to the page and the engine. */
import {
  engine,
  handleChangeWebchartTheme,
  setWebchart_green_red_risefall,
  webChart_FrameParam,
} from '../webchart/engine'
import { colorHexToRgb, parseColorString } from './format/colours'
import type { useMainStore } from './stores/main'

export const defaultRiseColor = '#00a480'
export const defaultFallColor = '#e63c51'

/**
 * Language tags for the `lang` attribute, if they differ from the page's language codes. Browsers use them to
 * choose glyphs and line breaks.
 */
const languageTags: Readonly<Record<string, string>> = { cn: 'zh-CN', tw: 'zh-TW', jp: 'ja' }

/** Returns the colour, or the default if it is invalid. A mistake of the host must not make prices invisible. */
const validColor = (text: string, fallback: string) => (parseColorString(text).hex ? text : fallback)

export function applyTheme(main: ReturnType<typeof useMainStore>): void {
  const root = document.documentElement
  root.lang = languageTags[main.lang] ?? main.lang
  root.dir = main.isRtl ? 'rtl' : 'ltr'
  root.classList.toggle('rtl', main.isRtl)
  root.classList.toggle('ltr', !main.isRtl)
  root.classList.toggle('dark', main.isDark)
  root.classList.toggle('light', !main.isDark)

  const riseColor = validColor(main.riseColor, defaultRiseColor)
  const fallColor = validColor(main.fallColor, defaultFallColor)
  setColourProperties('rise', riseColor)
  setColourProperties('fall', fallColor)

  // Changes the engine only if necessary, because this replaces colours that users have chosen for their charts. Hosts
  // also send values that haven't changed.
  if (main.isDark !== engine.global_webchart_is_darkTheme) handleChangeWebchartTheme(main.isDark, true)
  const { candlestick_rise_color, candlestick_fall_color } = webChart_FrameParam
  if (riseColor !== candlestick_rise_color || fallColor !== candlestick_fall_color) {
    setWebchart_green_red_risefall(riseColor, fallColor)
  }
}

/** Sets the CSS properties of a valid colour, such as `--rise-color` and `--rise-color-rgb`. */
function setColourProperties(name: 'rise' | 'fall', colour: string): void {
  const { style } = document.documentElement
  const { r, g, b } = colorHexToRgb(parseColorString(colour).hex!)!
  style.setProperty(`--${name}-color`, colour)
  style.setProperty(`--${name}-color-rgb`, [r, g, b].join())
}
