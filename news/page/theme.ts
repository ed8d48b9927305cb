/** The dark and the light theme: style variables for the page, and colours for the price chart. */

export const dark_type = {
  '--BgColor': '#111214',
  '--BgOtherColor': '#292B30',
  '--tostColor': '#292B30',
  '--bg-chat-side': '#2d3f40',
  '--FontColor_1': '#ffffff',
  '--FontColor_2': '#71757b',
  '--FontColor_2b': '#adb1b9',
  '--FontColor_3': '#414347',
  '--icon_gray': '#35373b',
  '--BorderLine_m1': '#414347',
  '--BorderLine_m2': '#35373B',
  '--BorderColor2': '#232429',
  '--MainColor_9': '#1c1d21',
  '--newBack': '#EDEFF2',
  '--shadow_color': 'rgba(0,0,0,.12)',
  '--rgb_color': 'rgba(255,255,255,.8)',
  '--Bg_g9': '#1c1d21',
  '--Bg_g6': '#2e3036',
  '--Bg_g5': '#35373B',
  '--Bg_ag6': 'rgba(46, 48, 54, 0.2)',
}

export const white_type: typeof dark_type = {
  '--BgColor': '#fff',
  '--BgOtherColor': '#fff',
  '--tostColor': '#fff',
  '--bg-chat-side': '#ecfbf8',
  '--FontColor_1': '#1f2533',
  '--FontColor_2': '#8E939D',
  '--FontColor_2b': '#5B616E',
  '--FontColor_3': '#C2C5CC',
  '--icon_gray': '#d7d7d9',
  '--BorderLine_m1': '#c2c5cc',
  '--BorderLine_m2': '#f0f0f0',
  '--BorderColor2': '#f5f5f6',
  '--MainColor_9': '#F8F9FB',
  '--newBack': '#1a1a1a',
  '--shadow_color': 'rgba(0,0,0,.12)',
  '--rgb_color': 'rgba(0,0,0,.8)',
  '--Bg_g9': '#F8F9FB',
  '--Bg_g6': '#E3E4E6',
  '--Bg_g5': '#D7D7D9',
  '--Bg_ag6': 'rgba(227,228,230,0.2)',
}

export const dark_js_type = {
  isDark: 1,
  setBgColor: '#111214',
  setFontColor_1: '#ffffff',
  setFontColor_2: '#71757b',
  setFontColor_2b: '#adb1b9',
  setBorderLine_m2: '#35373B',
  setshadow_color: 'rgba(0,0,0,.16)',
  setchart_tip_color: '#292B30',
  setBorderColor2: '#232429',
  seticon_gray: '#35373b',
}

export const white_js_type: typeof dark_js_type = {
  isDark: 0,
  setBgColor: '#fff',
  setFontColor_1: '#1f2533',
  setFontColor_2: '#8E939D',
  setFontColor_2b: '#5B616E',
  setBorderLine_m2: '#edeef0',
  setshadow_color: 'rgba(0,0,0,.16)',
  setchart_tip_color: '#fff',
  setBorderColor2: '#f5f5f6',
  seticon_gray: '#d7d7d9',
}

/** The colours of the current theme. Each of them is also a global variable of the same name. */
export let themeColors = white_js_type

export function setStyleVariables(variables: Record<string, string>): void {
  for (const name of Object.keys(variables)) document.documentElement.style.setProperty(name, variables[name]!)
}

/** Switches to the dark theme if `dark` is 1, otherwise to the light one. An existing price chart keeps its colours. */
export function anhei(dark?: number): void {
  const isDark = Number(dark) === 1
  setStyleVariables(isDark ? dark_type : white_type)
  themeColors = isDark ? dark_js_type : white_js_type
  Object.assign(window, themeColors)
}
