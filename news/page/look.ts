/**
 * Sets the look of the page: colours, fonts, scaling and theme. Both pages call `applyLook` before they show an
 * article.
 */
import { mainElement, setVisible } from './dom'
import { setFontLevel } from './height'
import { ARABIC, hasEastAsianLayout, languageOf, languageTag } from './languages'
import type { NewsColorScheme } from './record'
import { mainWidth } from './scaling'
import { anhei, setStyleVariables } from './theme'

export interface LookOptions {
  width?: number
  langId: number
  fontLevel: number
  dark?: number
  colors: NewsColorScheme
}

/** Adds an alpha value to a colour such as "#abc" or "#aabbcc". Returns any other text in lower case. */
export function colorRgb(color: string, alpha = 1): string {
  const text = color.toLowerCase()
  if (!/^#([\da-f]{3}|[\da-f]{6})$/.test(text)) return text
  const digits = text.length === 4 ? text.slice(1).replace(/./g, '$&$&') : text.slice(1)
  const channels = [0, 2, 4].map((i) => Number.parseInt(digits.slice(i, i + 2), 16))
  return `RGBA(${channels.join(',')},${alpha})`
}

export function applyLook({ width, langId, fontLevel, dark, colors }: LookOptions): void {
  const main = mainElement()
  // The style sheet calls the two trend colours green and red, and needs to know which of them means rising prices.
  const risesAreGreen = colors.type === 2
  main.classList.toggle('rise-container', risesAreGreen)
  main.classList.toggle('fall-container', !risesAreGreen)
  const [green, red] = risesAreGreen ? [colors.up, colors.down] : [colors.down, colors.up]

  const { fonts } = languageOf(langId)
  document.documentElement.setAttribute('style', '')
  setStyleVariables({
    '--color': colors.mainColor,
    '--fontFamily': fonts,
    '--fontFamilyRegular': fonts,
    '--tl_red': red,
    '--tl_green': green,
    '--tl_redr': colorRgb(red, 0.2),
    '--tl_greenr': colorRgb(green, 0.2),
  })
  mainWidth(width)
  anhei(dark)

  main.classList.remove('fixed_bt')
  setVisible(main, true)
  main.classList.toggle('en_main_box', !hasEastAsianLayout(langId))
  setFontLevel(fontLevel)
}

export function setPageLanguage(langId: number): void {
  document.documentElement.lang = languageTag(langId)
  document.body.classList.toggle('body_ar', langId === ARABIC)
}
