/*
 * Tests how a sheet opened with `useObjectEdit` and the chart engine keep each other up to date. A
 * test puts an indicator or a drawing on a chart, opens a sheet with `edit`, changes its reactive
 * settings, and then looks at the engine's own record, its saved copy or the undo history. Changes
 * in the sheet reach the record synchronously, so they can be checked at once. Changes on the
 * chart reach an open sheet only after `notifyPanelChange` and a tick. The engine's data is
 * global, so the hooks set up the panel `main` before each test and clean up after it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { getXValueByIdx } from '../../webchart/axes/viewport'
import {
  _drawObjArray,
  createIndicator,
  createNewDrawingObj,
  type DrawObj,
  HISTORY_EVENTS,
  indexDataMap,
  panelPointsMap,
  savedCopy,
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

/**
 * Owns the watchers of the sheets, as there is no component here. It is never stopped, so sheets
 * keep reacting after their test; `run` would return undefined only for a stopped scope, hence the
 * `!` below.
 */
const scope = effectScope()
const close = vi.fn()
const edit = <Settings extends object>(obj: DrawObj) => scope.run(() => useObjectEdit<Settings>(obj, close))!

beforeAll(() => {
  startChartPage()
})
// A new Pinia must be active before `edit`, because `useObjectEdit` gets the chart store as soon
// as it is called. It also separates the tests: sheets left over from earlier ones watch the store
// of their own Pinia and don't notice `notifyPanelChange` on the new one.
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

/** Adds a moving average to a new panel with 60 bars. */
function addAverage(panelName: string) {
  const panel = webChart_CreatePanelParam(panelName)
  panelPointsMap[panelName] = makeBars(60)
  const average = createIndicator(webChart_ToolType.INDEX_TREND_MA)
  webChart_NewIndexType(average, panel, true, false)
  // `results` is a function so that each call looks up the current entry in `indexDataMap`, and a
  // test can tell whether it has been replaced.
  return { panel, average, results: () => indexDataMap[average.name] }
}

test('editing an indicator computes it again only if its parameters change', () => {
  const { average, results } = addAverage('other')
  const firstResults = results()
  const { settings } = edit<IndicatorSettings>(average)
  settings.styleList[0].lineColor = '#123456'
  expect([average.strandOption.styleList[0].lineColor, results()]).toEqual(['#123456', firstResults])
  // The comparison by identity matters: results that were computed again from the same parameters
  // would be equal, but not the same object.
  expect(results()).toBe(firstResults)
  settings.option[0].value = 5
  // An average over 5 bars has its first value at the fifth bar, so 60 bars give 60 - 5 + 1 = 56
  // values.
  expect(results().array.length).toBe(56)
})

test('cancelling the settings of an indicator reverts all changes', () => {
  const { average, results } = addAverage('other')
  const { settings, cancel } = edit<IndicatorSettings>(average)
  settings.styleList[0].lineColor = '#123456'
  settings.option[0].value = 5
  cancel()
  // The period is back at its default of 10, which gives 60 - 10 + 1 = 51 values. So cancelling
  // has also computed the indicator again, not just restored its settings.
  expect([results().array.length, average.strandOption.styleList[0].lineColor]).toEqual([51, '#2864ff'])
})

test('saving the settings of an indicator adds one undo step', async () => {
  const { average } = addAverage('other')
  const { settings, periodList, save } = edit<IndicatorSettings>(average)
  settings.option[0].value = 20
  periodList[3].select = false
  save()
  // Saving also changes the defaults of this indicator type. The empty objects match the other
  // three parameters whatever their values are.
  expect(webChart_IndexOptions[average.type]).toMatchObject({ option: [{ value: 20 }, {}, {}, {}] })
  // A second sheet is opened after saving, to check that an undo on the chart also updates a sheet
  // that is open at the time.
  const openSheet = edit<IndicatorSettings>(average)
  webchart_history_center.cancel('other')
  useChartStore().notifyPanelChange()
  await nextTick()
  // A single undo reverts both the parameter and the period, so they were saved as one step. The
  // default is the string '10', while the test typed a number.
  expect([average.strandOption.option[0].value, average.periodList[3].select]).toEqual(['10', true])
  expect([openSheet.settings.option[0].value, openSheet.periodList[3].select], 'in the open sheet').toEqual([
    '10',
    true,
  ])
})

test('a drawing keeps its points and its selection when its style changes', () => {
  const [bar] = makeBars(1)
  const line = createNewDrawingObj(webChart_ToolType.RECTANGLE)
  // `status` and `ing` stand for the state that the engine keeps on the record. A preview must not
  // reset it.
  Object.assign(line, { belong: 'main', status: 4, points: [{ x: 7, y: 8, t: bar.t, yPrice: '100', ing: 1 }] })
  _drawObjArray.push(line)
  const { settings } = edit<{ lineColor: string; points: { yPrice: string }[] }>(line)
  const [point] = line.points
  settings.lineColor = '#abcdef'
  expect(line).toMatchObject({ lineColor: '#abcdef', status: 4 })
  expect(line.points).toMatchObject([{ t: bar.t, yPrice: '100', ing: 1 }])
  settings.points[0].yPrice = '101'
  // The price must be written into the existing point. If the preview put the sheet's copy in its
  // place, the identity check would fail.
  expect([line.points[0] === point, point]).toEqual([true, expect.objectContaining({ yPrice: '101', ing: 1 })])
})

test('new drawings get the style that was saved last', () => {
  const line = createNewDrawingObj(webChart_ToolType.RECTANGLE)
  _drawObjArray.push(line)
  const { settings, save } = edit<{ lineColor: string }>(line)
  settings.lineColor = '#abcdef'
  save()
  expect(webChart_DrawToolOptions[line.type]).toMatchObject({ lineColor: '#abcdef' })
})

/** Adds a horizontal line at the price 100. */
function addLine() {
  const [bar] = makeBars(1)
  const line = Object.assign(createNewDrawingObj(webChart_ToolType.HORIZONTAL_LINE), { belong: 'main', status: 0 })
  line.points = [{ x: 7, y: 8, t: bar.t, yPrice: '100', ing: 0 }]
  // The line must be in `_drawObjArray`, or `save` would treat it as deleted and add no undo step.
  _drawObjArray.push(line)
  return line
}
/**
 * The history has no entry for a panel without steps, which counts as 0.
 */
const stepCount = () => webchart_history_center.data.main?.h.length ?? 0

test('editing the price of a drawing adds one undo step if the user saves the settings, and none if the user cancels', () => {
  const line = addLine()
  const price = () => line.points[0].yPrice
  const editPrice = (typed: string, action: 'save' | 'cancel') => {
    const sheet = edit<{ points: { yPrice: string }[] }>(line)
    // Imitates typing: '123' sets the price to '1', '12' and '123'. Each value is previewed, but
    // together they may add only one step.
    for (let i = 0; i < typed.length; i++) sheet.settings.points[0].yPrice = typed.slice(0, i + 1)
    sheet[action]()
  }
  // Imitates dragging the line, which changes the record and adds an undo step without the sheet.
  // The step gets copies of the point, because the point itself keeps changing.
  const move = (from: string, to: string) => {
    line.points[0].yPrice = to
    const points = (yPrice: string) => ({ points: [{ ...line.points[0], yPrice }] })
    webchart_history_center.set('main', line.name, HISTORY_EVENTS.CHANGE, { from: points(from), to: points(to) })
  }
  move('100', '110')
  editPrice('123', 'save')
  editPrice('456', 'cancel')
  // One step comes from the move to 110 and one from saving 123. Cancelling 456 adds none and
  // returns the price to 123, where the next move starts.
  expect(stepCount()).toBe(2)
  move('123', '130')
  const actions = ['cancel', 'cancel', 'cancel', 'redo', 'redo', 'redo'] as const
  expect(
    actions.map((action) => {
      webchart_history_center[action]('main')
      // The three undos go from 130 back through 123 and 110 to 100, and the redos return the same
      // way. A value such as '12' or '456' here would mean that a preview got into the history.
      return price()
    }),
  ).toEqual(['123', '110', '100', '110', '123', '130'])
  expect(stepCount()).toBe(3)
})

// Periods are compared separately from the other settings, so this covers a save in which only
// they have changed.
test('undo reverts a saved change of the periods in which a drawing is visible', () => {
  const line = addLine()
  const { periodList, save } = edit(line)
  periodList[3].select = false
  save()
  expect(stepCount()).toBe(1)
  expect(line.periodList[3].select).toBe(false)
  webchart_history_center.cancel('main')
  expect(line.periodList[3].select).toBe(true)
})

test('saving settings without a change adds no undo step', () => {
  const line = addLine()
  const { save } = edit(line)
  // A new bar shifts the index of the drawing's point while the sheet is open.
  line.points[0].xIdx = 1
  // The index differs from the one at opening, but the user has edited nothing in the sheet, so
  // `save` must leave it out of the history.
  save()
  expect(stepCount()).toBe(0)
})

test('saving the settings of a deleted drawing adds no undo step', () => {
  const { settings, save } = edit<{ lineWidth: number }>(addLine())
  settings.lineWidth = 4
  // The store isn't notified, so the sheet doesn't close by itself and `save` has to notice that
  // the drawing is gone.
  _drawObjArray.length = 0
  save()
  expect(stepCount()).toBe(0)
})

test('a drawing that is dragged while its settings are open keeps its new position, even if the settings are cancelled', async () => {
  const line = createNewDrawingObj(webChart_ToolType.RECTANGLE)
  Object.assign(line, { belong: 'main', points: [{ x: 7, y: 8, t: 1000, yPrice: '100' }] })
  _drawObjArray.push(line)
  const { lineColor } = line
  // This sheet has its own scope, so that it can be stopped after the next one has opened on the
  // same drawing. That must not disturb the previews of the new sheet.
  const previousSheet = effectScope()
  previousSheet.run(() => useObjectEdit(line, close))
  const { settings, cancel } = edit<{ lineColor: string; points: { yPrice: string }[] }>(line)
  previousSheet.stop()
  settings.lineColor = '#abcdef'
  // Stands for the drag. The sheet still has the price 100 when the next colour is previewed, so
  // the preview may write only what the user changed since the last one, or it would move the
  // drawing back.
  line.points[0].yPrice = '110'
  settings.lineColor = '#123456'
  expect(line).toMatchObject({ lineColor: '#123456', points: [{ yPrice: '110' }] })
  useChartStore().notifyPanelChange()
  await nextTick()
  expect(settings.points[0].yPrice).toBe('110')
  // The new price was copied from the chart, so it now belongs to the state that `cancel`
  // restores. Only the colour goes back.
  cancel()
  expect(line).toMatchObject({ lineColor, points: [{ yPrice: '110' }] })
})

test('the settings sheet keeps its preview when another device changes the object', async () => {
  const line = Object.assign(createNewDrawingObj(webChart_ToolType.RECTANGLE), { belong: 'main' })
  _drawObjArray.push(line)
  const { lineWidth } = line
  const { settings, periodList } = edit<{ lineColor: string; lineWidth: number }>(line)
  settings.lineWidth = 4
  periodList[3].select = false
  // Built from the saved copy, so it has the new colour but neither the width nor the period that
  // the sheet previews. It keeps the name, by which the sheet finds the new record.
  const remoteVersion = { ...savedCopy(line), lineColor: '#abcdef' }
  _drawObjArray.splice(0, 1, remoteVersion)
  useChartStore().notifyPanelChange()
  await nextTick()
  expect(settings.lineColor).toBe('#abcdef')
  // The first row is what the chart shows, with the remote colour and the sheet's preview. The
  // second is what would be saved, with the remote colour only.
  expect(
    [remoteVersion, savedCopy(remoteVersion)].map((obj) => [obj.lineColor, obj.lineWidth, obj.periodList[3].select]),
  ).toEqual([
    ['#abcdef', 4, false],
    ['#abcdef', lineWidth, true],
  ])
  expect(close).not.toHaveBeenCalled()
})

test('the settings sheet closes when the object is deleted', async () => {
  edit(addLine())
  _drawObjArray.length = 0
  useChartStore().notifyPanelChange()
  await nextTick()
  expect(close).toHaveBeenCalled()
})

test('if a colour changes several times within a frame, only the last colour is painted', async () => {
  const { panel, average } = addAverage('drag')
  webChart_RedrawPanel(panel)
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const draggedColours = ['#111111', '#222222', '#333333', '#444444']
  // A set keeps every dragged colour that was ever painted, so an intermediate one makes the test
  // fail, however long the poll waits. Strokes in other colours are ignored.
  const paintedColours = new Set<unknown>()
  vi.spyOn(ctx, 'stroke').mockImplementation(() => {
    if (draggedColours.includes(String(ctx.strokeStyle))) paintedColours.add(ctx.strokeStyle)
  })
  const { settings } = edit<IndicatorSettings>(average)
  for (const colour of draggedColours) settings.styleList[0].lineColor = colour
  await expect.poll(() => [...paintedColours]).toEqual(['#444444'])
})

test('cancelling the settings of a drawing also reverts the points that were computed from previewed settings', async () => {
  const panel = webChart_CreatePanelParam('main')
  panelPointsMap.main = makeBars(60)
  webChart_RedrawPanel(panel)
  const positions = [40, 20].map((barIndex) => ({
    x: getXValueByIdx(barIndex, panel),
    y: 100,
    t: panelPointsMap.main[barIndex].t,
  }))
  // The difference between the prices of the two points, which the engine computes when it paints
  // the pattern in its `mode`.
  const patternHeight = () => Number(pattern.points[1].yPrice) - Number(pattern.points[0].yPrice)
  const points = positions.map((position, i) => ({ ...position, yPrice: 100 + i, xIdx: 40 - 20 * i, ing: 1 }))
  const pattern = Object.assign(createNewDrawingObj(webChart_ToolType.BARS_PATTERN, panel), {
    points,
    mode: 1,
    status: 0,
  })
  _drawObjArray.push(pattern)
  // The engine has to compute the points before the sheet opens, because the sheet takes its
  // original settings from the record at that moment.
  webChart_RedrawPanel(panel)
  const previousHeight = patternHeight()
  const { settings, cancel } = edit<{ mode: number; barsInfo: unknown[] }>(pattern)
  Object.assign(settings, { mode: 3, barsInfo: [] })
  webChart_RedrawPanel(panel)
  expect(patternHeight()).not.toBe(previousHeight)
  // After two frames, the chart can show the next change at once.
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
  cancel()
  webChart_RedrawPanel(panel)
  // The user never edited the points, so `cancel` has to compare all settings with the original
  // ones, not only the edited names.
  expect(patternHeight()).toBe(previousHeight)
})

test('a preview of changed settings is neither saved with the chart nor sent to other devices', async () => {
  const line = createNewDrawingObj(webChart_ToolType.HORIZONTAL_LINE, webChart_CreatePanelParam('main'))
  _drawObjArray.push(line)
  const lineWidth = Number(line.lineWidth)
  const chart = useChartStore()
  chart.panelData.panelName = 'main'
  chart.setShownVersion()
  // The cancelled round leaves the width as it was, so the second round starts from the same value
  // and its save gives `lineWidth + 1`.
  for (const [action, savedWidth, changedNames] of [
    ['cancel', lineWidth, []],
    ['save', lineWidth + 1, [line.name]],
  ] as const) {
    const sheet = edit<{ lineWidth: number }>(line)
    sheet.settings.lineWidth += 1
    expect([line.lineWidth, savedCopy(line).lineWidth]).toEqual([lineWidth + 1, lineWidth])
    sheet[action]()
    // The user can still touch the sheet while it closes.
    sheet.settings.lineWidth += 5
    // After `cancel` or `save` the sheet is finished, so neither the late change of the width nor
    // this second call may have an effect.
    sheet.cancel()
    expect([line.lineWidth, savedCopy(line).lineWidth, chart.unsavedChanges()]).toEqual([
      savedWidth,
      savedWidth,
      changedNames,
    ])
  }
  edit<{ lineColor: string }>(line).settings.lineColor = '#123456'
  webchart_history_center.cancel('main')
  chart.notifyPanelChange()
  await nextTick()
  // The undo takes back the saved width, and the colour is only a preview, so nothing differs from
  // the shown version.
  expect(chart.unsavedChanges(), 'after an undo while a sheet previews another change').toEqual([])
})
