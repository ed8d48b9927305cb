/** Shows the session's language, mode and colours on the page and in the engine. */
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

/** By these the browser chooses the shapes of characters, and where a line may end. */
const languageTags: Readonly<Record<string, string>> = { cn: 'zh-CN', tw: 'zh-TW', jp: 'ja' }

/** The colour when it is one, else the default: a host's typing error must not take the chart's colours away. */
const validColor = (text: string, fallback: string) => (parseColorString(text).hex ? text : fallback)

export function applyTheme(main: ReturnType<typeof useMainStore>): void {
  const { documentElement: root } = document
  root.lang = languageTags[main.lang] ?? main.lang
  root.dir = main.isRtl ? 'rtl' : 'ltr'
  root.classList.toggle('rtl', main.isRtl)
  root.classList.toggle('ltr', !main.isRtl)
  root.classList.toggle('dark', main.isDark)
  root.classList.toggle('light', !main.isDark)

  const colours = {
    rise: validColor(main.riseColor, defaultRiseColor),
    fall: validColor(main.fallColor, defaultFallColor),
  }
  for (const [name, colour] of Object.entries(colours)) {
    const { r, g, b } = colorHexToRgb(parseColorString(colour).hex!)!
    root.style.setProperty(`--${name}-color`, colour)
    root.style.setProperty(`--${name}-color-rgb`, [r, g, b].join())
  }
  // Both replace what traders have chosen for their charts, and hosts also tell what hasn't changed.
  if (main.isDark !== engine.global_webchart_is_darkTheme) handleChangeWebchartTheme(main.isDark, true)
  const { candlestick_rise_color, candlestick_fall_color } = webChart_FrameParam
  if (colours.rise !== candlestick_rise_color || colours.fall !== candlestick_fall_color) {
    setWebchart_green_red_risefall(colours.rise, colours.fall)
  }
}
