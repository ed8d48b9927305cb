/**
 * Takes a picture of the widgets of the chart page, side by side: in the light and in the dark theme, in
 * Arabic, and on a narrow phone.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { commands, page } from 'vitest/browser'
import { createApp, nextTick } from 'vue'
import '../h5_chart/app/app.css'
import { hScroll } from '../h5_chart/app/directives'
import { useMainStore } from '../h5_chart/app/stores/main'
import WidgetSamples from './WidgetSamples.vue'

const widgetGroups = ['states', 'controls', 'lines', 'colours', 'empty'] as const
const variants = [
  { name: 'light', width: 390 },
  { name: 'dark', width: 390, dark: 1 },
  { name: 'arabic', width: 390, lang: 'ar' as const },
  { name: 'narrow', width: 320 },
]
const pageHeight = 700

test('the widgets are painted in both themes, in Arabic and on a narrow phone', { timeout: 120_000 }, async () => {
  const picture = document.createElement('canvas')
  const ctx = picture.getContext('2d')!
  // The picture has two pixels per CSS pixel: 2 * 390 * 4 = 3120 wide and 2 * 700 * 5 = 7000 high.
  picture.width = 2 * 390 * variants.length
  picture.height = 2 * pageHeight * widgetGroups.length
  // The screenshots show the body, so it must be as high as the page.
  document.body.style.minHeight = '100vh'
  for (const [column, { width, name, ...session }] of variants.entries()) {
    for (const [row, group] of widgetGroups.entries()) {
      await page.viewport(width, pageHeight)
      // A new Pinia for each cell keeps the dark or Arabic settings out of the next ones. It must
      // be active before `useMainStore` is called outside a component, and the app gets the same
      // instance.
      const pinia = createPinia()
      setActivePinia(pinia)
      // `session` holds what is left besides the width and the name, so light and narrow keep the
      // defaults of the store.
      Object.assign(useMainStore(), session)
      document.documentElement.className = name
      document.documentElement.dir = session.lang ? 'rtl' : 'ltr'
      const app = createApp(WidgetSamples, { group }).use(pinia).directive('h-scroll', hScroll)
      app.mount(document.body.appendChild(document.createElement('div')))
      await nextTick()
      if (group === 'colours') document.querySelector<HTMLElement>('[aria-label="Customize"]')?.click()
      await new Promise((resolve) => setTimeout(resolve, 250))
      const screenshot = new Image()
      screenshot.src = `data:image/png;base64,${await page.screenshot({ save: false })}`
      // Without this wait, an image that hasn't loaded yet would leave its cell blank.
      await screenshot.decode()
      // Each screenshot is scaled to its cell, whatever its own resolution. The narrow one fills
      // 640 of the 780 pixels of its column.
      ctx.drawImage(screenshot, column * 780, row * 2 * pageHeight, 2 * width, 2 * pageHeight)
      app.unmount()
      // Also removes the container, which `unmount` leaves in the body.
      document.body.replaceChildren()
    }
  }
  await commands.writeFile('dist/gallery/widgets.png', picture.toDataURL().split(',')[1], 'base64')
  expect(picture.width).toBeGreaterThan(0)
})
