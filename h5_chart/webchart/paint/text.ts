/**
 * Texts on the canvas: their font, which comes with the page so that a label is as wide on every phone, and their widths.
 * Axis labels repeat in every frame, so each text is measured once for each font.
 */
import fontFile from '../font/chart.woff2?inline'
import { engine } from '../state/engine'
import type { YAxis } from '../state/records'
import { fromLeft, fromRight } from '../vocabulary/directionMarks'

const widths = new Map<string, number>()
/** Prices and countdowns never stop bringing new texts. */
const maxTexts = 5000

/** Roboto, cut down to Latin and Cyrillic letters. Other scripts are written in the phone's own font. */
const chartFont = new FontFace('HarmonyOSRegular', `url(${fontFile})`)
document.fonts.add(chartFont)
// Not from here: developer tools note where a request comes from, and would read the whole engine again for that.
void Promise.resolve().then(() => chartFont.load())

document.fonts.addEventListener('loadingdone', () => {
  widths.clear()
  engine.need_refresh = true
})

/** The width of a text in the context's current font. Asking a context for that takes longer than all else here: tell it if you know it. */
export function textWidth(ctx: CanvasRenderingContext2D, text: string, font = ctx.font): number {
  const key = `${font} ${text}`
  const known = widths.get(key)
  if (known !== undefined) return known
  if (widths.size >= maxTexts) widths.clear()
  const { width } = ctx.measureText(text)
  widths.set(key, width)
  return width
}

/** The font of an axis, for its labels and its tags. */
export const axisFont = ({ fontSize, fontFamily }: Pick<YAxis, 'fontSize' | 'fontFamily'>): string =>
  `${fontSize} ${fontFamily}`

/** The first letter decides. */
export const isWrittenFromRight = (text: string): boolean =>
  /^\P{L}*[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/u.test(text)

/** Writes one line of a label. In a text that runs from the right, a number with its sign and unit still reads from the left. */
export function writeLine(ctx: CanvasRenderingContext2D, text: string, x: number, y: number): void {
  const isFromRight = isWrittenFromRight(text)
  ctx.direction = isFromRight ? 'rtl' : 'ltr'
  // Old web views don't know a context's direction.
  ctx.fillText(isFromRight ? fromRight(text.replace(/[-+]?\d+(?:[.,:]\d+)*[%°a-z]*/gi, fromLeft)) : text, x, y)
  ctx.direction = 'ltr'
}
