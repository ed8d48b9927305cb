/** Frames of a chart that shows its footprints: a hundred bars of twenty rows, and all that lies left of them. */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { webchart_kLine_volumnFoot as footprint } from '../h5_chart/webchart/index/profiles_footprint'
import { footprintData } from '../h5_chart/webchart/profiles/footprintData'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { engine } from '../h5_chart/webchart/state/engine'
import { clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { addPaintedPanel } from '../h5_chart/webchart/testing/paintedPanel'
import { pointState, webChart_KLineType } from '../h5_chart/webchart/vocabulary/enumerations'

const halfFrame = 1000 / 60 / 2
const rows = 20

beforeAll(async () => {
  // Figures are measured on it.
  engine._displayCtx = document.createElement('canvas').getContext('2d')
  await document.fonts.ready
})
afterEach(clearCharts)

test.each([
  { zoom: 'a hundred bars', wItem: 3.4, wItemRect: 1.5 },
  { zoom: 'bars with figures', wItem: 77, wItemRect: 51 },
])('footprints of $zoom are painted in half a frame', async ({ zoom, wItem, wItemRect }) => {
  const bars = makeBars(20_000)
  const k_line_type = webChart_KLineType.VOLUMEFOOT
  const panel = addPaintedPanel('main', bars, { width: 390, height: 700, k_line_type, wItem, wItemRect })
  webChart_RedrawPanel(panel)
  for (const [i, bar] of (footprintData(panel)?.points ?? []).entries()) {
    const height = (bars[i].h - bars[i].l) / rows
    const volumes = (seed: number) => Array.from({ length: rows }, (_, row) => (seed * (row + 3) * (i + 7)) % 97)
    const [buyVols, sellVols] = [volumes(31), volumes(17)]
    const volumns = buyVols.map((volume, row) => volume + sellVols[row])
    const priceRange = Array.from({ length: rows + 1 }, (_, row) => bars[i].l + row * height)
    const sums = { inV: 900, outV: 850, v: 1750, state: pointState.finish }
    Object.assign(bar, { priceRange, buyVols, sellVols, volumns, ...sums })
  }
  const times: number[] = []
  for (let frame = 0; frame < 100; frame++) {
    // The browser carries out what was noted down between two frames, not in them.
    await new Promise(requestAnimationFrame)
    const start = performance.now()
    webChart_RedrawPanel(panel)
    times.push(performance.now() - start)
  }
  footprint.destroyed?.(panel)
  const [first] = times
  const median = times.sort((a, b) => a - b)[50]
  console.info(
    `Footprints of ${zoom}: ${median.toFixed(2)} ms (at most ${halfFrame.toFixed(2)}), the first ${first.toFixed(1)}`,
  )
  expect(median).toBeLessThan(halfFrame)
})
