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
export const withOpacity = (hex: string, alpha: number): string => hex + byteHex((255 * alpha) / 100)

/** Returns a colour with another opacity (in percent). A text that isn't a colour stays as it is. */
export function replaceOpacity(text: string, alpha: number): string {
  const { hex } = parseColorString(text)
  return hex ? withOpacity(hex, alpha) : text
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
  const parts = /^rgba?\(([^)]*)\)$/.exec(text)?.[1].split(',').map(Number)
  if (!parts || parts.length < 3 || parts.length > 4 || parts.some(Number.isNaN)) return {}
  const [r, g, b, a = 1] = parts
  if (Math.min(r, g, b) < 0 || Math.max(r, g, b) > 255) return {}
  return { hex: colorRgbToHex({ r, g, b }), alpha: Math.round(a * 100) }
}

export function colorRgbToHsv({ r, g, b }: Rgb): Hsv {
  const [red, green, blue] = [r / 255, g / 255, b / 255]
  const max = Math.max(red, green, blue)
  const range = max - Math.min(red, green, blue)
  let h = 0
  if (range > 0) {
    if (max === red) h = (green - blue) / range + (green < blue ? 6 : 0)
    else if (max === green) h = (blue - red) / range + 2
    else h = (red - green) / range + 4
  }
  return { h: h * 60, s: max === 0 ? 0 : (range / max) * 100, v: max * 100 }
}

export function colorHsvToRgb({ h, s, v }: Hsv): Rgb {
  const [saturation, value] = [s / 100, v / 100]
  const sector = Math.floor(h / 60)
  const f = h / 60 - sector
  const p = value * (1 - saturation)
  const q = value * (1 - f * saturation)
  const t = value * (1 - (1 - f) * saturation)
  const [r, g, b] = [
    [value, t, p],
    [q, value, p],
    [p, value, t],
    [p, q, value],
    [t, p, value],
    [value, p, q],
  ][sector % 6].map((channel) => Math.round(channel * 255))
  return { r, g, b }
}
