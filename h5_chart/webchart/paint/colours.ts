/** Colour texts: the same colour at another opacity, its channels, its own opacity. Themes and options hold #… and rgb() forms. */

/** The colour at an opacity in percent; its own opacity counts for nothing. Undefined for named colours. */
export function getFillColorByLineColor(lineColor: string | null | undefined, alpha = 27): string | undefined {
  if (!lineColor) return undefined
  const opacity = Math.trunc(alpha) / 100
  if (lineColor.startsWith('#')) {
    const pair = Math.round(opacity * 255).toString(16)
    return lineColor.slice(0, 7) + pair.padStart(2, '0')
  }
  const [r, g, b] = /^rgba?\((.*)\)/i.exec(lineColor)?.[1].split(',') ?? []
  return b === undefined ? undefined : `rgba(${r.trim()}, ${g.trim()}, ${b.trim()}, ${opacity})`
}

/** The colour as rgba() text with an alpha of 0 to 1, or its three channels as numbers. */
export function colorFrom16toRgba(color: string, alpha?: number): string
export function colorFrom16toRgba(color: string, alpha: number, onlyRgb: true): number[] | ''
export function colorFrom16toRgba(color: string, alpha = 1, onlyRgb?: boolean): string | number[] {
  const channels = channelsOf(color)
  if (!channels) {
    console.error('Unsupported color format:', color)
    return ''
  }
  return onlyRgb ? channels : `rgba(${channels.join(', ')}, ${alpha})`
}

function channelsOf(color: string): number[] | undefined {
  if (color.startsWith('rgb')) return color.match(/\d+/g)?.slice(0, 3).map(Number)
  if (!color.startsWith('#')) return undefined
  const digits = color.length === 4 ? color.slice(1).replace(/./g, '$&$&') : color.slice(1)
  return [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16))
}

/** The channels of a colour of six or eight hexadecimal digits, and the colour without its opacity. */
export function hex2rgb(color: string): { r: number; g: number; b: number; color: string } | undefined {
  const digits = /^#?([\da-f]{6})(?:[\da-f]{2})?$/i.exec(color)?.[1]
  if (!digits) return undefined
  const [r, g, b] = [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16))
  return { r, g, b, color: `#${digits}` }
}

/** What stands for a text that is still to be written has the text's colour, fainter. */
export function placeholderColour(textColour = ''): string {
  const opaque = hex2rgb(textColour)?.color
  if (opaque) return `${opaque}74`
  return (textColour.startsWith('rgb') && getFillColorByLineColor(textColour, 45)) || textColour
}

const opacityForms: readonly (readonly [form: RegExp, read: (digits: string) => number])[] = [
  [/^rgba\(\s*\d+\s*,\s*\d+\s*,\s*\d+\s*,\s*(\d*\.?\d+)\s*\)$/i, Number],
  [/^#[\da-f]{6}([\da-f]{2})$/i, (pair) => Number.parseInt(pair, 16) / 255],
  [/^#[\da-f]{3}([\da-f])$/i, (digit) => Number.parseInt(digit, 16) / 15],
  [/^hsla\(\s*\d+\s*,\s*\d+%\s*,\s*\d+%\s*,\s*(\d*\.?\d+)\s*\)$/i, Number],
]

/** A colour's own opacity, 1 where it states none. */
export function webchart_getColorOpacity(color: string): number {
  for (const [form, read] of opacityForms) {
    const found = form.exec(color)
    if (found) return read(found[1])
  }
  return 1
}

interface Channels {
  r?: number
  g?: number
  b?: number
  /** A text with two decimals where the colour states its opacity, else 1. */
  a: number | string
}

/** The channels of a colour, as a record or as rgba() text without blanks. */
export function webchartAllColorChangeToRgba(color: string): Channels
export function webchartAllColorChangeToRgba(color: string, returnText: true): string
export function webchartAllColorChangeToRgba(color: string, returnText?: boolean): Channels | string {
  const { r, g, b, a } = readChannels(color)
  return returnText ? `rgba(${r},${g},${b},${a})` : { r, g, b, a }
}

function readChannels(color: string): Channels {
  if (color.length === 7 || color.length === 9) {
    const pairs = /^#(..)(..)(..)(..)?$/.exec(color)
    if (pairs) {
      const [r, g, b, a] = pairs.slice(1).map((pair) => Number.parseInt(pair, 16))
      return { r, g, b, a: pairs[4] ? (a / 255).toFixed(2) : 1 }
    }
  }
  const parts = /^rgb(a?)\((.*)\)/.exec(color)
  if (!parts) return { a: 1 }
  const [r, g, b, a] = parts[2].split(',').map(Number)
  return { r, g, b, a: parts[1] ? a.toFixed(2) : 1 }
}

/** How bright a colour looks, 0 to 1. */
const luminance = (r: number, g: number, b: number): number => (0.299 * r + 0.587 * g + 0.114 * b) / 255

/** Black or white, whichever is read more easily on a ground. What shines through it is white. */
export function getFontColorByBgColor(color: string | undefined): '#000' | '#fff' {
  if (!color) return '#000'
  const digits = /^#[\da-f]{3}$/i.test(color) ? color.replace(/[\da-f]/gi, '$&$&') : color
  const pairs = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})([\da-f]{2})?$/i.exec(digits)
  if (!pairs) throw new Error('Invalid hex color format. Supported formats: #RGB, #RRGGBB, #RRGGBBAA')
  const [r, g, b, a] = pairs.slice(1).map((pair = 'ff') => Number.parseInt(pair, 16))
  const alpha = a / 255
  return luminance(r, g, b) * alpha + 1 - alpha > 0.5 ? '#000' : '#fff'
}

/** The default black of a line, which a dark ground would swallow, is white there. Other colours stay what they are. */
export function inkOn(ground: string | undefined, color: string): string {
  const isSwallowed = color.startsWith('#000000') && getFontColorByBgColor(ground) === '#fff'
  return isSwallowed ? color.replace('#000000', '#ffffff') : color
}
