/**
 * Converts the font sizes inside an article. Articles are written for the browser's default font size of 16 px. Here,
 * their sizes keep the same ratio to the page's text, so they follow the user's font level.
 */

/** Maps length units to pixels. */
const pixelsPerUnit: Record<string, number | undefined> = { px: 1, pt: 4 / 3 }
const sizeKeywords = ['x-small', 'small', 'medium', 'large', 'x-large', 'xx-large', 'xxx-large']
const keywordPixels = [10, 13, 16, 18, 24, 32, 48]
const relativeSize = /^(smaller|larger|[\d.]+(em|%))$/

/** The smallest readable font size, in pixels and as a fraction of the surrounding text's size. */
const minPixels = 13
const minRatio = 0.8
/** The font size of the largest heading. On a phone, a line of larger letters is too short for a word. */
const maxPixels = 32

/** Returns the keyword for the `size` of a font tag, in which "3" is the normal size and "+1" is one step larger. */
function sizeKeywordOf(element: HTMLElement): string {
  const size = element.tagName === 'FONT' ? (element.getAttribute('size') ?? '') : ''
  const sizeNumber = Number.parseInt(size, 10) + (/^\s*[+-]/.test(size) ? 3 : 0)
  return sizeKeywords[Math.min(Math.max(sizeNumber, 1), sizeKeywords.length) - 1] ?? ''
}

export function normalizeFontSize(element: HTMLElement): void {
  const { style } = element
  const size = (style.fontSize || sizeKeywordOf(element)).replace(/^calc\((.*)\)$/, '$1')
  if (!size) return
  const amount = Number.parseFloat(size)
  // A size of 0 hides the text on purpose.
  if (amount === 0) return
  if (relativeSize.test(size)) {
    if (amount / (size.endsWith('%') ? 100 : 1) < minRatio) style.fontSize = `${minRatio}em`
    return
  }
  const pixels =
    keywordPixels[sizeKeywords.indexOf(size)] ?? amount * (pixelsPerUnit[size.replace(/^[\d.]+/, '')] ?? Number.NaN)
  // Sizes in other units are removed. A size in vw, for example, depends on the width of the screen, not
  // on the user's font level.
  style.fontSize = pixels ? `calc(${Math.min(Math.max(pixels, minPixels), maxPixels)} * var(--px))` : ''
}
