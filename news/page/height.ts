/** Measures the page for the host, and sets the font level. */
import { placeEntryLabels } from './card'
import { mainElement } from './dom'
import { fitArticle } from './fit'
import { doNativeMethod } from './host'
import { videoState } from './media'

/**
 * Keeps the button bar at the bottom edge of the screen if the height of the page is less than `minHeight`. Returns the
 * height of the page, and whether it reaches `minHeight` (`isOver`).
 */
function placeButtonBar(minHeight?: number) {
  const main = mainElement()
  main.classList.remove('fixed_bt')
  const height = main.offsetHeight
  const isOver = !(height < Number(minHeight ?? 0))
  if (!isOver) main.classList.add('fixed_bt')
  return { height, isOver }
}

/**
 * Tells the host whether the page reaches its minimum height. Every render that shows an
 * article ends with this message.
 */
export function getpageHeight(minHeight: number | undefined, newsId: string | number): void {
  doNativeMethod('pageOver', { isOver: placeButtonBar(minHeight).isOver, newsId })
}

export function h5pageHeight(minHeight?: number) {
  return { h5height: placeButtonBar(minHeight).height, ...videoState() }
}

export function setFontLevel(level: number): void {
  const { classList } = mainElement()
  for (let i = 1; i <= 6; i++) classList.remove(`main_boxs${i}`)
  classList.add(`main_boxs${level}`)
}

export function setSize(fontLevel: number) {
  setFontLevel(fontLevel)
  mainElement().classList.remove('fixed_bt')
  placeEntryLabels()
  fitArticle()
  return { h5height: mainElement().offsetHeight }
}
