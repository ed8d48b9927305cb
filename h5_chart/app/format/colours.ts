/** Parses and converts colours. Charts, settings and the host write them as texts. */

interface Rgb {
  r: number
  g: number
  b: number
}

/** Hue 0 to 360, saturation and value 0 to 100. */
export interface Hsv {
  h: number
  s: number
  v: number
}

interface ParsedColor {
  /** "#rrggbb" */
  hex?: string
  /** Opacity in percent. */
  alpha?: number
}

const byteHex = (value: number) => Math.round(value).toString(16).padStart(2, '0')

export const colorRgbToHex = ({ r, g, b }: Rgb): string => `#${byteHex(r)}${byteHex(g)}${byteHex(b)}`

/** Returns "#rrggbbaa" for the colour "#rrggbb" and an opacity in percent. */
export const withOpacity = (hex: string, opacityPercent: number): string => hex + byteHex((255 * opacityPercent) / 100)

/** Returns a colour with another opacity (in percent). A text that isn't a colour stays as it is. */
export function replaceOpacity(text: string, opacityPercent: number): string {
  const { hex } = parseColorString(text)
  return hex ? withOpacity(hex, opacityPercent) : text
}

/** Parses six hexadecimal digits, with or without "#". Returns undefined for any other text. */
export function colorHexToRgb(text: string): Rgb | undefined {
  const digits = /^#?([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})$/i.exec(text)
  if (!digits) return undefined
  const [r, g, b] = digits.slice(1).map((pair) => Number.parseInt(pair, 16))
  return { r, g, b }
}

/** Parses "#rrggbb", "#rrggbbaa", "rgb(…)" or "rgba(…)". Returns an empty record for any other text. */
export function parseColorString(text: string): ParsedColor {
  const hex = /^(#[0-9a-f]{6})([0-9a-f]{2})?$/i.exec(text)
  if (hex) return { hex: hex[1], alpha: hex[2] ? Math.round((Number.parseInt(hex[2], 16) / 255) * 100) : 100 }
  const channels = /^rgba?\(([^)]*)\)$/.exec(text)?.[1].split(',').map(Number)
  if (!channels || channels.length < 3 || channels.length > 4 || channels.some(Number.isNaN)) return {}
  const [r, g, b, a = 1] = channels
  if (Math.min(r, g, b) < 0 || Math.max(r, g, b) > 255) return {}
  return { hex: colorRgbToHex({ r, g, b }), alpha: Math.round(a * 100) }
}

export function colorRgbToHsv({ r, g, b }: Rgb): Hsv {
  const [red, green, blue] = [r / 255, g / 255, b / 255]
  const max = Math.max(red, green, blue)
  const chroma = max - Math.min(red, green, blue)
  let h = 0
  if (chroma > 0) {
    if (max === red) h = (green - blue) / chroma + (green < blue ? 6 : 0)
    else if (max === green) h = (blue - red) / chroma + 2
    else h = (red - green) / chroma + 4
  }
  return { h: h * 60, s: max === 0 ? 0 : (chroma / max) * 100, v: max * 100 }
}

export function colorHsvToRgb({ h, s, v }: Hsv): Rgb {
  const [saturation, value] = [s / 100, v / 100]
  const sector = Math.floor(h / 60)
  const sectorFraction = h / 60 - sector
  const lowest = value * (1 - saturation)
  const falling = value * (1 - sectorFraction * saturation)
  const rising = value * (1 - (1 - sectorFraction) * saturation)
  const [r, g, b] = [
    [value, rising, lowest],
    [falling, value, lowest],
    [lowest, value, rising],
    [lowest, falling, value],
    [rising, lowest, value],
    [value, lowest, falling],
  ][sector % 6].map((channel) => Math.round(channel * 255))
  return { r, g, b }
}
