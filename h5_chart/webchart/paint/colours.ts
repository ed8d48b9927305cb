/**
 * Reads the opacity and the channels of CSS colours, changes their opacity, and picks readable colours. Themes and
 * options contain colours in the forms `#…` and `rgb()`.
 */

interface Rgb {
  readonly r: number
  readonly g: number
  readonly b: number
}

/** Returns the channels of a colour with three, six or eight hexadecimal digits. */
function parseHexChannels(digits: string): Rgb {
  // Short colours contain each digit once: "abc" means "aabbcc".
  const longDigits = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  const channelAt = (start: number) => Number.parseInt(longDigits.slice(start, start + 2), 16)
  return { r: channelAt(0), g: channelAt(2), b: channelAt(4) }
}

/** Returns the colour with another opacity, which replaces its own. Undefined for named colours. */
export function getFillColorByLineColor(lineColor: string | null | undefined, opacityPercent = 27): string | undefined {
  if (!lineColor) return undefined
  const opacity = Math.trunc(opacityPercent) / 100
  if (lineColor.startsWith('#')) {
    const alphaDigits = Math.round(opacity * 255).toString(16)
    // The first seven characters are the colour without its own opacity.
    return lineColor.slice(0, 7) + alphaDigits.padStart(2, '0')
  }
  const channelList = /^rgba?\((.*)\)/i.exec(lineColor)?.[1] ?? ''
  const [r, g, b] = channelList.split(',')
  if (b === undefined) return undefined
  return `rgba(${r.trim()}, ${g.trim()}, ${b.trim()}, ${opacity})`
}

/**
 * Returns the colour as an `rgba()` string with an `alpha` from 0 to 1, or with `onlyRgb` its three channels as
 * numbers.
 */
export function colorFrom16toRgba(color: string, alpha?: number): string
export function colorFrom16toRgba(color: string, alpha: number, onlyRgb: true): number[] | ''
export function colorFrom16toRgba(color: string, alpha = 1, onlyRgb?: boolean): string | number[] {
  const channels = getRgbChannels(color)
  if (!channels) {
    console.error('Unsupported color format:', color)
    return ''
  }
  return onlyRgb ? channels : `rgba(${channels.join(', ')}, ${alpha})`
}

function getRgbChannels(color: string): number[] | undefined {
  if (color.startsWith('rgb')) return color.match(/\d+/g)?.slice(0, 3).map(Number)
  if (!color.startsWith('#')) return undefined
  const { r, g, b } = parseHexChannels(color.slice(1))
  return [r, g, b]
}

/** Returns the channels of a colour with six or eight hexadecimal digits, and the colour without its opacity. */
export function hex2rgb(color: string): (Rgb & { color: string }) | undefined {
  const digits = /^#?([\da-f]{6})(?:[\da-f]{2})?$/i.exec(color)?.[1]
  return digits ? { ...parseHexChannels(digits), color: `#${digits}` } : undefined
}

/**
 * Returns the colour of a placeholder for missing text: the text colour with 45 % opacity. Named and three-digit
 * colours stay as they are.
 */
export function getPlaceholderColour(textColour = ''): string {
  // The colour as "#rrggbb", without an opacity of its own.
  const opaqueColour = hex2rgb(textColour)?.color
  // 0x74 is 45 % of 255.
  if (opaqueColour) return `${opaqueColour}74`
  const rgbColour = textColour.startsWith('rgb') ? getFillColorByLineColor(textColour, 45) : undefined
  return rgbColour ?? textColour
}

/** The forms `rgba()`, `#rrggbbaa`, `#rgba` and `hsla()`. Each pattern captures the opacity. */
const opacityFormats: readonly (readonly [pattern: RegExp, parse: (digits: string) => number])[] = [
  [/^rgba\(\s*\d+\s*,\s*\d+\s*,\s*\d+\s*,\s*(\d*\.?\d+)\s*\)$/i, Number],
  [/^#[\da-f]{6}([\da-f]{2})$/i, (pair) => Number.parseInt(pair, 16) / 255],
  [/^#[\da-f]{3}([\da-f])$/i, (digit) => Number.parseInt(digit, 16) / 15],
  [/^hsla\(\s*\d+\s*,\s*\d+%\s*,\s*\d+%\s*,\s*(\d*\.?\d+)\s*\)$/i, Number],
]

/** Returns the opacity of a colour from 0 to 1. It is 1 if the colour doesn't state one. */
export function webchart_getColorOpacity(color: string): number {
  for (const [pattern, parse] of opacityFormats) {
    const match = pattern.exec(color)
    if (match) return parse(match[1])
  }
  return 1
}

interface Channels extends Partial<Rgb> {
  a: number | string
}

/** Returns the channels of a colour as a record, or with `returnText` as an `rgba()` string without spaces. */
export function webchartAllColorChangeToRgba(color: string): Channels
export function webchartAllColorChangeToRgba(color: string, returnText: true): string
export function webchartAllColorChangeToRgba(color: string, returnText?: boolean): Channels | string {
  const { r, g, b, a } = parseRgbaChannels(color)
  return returnText ? `rgba(${r},${g},${b},${a})` : { r, g, b, a }
}

/**
 * Returns the channels of a colour. The opacity `a` is a text with two decimals, or the number 1 if the colour doesn't
 * state one.
 */
function parseRgbaChannels(color: string): Channels {
  if (color.startsWith('#') && (color.length === 7 || color.length === 9)) {
    const alphaDigits = color.slice(7)
    const a = alphaDigits ? (Number.parseInt(alphaDigits, 16) / 255).toFixed(2) : 1
    return { ...parseHexChannels(color.slice(1)), a }
  }
  const channelList = /^rgba?\((.*)\)/.exec(color)?.[1]
  if (channelList === undefined) return { a: 1 }
  const [r, g, b, opacity] = channelList.split(',').map(Number)
  return { r, g, b, a: color.startsWith('rgba') ? opacity.toFixed(2) : 1 }
}

/** Returns how bright a colour looks, from 0 to 1. */
const luminance = ({ r, g, b }: Rgb): number => (0.299 * r + 0.587 * g + 0.114 * b) / 255

/**
 * Returns black or white, whichever is easier to read on a background. Transparent backgrounds are assumed to lie on
 * white.
 */
export function getFontColorByBgColor(color: string | undefined): '#000' | '#fff' {
  if (!color) return '#000'
  const digits = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(color)?.[1]
  if (!digits) throw new Error('Invalid hex color format. Supported formats: #RGB, #RRGGBB, #RRGGBBAA')
  const alpha = digits.length === 8 ? Number.parseInt(digits.slice(6), 16) / 255 : 1
  // White has a luminance of 1, and shows through the background by 1 - alpha.
  const luminanceOnWhite = luminance(parseHexChannels(digits)) * alpha + 1 - alpha
  return luminanceOnWhite > 0.5 ? '#000' : '#fff'
}

/**
 * Returns the colour for a line on a background. Black, the default colour of lines, becomes white on dark backgrounds,
 * where it would be invisible.
 */
export function getVisibleLineColour(background: string | undefined, color: string): string {
  const isInvisible = color.startsWith('#000000') && getFontColorByBgColor(background) === '#fff'
  return isInvisible ? color.replace('#000000', '#ffffff') : color
}
