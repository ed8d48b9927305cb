/**
 * The note that explains a candlestick pattern beside its mark. A touch on the mark opens it; the next touch anywhere, and
 * every move of the chart, closes it.
 */
import type { Point } from '../../state/records'
import { services } from '../../state/services'
import { webChart_IndexOptions } from '../../vocabulary/indexOptions'
import { webchart_getChartLangStr } from '../../vocabulary/symbolTexts'

const width = 240
/** Between the mark's centre and the note, px; the stylesheet puts it above the note. */
const distance = 16

let introEl: HTMLElement | undefined

export function hideIntroduce(): void {
  if (introEl) introEl.style.display = 'none'
}

/**
 * The touch on a mark has also brought the buttons that edit and remove the indicator, perhaps over that very mark. So the
 * touch that closes the note presses none over the chart.
 */
function closeByTouch(event: TouchEvent): void {
  const isOpen = introEl?.style.display === 'block'
  hideIntroduce()
  if (isOpen && (event.target as Element).closest('.detail-layer button')) event.preventDefault()
}

function paragraph(text: string): HTMLElement {
  const element = document.createElement('p')
  element.textContent = text
  return element
}

/** `mark` in px of the chart container. */
export function showIntroduce(type: number, mark: Point): void {
  const layer = document.querySelector('.detail-layer')
  if (!layer) return
  const { label = '', introKey = '' } = webChart_IndexOptions[type]
  introEl ??= Object.assign(document.createElement('div'), { className: 'candle-form-intro' })
  introEl.replaceChildren(...[label, introKey].map((key) => paragraph(webchart_getChartLangStr(key))))
  // The page may have built its chart screen anew.
  if (introEl.parentElement !== layer) layer.append(introEl)
  introEl.style.display = 'block'

  const layerTop = layer.getBoundingClientRect().top
  const height = introEl.offsetHeight
  const fits = layerTop + mark.y + distance + height <= window.innerHeight
  const top = fits ? mark.y : mark.y - height - 2 * distance
  introEl.style.left = `${Math.max(0, Math.min(mark.x - width / 2, window.innerWidth - width))}px`
  // On a turned phone a long text has room neither below nor above: it begins at the screen's edge.
  introEl.style.top = `${Math.max(top, -layerTop - distance)}px`
  document.addEventListener('touchstart', closeByTouch, { capture: true, once: true, passive: false })
}

services.hideIntroduce = hideIntroduce
