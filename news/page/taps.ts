/**
 * Sends the user's taps to the host. The listeners are on the outermost elements, so they also work for elements of
 * later renders.
 */
import { findBlock, mainElement, onTap } from './dom'
import { doNativeMethod } from './host'
import { share } from './share'
import { page } from './state'

const COLLECT_PAUSE_MS = 500
let collectTimer: ReturnType<typeof setTimeout> | undefined

const isInBlock = (blockName: string, element: Element) => !!findBlock(blockName)?.contains(element)

/**
 * Whether an element belongs to the page itself. Elements of an article may have the same classes as the page's
 * buttons.
 */
const isOutsideArticle = (element: Element) => !isInBlock('news_details', element) && !isInBlock('abstract', element)

export function listenForTaps(): void {
  const main = mainElement()
  onTap(main, '.news_details img', (image) => {
    if (page.imgBoxList.length === 0 || !isInBlock('news_details', image)) return
    doNativeMethod('PreviewImg', { imgList: page.imgBoxList, index: Number(image.dataset.index) })
  })
  const onTapOutsideArticle = (root: Element, selector: string, action: (element: HTMLElement, event: Event) => void) =>
    onTap(root, selector, (element, event) => {
      if (isOutsideArticle(element)) action(element, event)
    })
  onTapOutsideArticle(main, '.author_bts', ({ dataset }) =>
    doNativeMethod('WriterDetail', { id: dataset.id ?? '', type: Number(dataset.type) }),
  )
  onTapOutsideArticle(main, '.go_topic', ({ dataset }) => doNativeMethod('TopicDetail', { id: dataset.id ?? '' }))

  onTap(document.body, '.btn_collect', (button, event) => {
    event.preventDefault()
    requestCollectionChange(button)
  })
  const onButtonTap = (selector: string, action: (button: HTMLElement) => void) =>
    onTapOutsideArticle(document.body, selector, (button, event) => {
      event.preventDefault()
      action(button)
    })
  onButtonTap('.btn_font_size', () => doNativeMethod('fontSizeNews', null))
  onButtonTap('.calendar_href', () => doNativeMethod('calendarTop', null))
  onButtonTap('.bt_boxs .shear_btapp', share)
  onButtonTap('.app_stock', (element) =>
    doNativeMethod('stockDetail', {
      id: element.dataset.id ?? '',
      mainType: element.getAttribute('data-mainType') ?? '',
      symbol: element.dataset.symbol ?? '',
    }),
  )
  onButtonTap('.bt_boxs .btn_comment', ({ dataset }) => doNativeMethod('commentDetail', { id: dataset.id ?? '' }))
}

/**
 * Asks the host to add an article to the user's collection, or to remove it. The button changes when the
 * host calls `collectInfor`.
 */
function requestCollectionChange(button: HTMLElement): void {
  if (!page.collectFlag) return
  page.collectFlag = false
  clearTimeout(collectTimer)
  collectTimer = setTimeout(() => {
    page.collectFlag = true
  }, COLLECT_PAUSE_MS)
  doNativeMethod('collectionNews', {
    id: button.dataset.id ?? '',
    type: button.classList.contains('collected') ? 2 : 1,
  })
}

/**
 * Updates the buttons that add an article to the user's collection. The host calls this function after a change: `type`
 * is 1 if the article was added, 2 if it was removed.
 */
export function collectInfor({ id, type }: { id: string | number; type: number }): void {
  page.collectFlag = true
  if (type !== 1 && type !== 2) return
  for (const button of document.querySelectorAll<HTMLElement>('.btn_collect')) {
    if (button.dataset.id !== String(id)) continue
    const isCollected = type === 1
    button.classList.toggle('collected', isCollected)
    const icon = button.querySelector('.icon-h5-collection-def, .icon-h5-collection-sel')
    icon?.classList.toggle('icon-h5-collection-sel', isCollected)
    icon?.classList.toggle('icon-h5-collection-def', !isCollected)
  }
}
