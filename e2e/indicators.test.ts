/** Every indicator on the page that traders get: added, touched, taken back, and back again with the saved chart. */
import { beforeEach, expect, test } from 'vitest'
import { webChart_DrawObjStatus } from '../h5_chart/webchart/vocabulary/enumerations'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

let chart: ChartPage

setStage()
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  await isReady()
})

/** The indicators come after the first candles. */
async function isReady(): Promise<void> {
  await chart.hasBars(400)
  await chart.page.waitForFunction(() => 'index_trend_ma' in window)
}

const add = (...kinds: number[]) => chart.addIndicators(...kinds)

/** The kinds on the chart, each with the title of its legend. */
const shown = () =>
  chart.page.evaluate(() => {
    const { _drawObjArray, indexDataMap, isIndexType } = Object(window)
    return _drawObjArray
      .filter(isIndexType)
      .map(
        ({ type, name }: { type: number; name: string }) =>
          `${type} ${indexDataMap[name]?._top_left_TextArr?.[0].text}`,
      )
  })

// The volume at the foot of the chart has no legend.
const kinds = Object.values(T).filter(
  (kind) => kind >= T.INDEX_TREND_ADX && kind <= T.INDEX_EXTEND_ZIGZAG && kind !== T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM,
)

test('each kind can be added and taken back', async () => {
  for (const kind of kinds) {
    await add(kind)
    expect(await shown()).toEqual([expect.stringMatching(new RegExp(`^${kind} (?!undefined)`))])
    await chart.page.evaluate(() => {
      const { webchart_history_center, webChartPanelArray } = Object(window)
      webchart_history_center.cancel(webChartPanelArray[0].name)
    })
    expect(await shown()).toEqual([])
  }
})

test('indicators are selected by a touch and come back with the chart', async () => {
  await add(T.INDEX_TREND_BOLLINGER, T.INDEX_TREND_IKH, T.INDEX_EXTEND_ZIGZAG, T.INDEX_SHOCK_MACD)
  const place = await chart.page.evaluate((type) => {
    const { _drawObjArray, indexDataMap, webChartPanelArray, getXValueByIdx, getYaxisValue } = Object(window)
    const bands = _drawObjArray.find((obj: { type: number }) => obj.type === type)
    const [panel] = webChartPanelArray
    return { x: getXValueByIdx(12, panel), y: getYaxisValue(indexDataMap[bands.name].tl[12], panel) + panel.y }
  }, T.INDEX_TREND_BOLLINGER)
  await (await Hand.on(chart.page)).tap(place)
  const selected = () =>
    chart.page.evaluate(
      (selected) =>
        Object(window)
          ._drawObjArray.filter(({ status }: { status: number }) => status === selected)
          .map(({ type }: { type: number }) => type),
      webChart_DrawObjStatus.be_selected,
    )
  await expect.poll(selected).toEqual([T.INDEX_TREND_BOLLINGER])

  const before = await shown()
  // They are saved a moment after the last change.
  const savedCount = () =>
    chart.page.evaluate(
      () => JSON.parse(localStorage.localChartList)[0].drawList.filter(Object(window).isIndexType).length,
    )
  await expect.poll(savedCount).toBe(before.length)
  await chart.page.reload()
  await chart.openSymbol(gold)
  await isReady()
  await expect.poll(shown).toEqual(before)
})
