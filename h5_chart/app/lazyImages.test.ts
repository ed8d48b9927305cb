/*
 * Mounts two images far apart in a real document, because `lazy` depends on layout and scrolling
 * to decide when to load.
 */
import { afterEach, expect, test } from 'vitest'
import { createApp, h, nextTick, shallowRef, withDirectives } from 'vue'
import { lazy } from './lazyImages'

const picture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" fill="${colour}"/>`)}`

afterEach(() => document.body.replaceChildren())

test('an image loads when it is close to the visible area, and shows a placeholder if loading fails', async () => {
  // Refs let the test change a URL later, which renders again and runs the directive's `updated`
  // hook.
  const [near, far] = [shallowRef(picture('red')), shallowRef(picture('blue'))]
  const image = (url: string) => withDirectives(h('img', { width: 50, height: 50 }), [[lazy, url]])
  const container = document.body.appendChild(document.createElement('div'))
  const app = createApp(() => [image(near.value), h('div', { style: 'height: 5000px' }), image(far.value)])
  app.mount(container)
  const [first, last] = container.querySelectorAll('img')
  // Mounting has already set the placeholder, before any scrolling.
  const placeholder = last.src
  await expect.poll(() => first.src).toBe(near.value)
  expect(last.src).toBe(placeholder)

  last.scrollIntoView()
  await expect.poll(() => last.src).toBe(far.value)
  // The broken image never fires `onload`, so the placeholder set by `updated` stays.
  far.value = 'data:image/png,broken'
  await nextTick()
  expect(last.src).toBe(placeholder)
  app.unmount()
})
