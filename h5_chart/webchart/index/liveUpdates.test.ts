/** Every series indicator, under any course of live bars, has the newest values that a full calculation gives. */
import { afterEach, expect, test } from 'vitest'
import { indexModules } from '../objects/kinds'
import { createIndicator } from '../panels/addIndicator'
import { indexDataMap, panelPointsMap } from '../state/engine'
import type { IndexData } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { indexNewDataType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './all'

const { UPDATE, ADD } = indexNewDataType

type Settings = Readonly<Record<string, number | string>>

const kinds: readonly (readonly [number, Settings?])[] = [
  [T.INDEX_TREND_MA],
  [T.INDEX_TREND_MA, { period: 1, shift: 3 }],
  [T.INDEX_TREND_EMA],
  [T.INDEX_TREND_SMMA],
  [T.INDEX_TREND_LWMA],
  [T.INDEX_SHOCK_BEARS],
  [T.INDEX_SHOCK_BULLS],
  [T.INDEX_SHOCK_RSI],
  [T.INDEX_SHOCK_MACD],
  [T.INDEX_SHOCK_MACD, { macdEma: 1 }],
]

/** The two newest elements of each series. */
const newestOf = (data: IndexData) =>
  Object.entries(data)
    .filter(([name, series]) => Array.isArray(series) && name !== '_top_left_TextArr')
    .flatMap(([name, series]) => series.slice(0, 2).map((value: unknown) => [name, value] as const))

afterEach(clearCharts)

test.each(kinds.flatMap(([type, settings = {}]) => [3, 60].map((barCount) => ({ type, settings, barCount }))))(
  '$type with $settings, from $barCount bars on',
  ({ type, settings, barCount }) => {
    const panel = addPanel('main', makeBars(barCount))
    panel.offscreenCanvas.width = 1170
    const obj = Object.assign(createIndicator(type), { belong: 'main', draw_where: 'main', y_control: 'main' })
    for (const option of obj.strandOption.option) option.value = settings[option.name] ?? option.value
    const module = indexModules.find(type)!
    module.calc?.(obj, 0, 1170)

    const bars = panelPointsMap.main
    for (let i = 0; i < 40; i++) {
      const [newest] = bars
      const c = newest.c + 5 * Math.sin(i * i)
      const isNew = i % 3 === 2
      const bar = { ...newest, c, h: Math.max(newest.h, c), l: Math.min(newest.l, c), v: newest.v + (i % 5) }
      if (isNew) bars.unshift({ ...bar, t: newest.te, te: newest.te + 3_600_000, o: newest.c })
      else bars[0] = bar
      module.calcNewData?.(obj, isNew ? ADD : UPDATE, { point: bars[0] })

      const live = indexDataMap[obj.name]
      module.calc?.(obj, 0, 1170)
      const full = indexDataMap[obj.name]
      expect([live.begin, live.end]).toEqual([full.begin, full.end])
      const expected = newestOf(full)
      newestOf(live).forEach(([name, value], k) => {
        const [expectedName, expectedValue] = expected[k]
        expect(name).toBe(expectedName)
        if (typeof value === 'number') expect(value).toBeCloseTo(expectedValue, 8)
        else expect(value).toMatchObject({ ...expectedValue, y: expect.closeTo(expectedValue.y, 8) })
      })
      expect(newestOf(live)).toHaveLength(expected.length)
      indexDataMap[obj.name] = live
    }
  },
)
