/**
 * Loads the chart font, and measures and writes texts on the canvas. The font is part of the page, so that a label has
 * the same width on every phone.
 */
import fontFile from '../font/chart.woff2?inline'
import { engine } from '../state/engine'
import type { YAxis } from '../state/records'
import { embedLtr, embedRtl } from '../vocabulary/directionMarks'

/** Text widths by font and text. They are cached because axis labels repeat in every frame. */
const widths = new Map<string, number>()
/** The cache is cleared at this size, as prices and countdowns always add new texts. */
const maxWidths = 5000

/**
 * Roboto with only Latin and Cyrillic letters, under the font name that the chart's styles use. Texts in other scripts
 * use the phone's own font.
 */
const chartFont = new FontFace('HarmonyOSRegular', `url(${fontFile})`)
document.fonts.add(chartFont)
// Loads the font in a microtask, so that this script isn't recorded as the origin of the request. Developer tools would
// read the whole engine again to show the origin.
void Promise.resolve().then(() => chartFont.load())

document.fonts.addEventListener('loadingdone', () => {
  widths.clear()
  engine.need_refresh = true
})

/**
 * Returns the width of a text in the current font of the context. Pass the font if you know it, because reading it from
 * the context takes longer than the rest of this function.
 */
export function textWidth(ctx: CanvasRenderingContext2D, text: string, font = ctx.font): number {
  const key = `${font} ${text}`
  const cachedWidth = widths.get(key)
  if (cachedWidth !== undefined) return cachedWidth
  if (widths.size >= maxWidths) widths.clear()
  const { width } = ctx.measureText(text)
  widths.set(key, width)
  return width
}

/** Returns the font for the labels and tags of an axis. */
export const axisFont = ({ fontSize, fontFamily }: Pick<YAxis, 'fontSize' | 'fontFamily'>): string =>
  `${fontSize} ${fontFamily}`

/** Whether a text is written from right to left. Its first letter decides. */
export const isRtlText = (text: string): boolean => /^\P{L}*[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/u.test(text)

const numberWithSignAndUnit = /[-+]?\d+(?:[.,:]\d+)*[%°a-z]*/gi

/**
 * Writes one line of a label. In a right-to-left text, numbers with their signs and units are still written from left
 * to right.
 */
export function fillTextLine(ctx: CanvasRenderingContext2D, text: string, x: number, y: number): void {
  const isRtl = isRtlText(text)
  // The text contains marks for its direction, as old web views don't support `ctx.direction`.
  const markedText = isRtl ? embedRtl(text.replace(numberWithSignAndUnit, embedLtr)) : text
  ctx.direction = isRtl ? 'rtl' : 'ltr'
  ctx.fillText(markedText, x, y)
  ctx.direction = 'ltr'
}
