/** Tests indicators on the whole page: they can be added, removed, selected, and restored with the saved chart. */
import { beforeEach, expect, test } from 'vitest'
import { webChart_DrawObjStatus } from '../h5_chart/webchart/vocabulary/enumerations'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

let chart: ChartPage

setUpFixtures()
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  await waitForIndicators()
})

/** Waits for the bars, and for the code of the indicators, which loads after the first candles. */
async function waitForIndicators(): Promise<void> {
  await chart.waitForBars(400)
  await chart.page.waitForFunction(() => window.index_trend_ma)
}

const addIndicators = (...types: number[]) => chart.addIndicators(...types)

/** Returns the type and the legend title of each indicator on the chart. */
const indicatorTitles = () =>
  chart.page.evaluate(() => {
    const { _drawObjArray, indexDataMap, isIndexType } = window
    return _drawObjArray
      .filter(isIndexType)
      .map(({ type, name }) => `${type} ${indexDataMap[name]?._top_left_TextArr?.[0].text}`)
  })

// The volumes at the bottom of the chart have no legend.
const indicatorTypes = Object.values(T).filter(
  (type) => type >= T.INDEX_TREND_ADX && type <= T.INDEX_EXTEND_ZIGZAG && type !== T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM,
)

test('each indicator except patterns, strategies and profiles can be added, and removed by undo', async () => {
  for (const type of indicatorTypes) {
    await addIndicators(type)
    expect(await indicatorTitles()).toEqual([expect.stringMatching(new RegExp(`^${type} (?!undefined)`))])
    await chart.page.evaluate(() => {
      const { webchart_history_center, webChartPanelArray } = window
      webchart_history_center.cancel(webChartPanelArray[0].name)
    })
    expect(await indicatorTitles()).toEqual([])
  }
})

test('an indicator can be selected by a tap, and a reload restores all indicators with the saved chart', async () => {
  await addIndicators(T.INDEX_TREND_BOLLINGER, T.INDEX_TREND_IKH, T.INDEX_EXTEND_ZIGZAG, T.INDEX_SHOCK_MACD)
  const point = await chart.page.evaluate((type) => {
    const { _drawObjArray, indexDataMap, webChartPanelArray, getXValueByIdx, getYaxisValue } = window
    const bands = _drawObjArray.find((obj) => obj.type === type)!
    const [panel] = webChartPanelArray
    return { x: getXValueByIdx(12, panel), y: getYaxisValue(indexDataMap[bands.name].tl[12], panel) + panel.y }
  }, T.INDEX_TREND_BOLLINGER)
  await (await TouchInput.create(chart.page)).tap(point)
  const selectedTypes = () =>
    chart.page.evaluate(
      (selectedStatus) =>
        window._drawObjArray.filter(({ status }) => status === selectedStatus).map(({ type }) => type),
      webChart_DrawObjStatus.be_selected,
    )
  await expect.poll(selectedTypes).toEqual([T.INDEX_TREND_BOLLINGER])

  const savedTitles = await indicatorTitles()
  // The chart is saved a moment after the last change.
  const savedCount = () =>
    chart.page.evaluate(() => JSON.parse(localStorage.localChartList)[0].drawList.filter(window.isIndexType).length)
  await expect.poll(savedCount).toBe(savedTitles.length)
  await chart.page.reload()
  await chart.openSymbol(gold)
  await waitForIndicators()
  await expect.poll(indicatorTitles).toEqual(savedTitles)
})
