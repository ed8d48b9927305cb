/*
 * Runs the chart store against fake timers, a cleared localStorage and one panel with one drawing,
 * and checks what gets stored, merged, shared or deleted. The tests edit the engine's global
 * drawing and panel arrays in place, as the page does, and then let the save timer run or call
 * `saveNow`. Results are read back from storage or from `panelList`. Assigning `panelList`
 * directly stands for changes made by other devices, such as a deletion, a merge or a new drawing.
 * Time moves only when a test advances it, so delays can be checked to the millisecond.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../../../webchart/objects/drawObj'
import { _drawObjArray, webChartPanelArray } from '../../../webchart/state/engine'
import { addPanel, clearCharts } from '../../../webchart/testing/fixtures'
import { webChart_ToolType } from '../../../webchart/vocabulary/toolTypes'
import { loadUiKit, toastShownAt } from '../../host/uiKit'
import { quotesApi } from '../../net/quotesApi'
import type { SyncRecord } from '../../records'
import { useChartStore } from '../chart'
import { useMainStore } from '../main'
import { nextVersion, sharingKey } from './changeTimes'
import { mergeProvisional } from './provisionalCharts'
import { readStoredCharts } from './storage'

// The order matters: `setShownVersion` takes the baseline, so the drawing must be on the panel and
// the panel name set before it. Otherwise the untouched drawing would count as a change by the
// user.
beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  setActivePinia(createPinia())
  const panel = addPanel('main')
  _drawObjArray.push(createNewDrawingObj(webChart_ToolType.SLASH, panel))
  useChartStore().panelData.panelName = 'main'
  useChartStore().setShownVersion()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  clearCharts()
  localStorage.clear()
})

/**
 * Undefined means that no chart has been stored yet. A stored chart must have at least one drawing
 * here, since the index into `drawList` isn't guarded.
 */
const savedWidth = () => readStoredCharts()[0]?.drawList[0].lineWidth

/**
 * Changes the drawing in place, then reports it through `saveSoon`, which either restarts the save
 * timer or, if the first unsaved change is more than two seconds old, saves at once.
 */
function changeWidth(lineWidth: number): void {
  const [line] = _drawObjArray
  line.lineWidth = lineWidth
  useChartStore().saveSoon()
}

test('changes of a chart are saved together once the user pauses, or after ten seconds while a finger moves the chart', () => {
  const chart = useChartStore()
  for (const width of [3, 4, 5]) {
    changeWidth(width)
    vi.advanceTimersByTime(400)
  }
  // The changes came at 0, 400 and 800 ms, and each one restarted the delay of 1000 ms. It is now
  // 1200 ms, so the save is due at 1800 ms.
  expect(savedWidth()).toBeUndefined()
  vi.advanceTimersByTime(600)
  expect(savedWidth()).toBe(5)

  changeWidth(6)
  // Replaces the timer of 1000 ms by the rest of the ten seconds, so the three seconds below pass
  // without a save. Stopping the movement starts a full delay of 1000 ms again.
  chart.setMoving(true)
  vi.advanceTimersByTime(3000)
  expect(savedWidth()).toBe(5)
  chart.setMoving(false)
  vi.advanceTimersByTime(999)
  expect(savedWidth(), 'the chart may still coast').toBe(5)
  vi.advanceTimersByTime(1)
  expect(savedWidth()).toBe(6)

  chart.setMoving(true)
  changeWidth(7)
  vi.advanceTimersByTime(10_000)
  expect(savedWidth(), 'the finger is still on the chart').toBe(7)
  changeWidth(8)
  chart.saveNow()
  expect(savedWidth(), 'saved at once').toBe(8)

  // The record takes its period from the chosen one, not from the panel, which may still have the
  // old period while bars are loading.
  chart.setPeriod('M5')
  changeWidth(9)
  chart.saveNow()
  expect(readStoredCharts()[0].panelInfo.period, 'saved while its bars are loading').toBe('M5')
})

test('a chart that no longer fits into the storage keeps its last saved version, with a single warning', async () => {
  changeWidth(3)
  await vi.advanceTimersByTimeAsync(1000)
  // Each write to the storage now fails as in a browser whose quota is used up.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await loadUiKit()
  const toastAges: number[] = []
  for (const width of [4, 5]) {
    changeWidth(width)
    await vi.advanceTimersByTimeAsync(1000)
    toastAges.push(performance.now() - toastShownAt)
  }
  // The first failed save shows the toast at that moment, so its age is 0. The second fails 1000
  // ms later; a second toast would have set the age back to 0.
  expect(toastAges).toEqual([0, 1000])
  expect(savedWidth()).toBe(3)
  full.mockRestore()
  changeWidth(6)
  await vi.advanceTimersByTimeAsync(1000)
  expect(savedWidth()).toBe(6)
})

test('a save keeps a drawing that has just arrived from another device and isn’t visible yet', () => {
  changeWidth(3)
  const chart = useChartStore()
  chart.saveNow()
  const [saved] = chart.panelList
  const [line] = saved.drawList
  // The page still shows the version before this one, so the save must merge the two instead of
  // replacing the stored one. The arrived drawing is a copy with width 3, which the user's change
  // to 4 mustn't touch.
  chart.panelList = [nextVersion(saved, { drawList: [line, { ...line, name: 'arrived' }] }, ['arrived'])]
  changeWidth(4)
  chart.saveNow()
  const [{ drawList }] = readStoredCharts()
  expect(drawList.map(({ name, lineWidth }) => [name, lineWidth])).toEqual([
    [line.name, 4],
    ['arrived', 3],
  ])
})

test('each save of a chart gets a later time than the previous one, even if the device’s clock is set back', () => {
  vi.setSystemTime(10_000_000)
  changeWidth(3)
  useChartStore().saveNow()
  const [{ updateTime }] = readStoredCharts()
  // Sets the clock back by 9,000,000 ms, or two and a half hours. The new time must therefore be
  // derived from the previous version, not from the clock alone.
  vi.setSystemTime(1_000_000)
  changeWidth(4)
  useChartStore().saveNow()
  expect(readStoredCharts()[0].updateTime).toBeGreaterThan(updateTime)
})

test('a drawing is saved after ten seconds, even if the user keeps scrolling', () => {
  const chart = useChartStore()
  changeWidth(3)
  // Five moves of 1900 ms and four pauses of 100 ms add up to 9900 ms. No pause reaches the save
  // delay of 1000 ms, so only the ten-second limit can trigger the save, in the 200 ms after the
  // loop.
  for (let second = 1; second < 10; second++) {
    chart.setMoving(second % 2 === 1)
    vi.advanceTimersByTime(second % 2 === 1 ? 1900 : 100)
  }
  expect(savedWidth()).toBeUndefined()
  chart.setMoving(true)
  vi.advanceTimersByTime(200)
  expect(savedWidth()).toBe(3)
})

test('a user who draws without a pause loses at most the last three seconds when the app ends', () => {
  // The changes to 3, 4, 5 and 6 come at 0, 700, 1400 and 2100 ms. The last is more than 2000 ms
  // after the first, so it is saved at once, and the count starts again with 7.
  for (let width = 3; width < 20; width++) {
    changeWidth(width)
    vi.advanceTimersByTime(700)
    // The width grows by 1 every 700 ms, so this is the time since the first unsaved change.
    expect(700 * (width - (savedWidth() ?? 2))).toBeLessThan(3000)
  }
})

test('a chart isn’t saved again if it is the same as at the last save', () => {
  const chart = useChartStore()
  const [line] = _drawObjArray
  const version = () => {
    chart.saveNow()
    return readStoredCharts()[0]?.updateTime
  }
  chart.saveSoon()
  expect(version()).toBeUndefined()
  changeWidth(3)
  const saved = version()
  expect(saved).toBeDefined()
  // The width is back at its saved value. Changes are found by comparing with the baseline, not by
  // counting edits, so nothing is left to save.
  for (const width of [4, 3]) changeWidth(width)
  chart.saveSoon()
  expect(version()).toBe(saved)
  // The saved version doesn't have this field, as if an older release had saved it.
  Object.assign(line, { extendLeft: true })
  // The width is the same as before, so the added field is the only difference. The clock stands
  // still in this test, yet the new version must get a later time.
  changeWidth(3)
  expect(version()).toBeGreaterThan(saved)
})

test('a new chart is saved if the user changes its price adjustment, but not if only its period changes', () => {
  const chart = useChartStore()
  // Calls `saveNow` without reporting the change first, because the save finds changes itself by
  // comparing the panel with the baseline.
  const countAfter = (change: () => unknown) => {
    change()
    chart.saveNow()
    return readStoredCharts().length
  }
  const [panel] = webChartPanelArray
  expect(countAfter(() => chart.setPeriod('M5'))).toBe(0)
  expect(
    countAfter(() => Object.assign(panel, { adjustment: 1 })),
    'adjusted prices',
  ).toBe(1)
  // The chart stays on the page with the baseline of its last save, where the adjustment is 1.
  // Setting it to 2 is thus a change, which stores the chart again.
  chart.deleteChart('main')
  expect(
    countAfter(() => Object.assign(panel, { adjustment: 2 })),
    'adjusted prices after the deletion',
  ).toBe(1)
})

test('a shared chart becomes private if the user deletes it while it is open and then changes it, or if another user signs in and changes it', async () => {
  const chart = useChartStore()
  const main = useMainStore()
  vi.spyOn(quotesApi, 'syncUserChart').mockResolvedValue('address')
  vi.spyOn(quotesApi, 'getUserSyncChart').mockResolvedValue({ enabled: true, userSyncLineList: [] })
  vi.spyOn(quotesApi, 'closeUserChart').mockResolvedValue()
  const signIn = (uid: string) => {
    Object.assign(main, { uid, token: 't' })
    return chart.loadUserCharts()
  }
  const shared = () => [chart.savedChart?.share, chart.savedChart?.shareId]
  await signIn('1')
  // The promise is kept and awaited after the time has been advanced. Awaiting it at once would
  // block the test if the upload waits for a timer.
  const sharing = chart.shareChart(true)
  await vi.advanceTimersByTimeAsync(5000)
  await sharing
  expect(shared()).toEqual([true, 'address'])
  await chart.deleteChart('main')
  // The deleted chart is no longer in the list from which a record takes `share` and `shareId`, so
  // the new version falls back to false and an empty id.
  changeWidth(4)
  chart.saveNow()
  expect(shared()).toEqual([false, ''])

  const again = chart.shareChart(true)
  await vi.advanceTimersByTimeAsync(5000)
  await again
  await signIn('2')
  changeWidth(5)
  chart.saveNow()
  expect(shared()).toEqual([false, ''])
})

test('a shared chart that was deleted on another device becomes private when the user draws on it, even if a shared version arrives later', () => {
  const chart = useChartStore()
  changeWidth(3)
  chart.saveNow()
  const shared = nextVersion(chart.panelList[0], { share: true, shareId: 'address' }, [sharingKey])
  chart.setShownVersion(shared)
  chart.panelList = []
  changeWidth(4)
  chart.saveNow()
  // Makes the pushed version later than the private one. Only its period is newly changed, though;
  // its sharing dates from before the deletion, so it mustn't win.
  vi.advanceTimersByTime(1000)
  chart.applyPushedCharts({ ...nextVersion(shared, {}, ['panelInfo.period']), sync: true })
  expect(chart.panelList.map(({ share }) => share)).toEqual([false])
})

test('if starting or ending the sharing of a chart fails, the chart returns to its previous state on the page and the server', async () => {
  const chart = useChartStore()
  let userSyncLineList: SyncRecord[] = []
  let isResponseLost = false
  vi.spyOn(quotesApi, 'getUserSyncChart').mockImplementation(async () => ({ enabled: true, userSyncLineList }))
  vi.spyOn(quotesApi, 'syncUserChart').mockImplementation(async (request) => {
    // Stores the list before throwing, so the server already has the changed sharing when the page
    // sees a failure. Reverting on the page alone wouldn't be enough.
    userSyncLineList = [...request.userSyncLineList]
    if (isResponseLost) throw new Error('No answer')
    return 'address'
  })
  Object.assign(useMainStore(), { uid: '1', token: 't' })
  await chart.loadUserCharts()
  const share = async (isOn: boolean, fails: boolean) => {
    isResponseLost = fails
    const sharing = chart.shareChart(isOn)
    // The answers are lost for the first 1600 ms. After that the server answers again, and the
    // following five seconds leave time to upload the reverted version.
    await vi.advanceTimersByTimeAsync(1600)
    isResponseLost = false
    await vi.advanceTimersByTimeAsync(5000)
    await sharing
    return [chart.savedChart?.share, chart.savedChart?.shareId, userSyncLineList[0].share]
  }
  expect(await share(true, true)).toEqual([false, '', false])
  expect(await share(true, false)).toEqual([true, 'address', true])
  expect(await share(false, true)).toEqual([true, 'address', true])
})

test('deleting a chart also works if it is merged into another one while the user is asked to confirm', async () => {
  changeWidth(3)
  await vi.advanceTimersByTimeAsync(1000)
  const chart = useChartStore()
  const [confirmed] = chart.panelList
  // Lists in damaged charts may contain null.
  const drawList = [...confirmed.drawList, null] as SyncRecord['drawList']
  // No chart has the confirmed name any more, so the deletion must find the merged chart by its
  // content. The null entry mustn't count as a drawing added since, or the chart would be kept.
  chart.panelList = [{ ...confirmed, name: 'other', drawList }]
  await chart.deleteChart(confirmed.name, confirmed)
  expect(chart.panelList).toEqual([])
})

test('deleting a chart that is deleted on another device meanwhile deletes no other chart, even if both have equal drawings without names', async () => {
  const chart = useChartStore()
  const [gold, euro] = ['gold', 'euro'].map(
    (name) => ({ name, panelInfo: {}, drawList: [{ type: webChart_ToolType.SLASH }], updateTime: 1 }) as object,
  ) as SyncRecord[]
  // The gold chart is gone from the list, as after a deletion elsewhere. Its drawing equals the
  // one of the euro chart and has no name, so equal content alone mustn't make euro its merge
  // target.
  chart.panelList = [euro]
  await chart.deleteChart(gold.name, gold)
  expect(chart.panelList).toEqual([euro])

  chart.panelList = [mergeProvisional(euro, gold)]
  await chart.deleteChart(gold.name, gold)
  expect(
    chart.panelList.map(({ name, drawList }) => [name, drawList.length]),
    'merged meanwhile',
  ).toEqual([['euro', 1]])
})

test('if a drawing arrives while the user is asked to confirm the deletion of its chart, the chart stays with only this drawing', async () => {
  const chart = useChartStore()
  changeWidth(3)
  chart.saveNow()
  const [confirmed] = chart.panelList
  const arrived = { ...confirmed.drawList[0], name: 'arrived' }
  chart.panelList = [nextVersion(confirmed, { drawList: [...confirmed.drawList, arrived] }, ['arrived'])]
  // Passing the confirmed version matters: without it, the current version would count as
  // confirmed, and the arrived drawing would be deleted, too.
  await chart.deleteChart(confirmed.name, confirmed)
  expect(chart.panelList.map(({ drawList }) => drawList.map(({ name }) => name))).toEqual([['arrived']])
})

test('after a chart was merged into another one, new drawings are saved there without restoring deleted ones', () => {
  const chart = useChartStore()
  changeWidth(3)
  chart.saveNow()
  const [merged] = chart.panelList
  const names = merged.drawList.map(({ name }) => name)
  // Has no drawings, but lists their names as changed, which records them as deleted. The page
  // still shows the first line, and a save must send only the new one.
  const mergeTarget = nextVersion({ ...merged, name: 'other' }, { drawList: [] }, names)
  const draw = () => {
    const line = createNewDrawingObj(webChart_ToolType.SLASH, webChartPanelArray[0])
    _drawObjArray.push(line)
    chart.saveNow()
    return line.name
  }
  const namesOnCharts = () => chart.panelList.map(({ name, drawList }) => [name, ...drawList.map((line) => line.name)])
  chart.panelList = [mergeTarget]
  names.push(draw())
  expect(namesOnCharts()).toEqual([['other', names[1]]])
  // A public target would expose the user's new drawings, so the chart is saved again under its
  // own name with all three lines.
  chart.panelList = [{ ...mergeTarget, share: true }]
  names.push(draw())
  expect(namesOnCharts(), 'not merged into a public chart').toEqual([['main', ...names], ['other']])
})

test('if a chart without drawings has been merged into another one, the next drawing is saved in that other chart', () => {
  const chart = useChartStore()
  const [panel] = webChartPanelArray
  // Takes the drawing off the panel but keeps it for later. The baseline is then reset, so that
  // its absence isn't a change and the chart is saved for its changed line type alone.
  const [line] = _drawObjArray.splice(0)
  chart.setShownVersion()
  panel.k_line_type = 5
  chart.saveNow()
  const [merged] = chart.panelList
  chart.panelList = [mergeProvisional({ ...merged, name: 'other', panelInfo: {} }, merged)]
  _drawObjArray.push(line)
  chart.saveNow()
  expect(chart.panelList.map(({ name, drawList }) => [name, drawList.length])).toEqual([['other', 1]])
})

test('a chart that is created in full screen is marked for merging into an earlier chart, even if the user leaves full screen before the save', () => {
  const chart = useChartStore()
  Object.assign(webChartPanelArray[0], { stock: { symbolId: 'gold' } })
  chart.setShownVersion()
  // This change in the small view isn't saved yet when the user opens full screen.
  changeWidth(2)
  chart.toggleChartFull(1)
  // The pending save began in the small view. This change marks it as made in full screen, and the
  // mark stays after full screen is left, until the save runs.
  changeWidth(3)
  chart.toggleChartFull(0)
  vi.advanceTimersByTime(1000)
  expect(chart.panelList.map(({ begunFor }) => begunFor)).toEqual(['gold'])
})

test('if the user opens another symbol in full screen before drawing, the new chart is marked for merging into an earlier chart of that symbol', () => {
  const chart = useChartStore()
  const [panel] = webChartPanelArray
  chart.toggleChartFull(1)
  chart.setShownVersion()
  Object.assign(panel, { stock: { symbolId: 'euro' } })
  // The mark takes the symbol from the record at the first save, so it is the one the user
  // switched to, not the one at the opening of full screen.
  changeWidth(3)
  chart.saveNow()
  chart.toggleChartFull(0)
  expect(chart.panelList.map(({ begunFor }) => begunFor)).toEqual(['euro'])
})
