import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../../../webchart/objects/drawObj'
import { _drawObjArray, webChartPanelArray } from '../../../webchart/state/engine'
import { addPanel, clearCharts } from '../../../webchart/testing/fixtures'
import { webChart_ToolType } from '../../../webchart/vocabulary/toolTypes'
import { loadKit, toastShownAt } from '../../host/uiKit'
import { quotesApi } from '../../net/quotesApi'
import type { SyncRecord } from '../../records'
import { useChartStore } from '../chart'
import { useMainStore } from '../main'
import { nextVersion, sharing } from './changeTimes'
import { withBegun } from './provisionalCharts'
import { readStoredCharts } from './storage'

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  setActivePinia(createPinia())
  const panel = addPanel('main')
  _drawObjArray.push(createNewDrawingObj(webChart_ToolType.SLASH, panel))
  useChartStore().panelData.panelName = 'main'
  useChartStore().noteOpened()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  clearCharts()
  localStorage.clear()
})

const savedWidth = () => readStoredCharts()[0]?.drawList[0].lineWidth

function changeWidth(lineWidth: number): void {
  const [line] = _drawObjArray
  line.lineWidth = lineWidth
  useChartStore().keepChange()
}

test('changes are saved together once the user pauses, and never while the chart moves under a finger', () => {
  const chart = useChartStore()
  for (const width of [3, 4, 5]) {
    changeWidth(width)
    vi.advanceTimersByTime(400)
  }
  expect(savedWidth()).toBeUndefined()
  vi.advanceTimersByTime(600)
  expect(savedWidth()).toBe(5)

  changeWidth(6)
  chart.noteMoving(true)
  vi.advanceTimersByTime(3000)
  expect(savedWidth()).toBe(5)
  chart.noteMoving(false)
  vi.advanceTimersByTime(999)
  expect(savedWidth(), 'it may still coast').toBe(5)
  vi.advanceTimersByTime(1)
  expect(savedWidth()).toBe(6)

  chart.noteMoving(true)
  changeWidth(7)
  vi.advanceTimersByTime(10_000)
  expect(savedWidth(), 'a finger that never lifts').toBe(7)
  changeWidth(8)
  chart.saveNow()
  expect(savedWidth(), 'the page goes away').toBe(8)

  chart.setPeriod('M5')
  changeWidth(9)
  chart.saveNow()
  expect(readStoredCharts()[0].panelInfo.period, 'its bars are still on their way').toBe('M5')
})

test('on a full device the user is told once, and the chart stays as it was last stored', async () => {
  changeWidth(3)
  await vi.advanceTimersByTimeAsync(1000)
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await loadKit()
  const toastAges: number[] = []
  for (const width of [4, 5]) {
    changeWidth(width)
    await vi.advanceTimersByTimeAsync(1000)
    toastAges.push(performance.now() - toastShownAt)
  }
  expect(toastAges).toEqual([0, 1000])
  expect(savedWidth()).toBe(3)
  full.mockRestore()
  changeWidth(6)
  await vi.advanceTimersByTimeAsync(1000)
  expect(savedWidth()).toBe(6)
})

test('a save keeps the line that has just arrived from another device and isn’t on show yet', () => {
  changeWidth(3)
  const chart = useChartStore()
  chart.saveNow()
  const [saved] = chart.panelList
  const [line] = saved.drawList
  chart.panelList = [nextVersion(saved, { drawList: [line, { ...line, name: 'arrived' }] }, ['arrived'])]
  changeWidth(4)
  chart.saveNow()
  const [{ drawList }] = readStoredCharts()
  expect(drawList.map(({ name, lineWidth }) => [name, lineWidth])).toEqual([
    [line.name, 4],
    ['arrived', 3],
  ])
})

test('a save is later than the one before it, whatever the phone’s clock says by then', () => {
  vi.setSystemTime(10_000_000)
  changeWidth(3)
  useChartStore().saveNow()
  const [{ updateTime }] = readStoredCharts()
  vi.setSystemTime(1_000_000)
  changeWidth(4)
  useChartStore().saveNow()
  expect(readStoredCharts()[0].updateTime).toBeGreaterThan(updateTime)
})

test('a line is stored while its user goes on scrolling, ten seconds after it was drawn', () => {
  const chart = useChartStore()
  changeWidth(3)
  for (let second = 1; second < 10; second++) {
    chart.noteMoving(second % 2 === 1)
    vi.advanceTimersByTime(second % 2 === 1 ? 1900 : 100)
  }
  expect(savedWidth()).toBeUndefined()
  chart.noteMoving(true)
  vi.advanceTimersByTime(200)
  expect(savedWidth()).toBe(3)
})

test('who draws line after line without a pause loses no more than the last seconds when the app ends', () => {
  for (let width = 3; width < 20; width++) {
    changeWidth(width)
    vi.advanceTimersByTime(700)
    // The first one that isn't stored was drawn that long ago.
    expect(700 * (width - (savedWidth() ?? 2))).toBeLessThan(3000)
  }
})

test('what is just as it was when its user pauses makes no new version, and no new chart', () => {
  const chart = useChartStore()
  const [line] = _drawObjArray
  const version = () => {
    chart.saveNow()
    return readStoredCharts()[0]?.updateTime
  }
  chart.keepChange()
  expect(version()).toBeUndefined()
  changeWidth(3)
  const saved = version()
  expect(saved).toBeDefined()
  for (const width of [4, 3]) changeWidth(width)
  chart.keepChange()
  expect(version()).toBe(saved)
  // The saved one comes from an older page, which knew no such field.
  Object.assign(line, { extendLeft: true })
  changeWidth(3)
  expect(version()).toBeGreaterThan(saved)
})

test('a chart is kept for what is on it and for adjusted prices, not for its period alone', () => {
  const chart = useChartStore()
  const countAfter = (change: () => unknown) => {
    change()
    chart.saveNow()
    return readStoredCharts().length
  }
  const [panel] = webChartPanelArray
  expect(countAfter(() => chart.setPeriod('M5'))).toBe(0)
  expect(
    countAfter(() => Object.assign(panel, { adjustment: 1 })),
    'it belongs to what is shown',
  ).toBe(1)
  chart.deleteChart('main')
  expect(
    countAfter(() => Object.assign(panel, { adjustment: 2 })),
    'and begins a deleted chart anew',
  ).toBe(1)
})

test('a shared chart that is deleted and drawn on again isn’t shared any more, and neither is the next user’s', async () => {
  const chart = useChartStore()
  const main = useMainStore()
  vi.spyOn(quotesApi, 'syncUserChart').mockResolvedValue('address')
  vi.spyOn(quotesApi, 'getUserSyncChart').mockResolvedValue({ enabled: true, userSyncLineList: [] })
  vi.spyOn(quotesApi, 'closeUserChart').mockResolvedValue()
  const open = (uid: string) => {
    Object.assign(main, { uid, token: 't' })
    return chart.loadUserCharts()
  }
  const shared = () => [chart.savedChart?.share, chart.savedChart?.shareId]
  await open('1')
  const sharing = chart.shareChart(true)
  await vi.advanceTimersByTimeAsync(5000)
  await sharing
  expect(shared()).toEqual([true, 'address'])
  await chart.deleteChart('main')
  changeWidth(4)
  chart.saveNow()
  expect(shared()).toEqual([false, ''])

  const again = chart.shareChart(true)
  await vi.advanceTimersByTimeAsync(5000)
  await again
  await open('2')
  changeWidth(5)
  chart.saveNow()
  expect(shared()).toEqual([false, ''])
})

test('a deleted shared chart that is drawn on again stays private when another device changes the shared version', () => {
  const chart = useChartStore()
  changeWidth(3)
  chart.saveNow()
  const shared = nextVersion(chart.panelList[0], { share: true, shareId: 'address' }, [sharing])
  chart.noteOpened(shared)
  chart.panelList = []
  changeWidth(4)
  chart.saveNow()
  vi.advanceTimersByTime(1000)
  chart.takePushed({ ...nextVersion(shared, {}, ['panelInfo.period']), sync: true })
  expect(chart.panelList.map(({ share }) => share)).toEqual([false])
})

test('sharing that fails is taken back everywhere, with its link: the server may have heard it', async () => {
  const chart = useChartStore()
  let userSyncLineList: SyncRecord[] = []
  let isLost = false
  vi.spyOn(quotesApi, 'getUserSyncChart').mockImplementation(async () => ({ enabled: true, userSyncLineList }))
  vi.spyOn(quotesApi, 'syncUserChart').mockImplementation(async (request) => {
    userSyncLineList = [...request.userSyncLineList]
    if (isLost) throw new Error('No answer')
    return 'address'
  })
  Object.assign(useMainStore(), { uid: '1', token: 't' })
  await chart.loadUserCharts()
  const share = async (isOn: boolean, fails: boolean) => {
    isLost = fails
    const sharing = chart.shareChart(isOn)
    await vi.advanceTimersByTimeAsync(1600)
    isLost = false
    await vi.advanceTimersByTimeAsync(5000)
    await sharing
    return [chart.savedChart?.share, chart.savedChart?.shareId, userSyncLineList[0].share]
  }
  expect(await share(true, true)).toEqual([false, '', false])
  expect(await share(true, false)).toEqual([true, 'address', true])
  expect(await share(false, true)).toEqual([true, 'address', true])
})

test('a chart is deleted as its user saw it, though it has gone along to another one while he was asked', async () => {
  changeWidth(3)
  await vi.advanceTimersByTimeAsync(1000)
  const chart = useChartStore()
  const [seen] = chart.panelList
  // A damaged list has holes.
  const drawList = [...seen.drawList, null] as SyncRecord['drawList']
  chart.panelList = [{ ...seen, name: 'other', drawList }]
  await chart.deleteChart(seen.name, seen)
  expect(chart.panelList).toEqual([])
})

test('deleting a chart keeps a drawing that arrives while its user is asked to confirm', async () => {
  const chart = useChartStore()
  changeWidth(3)
  chart.saveNow()
  const [seen] = chart.panelList
  const arrived = { ...seen.drawList[0], name: 'arrived' }
  chart.panelList = [nextVersion(seen, { drawList: [...seen.drawList, arrived] }, ['arrived'])]
  await chart.deleteChart(seen.name, seen)
  expect(chart.panelList.map(({ drawList }) => drawList.map(({ name }) => name))).toEqual([['arrived']])
})

test('what is drawn on a chart that has just gone along to another one follows it, and brings back no line that was deleted there since', () => {
  const chart = useChartStore()
  changeWidth(3)
  chart.saveNow()
  const [seen] = chart.panelList
  const names = seen.drawList.map(({ name }) => name)
  const other = nextVersion({ ...seen, name: 'other' }, { drawList: [] }, names)
  const draw = () => {
    const line = createNewDrawingObj(webChart_ToolType.SLASH, webChartPanelArray[0])
    _drawObjArray.push(line)
    chart.saveNow()
    return line.name
  }
  const left = () => chart.panelList.map(({ name, drawList }) => [name, ...drawList.map((line) => line.name)])
  chart.panelList = [other]
  names.push(draw())
  expect(left()).toEqual([['other', names[1]]])
  chart.panelList = [{ ...other, share: true }]
  names.push(draw())
  expect(left(), 'beside one that everybody can see').toEqual([['main', ...names], ['other']])
})

test('what is drawn on a chart without lines that has just gone along to another one follows it, too', () => {
  const chart = useChartStore()
  const [panel] = webChartPanelArray
  const [line] = _drawObjArray.splice(0)
  chart.noteOpened()
  panel.k_line_type = 5
  chart.saveNow()
  const [seen] = chart.panelList
  chart.panelList = [withBegun({ ...seen, name: 'other', panelInfo: {} }, seen)]
  _drawObjArray.push(line)
  chart.saveNow()
  expect(chart.panelList.map(({ name, drawList }) => [name, drawList.length])).toEqual([['other', 1]])
})

test('a new chart was begun in full screen when its user has drawn there, though he has left it before that is saved', () => {
  const chart = useChartStore()
  Object.assign(webChartPanelArray[0], { stock: { symbolId: 'gold' } })
  chart.noteOpened()
  // The save still waits for the user to pause in the small view.
  changeWidth(2)
  chart.toggleChartFull(1)
  changeWidth(3)
  chart.toggleChartFull(0)
  vi.advanceTimersByTime(1000)
  expect(chart.panelList.map(({ begunFor }) => begunFor)).toEqual(['gold'])
})

test('a new chart in full screen is begun for the symbol that its user has searched there before he draws', () => {
  const chart = useChartStore()
  const [panel] = webChartPanelArray
  chart.toggleChartFull(1)
  chart.noteOpened()
  Object.assign(panel, { stock: { symbolId: 'euro' } })
  changeWidth(3)
  chart.saveNow()
  chart.toggleChartFull(0)
  expect(chart.panelList.map(({ begunFor }) => begunFor)).toEqual(['euro'])
})
