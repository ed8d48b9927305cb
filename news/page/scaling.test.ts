/*
 * Checks the root font size that `mainWidth` sets, and the converters that it puts on
 * `window.lib.flexible`.
 */
import { expect, test } from 'vitest'
import { mainWidth } from './scaling'

// 1080 is capped at 540, and 540 * 100 / 375 = 144. 0 falls back to the root element's width.
test.each([
  [375, 100],
  [1080, 144],
  [0, (100 * document.documentElement.getBoundingClientRect().width) / 375],
])('mainWidth(%i) sets a root font size of %d px', (width, rem) => {
  mainWidth(width)
  expect(document.documentElement.style.getPropertyValue('--fontSize')).toBe(`${rem}px`)
  const { flexible } = (
    window as never as { lib: { flexible: { rem2px(v: unknown): unknown; px2rem(v: unknown): unknown } } }
  ).lib
  expect([flexible.rem2px('2rem'), flexible.rem2px(2), flexible.px2rem(rem)]).toEqual([`${2 * rem}px`, 2 * rem, 1])
})
