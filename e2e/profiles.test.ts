import type { Browser } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startStandin } from '../standin/standin'
import { launchBrowser } from './browser'
import { ChartPage } from './chartPage'

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

test('what the engine asks for by message arrives in its data', async () => {
  const standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
  const chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)

  /** The same requests as profiles, a volume delta and the footprint send for the newest 45 bars. */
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
    const pairs = times.map(({ t, te }) => [t, te])
    const footprint = `${panelParam.name}volumnFoot`
    engine.indexDataMap[footprint] = { id: 'a', points: times.map((time) => ({ ...time })), timeRanges: pairs }
    ask(type.CALC_FOOTPRINT, footprint, { params: { high: 0.5, startTime, endTime, timeRanges: pairs } })
  })

  const arrived = () =>
    chart.page.evaluate(() => {
      const { volumnDistributionData: data, indexDataMap, webChartPanelArray } = Object(window)
      const { points } = indexDataMap[`${webChartPanelArray[0].name}volumnFoot`]
      const isDone = (entry: { volume?: number[]; volumns?: number[]; c?: number }) =>
        Boolean(entry.volume?.length || entry.volumns?.length || entry.c !== undefined)
      const count = (entries: object[]) => entries.filter(isDone).length
      return [data.range.volume?.length, count(data.list.timeDataList), count(data.delta.deltaMap), count(points)]
    })
  await expect.poll(arrived, { timeout: 15_000 }).toEqual([24, 45, 45, 45])
  expect(standin.refusals).toEqual([])
  expect(chart.errors).toEqual([])
  await chart.close()
  await standin.close()
})
