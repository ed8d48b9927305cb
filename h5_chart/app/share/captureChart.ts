/** Paints the current chart on a canvas, with the legend over it. */
import { nextTick } from 'vue'
import { type _PanelParam, webChart_refresh_now, webChartPanelType } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { currentPanel } from '../stores/chart'
import { paintElement } from './paintElement'

/**
 * Waits until the styles of `page` have loaded or failed. The legend is painted from a copy of the page,
 * which loads its styles again.
 */
function waitForStyles(page: Document): Promise<unknown> {
  const links = Array.from(page.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]'))
  const pendingLinks = links.filter(({ sheet }) => !sheet)
  return Promise.all(
    pendingLinks.map(
      (link) =>
        new Promise((resolve) => {
          link.onload = resolve
          link.onerror = resolve
        }),
    ),
  )
}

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
  for (const { offscreenCanvas, x, y } of panelsInPaintOrder(mainPanel))
    ctx.drawImage(offscreenCanvas, x * pixelRatio, y * pixelRatio)

  const legend = await paintLegend(chartElement, pixelRatio)
  ctx.drawImage(legend, 0, 0)
  return canvas
}

/**
 * Returns the main panel, then the indicators with their own price axis, which are transparent and lie over the bars,
 * and then the panels below the chart.
 */
function panelsInPaintOrder(mainPanel: _PanelParam): _PanelParam[] {
  const isSubPanel = ({ panel_type }: _PanelParam) => panel_type === webChartPanelType.w_child
  const subPanels = mainPanel.child.filter(isSubPanel)
  const overlays = mainPanel.child.filter((panel) => !isSubPanel(panel))
  return [mainPanel, ...overlays, ...subPanels]
}
