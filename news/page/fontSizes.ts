/**
 * The font sizes that are written into an article. They were chosen beside a text of the browser's usual size; here they
 * keep that relation to the page's text, and so grow and shrink with the reader's font level.
 */

/** How many pixels a unit has beside a text of the usual size. */
const units: Record<string, number | undefined> = { px: 1, pt: 4 / 3 }
const words = ['x-small', 'small', 'medium', 'large', 'x-large', 'xx-large', 'xxx-large']
const wordPixels = [10, 13, 16, 18, 24, 32, 48]
const isRelative = /^(smaller|larger|[\d.]+(em|%))$/

/** Below these a text is too small to read: in pixels, and as a share of the text around it. */
const leastPixels = 13
const leastShare = 0.8
/** The largest heading. In larger letters a phone has no room for a word. */
const mostPixels = 32

/** "3" is the usual size of a font tag, and "+1" one more. */
function sizeOfTag(element: HTMLElement): string {
  const size = element.tagName === 'FONT' ? (element.getAttribute('size') ?? '') : ''
  const step = Number.parseInt(size, 10) + (/^\s*[+-]/.test(size) ? 3 : 0)
  return words[Math.min(Math.max(step, 1), words.length) - 1] ?? ''
}

export function settleSize(element: HTMLElement): void {
  const { style } = element
  const wanted = (style.fontSize || sizeOfTag(element)).replace(/^calc\((.*)\)$/, '$1')
  if (!wanted) return
  const amount = Number.parseFloat(wanted)
  // Texts that nobody is meant to see have no size at all.
  if (amount === 0) return
  if (isRelative.test(wanted)) {
    if (amount / (wanted.endsWith('%') ? 100 : 1) < leastShare) style.fontSize = `${leastShare}em`
    return
  }
  const pixels = wordPixels[words.indexOf(wanted)] ?? amount * (units[wanted.replace(/^[\d.]+/, '')] ?? Number.NaN)
  // What follows the width of a screen has no relation to a text.
  style.fontSize = pixels ? `calc(${Math.min(Math.max(pixels, leastPixels), mostPixels)} * var(--px))` : ''
}
