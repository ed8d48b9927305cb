import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { getXValueByIdx } from '../../webchart/axes/viewport'
import {
  _drawObjArray,
  atRest,
  createIndicator,
  createNewDrawingObj,
  type DrawObj,
  HISTORY_EVENTS,
  indexDataMap,
  panelPointsMap,
  webChart_CreatePanelParam,
  webChart_DrawToolOptions,
  webChart_IndexOptions,
  webChart_NewIndexType,
  webChart_RedrawPanel,
  webChart_ToolType,
  webchart_history_center,
} from '../../webchart/engine'
import '../../webchart/index/all'
import '../../webchart/tools/all'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { useChartStore } from '../stores/chart'
import { useObjectEdit } from './useObjectEdit'

const scope = effectScope()
const close = vi.fn()
const edit = <Settings extends object>(obj: DrawObj) => scope.run(() => useObjectEdit<Settings>(obj, close))!

beforeAll(() => {
  startChartPage()
})
beforeEach(() => {
  close.mockClear()
  setActivePinia(createPinia())
  webChart_CreatePanelParam('main')
  panelPointsMap.main = makeBars(60)
})
afterEach(() => {
  webchart_history_center.cleanAll()
  clearCharts()
})

interface IndicatorSettings {
  option: { name: string; value: number | string }[]
  styleList: { lineColor: string }[]
}

test('an indicator is computed anew for its parameters alone, goes back on cancel, and is undone as one step', async () => {
  const panel = webChart_CreatePanelParam('other')
  panelPointsMap.other = makeBars(60)
  const average = createIndicator(webChart_ToolType.INDEX_TREND_MA)
  webChart_NewIndexType(average, panel, true, false)
  const results = () => indexDataMap[average.name]
  const before = results()

  const first = edit<IndicatorSettings>(average)
  first.settings.styleList[0].lineColor = '#123456'
  expect([average.strandOption.styleList[0].lineColor, results()]).toEqual(['#123456', before])
  expect(results()).toBe(before)
  first.settings.option[0].value = 5
  expect(results().array.length).toBe(56)
  first.cancel()
  expect([results().array.length, average.strandOption.styleList[0].lineColor]).toEqual([51, '#2864ff'])

  const second = edit<IndicatorSettings>(average)
  second.settings.option[0].value = 20
  second.periodList[3].select = false
  second.save()
  expect(webChart_IndexOptions[average.type]).toMatchObject({ option: [{ value: 20 }, {}, {}, {}] })
  const third = edit<IndicatorSettings>(average)
  webchart_history_center.cancel('other')
  useChartStore().notePanel()
  await nextTick()
  expect([average.strandOption.option[0].value, average.periodList[3].select]).toEqual(['10', true])
  expect([third.settings.option[0].value, third.periodList[3].select], 'in the open screen').toEqual(['10', true])
})

test('a drawing keeps its points and selection while its look changes, and new drawings take that look', () => {
  const [bar] = makeBars(1)
  const line = createNewDrawingObj(webChart_ToolType.RECTANGLE)
  Object.assign(line, { belong: 'main', status: 4, points: [{ x: 7, y: 8, t: bar.t, yPrice: '100', ing: 1 }] })
  _drawObjArray.push(line)
  const { settings, save } = edit<{ lineColor: string; points: { yPrice: string }[] }>(line)
  const [point] = line.points
  settings.lineColor = '#abcdef'
  expect(line).toMatchObject({ lineColor: '#abcdef', status: 4 })
  expect(line.points).toMatchObject([{ t: bar.t, yPrice: '100', ing: 1 }])
  settings.points[0].yPrice = '101'
  expect([line.points[0] === point, point]).toEqual([true, expect.objectContaining({ yPrice: '101', ing: 1 })])
  save()
  expect(webChart_DrawToolOptions[line.type]).toMatchObject({ lineColor: '#abcdef' })
})

test('a typed price is a step of its own between the others, and there is none for what was taken back or deleted', () => {
  const [bar] = makeBars(1)
  const line = Object.assign(createNewDrawingObj(webChart_ToolType.HORIZONTAL_LINE), { belong: 'main', status: 0 })
  line.points = [{ x: 7, y: 8, t: bar.t, yPrice: '100', ing: 0 }]
  _drawObjArray.push(line)
  const price = () => line.points[0].yPrice
  const steps = () => webchart_history_center.data.main?.h.length ?? 0
  const type = (typed: string, end: 'save' | 'cancel') => {
    const screen = edit<{ points: { yPrice: string }[] }>(line)
    for (let i = 0; i < typed.length; i++) screen.settings.points[0].yPrice = typed.slice(0, i + 1)
    screen[end]()
  }
  const move = (from: string, to: string) => {
    line.points[0].yPrice = to
    const points = (yPrice: string) => ({ points: [{ ...line.points[0], yPrice }] })
    webchart_history_center.set('main', line.name, HISTORY_EVENTS.CHANGE, { from: points(from), to: points(to) })
  }
  move('100', '110')
  type('123', 'save')
  type('456', 'cancel')
  expect(steps()).toBe(2)
  move('123', '130')
  const way = ['cancel', 'cancel', 'cancel', 'redo', 'redo', 'redo'] as const
  expect(
    way.map((go) => {
      webchart_history_center[go]('main')
      return price()
    }),
  ).toEqual(['123', '110', '100', '110', '123', '130'])

  const visibility = edit(line)
  visibility.periodList[3].select = false
  visibility.save()
  expect(line.periodList[3].select).toBe(false)
  webchart_history_center.cancel('main')
  expect(line.periodList[3].select).toBe(true)

  // A new bar comes under a screen in which nothing is changed.
  const idle = edit<{ points: { yPrice: string }[] }>(line)
  line.points[0].xIdx = 1
  idle.save()
  const late = edit<{ lineWidth: number }>(line)
  late.settings.lineWidth = 4
  _drawObjArray.length = 0
  late.save()
  expect(steps()).toBe(4)
})

test('what a finger drags beside the screen stays there, also when the screen is closed without saving', async () => {
  const line = createNewDrawingObj(webChart_ToolType.RECTANGLE)
  Object.assign(line, { belong: 'main', points: [{ x: 7, y: 8, t: 1000, yPrice: '100' }] })
  _drawObjArray.push(line)
  const { lineColor } = line
  const closing = effectScope()
  closing.run(() => useObjectEdit(line, close))
  const { settings, cancel } = edit<{ lineColor: string; points: { yPrice: string }[] }>(line)
  closing.stop()
  settings.lineColor = '#abcdef'
  line.points[0].yPrice = '110'
  settings.lineColor = '#123456'
  expect(line).toMatchObject({ lineColor: '#123456', points: [{ yPrice: '110' }] })
  useChartStore().notePanel()
  await nextTick()
  expect(settings.points[0].yPrice).toBe('110')
  cancel()
  expect(line).toMatchObject({ lineColor, points: [{ yPrice: '110' }] })
})

test('what another device puts in the place of an object is edited from then on, with what was tried, and a removed one no more', async () => {
  const line = Object.assign(createNewDrawingObj(webChart_ToolType.RECTANGLE), { belong: 'main' })
  _drawObjArray.push(line)
  const { lineWidth } = line
  const { settings, periodList } = edit<{ lineColor: string; lineWidth: number }>(line)
  settings.lineWidth = 4
  periodList[3].select = false
  const theirs = { ...atRest(line), lineColor: '#abcdef' }
  _drawObjArray.splice(0, 1, theirs)
  useChartStore().notePanel()
  await nextTick()
  expect(settings.lineColor).toBe('#abcdef')
  expect([theirs, atRest(theirs)].map((obj) => [obj.lineColor, obj.lineWidth, obj.periodList[3].select])).toEqual([
    ['#abcdef', 4, false],
    ['#abcdef', lineWidth, true],
  ])
  expect(close).not.toHaveBeenCalled()
  _drawObjArray.length = 0
  useChartStore().notePanel()
  await nextTick()
  expect(close).toHaveBeenCalled()
})

test('a colour that is dragged through a frame is painted once', async () => {
  const average = createIndicator(webChart_ToolType.INDEX_TREND_MA)
  const panel = webChart_CreatePanelParam('drag')
  panelPointsMap.drag = makeBars(60)
  webChart_NewIndexType(average, panel, true, false)
  webChart_RedrawPanel(panel)
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const dragged = ['#111111', '#222222', '#333333', '#444444']
  const shown = new Set<unknown>()
  vi.spyOn(ctx, 'stroke').mockImplementation(() => {
    if (dragged.includes(String(ctx.strokeStyle))) shown.add(ctx.strokeStyle)
  })
  const { settings } = edit<IndicatorSettings>(average)
  for (const colour of dragged) settings.styleList[0].lineColor = colour
  await expect.poll(() => [...shown]).toEqual(['#444444'])
})

test('what a drawing makes of settings that were only tried goes back with them', async () => {
  const panel = webChart_CreatePanelParam('main')
  panelPointsMap.main = makeBars(60)
  webChart_RedrawPanel(panel)
  const places = [40, 20].map((index) => ({ x: getXValueByIdx(index, panel), y: 100, t: panelPointsMap.main[index].t }))
  const height = () => Number(copy.points[1].yPrice) - Number(copy.points[0].yPrice)
  const points = places.map((place, i) => ({ ...place, yPrice: 100 + i, xIdx: 40 - 20 * i, ing: 1 }))
  const copy = Object.assign(createNewDrawingObj(webChart_ToolType.BARS_PATTERN, panel), { points, mode: 1, status: 0 })
  _drawObjArray.push(copy)
  webChart_RedrawPanel(panel)
  const before = height()
  const { settings, cancel } = edit<{ mode: number; barsInfo: unknown[] }>(copy)
  Object.assign(settings, { mode: 3, barsInfo: [] })
  webChart_RedrawPanel(panel)
  expect(height()).not.toBe(before)
  // The chart is free to show the next change at once.
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
  cancel()
  webChart_RedrawPanel(panel)
  expect(height()).toBe(before)
})

test('what is only tried out is in no saved chart, and is told to no other device', async () => {
  const line = createNewDrawingObj(webChart_ToolType.HORIZONTAL_LINE, webChart_CreatePanelParam('main'))
  _drawObjArray.push(line)
  const lineWidth = Number(line.lineWidth)
  const chart = useChartStore()
  chart.panelData.panelName = 'main'
  chart.noteOpened()
  for (const [end, kept, names] of [
    ['cancel', lineWidth, []],
    ['save', lineWidth + 1, [line.name]],
  ] as const) {
    const screen = edit<{ lineWidth: number }>(line)
    screen.settings.lineWidth += 1
    expect([line.lineWidth, atRest(line).lineWidth]).toEqual([lineWidth + 1, lineWidth])
    screen[end]()
    // On its way down.
    screen.settings.lineWidth += 5
    screen.cancel()
    expect([line.lineWidth, atRest(line).lineWidth, chart.unsavedChanges()]).toEqual([kept, kept, names])
  }
  edit<{ lineColor: string }>(line).settings.lineColor = '#123456'
  webchart_history_center.cancel('main')
  chart.notePanel()
  await nextTick()
  expect(chart.unsavedChanges(), 'undone beside a sheet that tries something else').toEqual([])
})
