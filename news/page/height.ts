/** The page's height and its font level: what the host asks for, and the report that ends every render. */
import { placeEntryLabels } from './card'
import { mainElement } from './dom'
import { fitArticle } from './fit'
import { doNativeMethod } from './host'
import { videoState } from './media'

/** On a page lower than the host's minimum the button bar sticks to the bottom edge of the screen. */
function fitButtonBar(minHeight?: number) {
  const main = mainElement()
  main.classList.remove('fixed_bt')
  const height = main.offsetHeight
  const isOver = !(height < Number(minHeight ?? 0))
  if (!isOver) main.classList.add('fixed_bt')
  return { height, isOver }
}

export function getpageHeight(minHeight: number | undefined, newsId: string | number): void {
  doNativeMethod('pageOver', { isOver: fitButtonBar(minHeight).isOver, newsId })
}

export function h5pageHeight(minHeight?: number) {
  return { h5height: fitButtonBar(minHeight).height, ...videoState() }
}

export function setFontLevel(level: number): void {
  const { classList } = mainElement()
  for (let other = 1; other <= 6; other++) classList.remove(`main_boxs${other}`)
  classList.add(`main_boxs${level}`)
}

export function setSize(fontLevel: number) {
  setFontLevel(fontLevel)
  mainElement().classList.remove('fixed_bt')
  placeEntryLabels()
  fitArticle()
  return { h5height: mainElement().offsetHeight }
}
