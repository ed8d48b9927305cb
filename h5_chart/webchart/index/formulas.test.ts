/**
 * Compares the results of indicators with those of an independent library, or with values that were computed by hand.
 */
import * as textbook from 'technicalindicators'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { indexModules } from '../objects/kinds'
import { createIndicator } from '../panels/addIndicator'
import { indexDataMap, panelPointsMap, webChartPanelArray } from '../state/engine'
import type { KLinePoint } from '../state/records'
import { addPanel, clearCharts, volatileBars } from '../testing/fixtures'
import { indexNewDataType } from '../vocabulary/enumerations'
import { webChart_IndexOptions } from '../vocabulary/indexOptions'
import { applyToEnum } from '../vocabulary/priceSource'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './all'

const bars = volatileBars(600)
/**
 * The chart keeps its bars newest first, while the library expects them oldest first. The copy
 * leaves `bars` in its order, as `reverse` works in place.
 */
const oldestFirst = [...bars].reverse()
const column = (key: 'h' | 'l' | 'c' | 'v') => oldestFirst.map((bar) => bar[key])
const [high, low, close, volume] = (['h', 'l', 'c', 'v'] as const).map(column)

beforeAll(() => {
  addPanel('main', bars, { period: 'H1' }).offscreenCanvas.width = 1170
})
afterAll(clearCharts)

/** Computes an indicator and returns its series, newest first. */
function seriesOf(type: number, settings: Readonly<Record<string, number>> = {}, data: KLinePoint[] = bars) {
  panelPointsMap.main = data
  const obj = Object.assign(createIndicator(type), { belong: 'main' })
  const { option: options } = obj.strandOption
  // Settings are either a list of named rows or plain properties. `??` keeps the default for a
  // setting that isn't given, but lets 0 and NaN through.
  if (Array.isArray(options)) for (const option of options) option.value = settings[option.name] ?? option.value
  else Object.assign(obj.strandOption, settings)
  indexModules.find(type)?.calc?.(obj, 0, 1170)
  return indexDataMap[obj.name]
}

const ema = (values: number[], period: number) => textbook.EMA.calculate({ period, values })

/** The series to compare, the library's values (oldest first), and how many of the newest values must agree. */
const cases: readonly [
  name: string,
  type: number,
  series: string,
  expected: () => (number | undefined)[],
  count?: number,
][] = [
  ['MA', T.INDEX_TREND_MA, 'array', () => textbook.SMA.calculate({ period: 10, values: close })],
  ['SMMA', T.INDEX_TREND_SMMA, 'array', () => textbook.WEMA.calculate({ period: 10, values: close })],
  ['LWMA', T.INDEX_TREND_LWMA, 'array', () => textbook.WMA.calculate({ period: 10, values: close })],
  ['EMA, after its start', T.INDEX_TREND_EMA, 'array', () => ema(close, 10), 400],
  [
    'Bollinger',
    T.INDEX_TREND_BOLLINGER,
    'tl',
    () => textbook.BollingerBands.calculate({ period: 20, values: close, stdDev: 2 }).map(({ upper }) => upper),
  ],
  ['StdDev', T.INDEX_TREND_STDDEV, 'array', () => textbook.SD.calculate({ period: 20, values: close })],
  ['RSI', T.INDEX_SHOCK_RSI, 'rsiList', () => textbook.RSI.calculate({ period: 14, values: close }), 500],
  ['CCI', T.INDEX_SHOCK_CCI, 'array', () => textbook.CCI.calculate({ period: 14, high, low, close })],
  [
    'MACD',
    T.INDEX_SHOCK_MACD,
    'difs',
    () =>
      textbook.MACD.calculate({
        values: close,
        fastPeriod: 12,
        slowPeriod: 26,
        signalPeriod: 9,
        SimpleMAOscillator: false,
        SimpleMASignal: false,
      }).map(({ MACD }) => MACD),
    200,
  ],
  ['MFI', T.INDEX_TURNOVER_MFI, 'array', () => textbook.MFI.calculate({ period: 14, high, low, close, volume })],
  ['A/D', T.INDEX_TURNOVER_AD, 'array', () => textbook.ADL.calculate({ high, low, close, volume })],
  ['%R', T.INDEX_SHOCK_WPR, 'array', () => textbook.WilliamsR.calculate({ period: 14, high, low, close })],
  [
    'AO',
    T.INDEX_WILLIAMS_AO,
    'array',
    () => textbook.AwesomeOscillator.calculate({ high, low, fastPeriod: 5, slowPeriod: 34 }),
  ],
  [
    'Ichimoku',
    T.INDEX_TREND_IKH,
    'spanAArr',
    () =>
      textbook.IchimokuCloud.calculate({
        high,
        low,
        conversionPeriod: 9,
        basePeriod: 26,
        spanPeriod: 52,
        displacement: 26,
      }).map(({ spanA }) => spanA),
  ],
  [
    'TRIX as a fraction',
    T.INDEX_SHOCK_TRIX,
    'trixList',
    () => textbook.TRIX.calculate({ period: 14, values: close }).map((value) => value / 100),
    200,
  ],
  [
    'ADX Wilder, after its start',
    T.INDEX_TREND_ADX_WILDER,
    'adx',
    () => textbook.ADX.calculate({ period: 14, high, low, close }).map(({ adx }) => adx),
    150,
  ],
]

test.each(cases)(
  'the newest values of an indicator equal those of the package “technicalindicators”: %s',
  (_name, type, series, expected, count = 500) => {
    const actual = seriesOf(type)
      [series].slice(0, count)
      .map((value: number | { y: number }) => (typeof value === 'number' ? value : value.y))
    // The library leaves out the bars before its first full window, so both lists are aligned at
    // their newest end. `expected()` builds a new array, which may be reversed in place.
    const libraryValues = expected().reverse().slice(0, count)
    // An empty series would pass the loop below without a single comparison.
    expect(actual.length).toBeGreaterThan(100)
    actual.forEach((value: number, k: number) => {
      // The library rounds some of its results: to two decimals, or to whole numbers.
      const expectedValue = libraryValues[k] ?? Number.NaN
      // A whole number may be off by 0.51 and a value with at most two decimals by 0.0051: for
      // 57.38, a result of 57.384 passes and 57.39 fails. A missing library value is NaN, which
      // fails the comparison, so a series that reaches further back than the library's fails too.
      const rounding = Number.isInteger(expectedValue)
        ? 0.51
        : expectedValue === Number(expectedValue.toFixed(2))
          ? 0.0051
          : 1e-6
      expect(Math.abs(value - expectedValue)).toBeLessThan(rounding)
    })
  },
)

/**
 * Picks the indicators whose settings contain `applyTo` as a key or a text at any depth, so a new
 * one is tested without an entry here. The quotes keep longer names that merely contain the word
 * from matching.
 */
const withPriceSetting = Object.entries(webChart_IndexOptions).flatMap(([type, settings]) =>
  JSON.stringify(settings).includes('"applyTo"') ? [[settings.name, Number(type)] as const] : [],
)
test.each(withPriceSetting)(
  'the indicator %s (%i) is computed from the prices that are selected under “Apply to”',
  (_name, type) => {
    // The text of the legend is left out, and all the other results must agree.
    const { _top_left_TextArr: _, ...ofLows } = seriesOf(type, { applyTo: applyToEnum.low })
    // With each close replaced by the low, an average of closes must equal the average of lows
    // over the real bars.
    const closedLow = bars.map((bar) => ({ ...bar, c: bar.l }))
    expect(seriesOf(type, { applyTo: applyToEnum.close }, closedLow)).toMatchObject(ofLows)
  },
)

/** Closes of 13 (the newest), 14, 11, 12 and 10. The high and the low of each bar are 1 away from its close. */
const fiveBars = [13, 14, 11, 12, 10].map((c, k) => ({ ...bars[k], o: c, h: c + 1, l: c - 1, c, v: 100 }))

/** Values computed by hand, newest first. */
test.each<[name: string, type: number, settings: Readonly<Record<string, number>>, series: string, expected: number[]]>(
  [
    ['ATR, with a plain mean', T.INDEX_SHOCK_ATR, { period: 2 }, 'ExtATRBuffer', [3, 3, 2.5, 0, 0]],
    ['Force Index, with an average', T.INDEX_SHOCK_FORCE, { period: 2, calMode: 1 }, 'array', [100, 100, 50]],
    ['SAR, with an upward turn', T.INDEX_TREND_SAR, { step: 0.02, maximum: 0.2 }, 'array', [9.12, 9, 13, 13, 11]],
    ['ADX, +DI', T.INDEX_TREND_ADX, { period: 1 }, 'pdi', [0, 75, 0, 200 / 3]],
    ['ADX, -DI', T.INDEX_TREND_ADX, { period: 1 }, 'ndi', [50, 0, 50, 0]],
    ['AMA', T.INDEX_TREND_AMA, { period: 2, fastEma: 2, slowEma: 30 }, 'array', [13.8663, 14]],
    ['FRAMA', T.INDEX_TREND_FRAMA, { period: 2 }, 'array', [13.7018, 14]],
    ['VIDYA', T.INDEX_TREND_VIDYA, { periodCmo: 2, periodEma: 3 }, 'array', [12.0625, 11.75, 11, 12, 10]],
  ],
)('the values of an indicator equal those computed by hand: %s', (_name, type, settings, series, expected) => {
  // For ATR, the true ranges are 2, 4, 2 and 3, and the means of two neighbours are 3, 3 and 2.5.
  // For the Force Index, the changes of the close times 100 are -100, 300, -100 and 200, with the
  // means 100, 100 and 50. A difference below 0.0005 is accepted.
  const near = expected.map((value) => expect.closeTo(value, 3))
  expect(seriesOf(type, settings, fiveBars)[series]).toEqual(near)
})

test('after a gap, FRAMA is at the price, and not beyond it', () => {
  // Only the two newest bars are raised by 50, to closes of 63 and 64. The line starts at 64 and
  // has to cover the whole step to 63; a larger step would end below 63.
  const barsWithGap = fiveBars.map((bar, k) => (k < 2 ? { ...bar, h: bar.h + 50, l: bar.l + 50, c: bar.c + 50 } : bar))
  expect(seriesOf(T.INDEX_TREND_FRAMA, { period: 2 }, barsWithGap).array).toEqual([63, 64])
})

test.each([
  ['CCI', T.INDEX_SHOCK_CCI],
  ['DeMarker', T.INDEX_SHOCK_DEM],
])("the indicator %s is 0 while the price doesn't change", (_name, type) => {
  // Divides by 100 and keeps five decimals: 123.456 becomes 1.23456. Most such prices, and 1.1
  // itself, have no exact binary form, so sums over the pause can leave tiny remainders that must
  // not show up as a result.
  const smallPrice = (price: number) => Math.round(1000 * price) / 100_000
  const barsWithPause = bars.map((bar, k) => {
    const [h, l, c] = k >= 100 && k < 130 ? [1.1, 1.1, 1.1] : [bar.h, bar.l, bar.c].map(smallPrice)
    return { ...bar, h, l, c }
  })
  // Bar 115 is the last one whose window of 14 bars, and the bar before that window, all lie in
  // the pause, which ends at 129. `Math.abs` turns -0 into 0, as `toEqual` tells them apart.
  expect(seriesOf(type, {}, barsWithPause).array.slice(100, 116).map(Math.abs)).toEqual(
    Array.from({ length: 16 }, () => 0),
  )
})

test.each([
  { volume: 0, points: 0 },
  { volume: 1, points: 42 },
])('with a volume of $volume, the line of the On Balance Volume has $points points', ({ volume: v, points }) => {
  // Only bar 20 can have a volume. With 0 there, no bar adds to the total, and not a single point
  // is painted.
  const quietBars = bars.map((bar, k) => ({ ...bar, v: k === 20 ? v : 0 }))
  panelPointsMap.main = quietBars
  const obj = Object.assign(createIndicator(T.INDEX_TURNOVER_OBV), { belong: 'main', y_control: 'main' })
  const obv = indexModules.find(T.INDEX_TURNOVER_OBV)
  obv?.calc?.(obj, 0, 1170)
  const panel = Object.assign(webChartPanelArray[0], { _yCurBottomPixel: 0, _yCurBottomValue: 0, vItemFixed: 1 })
  const ctx = document.createElement('canvas').getContext('2d')!
  const lineTo = vi.spyOn(ctx, 'lineTo')
  obv?.draw?.(ctx, panel, obj, 0, 40)
  expect(lineTo).toHaveBeenCalledTimes(points)
})

test('decimals of a period are ignored, and a period that is still being typed counts as 0', () => {
  const values = (type: number, period: number) => Object.values(seriesOf(type, { period })).slice(0, 2)
  for (const type of [T.INDEX_TREND_MA, T.INDEX_TREND_AMA, T.INDEX_SHOCK_RVI, T.INDEX_SHOCK_WPR]) {
    expect(values(type, 2.5)).toEqual(values(type, 2))
    // NaN is not nullish, so `seriesOf` passes it on to the indicator instead of the default
    // period.
    expect(values(type, Number.NaN)).toEqual(values(type, 0))
  }
})

test('a Stochastic Oscillator whose saved settings lack the %D period still has its main line', () => {
  // The expected line comes from the complete settings, and this call also puts `bars` in place
  // for the computations below.
  const { stochList } = seriesOf(T.INDEX_SHOCK_STOCH)
  const obj = Object.assign(createIndicator(T.INDEX_SHOCK_STOCH), { belong: 'main' })
  const { strandOption } = obj
  strandOption.option = strandOption.option.filter(({ name }: { name: string }) => name !== 'dPeriod')
  const stochastic = indexModules.find(T.INDEX_SHOCK_STOCH)
  stochastic?.calc?.(obj, 0, 1170)
  // The update repeats the bar that is already the newest, so it has to leave the main line
  // unchanged.
  stochastic?.calcNewData?.(obj, indexNewDataType.UPDATE, { point: bars[0] })
  expect(indexDataMap[obj.name].stochList).toEqual(stochList)
})
