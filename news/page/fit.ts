/**
 * Fits the columns of an article into the page, and lines that begin outside their element. Call when the article is
 * visible, because the layout is measured, and again when the font level or the width of the page changes.
 */
import { findBlock } from './dom'

/** The largest negative indent of a visible text, in px. Articles use larger ones to hide a text. */
const maxOverhang = 400

/**
 * Adds padding beside lines that begin outside their element (a negative `text-indent`), because the page cuts off
 * everything outside the article.
 */
function fitHangingLines(container: HTMLElement): void {
  // A larger padding would leave no space for the text on a phone.
  const maxPadding = container.clientWidth / 3
  const hangingElements = [...container.querySelectorAll<HTMLElement>('[style*="text-indent"]')].flatMap((element) => {
    const { display, textIndent, marginInlineStart, paddingInlineStart } = getComputedStyle(element)
    const overhang = -Number.parseFloat(textIndent)
    const availableSpace = Number.parseFloat(marginInlineStart) + Number.parseFloat(paddingInlineStart)
    return display !== 'inline' && overhang > Math.min(availableSpace, maxPadding) && overhang < maxOverhang
      ? { style: element.style, overhang }
      : []
  })
  for (const { style, overhang } of hangingElements) {
    if (overhang > maxPadding) Object.assign(style, { textIndent: '0', marginLeft: '', marginRight: '', maxWidth: '' })
    else style.paddingInlineStart = `calc(-1 * ${style.textIndent})`
  }
}

function isOverflowing(columnBox: HTMLElement): boolean {
  const { display, overflowX } = getComputedStyle(columnBox)
  return /flex|grid/.test(display) && !/auto|scroll/.test(overflowX) && columnBox.scrollWidth > columnBox.clientWidth
}

function isInsideAny(boxes: ReadonlySet<Element>, element: Element): boolean {
  for (let ancestor = element.parentElement; ancestor; ancestor = ancestor.parentElement)
    if (boxes.has(ancestor)) return true
  return false
}

/**
 * Puts columns below each other if they don't fit side by side and don't scroll. Puts them side by side again if
 * smaller letters make them fit.
 */
function stackColumns(container: HTMLElement): void {
  for (const columnBox of container.querySelectorAll('.stacked')) columnBox.classList.remove('stacked')
  let uncheckedBoxes = new Set(container.querySelectorAll<HTMLElement>('[style*="flex"], [style*="grid"]'))
  while (uncheckedBoxes.size > 0) {
    // Measures all columns before any of them changes, because the browser has to update the layout after each change.
    const overflowingBoxes = new Set([...uncheckedBoxes].filter(isOverflowing))
    // Columns inside other columns are measured again, because they may have enough space after
    // the outer ones are stacked.
    uncheckedBoxes = new Set([...overflowingBoxes].filter((columnBox) => isInsideAny(overflowingBoxes, columnBox)))
    for (const columnBox of overflowingBoxes) if (!uncheckedBoxes.has(columnBox)) columnBox.classList.add('stacked')
  }
}

export function fitArticle(): void {
  for (const block of [findBlock('abstract'), findBlock('news_details')]) {
    if (!block) continue
    fitHangingLines(block)
    stackColumns(block)
  }
}
