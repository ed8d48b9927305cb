/** The volume at each price: for profiles over stretches of time, and bar by bar for volume deltas and footprints. */
import { anything, listOf, number, oneOf, type Reader, read, text } from '../fields'
import { countBars, lastTick, type MarketBar, pageOf } from '../market/market'
import { type Period, type Unit, unit } from '../market/slots'
import type { MarketSymbol } from '../market/symbols'
import { barsWithin, rowsOf, sidesOf } from '../market/volumes'
import { Refusal } from '../refusal'
import { periodOf } from './bars'
import { type Calls, pricedSymbolOf, symbolOf } from './calls'
import { price, seconds } from './values'

type Pair = readonly [number, number]

const unitCode = oneOf(...Object.values(unit))
const exType = oneOf(0, 1, 2)
const pairs = listOf((value) => {
  const pair = listOf(number)(value)
  return pair?.length === 2 && pair[0] <= pair[1] ? ([pair[0], pair[1]] as const) : undefined
})

/** A time as large as this was meant in ms. */
const firstMillisecond = 1e11

/** Ranges in seconds, as ms. */
function fromSeconds(ranges: readonly Pair[]): Pair[] {
  if (ranges.flat().some((time) => time >= firstMillisecond || !Number.isInteger(time))) {
    throw new Refusal('The ranges have to come in whole seconds.')
  }
  return ranges.map(([start, end]) => [start * 1000, end * 1000])
}

const size: Reader<number> = (value) => {
  const given = number(value)
  return given && given > 0 ? given : undefined
}
const layout = { setType: oneOf(0, 1), setSize: size, digits: number }
const market = { period: unitCode, periodNum: number, exType, symbolId: text }
const rangeFields = { startTime: number, endTime: number }

/** Asked for a count of rows, it gives one more: the row that begins at the highest price. */
function profileOf(
  symbol: MarketSymbol,
  [start, end]: Pair,
  { setType, setSize }: { setType: 0 | 1; setSize: number },
  now: number,
) {
  const bars = barsWithin(symbol, start, end, now)
  if (bars.length === 0) return { price: [], volume: [] }
  const high = Math.max(...bars.map(({ bar }) => bar.high))
  const low = Math.min(...bars.map(({ bar }) => bar.low))
  const height = setType === 0 ? (high - low) / setSize || 1 : setSize
  const { first, rows } = rowsOf(bars, height)
  return {
    price: rows.map((_, i) => Number((((first + i) * height) / 10 ** symbol.digits).toFixed(10))),
    volume: rows.map(({ buys, sells }) => buys + sells),
  }
}

/** A column for each bar of the period, a row for each step of the price: 1 where the bar was. */
function timesAtPrices(symbol: MarketSymbol, [start, end]: Pair, period: Period, step: number, now: number) {
  const bars = pageOf(symbol, { period, direction: 'older', time: end - 1, size: 1000, now })
    .filter(({ slot }) => slot.start >= start)
    .reverse()
  if (bars.length === 0) return { tpoMatrix: [], priceRange: [], high: 0, low: 0 }
  const { first, rows } = rowsOf(bars, step)
  const isAt = ({ bar }: MarketBar, row: number) => bar.low < (row + 1) * step && bar.high >= row * step
  return {
    tpoMatrix: rows.map((_, i) => bars.map((bar) => (isAt(bar, first + i) ? 1 : 0))),
    priceRange: [...rows, null].map((_, i) => price(symbol, (first + i) * step)),
    high: price(symbol, Math.max(...bars.map(({ bar }) => bar.high))),
    low: price(symbol, Math.min(...bars.map(({ bar }) => bar.low))),
  }
}

const perBar = {
  ...market,
  ...rangeFields,
  symbol: text,
  timeRange: pairs,
  timeQuantum: pairs,
  timeRanges: listOf(anything),
  group: listOf(anything),
}

/** A bar is cut up finely enough to see who pushed. */
const partsOfBar = 60

/** How buys less sells went on within a bar, from 0. */
function deltaOf(symbol: MarketSymbol, [start, end]: Pair, now: number, parts = partsOfBar) {
  const delta = { t: seconds(start), te: seconds(end), o: 0, h: 0, l: 0, c: 0 }
  for (const { bar } of barsWithin(symbol, start, end, now, parts)) {
    const { buys, sells } = sidesOf(bar)
    delta.c += buys - sells
    delta.h = Math.max(delta.h, delta.c)
    delta.l = Math.min(delta.l, delta.c)
  }
  return delta
}

/** The deltas put together, from the start of each anchor period on. Newest first, like the bars. */
function cumulated(symbol: MarketSymbol, deltas: readonly ReturnType<typeof deltaOf>[], anchor: Period, now: number) {
  let begin = 0
  let sum = 0
  return [...deltas]
    .reverse()
    .map((delta) => {
      const time = delta.t * 1000
      const start = pageOf(symbol, { period: anchor, direction: 'older', time, size: 1, now })[0]?.slot.start ?? time
      // The bars before are cut up as finely as this one: asked for alone, it has the same sum as among others.
      const parts = (partsOfBar * (time - start)) / (delta.te * 1000 - time)
      if (start !== begin) sum = start < time ? deltaOf(symbol, [start, time], now, parts).c : 0
      begin = start
      const [o, h, l, c] = [delta.o, delta.h, delta.l, delta.c].map((value) => value + sum)
      sum = c
      return { ...delta, o, h, l, c }
    })
    .reverse()
}

function footprintOf(symbol: MarketSymbol, [start, end]: Pair, height: number, now: number) {
  const { first, rows } = rowsOf(barsWithin(symbol, start, end, now, partsOfBar), height * 10 ** symbol.digits)
  const buyVols = rows.map(({ buys }) => buys)
  const sellVols = rows.map(({ sells }) => sells)
  const total = (volumes: readonly number[]) => volumes.reduce((sum, volume) => sum + volume, 0)
  return {
    t: seconds(start),
    te: seconds(end),
    priceRange: [...rows, null].map((_, i) => Number(((first + i) * height).toFixed(10))),
    buyVols,
    sellVols,
    inV: total(buyVols),
    outV: total(sellVols),
    v: total(buyVols) + total(sellVols),
  }
}

export const profileCalls: Calls = {
  'GET /quotes/customCycle/getVolDistInfo': ({ query, clock }) => {
    const request = read(query, { ...layout, ...market, ...rangeFields }, { name: text, setTime: anything })
    const [[start, end]] = fromSeconds([[Math.floor(request.startTime), Math.ceil(request.endTime)]])
    const now = clock.now()
    const symbol = pricedSymbolOf(request.symbolId, request.exType, now)
    return profileOf(symbol, [start, request.setTime === 'true' ? now : end], request, now)
  },

  'POST /quotes/customCycle/batchGetVolDistInfo': ({ body, clock }) => {
    const request = read(
      body,
      { ...layout, ...market, ...rangeFields, timeRange: pairs },
      { name: text, group: listOf(anything) },
    )
    if (request.timeRange.length > 20) throw new Refusal('Ask for up to 20 ranges at a time.')
    const symbol = pricedSymbolOf(request.symbolId, request.exType, clock.now())
    return fromSeconds(request.timeRange).map((range) => JSON.stringify(profileOf(symbol, range, request, clock.now())))
  },

  'POST /quotes/customCycle/batchTimePriceOpportunity': ({ body, clock }) => {
    const request = read(body, { ...market, digits: number, priceStep: number, timeRange: pairs })
    const symbol = pricedSymbolOf(request.symbolId, request.exType, clock.now())
    const period = periodOf(request.period, request.periodNum)
    const step = Math.max(1, Math.round(request.priceStep * 10 ** symbol.digits))
    return fromSeconds(request.timeRange).map((range) => timesAtPrices(symbol, range, period, step, clock.now()))
  },

  'POST /quotes/volKLine/vol': ({ body, clock }) => {
    const { symbolId: _, ...fields } = perBar
    const request = read(
      body,
      { ...fields, insidePeriod: text, anchorPeriod: text, flag: oneOf(1, 3), postType: oneOf(0, 1, 2) },
      { outsidePeriod: unitCode, outsidePeriodNum: number },
    )
    const symbol = pricedSymbolOf(request.symbol, request.exType, clock.now())
    const anchor: { unit: Unit; count: number } = periodOf(
      request.outsidePeriod ?? request.period,
      request.outsidePeriodNum ?? request.periodNum,
    )
    const delta = request.timeQuantum.map((range) => deltaOf(symbol, range, clock.now()))
    return { delta, cvdDelta: cumulated(symbol, delta, anchor, clock.now()) }
  },

  'POST /quotes/volKLine/volFp': ({ body, clock }) => {
    const { symbolId: _, ...fields } = perBar
    const request = read(body, { ...fields, high: size })
    const symbol = pricedSymbolOf(request.symbol, request.exType, clock.now())
    return request.timeQuantum.map((range) => footprintOf(symbol, range, request.high, clock.now()))
  },

  'GET /quotes/customCycle/getCountByYear': ({ query }) => {
    const { exType: _, ...fields } = market
    const { symbolId, period, periodNum, startTime, endTime } = read(query, { ...fields, ...rangeFields })
    const [[from, until]] = fromSeconds([[startTime, endTime]])
    return { count: countBars(symbolOf(symbolId), periodOf(period, periodNum), from, until) }
  },

  'GET /quotes/chart/getAboutIndexTime': ({ query, clock }) => {
    const symbol = symbolOf(read(query, { stockId: text }).stockId)
    const now = new Date(clock.now())
    const quarter = Date.UTC(now.getUTCFullYear(), now.getUTCMonth() - (now.getUTCMonth() % 3))
    const isStock = symbol.type === 5
    return {
      snapshotTime: lastTick(symbol, clock.now())?.time ?? 0,
      statementIncomeTime: isStock ? quarter : 0,
      dividendsTime: isStock ? Date.UTC(now.getUTCFullYear()) : 0,
      distShareholdersTime: 0,
    }
  },
}
