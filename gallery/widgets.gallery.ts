/** Lays the pieces of the screens side by side: light, dark, in Arabic and on a small phone. */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { commands, page } from 'vitest/browser'
import { createApp, nextTick } from 'vue'
import '../h5_chart/app/app.css'
import { hScroll } from '../h5_chart/app/directives'
import { useMainStore } from '../h5_chart/app/stores/main'
import WidgetSamples from './WidgetSamples.vue'

const pieces = ['states', 'controls', 'lines', 'colours', 'empty'] as const
const looks = [
  { name: 'light', width: 390 },
  { name: 'dark', width: 390, dark: 1 },
  { name: 'arabic', width: 390, lang: 'ar' as const },
  { name: 'narrow', width: 320 },
]
const height = 700

test('pieces', { timeout: 120_000 }, async () => {
  const picture = document.createElement('canvas')
  const ctx = picture.getContext('2d')!
  picture.width = 2 * 390 * looks.length
  picture.height = 2 * height * pieces.length
  // The picture is that of the body.
  document.body.style.minHeight = '100vh'
  for (const [column, { width, name, ...session }] of looks.entries()) {
    for (const [row, piece] of pieces.entries()) {
      await page.viewport(width, height)
      const pinia = createPinia()
      setActivePinia(pinia)
      Object.assign(useMainStore(), session)
      document.documentElement.className = name
      document.documentElement.dir = session.lang ? 'rtl' : 'ltr'
      const app = createApp(WidgetSamples, { piece }).use(pinia).directive('h-scroll', hScroll)
      app.mount(document.body.appendChild(document.createElement('div')))
      await nextTick()
      if (piece === 'colours') document.querySelector<HTMLElement>('[aria-label="Customize"]')?.click()
      await new Promise((done) => setTimeout(done, 250))
      const shot = new Image()
      shot.src = `data:image/png;base64,${await page.screenshot({ save: false })}`
      await shot.decode()
      ctx.drawImage(shot, column * 780, row * 2 * height, 2 * width, 2 * height)
      app.unmount()
      document.body.replaceChildren()
    }
  }
  await commands.writeFile('dist/gallery/widgets.png', picture.toDataURL().split(',')[1], 'base64')
  expect(picture.width).toBeGreaterThan(0)
})
