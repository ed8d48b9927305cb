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

const parseHex = (digits: string): number => Number.parseInt(digits, 16)

/** Parses six hexadecimal digits, with or without "#". Returns undefined for any other text. */
export function colorHexToRgb(text: string): Rgb | undefined {
  const match = /^#?(?<r>[0-9a-f]{2})(?<g>[0-9a-f]{2})(?<b>[0-9a-f]{2})$/i.exec(text)
  if (!match?.groups) return undefined
  const { r, g, b } = match.groups
  return { r: parseHex(r), g: parseHex(g), b: parseHex(b) }
}

/** Parses "#rrggbb", "#rrggbbaa", "rgb(…)" or "rgba(…)". Returns an empty record for any other text. */
export const parseColorString = (text: string): ParsedColor => parseHexColor(text) ?? parseRgbColor(text) ?? {}

function parseHexColor(text: string): ParsedColor | undefined {
  const match = /^(?<hex>#[0-9a-f]{6})(?<alpha>[0-9a-f]{2})?$/i.exec(text)
  if (!match?.groups) return undefined
  const { hex, alpha = 'ff' } = match.groups
  return { hex, alpha: Math.round((parseHex(alpha) / 255) * 100) }
}

function parseRgbColor(text: string): ParsedColor | undefined {
  const match = /^rgba?\((?<channels>[^)]*)\)$/.exec(text)
  if (!match?.groups) return undefined
  const channels = match.groups.channels.split(',').map(Number)
  if (channels.length < 3 || channels.length > 4 || channels.some(Number.isNaN)) return undefined

  const [r, g, b, opacity = 1] = channels
  const isInRange = Math.min(r, g, b) >= 0 && Math.max(r, g, b) <= 255
  return isInRange ? { hex: colorRgbToHex({ r, g, b }), alpha: Math.round(opacity * 100) } : undefined
}

export function colorRgbToHsv({ r, g, b }: Rgb): Hsv {
  const red = r / 255
  const green = g / 255
  const blue = b / 255
  const max = Math.max(red, green, blue)
  const chroma = max - Math.min(red, green, blue)
  /** The sector of the colour wheel, from 0 to 6, with a fraction. */
  let sector = 0
  if (chroma > 0) {
    if (max === red) sector = (green - blue) / chroma + (green < blue ? 6 : 0)
    else if (max === green) sector = (blue - red) / chroma + 2
    else sector = (red - green) / chroma + 4
  }
  return { h: sector * 60, s: max === 0 ? 0 : (chroma / max) * 100, v: max * 100 }
}

export function colorHsvToRgb({ h, s, v }: Hsv): Rgb {
  const saturation = s / 100
  const value = v / 100
  const sector = Math.floor(h / 60)
  const sectorFraction = h / 60 - sector
  const lowest = value * (1 - saturation)
  const falling = value * (1 - sectorFraction * saturation)
  const rising = value * (1 - (1 - sectorFraction) * saturation)
  const channelsBySector = [
    [value, rising, lowest],
    [falling, value, lowest],
    [lowest, value, rising],
    [lowest, falling, value],
    [rising, lowest, value],
    [value, lowest, falling],
  ]
  const [r, g, b] = channelsBySector[sector % 6]
  return { r: Math.round(r * 255), g: Math.round(g * 255), b: Math.round(b * 255) }
}
