/**
 * Shows a note that explains a candlestick pattern, beside its mark on the chart. A touch on the mark opens the note.
 * The next touch anywhere closes it, and so does every move of the chart.
 */
import { makeElement, makeTextElement } from '../../panels/elements'
import type { Point } from '../../state/records'
import { services } from '../../state/services'
import { webChart_IndexOptions } from '../../vocabulary/indexOptions'
import { webchart_getChartLangStr } from '../../vocabulary/symbolTexts'

/** Width of the note that explains a pattern, in px. */
const noteWidth = 240
/** Distance between the note and the centre of the pattern's mark, in px. */
const noteDistance = 16
/** Margin above the note in the stylesheet, in px. */
const noteMargin = 16

/** The note that explains a pattern. Created when a note is first opened. */
let introEl: HTMLElement | undefined

export function hideIntroduce(): void {
  if (introEl) introEl.style.display = 'none'
}

/**
 * Closes the note that explains a pattern. The touch that opened the note has also shown the buttons that edit
 * and remove the indicator, perhaps right over the pattern's mark. Therefore, the touch that closes the note must
 * not press these buttons.
 */
function closeOnTouch(event: TouchEvent): void {
  const wasOpen = introEl?.style.display === 'block'
  hideIntroduce()
  if (wasOpen && (event.target as Element).closest('.detail-layer button')) event.preventDefault()
}

/** Moves the note below the centre of a pattern's mark, or above it if the note doesn't fit below. */
function placeNote(note: HTMLElement, layer: Element, markCentre: Point): void {
  const layerTop = layer.getBoundingClientRect().top
  const height = note.offsetHeight
  const topBelowMark = markCentre.y + noteDistance
  const fitsBelow = layerTop + topBelowMark + height <= window.innerHeight
  const topAboveMark = markCentre.y - noteDistance - height
  // In landscape, a long text may fit neither below the mark nor above it. Then the note begins
  // at the top of the screen.
  const top = Math.max(fitsBelow ? topBelowMark : topAboveMark, -layerTop)
  // `style.top` places the upper edge of the margin.
  note.style.top = `${top - noteMargin}px`

  const left = markCentre.x - noteWidth / 2
  const maxLeft = window.innerWidth - noteWidth
  note.style.left = `${Math.max(0, Math.min(left, maxLeft))}px`
}

/**
 * Opens the note that explains a pattern type. `markCentre` is the centre of the pattern's mark in
 * the chart container, in px.
 */
export function showPatternNote(type: number, markCentre: Point): void {
  const layer = document.querySelector('.detail-layer')
  if (!layer) return

  introEl ??= makeElement('div', 'candle-form-intro')
  const note = introEl
  // The page may have replaced the elements of the chart since the note was last open.
  if (note.parentElement !== layer) layer.append(note)
  const { label = '', introKey = '' } = webChart_IndexOptions[type]
  const title = makeTextElement('p', '', webchart_getChartLangStr(label))
  const explanation = makeTextElement('p', '', webchart_getChartLangStr(introKey))
  note.replaceChildren(title, explanation)
  note.style.display = 'block'
  placeNote(note, layer, markCentre)
  document.addEventListener('touchstart', closeOnTouch, { capture: true, once: true, passive: false })
}

services.hideIntroduce = hideIntroduce
