/** The width of texts on the canvas. Axis labels repeat in every frame, so each text is measured once for each font. */

const widths = new Map<string, number>()
/** Prices and countdowns never stop bringing new texts. */
const maxTexts = 5000

document.fonts.addEventListener('loadingdone', () => widths.clear())

/** The width of a text in the context's current font. */
export function textWidth(ctx: CanvasRenderingContext2D, text: string): number {
  const key = `${ctx.font} ${text}`
  const known = widths.get(key)
  if (known !== undefined) return known
  if (widths.size >= maxTexts) widths.clear()
  const { width } = ctx.measureText(text)
  widths.set(key, width)
  return width
}
