/*
 * Checks that the volumes behind footprints, volume deltas and volume profiles arrive and add up.
 * A message or a new indicator makes the page load data, and the results appear in objects on
 * `window`, such as `volumnDistributionData` and `indexDataMap`. Loading is asynchronous, so the
 * tests first wait for 500 bars, then trigger the requests and poll those objects. The bars are
 * ordered from newest to oldest, and so are the results that are compared with them.
 */
import { expect, test } from 'vitest'
import type { DeltaProfile, PeriodicProfile, RangeProfile } from '../h5_chart/webchart/state/volumeProfiles'
import { ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'

/** The profiles that the first test requests. */
interface RequestedProfiles {
  range: RangeProfile
  list: PeriodicProfile
  delta: DeltaProfile
}
declare const window: ChartWindow & { volumnDistributionData: RequestedProfiles }

setUpFixtures()

test('when the engine sends a message that it needs volumes, the page loads them', async () => {
  const chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)

  /** Sends the same requests as volume profiles and volume deltas do, for the newest 45 bars. */
  await chart.page.evaluate(() => {
    const { webChart_msgType: messageTypes, ...engine } = window
    const panelParam = engine.webChartPanelArray[0]
    const bars = engine.panelPointsMap[panelParam.name].slice(0, 45)
    const times = bars.map(({ t, te }) => ({ t, te }))
    // The newest bar comes first, so the range of 45 bars starts at index 44 and ends with the end
    // of the bar at index 0.
    const [startTime, endTime] = [bars[44].t, bars[0].te]
    // `name` is also the key in `volumnDistributionData` where the test looks for the result. The
    // entry is created before its message is sent.
    const sendRequest = (messageType: keyof typeof messageTypes, name: string, data: object) => {
      const drawObj = { name, type: 1207, strandOption: { volumnPoint: 70 } }
      engine.webChart_sendMsg(messageTypes[messageType], { drawObj, panelParam, ...data })
    }
    const rows = { setType: 0, setSize: 24 }
    const data = engine.volumnDistributionData
    data.range = { high: 0, low: 0 }
    // This request takes its times divided by 1000, while the two others pass the times of the
    // bars unchanged.
    sendRequest('CALC_DRAWOBJ_ITEM', 'range', {
      params: { ...rows, name: 'vrvp', startTime: startTime / 1000, endTime: endTime / 1000 },
    })
    data.list = { timeDataList: times.map((time) => ({ ...time, isNeedRequest: true })) }
    // The spread copies the array but not its items, so the message and `data.list` share the same
    // range objects.
    sendRequest('CALC_PROFILES_LIST', 'list', {
      params: { ...rows, name: 'pvp' },
      timeRanges: [...data.list.timeDataList],
    })
    const timeRanges = times.map((time) => ({ ...time, state: -1 as const }))
    // The maps are separate arrays that start with the same 45 objects, none of which has a value
    // `c` yet.
    data.delta = { timeRanges, deltaMap: [...timeRanges], cvdMap: [...timeRanges] }
    sendRequest('CALC_PROFILES_DELTA', 'delta', {
      params: { period: 1, periodNum: 1, insidePeriod: 'H1', anchorPeriod: 'W1', flag: 1, postType: 0, timeRanges },
    })
  })

  const countArrived = () =>
    chart.page.evaluate(() => {
      const { range, list, delta } = window.volumnDistributionData
      const loadedRanges = list.timeDataList.filter(({ volume }) => volume?.length)
      const loadedDeltas = delta.deltaMap.filter(({ c }) => c !== undefined)
      return [range.volume?.length, loadedRanges.length, loadedDeltas.length]
    })
  // 24 is the number of rows asked for in `setSize`, and 45 is the number of bars, each with its
  // own volumes and delta.
  await expect.poll(countArrived).toEqual([24, 45, 45])
})

test('every bar shows its footprint (the volume at each price), which changes with live ticks and with the settings', async () => {
  const chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  await chart.waitForBars(500)
  const { page } = chart
  await page.getByRole('button', { name: 'More', exact: true }).tap()
  await page.getByText('Chart Type').tap()
  await page.getByText('Footprint Chart').tap()
  await page.getByRole('button', { name: 'Close', exact: true }).last().tap()

  interface Footprint {
    high: number
    points: { t: number; v?: number; priceRange?: number[] }[]
  }
  const footprint = () =>
    page.evaluate((): Footprint => {
      const { indexDataMap, webChartPanelArray } = window
      // The key is the panel's name followed by `volumnFoot`. Until that entry exists, an empty
      // footprint is returned and the polls go on.
      const { high, points } = indexDataMap[`${webChartPanelArray[0].name}volumnFoot`] ?? { high: 0, points: [] }
      return JSON.parse(JSON.stringify({ high, points }))
    })
  const countMissing = async () => (await footprint()).points.filter(({ priceRange }) => !priceRange?.length).length
  // The number of points has to be checked first, because an empty list would also have no point
  // without prices.
  await expect.poll(async () => (await footprint()).points.length).toBeGreaterThanOrEqual(500)
  await expect.poll(countMissing).toBe(0)
  const bars = await chart.bars()
  const { points, high } = await footprint()
  // There is one footprint for each bar, in the same order.
  expect(points.map(({ t }) => t)).toEqual(bars.map(([t]) => t))
  // The newest footprint includes live ticks at once.
  await expect.poll(async () => (await footprint()).points[0].v).not.toBe(points[0].v)

  await page.getByText('FootPrint', { exact: true }).tap()
  await page.getByRole('button', { name: 'Settings', exact: true }).tap()
  await page.getByText('In Points').tap()
  // Choosing the option changes nothing yet; it takes effect with "Save".
  expect((await footprint()).high).toBe(high)
  await page.getByText('Save', { exact: true }).tap()
  await expect.poll(async () => (await footprint()).high).toBe(1)
  await expect.poll(countMissing).toBe(0)

  // Reloads only after the chart has been saved, or the new setting could be lost.
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await page.reload()
  await chart.openSymbol(gold)
  await expect.poll(async () => (await footprint()).high).toBe(1)
})

test('the cumulative volume delta has a value for every bar, and restarts from 0 each week', async () => {
  const chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  // The indicator can be created only after its module has loaded.
  await chart.page.waitForFunction(() => window.index_profiles_delta)
  const name = await chart.page.evaluate((): string => {
    const { webChartPanelArray, createIndicator, webChart_NewIndexType, webChart_ToolType } = window
    const indicator = createIndicator(webChart_ToolType.INDEX_PROFILES_CVD)
    webChart_NewIndexType(indicator, webChartPanelArray[0])
    return indicator.name
  })
  const cumulativeDeltas = () =>
    chart.page.evaluate((name) => {
      const profile = window.volumnDistributionData[name]
      // An error makes the poll below try again, so this covers the time before the first data
      // arrive.
      if (!profile || !('cvdMap' in profile)) throw new Error('The indicator has no data yet.')
      return profile.cvdMap.map(({ o, c }) => ({ o, c }))
    }, name)
  await expect.poll(async () => (await cumulativeDeltas()).filter(({ c }) => c === undefined).length).toBe(0)
  const deltas = await cumulativeDeltas()
  // Compares the opening value of a bar with the closing value of the bar before it. As `slice`
  // drops the newest bar, index 0 here is bar 1, and its predecessor is bar 2, hence `i + 2`. The
  // oldest bar is left out because it has no predecessor.
  const restarts = deltas.slice(1, -1).filter(({ o }, i) => o !== deltas[i + 2].c)
  expect(restarts, 'restarts from 0').toEqual(restarts.map(() => expect.objectContaining({ o: 0 })))
  // The number depends on the bars loaded: with 120 hourly bars a week, for example, 500 bars
  // contain 4 or 5 starts of a week. The limits also rule out a sum that never restarts or
  // restarts daily.
  expect(restarts.length).toBeGreaterThan(2)
  expect(restarts.length).toBeLessThan(7)
})

test('volume profiles contain the whole volume of their bars', async () => {
  const chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  await chart.page.waitForFunction(() => window.index_profiles_svp)
  await chart.page.evaluate(() => {
    const { webChartPanelArray, createIndicator, webChart_NewIndexType, webChart_ToolType: T } = window
    // The first and the last test of this file don't share indicators, as each opens its own page.
    // These five profiles are added to the same panel and load side by side.
    for (const profileType of ['AAVP', 'PVP', 'SVP', 'SVP_HD', 'VRVP'] as const) {
      const profile = createIndicator(T[`INDEX_PROFILES_${profileType}`])
      // If the number of rows is given, the service returns one row more than the chart shows.
      Object.assign(profile.strandOption, { layout: 1, rowCount: 100 })
      webChart_NewIndexType(profile, webChartPanelArray[0])
    }
  })
  /**
   * Returns, for each profile, the volume in its rows as a fraction of the volume in its bars. Profiles with several
   * ranges return the fraction of the newest range, and the lowest and highest fraction of the others.
   */
  const volumeFractions = () =>
    chart.page.evaluate(() => {
      interface Range {
        t: number
        te: number
        volume?: number[]
      }
      const { panelPointsMap, webChartPanelArray, volumnDistributionData } = window
      const bars: { t: number; v: number }[] = panelPointsMap[webChartPanelArray[0].name]
      // A range without volumes yet sums to 0, so its fraction is 0 and the poll goes on.
      const total = (volumes: readonly number[] = []) => volumes.reduce((sum, volume) => sum + Number(volume), 0)
      // The start belongs to the range and the end doesn't, so a bar on the border of two ranges
      // is counted once.
      const fractionOf = ({ t, te, volume }: Range) =>
        total(volume) / total(bars.filter((bar) => bar.t >= t && bar.t < te).map(({ v }) => v))
      return Object.values(volumnDistributionData).map((data) => {
        const { timeDataList, startTime, volume } = Object(data)
        // A profile with a single range has no end, so it includes the bars from its start up to
        // the newest one.
        if (!timeDataList) return [fractionOf({ t: startTime, te: Number.POSITIVE_INFINITY, volume })]
        // Leaves out the oldest range, because it may begin before the oldest bar.
        const [newest, ...closed]: Range[] = timeDataList.slice(0, -1)
        // If the lowest and the highest fraction are both 1, each closed range holds exactly the
        // volume of its bars.
        return [fractionOf(newest), Math.min(...closed.map(fractionOf)), Math.max(...closed.map(fractionOf))]
      })
    })
  // Allows a small difference, because a live tick may arrive before a response that doesn't include it yet.
  const wholeVolume = expect.closeTo(1, 4)
  // Puts the profiles with a single range first, so the result doesn't depend on the order in
  // which they were added.
  const sortedFractions = async () => (await volumeFractions()).sort((a, b) => a.length - b.length)
  // Two of the five profiles have one range, and three have several. Only the newest range may
  // differ slightly, by less than 0.00005; closed ranges get no more ticks and must match exactly.
  await expect
    .poll(sortedFractions)
    .toEqual([[wholeVolume], [wholeVolume], [wholeVolume, 1, 1], [wholeVolume, 1, 1], [wholeVolume, 1, 1]])
})
