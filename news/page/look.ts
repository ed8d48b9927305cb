/** The look of a render: colours, fonts, scaling, theme and the classes that carry them. Both pages begin with it. */
import { mainElement, show } from './dom'
import { setFontLevel } from './height'
import { ARABIC, hasEastAsianLook, languageOf, languageTag } from './languages'
import type { NewsColorScheme } from './record'
import { mainWidth } from './scaling'
import { anhei, setStyleVariables } from './theme'

export interface Look {
  width?: number
  langId: number
  fontLevel: number
  dark?: number
  colors: NewsColorScheme
}

/** A colour "#abc" or "#aabbcc" with an alpha; any other text is left as it is. */
export function colorRgb(color: string, alpha = 1): string {
  const text = color.toLowerCase()
  if (!/^#([\da-f]{3}|[\da-f]{6})$/.test(text)) return text
  const digits = text.length === 4 ? text.slice(1).replace(/./g, '$&$&') : text.slice(1)
  const channels = [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16))
  return `RGBA(${channels.join(',')},${alpha})`
}

export function applyLook({ width, langId, fontLevel, dark, colors }: Look): void {
  const main = mainElement()
  // Type 2 keeps rises green by name; elsewhere the trend colours change places, and the page class with them.
  const rising = colors.type === 2
  main.classList.toggle('rise-container', rising)
  main.classList.toggle('fall-container', !rising)
  const [green, red] = rising ? [colors.up, colors.down] : [colors.down, colors.up]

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
  show(main, true)
  main.classList.toggle('en_main_box', !hasEastAsianLook(langId))
  setFontLevel(fontLevel)
}

export function setPageLanguage(langId: number): void {
  document.documentElement.lang = languageTag(langId)
  document.body.classList.toggle('body_ar', langId === ARABIC)
}
