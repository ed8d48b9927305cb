/**
 * Calls for the volume at each price: volume profiles of time ranges, and volume deltas and footprints of single bars.
 */
import { anything, listOf, number, oneOf, type Reader, readFields, text } from '../fields'
import { countBars, getBars, lastTick, type MarketBar } from '../market/market'
import { type Period, type Unit, unit } from '../market/slots'
import type { MarketSymbol } from '../market/symbols'
import { barsWithin, priceRowsOf, splitVolume } from '../market/volumes'
import { Refusal } from '../refusal'
import { createPeriod } from './bars'
import { type Calls, requireSymbol, symbolForPrices } from './calls'
import { toPrice, toSeconds } from './values'

type TimeRange = readonly [number, number]

const unitCode = oneOf(...Object.values(unit))
const exType = oneOf(0, 1, 2)
const timeRanges = listOf((value) => {
  const range = listOf(number)(value)
  return range?.length === 2 && range[0] <= range[1] ? ([range[0], range[1]] as const) : undefined
})

/** Times from this value on must be in ms: in seconds, they would be in the year 5138 or later. */
const minMsTime = 1e11

/** Converts time ranges from seconds to ms. */
function rangesToMs(ranges: readonly TimeRange[]): TimeRange[] {
  if (ranges.flat().some((time) => time >= minMsTime || !Number.isInteger(time))) {
    throw new Refusal('The ranges must be in whole seconds.')
  }
  return ranges.map(([start, end]) => [start * 1000, end * 1000])
}

const positiveNumber: Reader<number> = (value) => {
  const parsed = number(value)
  return parsed && parsed > 0 ? parsed : undefined
}
const rowFields = { setType: oneOf(0, 1), setSize: positiveNumber, digits: number }
const barFields = { period: unitCode, periodNum: number, exType, symbolId: text }
const rangeFields = { startTime: number, endTime: number }

/**
 * Returns the volume profile of a time range. `setSize` is the number of rows if `setType` is 0, and the row height
 * if it is 1. If the number of rows is given, the profile usually has one row more, because its rows begin at
 * multiples of the row height.
 */
function volumeProfileOf(
  symbol: MarketSymbol,
  [start, end]: TimeRange,
  { setType, setSize }: { setType: 0 | 1; setSize: number },
  now: number,
) {
  const bars = barsWithin(symbol, start, end, now)
  if (bars.length === 0) return { price: [], volume: [] }
  const high = Math.max(...bars.map(({ bar }) => bar.high))
  const low = Math.min(...bars.map(({ bar }) => bar.low))
  const rowHeight = setType === 0 ? (high - low) / setSize || 1 : setSize
  const { firstRow, rows } = priceRowsOf(bars, rowHeight)
  return {
    price: rows.map((_, i) => Number((((firstRow + i) * rowHeight) / 10 ** symbol.digits).toFixed(10))),
    volume: rows.map(({ buys, sells }) => buys + sells),
  }
}

/**
 * Returns a time price opportunity (TPO) profile. `tpoMatrix` has a row for each price step and a column for each bar,
 * with 1 where the bar has reached the price.
 */
function timePriceOpportunities(
  symbol: MarketSymbol,
  [start, end]: TimeRange,
  period: Period,
  rowHeight: number,
  now: number,
) {
  const bars = getBars(symbol, { period, direction: 'older', time: end - 1, size: 1000, now })
    .filter(({ slot }) => slot.start >= start)
    .reverse()
  if (bars.length === 0) return { tpoMatrix: [], priceRange: [], high: 0, low: 0 }
  const { firstRow, rows } = priceRowsOf(bars, rowHeight)
  const reachesRow = ({ bar }: MarketBar, row: number) => bar.low < (row + 1) * rowHeight && bar.high >= row * rowHeight
  return {
    tpoMatrix: rows.map((_, i) => bars.map((bar) => (reachesRow(bar, firstRow + i) ? 1 : 0))),
    priceRange: [...rows, null].map((_, i) => toPrice(symbol, (firstRow + i) * rowHeight)),
    high: toPrice(symbol, Math.max(...bars.map(({ bar }) => bar.high))),
    low: toPrice(symbol, Math.min(...bars.map(({ bar }) => bar.low))),
  }
}

const perBarFields = {
  ...barFields,
  ...rangeFields,
  symbol: text,
  timeRange: timeRanges,
  timeQuantum: timeRanges,
  timeRanges: listOf(anything),
  group: listOf(anything),
}

/**
 * Maximum number of shorter bars into which a bar is split, to estimate the volumes of buyers and sellers. A bar of
 * more than 60 days is split into days.
 */
const maxPartsOfBar = 60

/** Returns the volume delta (buys minus sells) of a time range as a bar. It begins at 0. */
function deltaBarOf(symbol: MarketSymbol, [start, end]: TimeRange, now: number, maxParts = maxPartsOfBar) {
  const deltaBar = { t: toSeconds(start), te: toSeconds(end), o: 0, h: 0, l: 0, c: 0 }
  for (const { bar } of barsWithin(symbol, start, end, now, maxParts)) {
    const { buys, sells } = splitVolume(bar)
    deltaBar.c += buys - sells
    deltaBar.h = Math.max(deltaBar.h, deltaBar.c)
    deltaBar.l = Math.min(deltaBar.l, deltaBar.c)
  }
  return deltaBar
}

/** Returns the running sums of the bars' volume deltas, newest first. The sum restarts at 0 in each anchor period. */
function cumulateDeltas(
  symbol: MarketSymbol,
  deltas: readonly ReturnType<typeof deltaBarOf>[],
  anchor: Period,
  now: number,
) {
  let previousStart = 0
  let previousEnd = 0
  let sum = 0
  return [...deltas]
    .reverse()
    .map((delta) => {
      const time = delta.t * 1000
      const start = getBars(symbol, { period: anchor, direction: 'older', time, size: 1, now })[0]?.slot.start ?? time
      // Splits the time from the start of the anchor period to this bar into parts that are as long as those of this
      // bar. Otherwise, the sum would depend on which bars are requested.
      const maxParts = (maxPartsOfBar * (time - start)) / (delta.te * 1000 - time)
      // The request may lack some bars, whose deltas belong to the sum, too.
      const followsPrevious = start === previousStart && time === previousEnd
      if (!followsPrevious) sum = start < time ? deltaBarOf(symbol, [start, time], now, maxParts).c : 0
      previousStart = start
      previousEnd = delta.te * 1000
      const [o, h, l, c] = [delta.o, delta.h, delta.l, delta.c].map((value) => value + sum)
      sum = c
      return { ...delta, o, h, l, c }
    })
    .reverse()
}

function footprintOf(symbol: MarketSymbol, [start, end]: TimeRange, rowHeight: number, now: number) {
  const { firstRow, rows } = priceRowsOf(
    barsWithin(symbol, start, end, now, maxPartsOfBar),
    rowHeight * 10 ** symbol.digits,
  )
  const buyVols = rows.map(({ buys }) => buys)
  const sellVols = rows.map(({ sells }) => sells)
  const total = (volumes: readonly number[]) => volumes.reduce((sum, volume) => sum + volume, 0)
  return {
    t: toSeconds(start),
    te: toSeconds(end),
    priceRange: [...rows, null].map((_, i) => Number(((firstRow + i) * rowHeight).toFixed(10))),
    buyVols,
    sellVols,
    inV: total(buyVols),
    outV: total(sellVols),
    v: total(buyVols) + total(sellVols),
  }
}

export const profileCalls: Calls = {
  'GET /quotes/customCycle/getVolDistInfo': ({ query, clock }) => {
    const request = readFields(query, { ...rowFields, ...barFields, ...rangeFields }, { name: text, setTime: anything })
    const [[start, end]] = rangesToMs([[Math.floor(request.startTime), Math.ceil(request.endTime)]])
    const now = clock.now()
    const symbol = symbolForPrices(request.symbolId, request.exType, now)
    return volumeProfileOf(symbol, [start, request.setTime === 'true' ? now : end], request, now)
  },

  'POST /quotes/customCycle/batchGetVolDistInfo': ({ body, clock }) => {
    const request = readFields(
      body,
      { ...rowFields, ...barFields, ...rangeFields, timeRange: timeRanges },
      { name: text, group: listOf(anything) },
    )
    if (request.timeRange.length > 20) throw new Refusal('Ask for up to 20 ranges at a time.')
    const symbol = symbolForPrices(request.symbolId, request.exType, clock.now())
    return rangesToMs(request.timeRange).map((range) =>
      JSON.stringify(volumeProfileOf(symbol, range, request, clock.now())),
    )
  },

  'POST /quotes/customCycle/batchTimePriceOpportunity': ({ body, clock }) => {
    const request = readFields(body, { ...barFields, digits: number, priceStep: number, timeRange: timeRanges })
    const symbol = symbolForPrices(request.symbolId, request.exType, clock.now())
    const period = createPeriod(request.period, request.periodNum)
    const step = Math.max(1, Math.round(request.priceStep * 10 ** symbol.digits))
    return rangesToMs(request.timeRange).map((range) =>
      timePriceOpportunities(symbol, range, period, step, clock.now()),
    )
  },

  'POST /quotes/volKLine/vol': ({ body, clock }) => {
    const { symbolId: _, ...fields } = perBarFields
    const request = readFields(
      body,
      { ...fields, insidePeriod: text, anchorPeriod: text, flag: oneOf(1, 3), postType: oneOf(0, 1, 2) },
      { outsidePeriod: unitCode, outsidePeriodNum: number },
    )
    const symbol = symbolForPrices(request.symbol, request.exType, clock.now())
    const anchor: { unit: Unit; count: number } = createPeriod(
      request.outsidePeriod ?? request.period,
      request.outsidePeriodNum ?? request.periodNum,
    )
    const delta = request.timeQuantum.map((range) => deltaBarOf(symbol, range, clock.now()))
    return { delta, cvdDelta: cumulateDeltas(symbol, delta, anchor, clock.now()) }
  },

  'POST /quotes/volKLine/volFp': ({ body, clock }) => {
    const { symbolId: _, ...fields } = perBarFields
    const request = readFields(body, { ...fields, high: positiveNumber })
    const symbol = symbolForPrices(request.symbol, request.exType, clock.now())
    return request.timeQuantum.map((range) => footprintOf(symbol, range, request.high, clock.now()))
  },

  'GET /quotes/customCycle/getCountByYear': ({ query }) => {
    const { exType: _, ...fields } = barFields
    const { symbolId, period, periodNum, startTime, endTime } = readFields(query, { ...fields, ...rangeFields })
    const [[from, until]] = rangesToMs([[startTime, endTime]])
    return { count: countBars(requireSymbol(symbolId), createPeriod(period, periodNum), from, until) }
  },

  'GET /quotes/chart/getAboutIndexTime': ({ query, clock }) => {
    const symbol = requireSymbol(readFields(query, { stockId: text }).stockId)
    const now = new Date(clock.now())
    const quarterStart = Date.UTC(now.getUTCFullYear(), now.getUTCMonth() - (now.getUTCMonth() % 3))
    const isStock = symbol.type === 5
    return {
      snapshotTime: lastTick(symbol, clock.now())?.time ?? 0,
      statementIncomeTime: isStock ? quarterStart : 0,
      dividendsTime: isStock ? Date.UTC(now.getUTCFullYear()) : 0,
      distShareholdersTime: 0,
    }
  },
}
