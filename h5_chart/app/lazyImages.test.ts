import { afterEach, expect, test } from 'vitest'
import { createApp, h, nextTick, shallowRef, withDirectives } from 'vue'
import { lazy } from './lazyImages'

const picture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" fill="${colour}"/>`)}`

afterEach(() => document.body.replaceChildren())

test('an image loads when it comes near the screen, and a broken one leaves the grey field', async () => {
  const [near, far] = [shallowRef(picture('red')), shallowRef(picture('blue'))]
  const image = (address: string) => withDirectives(h('img', { width: 50, height: 50 }), [[lazy, address]])
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp(() => [image(near.value), h('div', { style: 'height: 5000px' }), image(far.value)])
  app.mount(host)
  const [first, last] = host.querySelectorAll('img')
  const placeholder = last.src
  await expect.poll(() => first.src).toBe(near.value)
  expect(last.src).toBe(placeholder)

  last.scrollIntoView()
  await expect.poll(() => last.src).toBe(far.value)
  far.value = 'data:image/png,broken'
  await nextTick()
  expect(last.src).toBe(placeholder)
  app.unmount()
})
