/*
 * Renders an article into the real page, taps its elements and compares the messages that reach
 * the host. `openArticle` prepares the page; the first two tests then empty `messages`, so that
 * only their taps count. Fake timers move the pause between collection taps forward without
 * waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import pageFile from '../newsdetail.html?raw'
import { setHtmlText } from './articlePage'
import { collectInfor, listenForTaps } from './taps'
import { $, colors, messages, openPage } from './testing/openPage'

const collectButton = '<div class="btn_collect" data-id="4"><i class="iconfont icon-h5-collection-def"></i></div>'

/**
 * `openPage` replaces the elements of the body, so the listeners come after it. The content is
 * also the summary, which puts the same elements into the article and the abstract.
 */
function openArticle(phoneType: number, content = collectButton): void {
  openPage(pageFile)
  listenForTaps()
  setHtmlText(375, { newsId: 1, content, summary: content }, phoneType, 0, 0, 1, '', 2, 0, colors)
}
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('the button that adds an article to the collection accepts another tap after half a second, or as soon as the host has responded', () => {
  openArticle(2)
  messages.length = 0
  // Returns the types of all messages so far, so an ignored tap leaves the list unchanged.
  const tapAfter = (milliseconds: number) => {
    vi.advanceTimersByTime(milliseconds)
    $('.btn_collect').click()
    return messages.map(({ payload }) => (payload as { type: number }).type)
  }
  expect(tapAfter(0)).toEqual([1])
  expect(tapAfter(300)).toEqual([1])
  // 600 ms after the first tap, its timer of 500 ms has run out.
  expect(tapAfter(300)).toEqual([1, 1])
  collectInfor({ id: 4, type: 1 })
  expect($('.btn_collect').className).toBe('btn_collect collected')
  expect($('.btn_collect i').className).toBe('iconfont icon-h5-collection-sel')
  expect(tapAfter(0)).toEqual([1, 1, 2])
  collectInfor({ id: 4, type: 2 })
  expect($('.btn_collect i').className).toBe('iconfont icon-h5-collection-def')
})

test('elements of an article can’t act as buttons of the page', () => {
  const classes = [
    'author_bts',
    'go_topic',
    'btn_font_size',
    'calendar_href',
    'app_stock',
    'shear_btapp',
    'btn_comment',
  ]
  const buttons = classes.map((name) => `<b class="${name}" data-id="1" data-href="https://evil.invalid">x</b>`)
  // The nested `news_details` makes the image in the abstract match the selector for previews too,
  // so only the check of the block can reject it.
  openArticle(2, `<div class="bt_boxs">${buttons.join('')}</div><div class="news_details"><img src="a.png"></div>`)
  messages.length = 0
  for (const button of document.querySelectorAll<HTMLElement>('.news_details b, .abstract b')) button.click()
  $('.abstract img[src="a.png"]').click()
  expect(messages).toEqual([])
  $('.nospcnews > .news_details img').click()
  expect(messages).toEqual([{ type: 'PreviewImg', payload: { imgList: ['a.png'], index: 0 } }])
})

test('the page sends no messages to the host if the type of the phone is unknown', () => {
  openArticle(3)
  $('.btn_font_size').click()
  expect(messages).toEqual([])
})
