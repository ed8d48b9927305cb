/** Paints the chart on show, with the legend over it, into one canvas. */
import { nextTick } from 'vue'
import { webChart_refresh_now, webChartPanelType } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { currentPanel } from '../stores/chart'
import { paintPart } from './paintElement'

/** The painter works on a copy of the page, whose styles may still be loading. */
const hasStyles = (page: Document) =>
  Promise.all(
    Array.from(page.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]'), (link) =>
      link.sheet
        ? undefined
        : new Promise((resolve) => {
            link.onload = resolve
            link.onerror = resolve
          }),
    ),
  )

const buttons = '.tap, .fold'

/** The names and values over the chart. The engine's canvases are sharper than a copy of them, so they are left out here. */
const paintLegend = (screen: HTMLElement, scale: number) =>
  paintPart(screen, {
    scale,
    backgroundColor: null,
    ignoreElements: (element) => element.parentElement?.id === 'web-chart-container' || element.matches(buttons),
    onclone: async (page, copy) => {
      Object.assign(copy.style, { whiteSpace: 'nowrap', overflow: 'hidden', textOverflow: 'ellipsis' })
      await hasStyles(page)
    },
  })

/** By then the legend shows itself as it looks in a picture, and has ended the selection. */
const legendDelay = 50

export async function chartPicture(): Promise<HTMLCanvasElement> {
  eventBus.emit('screenShots', true)
  try {
    await new Promise((resolve) => setTimeout(resolve, legendDelay))
    return await paintChart()
  } finally {
    eventBus.emit('screenShots', false)
  }
}

async function paintChart(): Promise<HTMLCanvasElement> {
  const screen = document.getElementById('chartDetail')
  const main = currentPanel()
  const canvas = document.createElement('canvas')
  const ctx = canvas.getContext('2d')
  if (!screen || !main || !ctx) throw new Error('There is no chart to paint.')
  // The legend shows a price at once, the canvases with the next frame.
  webChart_refresh_now(main)
  await nextTick()
  const ratio = main.offscreenCanvas.width / main.width
  canvas.width = Math.round(screen.offsetWidth * ratio)
  canvas.height = Math.round(screen.offsetHeight * ratio)
  ctx.fillStyle = main._themeOption.backgroundColor
  ctx.fillRect(0, 0, canvas.width, canvas.height)
  // Indicators with a price axis of their own lie over the bars, see-through.
  const isBelow = ({ panel_type }: typeof main) => panel_type === webChartPanelType.w_child
  const panels = [main, ...main.child.filter((child) => !isBelow(child)), ...main.child.filter(isBelow)]
  for (const { offscreenCanvas, x, y } of panels) ctx.drawImage(offscreenCanvas, x * ratio, y * ratio)
  ctx.drawImage(await paintLegend(screen, ratio), 0, 0)
  return canvas
}
