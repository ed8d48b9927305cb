/** Tests that indicators have the same newest values after live updates as after a full calculation. */
import { afterEach, expect, test } from 'vitest'
import { indexModules } from '../objects/kinds'
import { createIndicator } from '../panels/addIndicator'
import { indexDataMap, panelPointsMap } from '../state/engine'
import type { IndexData } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { indexNewDataType, specialTimezone } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './all'
import type { IndexBar } from './shared/series'

const { UPDATE, ADD } = indexNewDataType

type Settings = Readonly<Record<string, number | string>>

const averageMethods = [1, 2, 3, 4].map((calMode) => ({ calMode }))

/** Settings to test in addition to the default ones. */
const moreSettings: Readonly<Record<number, readonly Settings[]>> = {
  [T.INDEX_TREND_MA]: [{ period: 1, shift: 3 }],
  [T.INDEX_TREND_ENVELOPES]: averageMethods,
  [T.INDEX_TREND_STDDEV]: averageMethods,
  [T.INDEX_TREND_TWAP]: [{ period: 3 }],
  [T.INDEX_PROFILES_VWAP]: [{ periodMode: 6 }],
  [T.INDEX_TREND_ADX]: [{ period: 150 }],
  [T.INDEX_TREND_ADX_WILDER]: [{ period: 1 }],
  [T.INDEX_EXTEND_HMA]: averageMethods,
  [T.INDEX_EXTEND_ZIGZAG]: [{ depth: 3, deviation: 0, backstep: 2 }],
  [T.INDEX_SHOCK_ATR]: [{ period: 0 }],
  [T.INDEX_SHOCK_CHO]: averageMethods,
  [T.INDEX_SHOCK_FORCE]: averageMethods,
  [T.INDEX_SHOCK_MACD]: [{ macdEma: 1 }],
  [T.INDEX_SHOCK_STOCH]: [...averageMethods, { dPeriod: 1 }, { priceField: 2, slowing: 1 }],
  [T.INDEX_WILLIAMS_ALLIGATOR]: averageMethods,
}

/**
 * Whether the live updates of an indicator can be compared with a full calculation. That isn't possible for patterns,
 * for indicators that wait for the services, and for one whose colour treats an unchanged newest bar as rising.
 */
const isComparable = (type: number) =>
  !(type >= T.INDEX_CHART_FLAG_RISING && type <= T.INDEX_CANDLE_GAP) &&
  ![T.INDEX_PROFILES_TPO, T.KLINE_EVENT, T.INDEX_WILLIAMS_BW_MFI].some((excluded) => excluded === type)

const types = indexModules.types().filter((type) => indexModules.find(type)?.calcNewData && isComparable(type))
// With too few bars, these indicators have no results until the next full calculation.
const withoutResults: readonly number[] = [T.INDEX_TREND_VIDYA, T.INDEX_WILLIAMS_FRACTALS]
// These averages start again every day. The live bars include midnight, and 22:00 UTC, when the server's day begins.
const dailyAverages: readonly number[] = [T.INDEX_TREND_TWAP, T.INDEX_PROFILES_VWAP]
const zonesOf = (type: number) => (dailyAverages.includes(type) ? ['UTC', specialTimezone] : ['UTC'])
const cases = types.flatMap((type) =>
  [{}, ...(moreSettings[type] ?? [])].flatMap((settings) =>
    (withoutResults.includes(type) ? [20, 90] : [3, 20, 90]).flatMap((barCount) =>
      zonesOf(type).map((zone) => ({ type, settings, barCount, zone })),
    ),
  ),
)

const near = (value: number) => (Number.isFinite(value) ? expect.closeTo(value, 7) : value)

/** Returns the newest elements of each series. */
const newestOf = (data: IndexData) =>
  Object.entries(data)
    .filter(([name, series]) => Array.isArray(series) && name !== '_top_left_TextArr')
    .flatMap(([name, series]) => series.slice(0, 4).map((value: unknown) => [name, value] as const))

afterEach(clearCharts)

test.each(cases)(
  'live updates have the same results as a full calculation: type $type with $settings, $barCount bars, time zone $zone',
  ({ type, settings, barCount, zone }) => {
    const panel = addPanel('main', makeBars(barCount))
    Object.assign(panel.trading_session, { timezone: zone, utc: 2 })
    // With 20 bars, the oldest one is the market's first bar. A daily average begins at this bar if it is loaded, and
    // otherwise at the next midnight.
    panelPointsMap.main[barCount - 1].isFirst = barCount === 20
    panel.offscreenCanvas.width = 1170
    const obj = Object.assign(createIndicator(type), { belong: 'main', draw_where: 'main', y_control: 'main' })
    const { option: options } = obj.strandOption
    if (Array.isArray(options)) for (const option of options) option.value = settings[option.name] ?? option.value
    else Object.assign(obj.strandOption, settings)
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
      const expected = newestOf(full).map(([name, value]) => [
        name,
        typeof value === 'number' ? near(value) : { ...(value as IndexBar), y: near((value as IndexBar).y) },
      ])
      expect(newestOf(live)).toEqual(expected)
      indexDataMap[obj.name] = live
    }
  },
)
