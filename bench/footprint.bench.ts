/**
 * Measures how long a chart takes to paint its bars as footprints (the volume at each price). A footprint has 20 to
 * 3,000 rows. Most of the bars with footprints aren't visible.
 */
import { afterEach, beforeAll, test } from 'vitest'
import { webchart_kLine_volumnFoot as footprintModule } from '../h5_chart/webchart/index/profiles_footprint'
import { footprintData } from '../h5_chart/webchart/profiles/footprintData'
import { addTickToFootprint } from '../h5_chart/webchart/profiles/footprintTicks'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { engine } from '../h5_chart/webchart/state/engine'
import { clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { addPaintedPanel } from '../h5_chart/webchart/testing/paintedPanel'
import { pointState, webChart_KLineType } from '../h5_chart/webchart/vocabulary/enumerations'
import { expectCost, measureCosts, paintingWork } from './measure'

beforeAll(async () => {
  // The footprints measure the widths of their numbers with this context.
  engine._displayCtx = document.createElement('canvas').getContext('2d')
  await document.fonts.ready
})
afterEach(clearCharts)

/**
 * `wItem` is the width that a bar takes up on the chart. At a chart width of 390, 3.4 gives room
 * for about 114 bars, and 77 for about 5.
 */
const zoomedOut = { wItem: 3.4, wItemRect: 1.5 }
const zoomedIn = { wItem: 77, wItemRect: 51 }

test.each([
  { scene: '100 visible bars', rowCount: 20, zooms: [zoomedOut] },
  { scene: 'bars that are wide enough for numbers', rowCount: 20, zooms: [zoomedIn] },
  { scene: '100 visible bars of 3,000 rows', rowCount: 3000, zooms: [zoomedOut] },
  {
    scene: 'bars of 3,000 rows during a zoom',
    rowCount: 3000,
    zooms: [zoomedOut, { wItem: 12, wItemRect: 8 }, zoomedIn],
  },
  { scene: '100 visible bars as high as the chart', rowCount: 300, zooms: [zoomedOut], isAsHighAsChart: true },
])('footprints of $scene are painted within the time limit', async ({ scene, rowCount, zooms, isAsHighAsChart }) => {
  // With the same high and low for all bars, each footprint covers the whole price range of the
  // chart. With 300 rows, a row is then a third of a price unit high.
  const bars = makeBars(5000).map((bar) => (isAsHighAsChart ? { ...bar, h: 200, l: 100 } : bar))
  const k_line_type = webChart_KLineType.VOLUMEFOOT
  const panel = addPaintedPanel('main', bars, { width: 390, height: 700, k_line_type, ...zooms[0] })
  // This paint must come before the footprints are read. The loop below only fills entries that
  // exist and adds none.
  webChart_RedrawPanel(panel)
  const footprints = footprintData(panel)?.points ?? []
  // With more than 20 rows, only the 500 newest bars get data. That is up to 1.5 million rows
  // instead of 15 million. The index `i` pairs each footprint with its bar, so both lists must
  // have the same order.
  for (const [i, footprint] of footprints.slice(0, rowCount > 20 ? 500 : bars.length).entries()) {
    const rowHeight = (bars[i].h - bars[i].l) / rowCount
    // Gives repeatable volumes from 0 to 96 that differ by row and bar. Row 0 of the newest bar
    // gets 31 * 3 * 7 % 97 = 69 bought and 17 * 3 * 7 % 97 = 66 sold, together 135.
    const createVolumes = (seed: number) =>
      Array.from({ length: rowCount }, (_, row) => (seed * (row + 3) * (i + 7)) % 97)
    const [buyVols, sellVols] = [createVolumes(31), createVolumes(17)]
    const volumns = buyVols.map((volume, row) => volume + sellVols[row])
    // Holds the edges of the rows, so it has one entry more than the volumes. Row `n` lies between
    // the entries `n` and `n + 1`.
    const priceRange = Array.from({ length: rowCount + 1 }, (_, row) => bars[i].l + row * rowHeight)
    const totals = { inV: 900, outV: 850, v: 1750, state: pointState.finish }
    Object.assign(footprint, { priceRange, buyVols, sellVols, volumns, ...totals })
  }
  // Creates one function for each zoom. Because `measureCosts` calls them in turn, the scene with
  // three zooms changes the bar width before each paint, as a zoom does. The tick changes the
  // newest footprint first, so no frame paints exactly the same data as the one before.
  const paintFrames = zooms.map((zoom) => () => {
    Object.assign(panel, zoom)
    addTickToFootprint(footprints[0], { c: bars[0].c, tickVol: 1 }, bars[1].c, (bars[0].h - bars[0].l) / rowCount)
    webChart_RedrawPanel(panel)
  })
  // The slowest zoom must meet the limit. An average could hide a single slow one.
  const maxCost = Math.max(...(await measureCosts(paintingWork, paintFrames)))
  // Runs before the limit is checked, because a failed expectation would skip it.
  footprintModule.destroyed?.(panel)
  expectCost(`Footprints of ${scene}`, maxCost, paintingWork, 1.2)
})
