/** The fullest chart that a trader can build, a thousand drawings and twenty indicators: what each thing a finger does costs. */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeAll, test, vi } from 'vitest'
import { useChartStore } from '../h5_chart/app/stores/chart'
import { set_webchart_panel_newPriceData } from '../h5_chart/webchart/live/ticks'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_refresh_now } from '../h5_chart/webchart/render/frameLoop'
import { _drawObjArray, panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, unquietBars } from '../h5_chart/webchart/testing/fixtures'
import { tapAt } from '../h5_chart/webchart/testing/touches'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { addDrawings, addIndicators } from './heavyCharts'
import { costs, expectCost, painting } from './measure'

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

test(`a frame of a pan with ${count} drawings and 20 indicators leaves time for the rest, wherever the chart stands`, async () => {
  const places = Array.from({ length: 20 }, (_, i) => () => panTo(i * 950))
  const slowest = Math.max(...(await costs(painting, places)))
  expectCost(`Pan with ${count} drawings at its slowest place`, slowest, painting, 1.6)
})

test('a tick and a tap there', async () => {
  panTo(0)
  const [newest] = panelPointsMap.main
  let ticks = 0
  const showTick = () => {
    const c = newest.c + (++ticks % 7) / 100
    const time = newest.t + ticks
    const data = ['S', c, c, c, c, c, c, c, 0, time, 0, 0, 0, 2, 500, 0, 1, '1', 1, 0, time] as const
    set_webchart_panel_newPriceData(data, 'main', true)
    webChart_refresh_now(panel)
  }
  const [tick, tap] = await costs(painting, [showTick, () => tapAt(60 + ((++ticks * 37) % 250), 100)])
  expectCost('A tick there', tick, painting, 1.6)
  expectCost('A tap there', tap, painting, 4.6)
})

test('a save there, which waits until the chart stands still', async () => {
  const chart = useChartStore()
  chart.panelData.panelName = 'main'
  chart.noteOpened()
  const [drawing] = _drawObjArray.filter(({ type }) => type === T.SLASH)
  const prepare = () => void Object.assign(drawing, { lineWidth: (drawing.lineWidth ?? 0) + 1 })
  prepare()
  chart.saveNow()
  const writing = { name: 'cost of writing the chart out', run: () => void JSON.stringify({ ...chart.panelList[0] }) }
  const [whole] = await costs(writing, [() => chart.saveNow()], { prepare })
  // How long the browser takes to store a long text differs widely between machines.
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} })
  const [own] = await costs(writing, [() => chart.saveNow()], { prepare })
  vi.unstubAllGlobals()
  expectCost('A save there', own, writing, 4)
  console.info(`With the browser's storage, it is ${whole.toFixed(1)} times that cost`)
})
