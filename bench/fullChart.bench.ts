/** The fullest chart that a trader can build, a thousand drawings and twenty indicators: what each thing a finger does costs. */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { useChartStore } from '../h5_chart/app/stores/chart'
import { set_webchart_panel_newPriceData } from '../h5_chart/webchart/live/ticks'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_refresh_now } from '../h5_chart/webchart/render/frameLoop'
import { _drawObjArray, panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { tapAt } from '../h5_chart/webchart/testing/fingers'
import { clearCharts, unquietBars } from '../h5_chart/webchart/testing/fixtures'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { addDrawings, addIndicators } from './heavyCharts'
import { fastestTime } from './measure'

const halfFrame = 1000 / 60 / 2
const limit = halfFrame.toFixed(2)
const count = 1000
const barCount = 20_000

let panel: _PanelParam
beforeAll(async () => {
  setActivePinia(createPinia())
  startChartPage()
  await document.fonts.ready
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = unquietBars(barCount)
  const series = createNewDrawingObj(T.KLINE, panel)
  _drawObjArray.push(Object.assign(series, { belong: 'main', draw_where: 'main', y_control: 'main' }))
  webChart_refresh_now(panel)
  addIndicators(panel)
  addDrawings(panel, count, (i) => Math.floor((i * (barCount - 50)) / count))
  webChart_refresh_now(panel)
})
afterAll(clearCharts)

function panTo(bar: number): void {
  for (const each of [panel, ...panel.child]) each.xOffset = bar * panel.wItem
  webChart_refresh_now(panel)
}

test(`a frame of a pan with ${count} drawings and 20 indicators takes under half a frame, wherever the chart stands`, () => {
  const places = Array.from({ length: 20 }, (_, i) => i * 950)
  const times = places.map(() => Number.POSITIVE_INFINITY)
  // In rounds: what another program does for a moment must not spoil a place.
  for (let round = 0; round < 30; round++) {
    places.forEach((bar, i) => {
      const start = performance.now()
      panTo(bar)
      times[i] = Math.min(times[i], performance.now() - start)
    })
  }
  const slowest = Math.max(...times)
  console.info(`Pan with ${count} drawings: ${slowest.toFixed(2)} ms at its slowest place (at most ${limit})`)
  expect(slowest).toBeLessThan(halfFrame)
})

test('a tick and a tap there', () => {
  panTo(0)
  const [newest] = panelPointsMap.main
  let ticks = 0
  const tick = fastestTime(
    () => newest.c + (++ticks % 7) / 100,
    (c) => {
      const time = newest.t + ticks
      const data = ['S', c, c, c, c, c, c, c, 0, time, 0, 0, 0, 2, 500, 0, 1, '1', 1, 0, time] as const
      set_webchart_panel_newPriceData(data, 'main', true)
      webChart_refresh_now(panel)
    },
    100,
  )
  const tap = fastestTime(
    () => 60 + ((++ticks * 37) % 250),
    (x) => tapAt(x, 100),
    100,
  )
  console.info(`There, a tick takes ${tick.toFixed(2)} ms (at most ${limit}), a tap ${tap.toFixed(2)} ms (at most 25)`)
  expect(tick).toBeLessThan(halfFrame)
  expect(tap).toBeLessThan(25)
})

test('a save there, which waits until the chart stands still', () => {
  const chart = useChartStore()
  chart.panelData.panelName = 'main'
  chart.noteOpened()
  const [drawing] = _drawObjArray.filter(({ type }) => type === T.SLASH)
  const timeOfSave = () =>
    fastestTime(
      () => void Object.assign(drawing, { lineWidth: (drawing.lineWidth ?? 0) + 1 }),
      () => chart.saveNow(),
      20,
    )
  const whole = timeOfSave()
  // How long the browser takes to store a long text differs widely between machines.
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} })
  const own = timeOfSave()
  vi.unstubAllGlobals()
  const written = fastestTime(
    () => ({ ...chart.panelList[0] }),
    (record) => void JSON.stringify(record),
    20,
  )
  const ratio = own / written
  console.info(`There, a save takes ${ratio.toFixed(1)} times the cost of writing the chart out (at most 4)`)
  console.info(`That is ${own.toFixed(1)} ms, and ${whole.toFixed(1)} ms with the browser's storage`)
  expect(ratio).toBeLessThan(4)
})
