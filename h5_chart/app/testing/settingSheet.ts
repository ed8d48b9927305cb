/** Opens the settings of a chart object in a test, as the page does. */
import { type Component, createApp, h, nextTick, ref } from 'vue'
import type { DrawObj } from '../../webchart/engine'

let unmount = () => {}

/** Takes the sheets away that are still on their way down, too. */
export function clearSheets(): void {
  unmount()
  for (const sheet of document.querySelectorAll('.van-popup')) sheet.remove()
}

export async function openSettings(sheet: Component, data: DrawObj): Promise<void> {
  clearSheets()
  const show = ref(true)
  const close = (isOpen: boolean) => {
    show.value = isOpen
  }
  const app = createApp(() => h(sheet, { data, show: show.value, 'onUpdate:show': close }))
  app.mount(document.createElement('div'))
  unmount = () => app.unmount()
  await nextTick()
  await nextTick()
}

/** By its text or its label. */
export const sheetButton = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.van-popup button:not(:disabled)')].find(
    ({ textContent, ariaLabel }) => textContent?.trim() === name || ariaLabel === name,
  )!
