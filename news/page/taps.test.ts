import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import pageFile from '../newsdetail.html?raw'
import { setHtmlText } from './articlePage'
import { collectInfor, listenForTaps } from './taps'
import { $, colors, messages, openFrame } from './testing/frame'

const content = '<div class="btn_collect" data-id="4"><i class="iconfont icon-h5-collection-def"></i></div>'

function open(phoneType: number): void {
  openFrame(pageFile)
  listenForTaps()
  setHtmlText(375, { newsId: 1, content }, phoneType, 0, 0, 1, '', 2, 0, colors)
}
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a collect button takes a tap each half second, or as soon as the host has answered', () => {
  open(2)
  messages.length = 0
  const tapAfter = (milliseconds: number) => {
    vi.advanceTimersByTime(milliseconds)
    $('.btn_collect').click()
    return messages.map(({ payload }) => (payload as { type: number }).type)
  }
  expect(tapAfter(0)).toEqual([1])
  expect(tapAfter(300)).toEqual([1])
  expect(tapAfter(300)).toEqual([1, 1])
  collectInfor({ id: 4, type: 1 })
  expect($('.btn_collect').className).toBe('btn_collect collected')
  expect($('.btn_collect i').className).toBe('iconfont icon-h5-collection-sel')
  expect(tapAfter(0)).toEqual([1, 1, 2])
  collectInfor({ id: 4, type: 2 })
  expect($('.btn_collect i').className).toBe('iconfont icon-h5-collection-def')
})

test('a phone of no known type hears nothing', () => {
  open(3)
  $('.btn_font_size').click()
  expect(messages).toEqual([])
})
