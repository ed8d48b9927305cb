/**
 * The lengths in rem of an article. Its maker measured them in the browser's usual letters, 16 px high; on this page a rem is
 * many times as long. So they become pixels.
 */

/** A style's strings, addresses, names and numbers, each whole: only a number has a unit. */
const parts = /\\.|"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|url\([^"')]*\)|[a-z_][\w-]*|([\d.]+(?:e[+-]?\d+)?)(rem)?/gi

const inPixels = (style: string) =>
  style.replace(parts, (part, amount: string, unit?: string) => (unit ? `${Number(amount) * 16}px` : part))

/** The attributes that measure a part of a drawing or of a formula. */
const measures = new Set(
  `x y x1 y1 x2 y2 dx dy cx cy r rx ry fx fy fr width height refX refY markerWidth markerHeight textLength startOffset
  font-size letter-spacing word-spacing baseline-shift stroke-width stroke-dasharray stroke-dashoffset clip-path filter
  transform-origin depth linethickness lspace mathsize maxsize minsize rspace voffset`.split(/\s+/),
)

const isInRem = /\drem/i

export function settleRem(article: ParentNode): void {
  for (const element of article.querySelectorAll('[style]')) {
    if (!(element instanceof HTMLElement || element instanceof SVGElement)) continue
    // As the browser has read it: without comments, and with every letter in its plain form.
    const { cssText } = element.style
    if (isInRem.test(cssText)) element.style.cssText = inPixels(cssText)
  }
  for (const part of article.querySelectorAll('svg, svg *, math *')) {
    for (const { name, value } of part.attributes) {
      if (measures.has(name) && isInRem.test(value)) part.setAttribute(name, inPixels(value))
    }
  }
}
