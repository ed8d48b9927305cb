/** What a tap on the page tells the host. The handlers are delegated: they serve whatever a later render builds. */
import { frameBlock, mainElement, onTap } from './dom'
import { doNativeMethod } from './host'
import { share } from './share'
import { page } from './state'

const COLLECT_PAUSE = 500
let collectTimer: ReturnType<typeof setTimeout> | undefined

const isIn = (block: string, element: Element) => !!frameBlock(block)?.contains(element)

/** An article may give its elements any class; only the page's own speak for the page. */
const isOwn = (element: Element) => !isIn('news_details', element) && !isIn('abstract', element)

export function listenForTaps(): void {
  const main = mainElement()
  onTap(main, '.news_details img', (image) => {
    if (page.imgBoxList.length === 0 || !isIn('news_details', image)) return
    doNativeMethod('PreviewImg', { imgList: page.imgBoxList, index: Number(image.dataset.index) })
  })
  const onOwn = (root: Element, selector: string, action: (element: HTMLElement, event: Event) => void) =>
    onTap(root, selector, (element, event) => {
      if (isOwn(element)) action(element, event)
    })
  onOwn(main, '.author_bts', ({ dataset }) =>
    doNativeMethod('WriterDetail', { id: dataset.id ?? '', type: Number(dataset.type) }),
  )
  onOwn(main, '.go_topic', ({ dataset }) => doNativeMethod('TopicDetail', { id: dataset.id ?? '' }))

  onTap(document.body, '.btn_collect', (button, event) => {
    event.preventDefault()
    collect(button)
  })
  const onButton = (selector: string, action: (button: HTMLElement) => void) =>
    onOwn(document.body, selector, (button, event) => {
      event.preventDefault()
      action(button)
    })
  onButton('.btn_font_size', () => doNativeMethod('fontSizeNews', null))
  onButton('.calendar_href', () => doNativeMethod('calendarTop', null))
  onButton('.bt_boxs .shear_btapp', share)
  onButton('.app_stock', (element) =>
    doNativeMethod('stockDetail', {
      id: element.dataset.id ?? '',
      mainType: element.getAttribute('data-mainType') ?? '',
      symbol: element.dataset.symbol ?? '',
    }),
  )
  onButton('.bt_boxs .btn_comment', ({ dataset }) => doNativeMethod('commentDetail', { id: dataset.id ?? '' }))
}

/** The button keeps its look until the host answers through `collectInfor`. */
function collect(button: HTMLElement): void {
  if (!page.collectFlag) return
  page.collectFlag = false
  clearTimeout(collectTimer)
  collectTimer = setTimeout(() => {
    page.collectFlag = true
  }, COLLECT_PAUSE)
  doNativeMethod('collectionNews', {
    id: button.dataset.id ?? '',
    type: button.classList.contains('collected') ? 2 : 1,
  })
}

/** The host's answer: `type` 1 collected, 2 no longer. */
export function collectInfor({ id, type }: { id: string | number; type: number }): void {
  page.collectFlag = true
  if (type !== 1 && type !== 2) return
  for (const button of document.querySelectorAll<HTMLElement>('.btn_collect')) {
    if (button.dataset.id !== String(id)) continue
    const collected = type === 1
    button.classList.toggle('collected', collected)
    const icon = button.querySelector('.icon-h5-collection-def, .icon-h5-collection-sel')
    icon?.classList.toggle('icon-h5-collection-sel', collected)
    icon?.classList.toggle('icon-h5-collection-def', !collected)
  }
}
