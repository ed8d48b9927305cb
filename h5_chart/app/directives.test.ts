/*
 * Mounts a row with `hScroll` in a page and counts the moves that reach the page, to check that
 * each swipe gets its own direction.
 */
import { expect, test } from 'vitest'
import { createApp, h, withDirectives } from 'vue'
import { hScroll } from './directives'

test.each(['touchend', 'touchcancel'])('after a %s, the next swipe on a row has its own direction', (end) => {
  const page = document.createElement('div')
  createApp(() => withDirectives(h('nav'), [[hScroll]])).mount(page)
  const row = page.querySelector('nav') as HTMLElement
  const touch = (type: string, clientX = 0, clientY = 0) => {
    const touches = [new Touch({ identifier: 0, target: row, clientX, clientY })]
    row.dispatchEvent(new TouchEvent(type, { touches, bubbles: true }))
  }
  let receivedMoves = 0
  page.addEventListener('touchmove', () => receivedMoves++)
  const swipe = (x: number, y: number) => {
    touch('touchstart')
    touch('touchmove', x, y)
    touch(end)
    return receivedMoves
  }
  // The counts are running totals: the sideways swipes add nothing, and the vertical one between
  // them adds 1.
  expect([swipe(9, 0), swipe(0, 9), swipe(9, 0)]).toEqual([0, 1, 1])
})
