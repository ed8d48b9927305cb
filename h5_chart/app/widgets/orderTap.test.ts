/*
 * Mounts an order button below a cover, removes the cover and checks that taps place no order
 * until the button has been visible for long enough. The first test closes real components and
 * clicks without a touch. The second one sends presses with chosen times, to simulate a page that
 * is too busy to paint. In both, `aria-disabled` tells when the button accepts taps again.
 */
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { createApp, h, ref, withDirectives } from 'vue'
import '../app.css'
import bottomPopup from './bottomPopup.vue'
import FloatingList from './FloatingList.vue'
import { minReadingMs, vOrderTap } from './orderTap'

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

test.each([
  { cover: 'sheet', renderCover: (show: boolean) => h(bottomPopup, { show, overlay: false, fixH: true }) },
  {
    cover: 'menu',
    renderCover: (open: boolean) => h(FloatingList, { open, opener: null, computePosition: () => undefined }),
  },
])(
  'an order button that was below a $cover ignores taps until the user has had time to see it',
  async ({ renderCover }) => {
    let orders = 0
    const isOpen = ref(true)
    const buttonProps = {
      style: 'position: fixed; inset: auto 0 0; block-size: 50px',
      onClick: () => {
        orders += 1
      },
    }
    const container = document.body.appendChild(document.createElement('div'))
    // The sheet takes longer to close than the time for which a button ignores taps (`minReadingMs`).
    const style = h('style', '.sheet { transition-duration: 1s !important }')
    const app = createApp(() => [
      style,
      withDirectives(h('button', buttonProps), [[vOrderTap]]),
      renderCover(isOpen.value),
    ])
    app.use(createPinia()).mount(container)
    const button = container.querySelector('button')!
    // The point is the centre of the button, which is 50 px high and at the bottom edge of the
    // window.
    const isCovered = () => document.elementFromPoint(innerWidth / 2, innerHeight - 25) !== button
    await expect.poll(isCovered).toBe(true)
    // Gives the pause that starts at mounting time to end, so that the cover causes the one
    // checked below.
    await pause(2 * minReadingMs)

    isOpen.value = false
    await expect.poll(isCovered).toBe(false)
    // `click()` has the detail 0, so it is checked like a touch that begins now.
    button.click()
    expect([orders, button.ariaDisabled]).toEqual([0, 'true'])
    // The button no longer has `aria-disabled` when it accepts taps again.
    await expect.poll(() => button.ariaDisabled).toBe(null)
    button.click()
    // The accepted tap starts a new pause at once, so that a quick repetition places no second
    // order.
    expect([orders, button.ariaDisabled]).toEqual([1, 'true'])
    app.unmount()
    container.remove()
  },
)

test('on a busy page, a double tap on a menu doesn’t also press the order button behind the menu', async () => {
  let orders = 0
  const buttonProps = {
    style: 'position: fixed; inset: auto 0 0; block-size: 50px',
    onClick: () => {
      orders += 1
    },
  }
  const container = document.body.appendChild(document.createElement('div'))
  const app = createApp(() => withDirectives(h('button', buttonProps), [[vOrderTap]]))
  app.mount(container)
  const button = container.querySelector('button')!
  const menu = document.body.appendChild(document.createElement('div'))
  menu.style.cssText = 'position: fixed; z-index: 1; inset: 0'
  const tap = (target: Element, pressTime = performance.now()) => {
    const pressEvent = new PointerEvent('pointerdown', { bubbles: true })
    // Replaces the read-only time of the event, so that a press can begin earlier than the page
    // handles it.
    target.dispatchEvent(Object.defineProperty(pressEvent, 'timeStamp', { value: pressTime }))
    // With the detail 1, the click isn't taken for one from a keyboard, which would count as a new
    // press.
    target.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  }
  await pause(2 * minReadingMs)
  // The menu must still be in the page at this click, because the button notes then that it is
  // covered.
  tap(menu)
  menu.remove()
  // The page isn't painted meanwhile, so the user still sees the menu.
  const secondTapTime = performance.now() + minReadingMs + 50
  // Blocks the page for 600 ms, so no frame can run. The second press begins 550 ms after the
  // first tap, more than `minReadingMs`, so the elapsed time alone wouldn't rule it out; the
  // missing paint does.
  while (performance.now() < secondTapTime + 50);
  tap(button, secondTapTime)
  expect([orders, button.ariaDisabled]).toEqual([0, 'true'])
  await expect.poll(() => button.ariaDisabled).toBe(null)
  tap(button)
  expect(orders).toBe(1)
  app.unmount()
  container.remove()
})
