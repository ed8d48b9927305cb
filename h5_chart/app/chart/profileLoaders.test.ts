/*
 * Runs the profile loaders against a mocked quotes service and checks both the request sent and
 * the data left behind. Most tests put a drawing into the engine's list and an entry under its
 * name into the shared profile data, call a loader, and read that entry again, because results are
 * written there. Footprints use the index data instead, and market profiles return their outcomes.
 * Some answers are held back so that the chart can change while a request is under way.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  _drawObjArray,
  type _PanelParam,
  createNewDrawingObj,
  type DeltaBar,
  type DeltaSlot,
  type DrawObj,
  eventTimeList,
  type FootprintBar,
  indexDataMap,
  page,
  panelPointsMap,
  periodicProfileOf,
  pointState,
  rangeProfileOf,
  webChart_ToolType as T,
  volumnDistributionData,
  webChart_PanelChangeStock,
} from '../../webchart/engine'
import { footprintName } from '../../webchart/profiles/footprintData'
import { MinuteTimer } from '../../webchart/state/minuteTimer'
import { addPanel, clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { ApiError, requestCancel } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { useReplayStore } from '../stores/replay'
import { useProfileLoaders } from './profileLoaders'

const noon = Date.UTC(2024, 0, 10, 12)
const hour = 3_600_000
const loaders = useProfileLoaders()
const service = vi.mocked(quotesApi)
/**
 * Real timers run here, so a short pause lets the mocked answers and the steps chained to them
 * finish. Loaders that aren't awaited need it before their results are checked.
 */
const waitForResponses = () => new Promise((done) => setTimeout(done, 5))

let panel: _PanelParam

beforeEach(() => {
  // The cast above changes only the type, so the calls need spies before a test can set their
  // answers. They are made anew each time because restoreAllMocks puts the real calls back.
  for (const call of [
    'getVolDistInfo',
    'batchGetVolDistInfo',
    'batchTimePriceOpportunity',
    'getVolKline',
    'getVolFootPrint',
    'getAboutIndexTime',
  ] as const) {
    vi.spyOn(quotesApi, call)
  }
  vi.spyOn(console, 'error').mockImplementation(() => {})
  panel = addPanel('main', makeBars(10, noon), {
    period: 'H4',
    stock: { symbolId: '7', dataPlatform: 1 },
    adjustment: 1,
  })
  // Three decimals make one point 0.001, on which the expected row heights rest, and are sent as
  // digits 3.
  panel.y_axis.precision = 3
})
afterEach(() => {
  vi.restoreAllMocks()
  clearCharts()
  for (const name of Object.keys(volumnDistributionData)) delete volumnDistributionData[name]
})

const marketParams = { digits: 3, period: 1, periodNum: 4, exType: 1, symbolId: '7' }
const deltaParams = { period: 1, periodNum: 4, insidePeriod: 'H4', anchorPeriod: 'D1', flag: 1, postType: 0 } as const

/**
 * Registering the drawing matters: a loader requests nothing for one that isn't in the engine's
 * list, as for a deleted drawing.
 */
function addObject(type: number, fields: Partial<DrawObj> = {}): DrawObj {
  const obj = Object.assign(createNewDrawingObj(type, panel), fields)
  _drawObjArray.push(obj)
  return obj
}

/** Mocks the next response of a service call. It arrives when the returned function is called. */
function mockPending<Call extends keyof typeof quotesApi>(call: Call) {
  // Does nothing until the service has been called, because the promise that sets resolve is
  // created only then. A test must therefore let the loader send its request before it answers.
  let resolve: (value: unknown) => void = () => {}
  vi.spyOn(quotesApi, call).mockImplementationOnce((() => new Promise((done) => (resolve = done))) as never)
  return (value: unknown) => resolve(value)
}

test('a volume profile gets the rows of the response and a value area, and its anchor moves to the row with the largest volume', async () => {
  const profile = addObject(T.ANCHORED_VOLUME_PROFILE, {
    spaceBetween: true,
    volumnPoint: 70,
    points: [{ x: 0, y: 0 }],
  })
  volumnDistributionData[profile.name] = { high: 20, low: 9, isNeedRequest: true }
  // The service sends three rows although setSize asks for two, and the third is cut off. The
  // largest volume left is 4, so the rates are 1/4 = 0.25 and 4/4 = 1, and the step is 12 - 10 =
  // 2.
  service.getVolDistInfo.mockResolvedValue({ price: [10, 12, 14], volume: [1, 4, 2] })
  const params = { setType: 0, setSize: 2, startTime: 100, endTime: 200 } as const
  await loaders.getVolDistInfo({ drawObj: profile, panelParam: panel, params })
  expect(service.getVolDistInfo).toHaveBeenCalledWith({ ...params, ...marketParams }, expect.any(AbortSignal))
  expect(volumnDistributionData[profile.name]).toEqual({
    high: 20,
    low: 9,
    price: [10, 12],
    volume: [1, 4],
    volumeRate: [0.25, 1],
    step: 2,
    startTime: 100_000,
    endTime: 200_000,
    isNeedRequest: false,
    beforeSize: 0,
    midSize: 1,
    afterSize: 2,
  })
  // The row with volume 4 reaches from 12 to 14, and the anchor goes to its middle, 12 + 2/2 = 13.
  expect([profile.drawLine, profile.points[0].yPrice]).toEqual([false, 13])
})

test.each([
  ['a response without volumes', () => Promise.resolve({ price: [1, 2], volume: [0, 0] }), true],
  ['a failure', () => Promise.reject(new ApiError('500', '', '')), true],
  ['a cancelled request', () => Promise.reject(new ApiError(requestCancel, '', '')), undefined],
])('a volume profile keeps its old rows after %s', async (_, respond, drawLine) => {
  const profile = addObject(T.FIXED_RANGE_VOLUME_PROFILE)
  const entry = { high: 2, low: 1, price: [1], volume: [5], isNeedRequest: true }
  // A copy is stored, so that a change made in place can't alter the expected entry too.
  volumnDistributionData[profile.name] = { ...entry }
  service.getVolDistInfo.mockImplementation(respond)
  const params = { setType: 0, setSize: 24, startTime: 1, endTime: 2 } as const
  await loaders.getVolDistInfo({ drawObj: profile, panelParam: panel, params })
  // drawLine tells the outcomes apart: false after rows have arrived, true when a request ends
  // without any, and untouched when it was cancelled, which says nothing about the range. The
  // entry still asks for a request in all three cases.
  expect([profile.drawLine, volumnDistributionData[profile.name]]).toEqual([drawLine, entry])
})

test('a range whose bars all have the same price gets one row, with the requested height or, if none is requested, the height of one point', async () => {
  const profile = addObject(T.INDEX_PROFILES_AAVP)
  service.getVolDistInfo.mockResolvedValue({ price: [10], volume: [1] })
  const stepFor = async (setType: 0 | 1) => {
    volumnDistributionData[profile.name] = { high: 10, low: 10 }
    const params = { setType, setSize: 24, startTime: 1, endTime: 2 }
    await loaders.getVolDistInfo({ drawObj: profile, panelParam: panel, params })
    return rangeProfileOf(profile)?.step
  }
  // High and low are both 10, so no height follows from the range. With setType 0 the row gets one
  // point, 0.001; with setType 1, setSize counts the points of a row, 24 * 0.001 = 0.024.
  expect([await stepFor(0), await stepFor(1)]).toEqual([0.001, 0.024])
})

test('a deleted drawing and a drawing of another symbol request nothing, and only the timer of the deleted one ends', async () => {
  const params = { setType: 0, setSize: 24, startTime: 1, endTime: 2 } as const
  const minuteTimer = new MinuteTimer()
  minuteTimer.scheduleAtMinute02(() => {}, 'profile', panel)
  const profile = addObject(T.FIXED_RANGE_VOLUME_PROFILE, { symbolId: '8' })
  volumnDistributionData[profile.name] = { high: 2, low: 1, minuteTimer }
  // The drawing belongs to symbol 8 while the panel shows 7. Its timer must survive, as the
  // drawing still exists and its symbol may be shown again.
  await loaders.getVolDistInfo({ drawObj: profile, panelParam: panel, params })
  expect(minuteTimer.timer).not.toBeNull()
  _drawObjArray.length = 0
  await loaders.getVolDistInfo({ drawObj: profile, panelParam: panel, params })
  expect(minuteTimer.timer).toBeNull()
  expect(service.getVolDistInfo).not.toHaveBeenCalled()
})

test.each([
  ['the symbol has changed', () => webChart_PanelChangeStock('main', { symbolId: '8' })],
  ['the period has changed', () => Object.assign(panel, { period: 'D1' })],
  ['the chart has been closed', clearCharts],
])('a response is ignored if %s in the meantime', async (_, change) => {
  const profile = addObject(T.INDEX_PROFILES_VRVP)
  const entry = { high: 2, low: 1 }
  volumnDistributionData[profile.name] = { ...entry }
  const resolve = mockPending('getVolDistInfo')
  const params = { setType: 0, setSize: 24, startTime: 1, endTime: 2 } as const
  // Not awaited yet, so the chart changes between request and answer. This relies on the loader
  // sending its request before it first waits: otherwise resolve would do nothing and the await
  // below would hang.
  const loaded = loaders.getVolDistInfo({ drawObj: profile, panelParam: panel, params })
  change()
  resolve({ price: [1, 2], volume: [3, 4] })
  await loaded
  expect([profile.drawLine, volumnDistributionData[profile.name]]).toEqual([undefined, entry])
})

test('each response of a periodic profile fills its range, and a range with an unreadable response will be requested again', async () => {
  const profile = addObject(T.INDEX_PROFILES_PVP, { strandOption: { volumnPoint: 70 } })
  const createRange = (age: number) => ({ t: noon - age * hour, te: noon - (age - 1) * hour, isNeedRequest: true })
  const timeRanges = [createRange(0), createRange(1), createRange(2)]
  // The newest range no longer exists when the response arrives.
  volumnDistributionData[profile.name] = { key: 'a', timeDataList: timeRanges.slice(1) }
  const rows = JSON.stringify({ price: [10, 12, 14], volume: [1, 4, 2] })
  // One JSON text per range, in the order of the request. The first belongs to the range that is
  // gone from the list, the second to timeRanges[1], and the third can't be parsed, so
  // timeRanges[2] is left as it was.
  service.batchGetVolDistInfo.mockResolvedValue([rows, rows, '{'])
  const params = { setType: 0, setSize: 2, name: 'pvp' } as const
  loaders.getVolDistList({ drawObj: profile, panelParam: panel, params, timeRanges })
  await waitForResponses()
  const seconds = timeRanges.map(({ t, te }) => [t / 1000, te / 1000])
  expect(service.batchGetVolDistInfo).toHaveBeenCalledExactlyOnceWith(
    {
      ...params,
      ...marketParams,
      timeRange: seconds,
      startTime: seconds[2][0],
      endTime: seconds[0][1],
      group: timeRanges,
    },
    expect.any(AbortSignal),
  )
  expect(volumnDistributionData[profile.name]).toEqual({
    key: 'a',
    timeDataList: [
      {
        ...timeRanges[1],
        high: 14,
        low: 10,
        priceOffset: 2,
        price: [10, 12],
        volume: [1, 4],
        volumeRate: [0.25, 1],
        beforeSize: 0,
        midSize: 1,
        afterSize: 2,
        isNeedRequest: false,
      },
      timeRanges[2],
    ],
  })
})

test.each([
  { layout: { setType: 0, setSize: 24 }, heights: [2, 0.001] },
  { layout: { setType: 1, setSize: 24 }, heights: [2, 0.024] },
] as const)(
  'a range with a single price keeps its old row height, or else gets the requested height or that of one point: $layout',
  async ({ layout, heights }) => {
    const profile = addObject(T.INDEX_PROFILES_SVP, { strandOption: { volumnPoint: 70 } })
    // The newer range already has rows of height 2, the older has none. A single price can't give
    // a height, so the first keeps 2 and the second falls back on the layout.
    const timeRanges = [2, undefined].map((priceOffset, age) => {
      const t = noon - age * hour
      return { t, te: t + hour, isNeedRequest: true, priceOffset }
    })
    volumnDistributionData[profile.name] = { key: 'a', timeDataList: [...timeRanges] }
    service.batchGetVolDistInfo.mockResolvedValue(Array(2).fill('{"price":[10],"volume":[1]}'))
    loaders.getVolDistList({ drawObj: profile, panelParam: panel, params: layout, timeRanges })
    await waitForResponses()
    expect(periodicProfileOf(profile)?.timeDataList.map(({ priceOffset }) => priceOffset)).toEqual(heights)
  },
)

test('volume deltas are loaded in groups of bars: a failed group will be requested again, and a newer request doesn’t abort a pending one', async () => {
  const delta = addObject(T.INDEX_PROFILES_DELTA)
  // More bars than one request takes: the first 200 go out as a group, and the other 50 still
  // wait.
  const slots = Array.from({ length: 250 }, (_, i): DeltaSlot => {
    const t = noon - i * hour
    return { t, te: t + hour, state: pointState.wait }
  })
  const deltaMap: DeltaBar[] = [...slots]
  const profile = { key: 'a', timeRanges: slots, deltaMap, cvdMap: [...slots] }
  volumnDistributionData[delta.name] = profile
  const resolveFirst = mockPending('getVolKline')
  const requestDeltas = (timeRanges: DeltaSlot[]) =>
    loaders.getDeltaVolDistInfo({ drawObj: delta, panelParam: panel, params: { ...deltaParams, timeRanges } })
  requestDeltas(slots)
  expect([slots[199].state, slots[200].state]).toEqual([pointState.loading, pointState.wait])
  expect(service.getVolKline).toHaveBeenCalledWith(
    expect.objectContaining({
      symbol: '7',
      exType: 1,
      startTime: slots[199].t,
      endTime: slots[0].te,
      timeQuantum: slots.slice(0, 200).map(({ t, te }) => [t, te]),
    }),
    { dataPlatform: '1' },
  )
  // The held-back answer is already taken by the first group, so this failure meets the request
  // for slot 249 and the one for the remaining bars.
  service.getVolKline.mockRejectedValue(new ApiError('500', '', ''))
  requestDeltas(slots.slice(249))
  await waitForResponses()
  expect(slots[249].state).toBe(pointState.request)

  const createResponseBar = (i: number) => ({ t: slots[i].t / 1000, te: slots[i].te / 1000, o: 0, h: 5, l: -1, c: 4 })
  const bar = createResponseBar(3)
  const showLegend = vi.fn()
  page.webchart_update_topLeftData = showLegend
  // Acts like a change of the bar during the request. The loaded values are still stored, but the
  // state stays, so that the bar is requested again.
  slots[5].state = pointState.request
  // The service may omit bars without trades.
  resolveFirst({ delta: [bar, createResponseBar(5)], cvdDelta: [{ ...bar, c: 9 }] })
  await waitForResponses()
  const times = { t: slots[3].t, te: slots[3].te, state: pointState.finish }
  expect([profile.deltaMap[3], profile.cvdMap[3]]).toEqual([
    { ...bar, ...times },
    { ...bar, c: 9, ...times },
  ])
  expect(profile.deltaMap.slice(3, 6).map(({ c }) => c)).toEqual([4, undefined, 4])
  // Slot 4 came without a bar and still counts as finished, else it would be requested again and
  // again; 200 belongs to a group that failed.
  expect([3, 4, 5, 200].map((i) => slots[i].state)).toEqual([1, 1, pointState.request, pointState.request])
  expect(showLegend).toHaveBeenCalled()
  expect(service.getVolKline).toHaveBeenCalledTimes(3)
})

describe('footprint', () => {
  const createRows = (t: number) => ({
    t: t / 1000,
    te: (t + hour) / 1000,
    priceRange: [1, 1.5],
    buyVols: [0.1],
    sellVols: [0.2],
    inV: 0.1,
  })

  /** Creates a footprint that has just requested its three oldest bars. */
  function requestFootprint(high = 0.5) {
    // The newest bar is loading as well but isn't part of the request, so its state must stay 0,
    // the value of loading, wherever a test below checks the states.
    const points = makeBars(4, noon).map(({ t, te }): FootprintBar => ({ t, te, state: pointState.loading }))
    const timeRanges = points.slice(1).map(({ t, te }): [number, number] => [t, te])
    const drawObj = { name: footprintName(panel) }
    indexDataMap[drawObj.name] = { id: 'a', points }
    const params = { high, startTime: points[3].t, endTime: points[1].te, timeRanges }
    return { points, params, loaded: loaders.getVolFootPrint({ drawObj, panelParam: panel, params }) }
  }
  const states = (points: readonly FootprintBar[]) => points.map(({ state }) => state)
  afterEach(() => delete indexDataMap[footprintName(panel)])

  test('footprint rows are stored in their bars, and a bar that a tick has changed during the request will be requested again', async () => {
    const resolve = mockPending('getVolFootPrint')
    const { points, params, loaded } = requestFootprint()
    points[1].state = pointState.request
    // The service may omit bars without trades.
    resolve([createRows(points[1].t), createRows(points[3].t)])
    await loaded
    const { timeRanges } = params
    expect(service.getVolFootPrint.mock.lastCall).toEqual([
      {
        ...params,
        symbol: '7',
        exType: 1,
        period: 1,
        periodNum: 4,
        timeRange: timeRanges,
        timeQuantum: timeRanges,
        group: timeRanges,
      },
      { dataPlatform: '1' },
    ])
    // buyVols and sellVols are added row by row. In floating point 0.1 + 0.2 is
    // 0.30000000000000004, so the exact 0.3 requires a rounded sum.
    expect(points.map(({ t, volumns }) => [t, volumns])).toEqual([
      [noon, undefined],
      [noon - hour, [0.3]],
      [noon - 2 * hour, undefined],
      [noon - 3 * hour, [0.3]],
    ])
    expect(states(points)).toEqual([pointState.loading, pointState.request, pointState.finish, pointState.finish])
  })

  test('a footprint response that arrives after a newer one fills empty bars, but replaces no newer rows', async () => {
    const resolveOlder = mockPending('getVolFootPrint')
    const { points, params, loaded } = requestFootprint()
    const newerRows = { ...createRows(points[1].t), buyVols: [7] }
    service.getVolFootPrint.mockResolvedValue([newerRows])
    const drawObj = { name: footprintName(panel) }
    // The newer request covers just the first of the three bars, so the older answer still has two
    // empty ones to fill.
    const timeRanges = params.timeRanges.slice(0, 1)
    await loaders.getVolFootPrint({ drawObj, panelParam: panel, params: { ...params, timeRanges } })
    resolveOlder(points.slice(1).map(({ t }) => createRows(t)))
    await loaded
    expect(points.slice(1).map(({ buyVols }) => buyVols)).toEqual([[7], [0.1], [0.1]])
    expect(states(points)).toEqual([0, 1, 1, 1])
  })

  test('footprints with many rows are requested in smaller groups', async () => {
    service.getVolFootPrint.mockResolvedValue([createRows(noon)])
    const [{ h, l }] = panelPointsMap.main
    // A bar with this row height has 20,000 rows, which makes the three bars go out as three
    // requests.
    await requestFootprint((h - l) / 20_000).loaded
    expect(service.getVolFootPrint).toHaveBeenCalledTimes(3)
  })

  test('bars of a failed footprint request are marked as failed, or as not requested if the period has changed during the request', async () => {
    // An empty list counts as a failure. The later answer does have rows, so the -1 of the second
    // part comes from the changed period alone.
    service.getVolFootPrint.mockResolvedValueOnce([]).mockResolvedValue([createRows(noon)])
    const failed = requestFootprint()
    await failed.loaded
    expect(states(failed.points)).toEqual([0, 2, 2, 2])
    // The period changes while the answer is pending, so the bars go back to -1 instead of 2:
    // nothing failed, but rows of the old period are of no use.
    const outdated = requestFootprint()
    panel.period = 'D1'
    await outdated.loaded
    expect(states(outdated.points)).toEqual([0, -1, -1, -1])
  })
})

test('a market profile requests the time and the volume at each price, newest range first, and returns one response even if the other request fails', async () => {
  service.batchTimePriceOpportunity.mockRejectedValue(new Error('down'))
  service.batchGetVolDistInfo.mockResolvedValue(['{}'])
  const record: { tokens?: AbortController[] } = {}
  // These times are in ms and oldest first; the request has whole seconds and the newest range
  // first. The end 2999 is cut to 2, not rounded to 3.
  const timeRange: [number, number][] = [
    [1000, 2999],
    [5000, 8000],
  ]
  const params = { timeRange, period: 0, periodNum: 30, priceStep: 0.5 }
  // The fourth argument decides whether both kinds of data are requested: true gives two outcomes,
  // false just one. The last, 500, becomes setSize of the volume request.
  const outcomes = await page.getTPOVolDistListItem?.(record, params, panel, true, 500)
  expect(outcomes?.map(({ status }) => status)).toEqual(['rejected', 'fulfilled'])
  const seconds = [
    [5, 8],
    [1, 2],
  ]
  const { symbolId, exType, digits } = marketParams
  expect(service.batchTimePriceOpportunity.mock.lastCall?.[0]).toEqual({
    digits,
    period: 0,
    periodNum: 30,
    priceStep: 0.5,
    exType,
    symbolId,
    timeRange: seconds,
  })
  expect(service.batchGetVolDistInfo.mock.lastCall?.[0]).toEqual({
    ...marketParams,
    setType: 1,
    setSize: 500,
    timeRange: seconds,
    startTime: 1,
    endTime: 8,
  })
  expect(record.tokens).toHaveLength(2)
  expect(await page.getTPOVolDistListItem?.(record, params, panel, false, 500)).toHaveLength(1)
})

test('volumes of the incomplete newest bar in a replay are requested up to the replay time, and again later', async () => {
  setActivePinia(createPinia())
  // The replay stands in the middle of the newest bar, which runs from 12:00 to 13:00, so data may
  // be requested up to 12:30 and no later.
  const present = noon + hour / 2
  Object.assign(panel, { isReplay: true })
  useReplayStore().replayTime = present
  const [t, te] = [noon, noon + hour]

  const rangeProfile = addObject(T.INDEX_PROFILES_VRVP)
  volumnDistributionData[rangeProfile.name] = { high: 2, low: 1 }
  service.getVolDistInfo.mockResolvedValue({ price: [1, 2], volume: [3, 4] })
  const rows = { setType: 0, setSize: 24 } as const
  const params = { ...rows, startTime: t / 1000, endTime: te / 1000 }
  await loaders.getVolDistInfo({ drawObj: rangeProfile, panelParam: panel, params })
  expect(service.getVolDistInfo.mock.lastCall?.[0]).toMatchObject({ endTime: present / 1000 })
  // The stored end is that of the full bar, although less was requested, and isNeedRequest is set
  // because the rest of the bar is still to come.
  expect(volumnDistributionData[rangeProfile.name]).toMatchObject({ endTime: te, isNeedRequest: true })

  const periodicProfile = addObject(T.INDEX_PROFILES_PVP, { strandOption: { volumnPoint: 70 } })
  // The first range begins 1 ms after the replay time, so it is left out of the request, and the
  // one answer belongs to the second.
  const timeRanges = [present + 1, t].map((start) => ({ t: start, te, isNeedRequest: true }))
  volumnDistributionData[periodicProfile.name] = { key: 'a', timeDataList: [...timeRanges] }
  service.batchGetVolDistInfo.mockResolvedValue(['{"price":[1,2],"volume":[3,4]}'])
  loaders.getVolDistList({ drawObj: periodicProfile, panelParam: panel, params: rows, timeRanges })
  await waitForResponses()
  const seconds = [[t / 1000, present / 1000]]
  expect(service.batchGetVolDistInfo.mock.lastCall?.[0]).toMatchObject({ timeRange: seconds })
  expect(volumnDistributionData[periodicProfile.name]).toMatchObject({
    timeDataList: [timeRanges[0], { ...timeRanges[1], volume: [3, 4] }],
  })

  const delta = addObject(T.INDEX_PROFILES_DELTA)
  const slots: DeltaSlot[] = [{ t, te, state: pointState.wait }]
  const profile = { key: 'a', timeRanges: slots, deltaMap: [...slots], cvdMap: [] }
  volumnDistributionData[delta.name] = profile
  // The service ends the bar at the replay time; the stored bar must still end with its slot at
  // 13:00.
  const bar = { t: t / 1000, te: present / 1000, o: 0, h: 5, l: -1, c: 4 }
  service.getVolKline.mockResolvedValue({ delta: [bar], cvdDelta: [] })
  await loaders.getDeltaVolDistInfo({
    drawObj: delta,
    panelParam: panel,
    params: { ...deltaParams, timeRanges: slots },
  })
  expect(service.getVolKline.mock.lastCall?.[0]).toMatchObject({ endTime: present, timeQuantum: [[t, present]] })
  expect([profile.deltaMap[0], slots[0]]).toMatchObject([
    { te, c: 4 },
    { te, state: pointState.request },
  ])

  await page.getTPOVolDistListItem?.(
    {},
    { timeRange: [[t, te]], period: 0, periodNum: 30, priceStep: 1 },
    panel,
    true,
    9,
  )
  expect(service.batchTimePriceOpportunity.mock.lastCall?.[0]).toMatchObject({ timeRange: seconds })
  expect(service.batchGetVolDistInfo.mock.lastCall?.[0]).toMatchObject({ timeRange: seconds, endTime: present / 1000 })
})

test('only one request for event times is sent at a time', async () => {
  // The income time 5 marks entry 7 as present. A dividend time of 0 and the absent time of entry
  // 9 both count as no event, so their state is false.
  service.getAboutIndexTime.mockResolvedValue({ snapshotTime: 9, statementIncomeTime: 5, dividendsTime: 0 })
  const requestEventTimes = () => page.getEventTime?.({ stockId: '7' }, { name: 'aavp' }, panel)
  const first = requestEventTimes()
  // The first request is still open, so the second call returns no promise. The block ends with
  // the answer: the call after the await is sent again.
  expect(requestEventTimes()).toBeUndefined()
  await first
  expect(eventTimeList.aavp).toEqual({
    lastTime: 9,
    7: { state: true, time: 5 },
    8: { state: false, time: 0 },
    9: { state: false, time: undefined },
  })
  // The service returns null for a symbol without events. The profile needs an entry even then, because it can also
  // begin with a day or a week instead of an event.
  service.getAboutIndexTime.mockResolvedValue(null as never)
  await requestEventTimes()
  expect(eventTimeList.aavp).toMatchObject({ lastTime: 0, 7: { state: false } })
})

test('timers and requests end when the chart is closed', async () => {
  const profile = addObject(T.INDEX_PROFILES_VRVP)
  const minuteTimer = new MinuteTimer()
  minuteTimer.scheduleAtMinute02(() => {}, 'profile', panel)
  volumnDistributionData[profile.name] = { high: 2, low: 1, minuteTimer }
  // Left without an answer, so that the request is still open when the chart closes; awaiting the
  // loader here would hang.
  mockPending('getVolDistInfo')
  const params = { setType: 0, setSize: 24, startTime: 1, endTime: 2 } as const
  loaders.getVolDistInfo({ drawObj: profile, panelParam: panel, params })
  eventBus.emit('clearIndexData')
  expect(minuteTimer.timer).toBeNull()
  expect(service.getVolDistInfo.mock.lastCall?.[1]?.aborted).toBe(true)
})
