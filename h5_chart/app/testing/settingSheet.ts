/** Opens the settings sheet of a chart object in a test, and finds its buttons. */
import { type Component, createApp, h, nextTick, ref } from 'vue'
import type { DrawObj } from '../../webchart/engine'

let unmount = () => {}

/** Removes all sheets from the page, including those that are being closed. */
export function clearSheets(): void {
  unmount()
  for (const sheet of document.querySelectorAll('.van-popup')) sheet.remove()
}

export async function openSettings(sheet: Component, drawing: DrawObj): Promise<void> {
  clearSheets()
  const show = ref(true)
  const setOpen = (isOpen: boolean) => {
    show.value = isOpen
  }
  const app = createApp(() => h(sheet, { data: drawing, show: show.value, 'onUpdate:show': setOpen }))
  app.mount(document.createElement('div'))
  unmount = () => app.unmount()
  await nextTick()
  await nextTick()
}

/** Returns the enabled button with this text or label. */
export const sheetButton = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.van-popup button:not(:disabled)')].find(
    ({ textContent, ariaLabel }) => textContent?.trim() === name || ariaLabel === name,
  )!
