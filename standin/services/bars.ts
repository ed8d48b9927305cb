/** Calls that return a batch of bars, for standard periods and for periods that a user has added. */
import { number, oneOf, readFields, text } from '../fields'
import { getBars, lastTick, type MarketBar, type Tick } from '../market/market'
import { type Period, type Unit, unit } from '../market/slots'
import type { MarketSymbol } from '../market/symbols'
import { Refusal } from '../refusal'
import { type Calls, symbolForPrices } from './calls'
import { toPrice, toRate, toSeconds, tradePrices } from './values'

export const noBarsError = () => new Refusal('There are no bars in this period.', '1006804')

const unitCode = oneOf(...Object.values(unit))

const barRequestFields = {
  beginTimestamp: number,
  peiod: unitCode,
  period: unitCode,
  periodNum: number,
  size: number,
  symbolId: text,
  exType: oneOf(0, 1),
  type: oneOf(0, 1),
}

/** The maximum number of units in a period. */
const maxUnits: Readonly<Record<Unit, number>> = { '-2': 1, '-1': 60, 0: 1440, 1: 24, 2: 31, 3: 52, 4: 12 }

/** Returns a period of `count` units. Refuses a count that users can't choose. */
export function createPeriod(periodUnit: Unit, count: number): Period {
  if (!Number.isInteger(count) || count < 1 || count > maxUnits[periodUnit]) {
    throw new Refusal(`A period can’t have ${count} of these units.`)
  }
  return { unit: periodUnit, count }
}

interface BarRequest {
  readonly peiod: Unit
  readonly period: Unit
  readonly periodNum: number
  readonly size: number
  readonly symbolId: string
  readonly exType?: 0 | 1
  readonly type: 0 | 1
}

function findBars(request: BarRequest, time: number, now: number) {
  const { peiod, period: repeatedUnit, periodNum, size, type } = request
  if (peiod !== repeatedUnit) throw new Refusal('"peiod" and "period" must be equal.')
  if (size < 1 || size > 1001) throw new Refusal('The size must be from 1 to 1000.')
  const symbol = symbolForPrices(request.symbolId, request.exType, now)
  if (symbol.state === 'unsupported') throw new Refusal('This symbol is not supported.', '1006805')
  const period = createPeriod(peiod, periodNum)
  const bars = getBars(symbol, { period, direction: type === 0 ? 'older' : 'newer', time, size, now })
  const newestTick = lastTick(symbol, now)
  // A symbol that was never traded has no tick, but may have an empty bar for the current week.
  if (bars.length === 0 || !newestTick) throw noBarsError()
  return { symbol, period, bars, newestTick }
}

/** Returns the columns that the responses for standard and custom periods have in common. */
function sharedColumns(symbol: MarketSymbol, bars: readonly MarketBar[], newestTick: Tick) {
  return {
    o: bars.map(({ bar }) => toPrice(symbol, bar.open)),
    h: bars.map(({ bar }) => toPrice(symbol, bar.high)),
    l: bars.map(({ bar }) => toPrice(symbol, bar.low)),
    c: bars.map(({ bar }) => toPrice(symbol, bar.close)),
    vt: bars.map(({ bar }) => bar.volume),
    to: bars.map(({ bar }) => bar.turnover),
    chg: bars.map(({ bar, previousClose }) => toPrice(symbol, bar.close - previousClose)),
    chgRate: bars.map(({ bar, previousClose }) => toRate(bar.close - previousClose, previousClose)),
    precision: symbol.digits,
    vol: newestTick.dayBar.volume,
    turnOver: newestTick.dayBar.turnover,
  }
}

export function standardBars(request: BarRequest, time: number, now: number) {
  const { symbol, period, bars, newestTick } = findBars(request, time, now)
  // Times of ticks stay in ms, because there are several ticks per second.
  const convertTime = period.unit === unit.tick ? (time: number) => time : toSeconds
  return {
    t: bars.map(({ slot }) => convertTime(slot.start)),
    te: bars.map(({ slot }) => convertTime(slot.end)),
    ...sharedColumns(symbol, bars, newestTick),
    ask: bars.map(({ bar }) => toPrice(symbol, tradePrices(symbol, bar.close).sell)),
    bid: bars.map(({ bar }) => toPrice(symbol, tradePrices(symbol, bar.close).buy)),
    beginTime: convertTime(newestTick.dayStart),
  }
}

function customBars(request: BarRequest, time: number, now: number) {
  const { symbol, period, bars: foundBars, newestTick } = findBars({ ...request, size: request.size + 1 }, time, now)
  const hasMore = foundBars.length > request.size
  const bars = request.type === 0 ? foundBars.slice(0, request.size) : foundBars.slice(-request.size)
  return {
    // For an unfinished bar of minutes or longer units, `t` is the time that the bar has reached so far. The page
    // itself computes when the bar will end.
    t: bars.map(({ slot, progress }) => toSeconds(period.unit === unit.second ? slot.end : progress.lastUnitTime)),
    st: bars.map(({ slot }) => toSeconds(slot.start)),
    ...sharedColumns(symbol, bars, newestTick),
    aggregatedCount: bars.map(({ progress }) => progress.unitCount),
    nextStatus: hasMore,
    nextTime: toSeconds(request.type === 0 ? bars[bars.length - 1].slot.start : bars[0].slot.end),
    beginTime: toSeconds(newestTick.dayStart),
  }
}

export const barCalls: Calls = {
  'POST /quotes/quoteData/postOrvKline': ({ body, clock }) => {
    const request = readFields(body, barRequestFields)
    return standardBars(request, request.beginTimestamp, clock.now())
  },

  'POST /quotes/customCycle/getCustomIntervalKlineByTime': ({ body, clock }) => {
    const request = readFields(body, { ...barRequestFields, beginTime: number })
    return customBars(request, request.beginTime * 1000, clock.now())
  },
}
