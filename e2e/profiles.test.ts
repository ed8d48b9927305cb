import { expect, test } from 'vitest'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './fixtures'

setStage()

test('what the engine asks for by message arrives in its data', async () => {
  const chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)

  /** The same requests as profiles and a volume delta send for the newest 45 bars. */
  await chart.page.evaluate(() => {
    const { webChart_msgType: type, ...engine } = Object(window)
    const panelParam = engine.webChartPanelArray[0]
    const bars = engine.panelPointsMap[panelParam.name].slice(0, 45) as { t: number; te: number }[]
    const times = bars.map(({ t, te }) => ({ t, te }))
    const [startTime, endTime] = [bars[44].t, bars[0].te]
    const ask = (message: number, name: string, data: object) => {
      const drawObj = { name, type: 1207, strandOption: { volumnPoint: 70 } }
      engine.webChart_sendMsg(message, { drawObj, panelParam, ...data })
    }
    const rows = { setType: 0, setSize: 24 }
    const data = engine.volumnDistributionData
    data.range = { high: 0, low: 0 }
    ask(type.CALC_DRAWOBJ_ITEM, 'range', {
      params: { ...rows, name: 'vrvp', startTime: startTime / 1000, endTime: endTime / 1000 },
    })
    data.list = { timeDataList: times.map((time) => ({ ...time, isNeedRequest: true })) }
    ask(type.CALC_PROFILES_LIST, 'list', { params: { ...rows, name: 'pvp' }, timeRanges: [...data.list.timeDataList] })
    const timeRanges = times.map((time) => ({ ...time, state: -1 }))
    data.delta = { timeRanges, deltaMap: [...times], cvdMap: [...times] }
    ask(type.CALC_PROFILES_DELTA, 'delta', {
      params: { period: 1, periodNum: 1, insidePeriod: 'H1', anchorPeriod: 'W1', flag: 1, postType: 0, timeRanges },
    })
  })

  const arrived = () =>
    chart.page.evaluate(() => {
      const { volumnDistributionData: data } = Object(window)
      const isDone = (entry: { volume?: number[]; c?: number }) =>
        Boolean(entry.volume?.length || entry.c !== undefined)
      const count = (entries: object[]) => entries.filter(isDone).length
      return [data.range.volume?.length, count(data.list.timeDataList), count(data.delta.deltaMap)]
    })
  await expect.poll(arrived).toEqual([24, 45, 45])
})

test('the bars show their footprints, which follow the ticks and the settings', async () => {
  const chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  await chart.hasBars(500)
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
      const { indexDataMap, webChartPanelArray } = Object(window)
      const { high, points } = indexDataMap[`${webChartPanelArray[0].name}volumnFoot`] ?? { high: 0, points: [] }
      return JSON.parse(JSON.stringify({ high, points }))
    })
  const missing = async () => (await footprint()).points.filter(({ priceRange }) => !priceRange?.length).length
  await expect.poll(async () => (await footprint()).points.length).toBeGreaterThanOrEqual(500)
  await expect.poll(missing).toBe(0)
  const bars = await chart.bars()
  const { points, high } = await footprint()
  expect(points.map(({ t }) => t)).toEqual(bars.map(([t]) => t))
  // Live ticks count at once.
  await expect.poll(async () => (await footprint()).points[0].v).not.toBe(points[0].v)

  await page.getByText('FootPrint', { exact: true }).tap()
  await page.getByRole('button', { name: 'Settings', exact: true }).tap()
  await page.getByText('In Points').tap()
  expect((await footprint()).high).toBe(high)
  await page.getByText('Save', { exact: true }).tap()
  await expect.poll(async () => (await footprint()).high).toBe(1)
  await expect.poll(missing).toBe(0)

  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await page.reload()
  await chart.openSymbol(gold)
  await expect.poll(async () => (await footprint()).high).toBe(1)
})

test('volume deltas are known for every bar, and their sum goes on from bar to bar', async () => {
  const chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  await chart.page.waitForFunction(() => 'index_profiles_delta' in window)
  const name = await chart.page.evaluate((): string => {
    const { webChartPanelArray, createIndicator, webChart_NewIndexType, webChart_ToolType } = Object(window)
    const indicator = createIndicator(webChart_ToolType.INDEX_PROFILES_CVD)
    webChart_NewIndexType(indicator, webChartPanelArray[0])
    return indicator.name
  })
  const sums = () =>
    chart.page.evaluate(
      (name): { o?: number; c?: number }[] =>
        Object(window).volumnDistributionData[name].cvdMap.map(({ o, c }: { o?: number; c?: number }) => ({ o, c })),
      name,
    )
  await expect.poll(async () => (await sums()).filter(({ c }) => c === undefined).length).toBe(0)
  const bars = await sums()
  const restarts = bars.slice(1, -1).filter(({ o }, i) => o !== bars[i + 2].c)
  expect(restarts, 'one a week').toEqual(restarts.map(() => expect.objectContaining({ o: 0 })))
  expect(restarts.length).toBeGreaterThan(2)
  expect(restarts.length).toBeLessThan(7)
})

test('every kind of volume profile holds the volume of its bars', async () => {
  const chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  await chart.page.waitForFunction(() => 'index_profiles_svp' in window)
  await chart.page.evaluate(() => {
    const { webChartPanelArray, createIndicator, webChart_NewIndexType, webChart_ToolType: T } = Object(window)
    for (const kind of ['AAVP', 'PVP', 'SVP', 'SVP_HD', 'VRVP']) {
      const profile = createIndicator(T[`INDEX_PROFILES_${kind}`])
      // Asked for a count of rows, the service gives one more than is shown.
      Object.assign(profile.strandOption, { layout: 1, rowCount: 100 })
      webChart_NewIndexType(profile, webChartPanelArray[0])
    }
  })
  /** The volume in the rows of each range as a share of that in its bars; of a list, the newest and the closed ones. */
  const shares = () =>
    chart.page.evaluate(() => {
      interface Range {
        t: number
        te: number
        volume?: number[]
      }
      const { panelPointsMap, webChartPanelArray, volumnDistributionData } = Object(window)
      const bars: { t: number; v: number }[] = panelPointsMap[webChartPanelArray[0].name]
      const total = (volumes: readonly number[] = []) => volumes.reduce((sum, volume) => sum + Number(volume), 0)
      const share = ({ t, te, volume }: Range) =>
        total(volume) / total(bars.filter((bar) => bar.t >= t && bar.t < te).map(({ v }) => v))
      return Object.values(volumnDistributionData).map((data) => {
        const { timeDataList, startTime, volume } = Object(data)
        if (!timeDataList) return [share({ t: startTime, te: Number.POSITIVE_INFINITY, volume })]
        // The oldest session may begin before the oldest bar.
        const [newest, ...closed]: Range[] = timeDataList.slice(0, -1)
        return [share(newest), Math.min(...closed.map(share)), Math.max(...closed.map(share))]
      })
    })
  // A tick may arrive before the answer that doesn't know of it yet.
  const one = expect.closeTo(1, 4)
  const sorted = async () => (await shares()).sort((a, b) => a.length - b.length)
  await expect.poll(sorted).toEqual([[one], [one], [one, 1, 1], [one, 1, 1], [one, 1, 1]])
})
