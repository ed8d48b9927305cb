import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { createApp, h, ref, withDirectives } from 'vue'
import '../app.css'
import bottomPopup from './bottomPopup.vue'
import FloatingList from './FloatingList.vue'
import { readingTime, vCostly } from './orderTap'

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

test.each([
  { cover: 'sheet', show: (show: boolean) => h(bottomPopup, { show, overlay: false, fixH: true }) },
  { cover: 'menu', show: (open: boolean) => h(FloatingList, { open, opener: null, place: () => undefined }) },
])('what a $cover has covered costs nothing until it has been seen, also when it goes by itself', async ({ show }) => {
  let orders = 0
  const isOpen = ref(true)
  const control = {
    style: 'position: fixed; inset: auto 0 0; block-size: 50px',
    onClick: () => {
      orders += 1
    },
  }
  const place = document.body.appendChild(document.createElement('div'))
  // Going away takes the sheet longer than the button takes to be read.
  const style = h('style', '.sheet { transition-duration: 1s !important }')
  const app = createApp(() => [style, withDirectives(h('button', control), [[vCostly]]), show(isOpen.value)])
  app.use(createPinia()).mount(place)
  const button = place.querySelector('button')!
  const isCovered = () => document.elementFromPoint(innerWidth / 2, innerHeight - 25) !== button
  await expect.poll(isCovered).toBe(true)
  await pause(2 * readingTime)

  isOpen.value = false
  await expect.poll(isCovered).toBe(false)
  button.click()
  expect([orders, button.ariaDisabled]).toEqual([0, 'true'])
  // It says when it takes a tap again.
  await expect.poll(() => button.ariaDisabled).toBe(null)
  button.click()
  expect([orders, button.ariaDisabled]).toEqual([1, 'true'])
  app.unmount()
  place.remove()
})

test('on a busy page a second tap on a menu doesn’t trade what the first one has uncovered', async () => {
  let orders = 0
  const control = {
    style: 'position: fixed; inset: auto 0 0; block-size: 50px',
    onClick: () => {
      orders += 1
    },
  }
  const place = document.body.appendChild(document.createElement('div'))
  const app = createApp(() => withDirectives(h('button', control), [[vCostly]]))
  app.mount(place)
  const button = place.querySelector('button')!
  const menu = document.body.appendChild(document.createElement('div'))
  menu.style.cssText = 'position: fixed; z-index: 1; inset: 0'
  const tap = (target: Element, downAt = performance.now()) => {
    const finger = new PointerEvent('pointerdown', { bubbles: true })
    target.dispatchEvent(Object.defineProperty(finger, 'timeStamp', { value: downAt }))
    target.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  }
  await pause(2 * readingTime)
  tap(menu)
  menu.remove()
  // No frame comes, so the trader still sees the menu.
  const second = performance.now() + readingTime + 50
  while (performance.now() < second + 50);
  tap(button, second)
  expect([orders, button.ariaDisabled]).toEqual([0, 'true'])
  await expect.poll(() => button.ariaDisabled).toBe(null)
  tap(button)
  expect(orders).toBe(1)
  app.unmount()
  place.remove()
})
