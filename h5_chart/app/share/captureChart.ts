/** Paints the current chart on a canvas, with the legend over it. */
import { nextTick } from 'vue'
import { webChart_refresh_now, webChartPanelType } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { currentPanel } from '../stores/chart'
import { paintElement } from './paintElement'

/**
 * Waits until the styles of `page` have loaded or failed. The legend is painted from a copy of the page,
 * which loads its styles again.
 */
const waitForStyles = (page: Document) =>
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

const buttonSelector = '.tap, .fold'

/**
 * Paints the names and values over the chart. Leaves out the engine's canvases, because copies of
 * them wouldn't be as sharp.
 */
const paintLegend = (chartElement: HTMLElement, scale: number) =>
  paintElement(chartElement, {
    scale,
    backgroundColor: null,
    ignoreElements: (element) => element.parentElement?.id === 'web-chart-container' || element.matches(buttonSelector),
    onclone: async (pageCopy, elementCopy) => {
      Object.assign(elementCopy.style, { whiteSpace: 'nowrap', overflow: 'hidden', textOverflow: 'ellipsis' })
      await waitForStyles(pageCopy)
    },
  })

/** Delay before the picture is painted, ms. Meanwhile, the legend deselects all objects and changes its layout. */
const legendDelayMs = 50

/** Returns a picture of the current chart. */
export async function captureChart(): Promise<HTMLCanvasElement> {
  eventBus.emit('screenShots', true)
  try {
    await new Promise((resolve) => setTimeout(resolve, legendDelayMs))
    return await paintChart()
  } finally {
    eventBus.emit('screenShots', false)
  }
}

async function paintChart(): Promise<HTMLCanvasElement> {
  const chartElement = document.getElementById('chartDetail')
  const mainPanel = currentPanel()
  const canvas = document.createElement('canvas')
  const ctx = canvas.getContext('2d')
  if (!chartElement || !mainPanel || !ctx) throw new Error('There is no chart to paint.')
  // The legend already shows the latest price, but the canvases would show it only in the next frame.
  webChart_refresh_now(mainPanel)
  await nextTick()
  const pixelRatio = mainPanel.offscreenCanvas.width / mainPanel.width
  canvas.width = Math.round(chartElement.offsetWidth * pixelRatio)
  canvas.height = Math.round(chartElement.offsetHeight * pixelRatio)
  ctx.fillStyle = mainPanel._themeOption.backgroundColor
  ctx.fillRect(0, 0, canvas.width, canvas.height)
  // Indicators with their own price axis are painted after the main panel, because they are
  // transparent and lie over the bars.
  const isSubPanel = ({ panel_type }: typeof mainPanel) => panel_type === webChartPanelType.w_child
  const panels = [
    mainPanel,
    ...mainPanel.child.filter((child) => !isSubPanel(child)),
    ...mainPanel.child.filter(isSubPanel),
  ]
  for (const { offscreenCanvas, x, y } of panels) ctx.drawImage(offscreenCanvas, x * pixelRatio, y * pixelRatio)
  ctx.drawImage(await paintLegend(chartElement, pixelRatio), 0, 0)
  return canvas
}
