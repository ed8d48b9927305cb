/** Frames of a chart that shows its footprints: a hundred bars of twenty rows or of thousands, and all that lies left of them. */
import { afterEach, beforeAll, test } from 'vitest'
import { webchart_kLine_volumnFoot as footprint } from '../h5_chart/webchart/index/profiles_footprint'
import { footprintData } from '../h5_chart/webchart/profiles/footprintData'
import { foldIntoFootprint } from '../h5_chart/webchart/profiles/footprintTicks'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { engine } from '../h5_chart/webchart/state/engine'
import { clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { addPaintedPanel } from '../h5_chart/webchart/testing/paintedPanel'
import { pointState, webChart_KLineType } from '../h5_chart/webchart/vocabulary/enumerations'
import { costs, expectCost, painting } from './measure'

beforeAll(async () => {
  // Figures are measured on it.
  engine._displayCtx = document.createElement('canvas').getContext('2d')
  await document.fonts.ready
})
afterEach(clearCharts)

const far = { wItem: 3.4, wItemRect: 1.5 }
const near = { wItem: 77, wItemRect: 51 }

test.each([
  { chart: 'a hundred bars', rows: 20, zooms: [far] },
  { chart: 'bars with figures', rows: 20, zooms: [near] },
  { chart: 'a hundred bars of 3,000 rows', rows: 3000, zooms: [far] },
  { chart: 'bars of 3,000 rows while zooming', rows: 3000, zooms: [far, { wItem: 12, wItemRect: 8 }, near] },
  { chart: 'a hundred bars that fill the chart', rows: 300, zooms: [far], isTall: true },
])('footprints of $chart leave time for the rest of a frame', async ({ chart, rows, zooms, isTall }) => {
  const bars = makeBars(5000).map((bar) => (isTall ? { ...bar, h: 200, l: 100 } : bar))
  const k_line_type = webChart_KLineType.VOLUMEFOOT
  const panel = addPaintedPanel('main', bars, { width: 390, height: 700, k_line_type, ...zooms[0] })
  webChart_RedrawPanel(panel)
  const points = footprintData(panel)?.points ?? []
  for (const [i, bar] of points.slice(0, rows > 20 ? 500 : bars.length).entries()) {
    const height = (bars[i].h - bars[i].l) / rows
    const volumes = (seed: number) => Array.from({ length: rows }, (_, row) => (seed * (row + 3) * (i + 7)) % 97)
    const [buyVols, sellVols] = [volumes(31), volumes(17)]
    const volumns = buyVols.map((volume, row) => volume + sellVols[row])
    const priceRange = Array.from({ length: rows + 1 }, (_, row) => bars[i].l + row * height)
    const sums = { inV: 900, outV: 850, v: 1750, state: pointState.finish }
    Object.assign(bar, { priceRange, buyVols, sellVols, volumns, ...sums })
  }
  const frames = zooms.map((zoom) => () => {
    Object.assign(panel, zoom)
    foldIntoFootprint(points[0], { c: bars[0].c, tickVol: 1 }, bars[1].c, (bars[0].h - bars[0].l) / rows)
    webChart_RedrawPanel(panel)
  })
  const slowest = Math.max(...(await costs(painting, frames)))
  footprint.destroyed?.(panel)
  expectCost(`Footprints of ${chart}`, slowest, painting, 1.2)
})
