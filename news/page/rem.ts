/**
 * Converts lengths in rem inside an article into pixels. Articles are written for the browser's default of 16 px per
 * rem, but a rem of this page is many times as long (see `scaling.ts`).
 */

/**
 * Matches each string, URL, name and number in a style as a whole. So "rem" is only converted after a number, not
 * inside a string, URL or name.
 */
const tokens = /\\.|"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|url\([^"'()]*\)|[a-z_][\w-]*|([\d.]+(?:e[+-]?\d+)?)(rem)?/gi

const remToPixels = (style: string) =>
  style.replace(tokens, (token, amount: string, unit?: string) => (unit ? `${Number(amount) * 16}px` : token))

/** Attributes that contain a length, in SVG drawings and in formulas. */
const lengthAttributes = new Set(
  `x y x1 y1 x2 y2 dx dy cx cy r rx ry fx fy fr width height refX refY markerWidth markerHeight textLength startOffset
  font-size letter-spacing word-spacing baseline-shift stroke-width stroke-dasharray stroke-dashoffset clip-path filter
  transform-origin depth linethickness lspace mathsize maxsize minsize rspace voffset`.split(/\s+/),
)

const remLength = /\drem/i

export function convertRem(article: ParentNode): void {
  for (const element of article.querySelectorAll('[style]')) {
    if (!(element instanceof HTMLElement || element instanceof SVGElement)) continue
    // The style as parsed by the browser, without comments and escaped characters.
    const { cssText } = element.style
    if (remLength.test(cssText)) element.style.cssText = remToPixels(cssText)
  }
  for (const element of article.querySelectorAll('svg, svg *, math *')) {
    for (const { name, value } of element.attributes) {
      if (lengthAttributes.has(name) && remLength.test(value)) element.setAttribute(name, remToPixels(value))
    }
  }
}
