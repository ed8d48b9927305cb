/** Pages of bars, 500 at a time: those of the usual periods, and those of a user's own. */
import { number, oneOf, read, text } from '../fields'
import { lastTick, type MarketBar, pageOf, type Tick } from '../market/market'
import { type Period, type Unit, unit } from '../market/slots'
import type { MarketSymbol } from '../market/symbols'
import { Refusal } from '../refusal'
import { type Calls, pricedSymbolOf } from './calls'
import { bothPrices, price, rate, seconds } from './values'

export const noBars = () => new Refusal('There are no bars in this period.', '1006804')

const unitCode = oneOf(...Object.values(unit))

const barRequest = {
  beginTimestamp: number,
  peiod: unitCode,
  period: unitCode,
  periodNum: number,
  size: number,
  symbolId: text,
  exType: oneOf(0, 1),
  type: oneOf(0, 1),
}

const longest: Readonly<Record<Unit, number>> = { '-2': 1, '-1': 60, 0: 1440, 1: 24, 2: 31, 3: 52, 4: 12 }

/** A period that a user may ask for. */
export function periodOf(code: Unit, count: number): Period {
  if (!Number.isInteger(count) || count < 1 || count > longest[code]) {
    throw new Refusal(`A period has no ${count} units of this kind.`)
  }
  return { unit: code, count }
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
  const { peiod, period: again, periodNum, size, type } = request
  if (peiod !== again) throw new Refusal('"peiod" and "period" name two different units.')
  if (size < 1 || size > 1001) throw new Refusal('A page has 1 to 1000 bars.')
  const symbol = pricedSymbolOf(request.symbolId, request.exType, now)
  if (symbol.state === 'unsupported') throw new Refusal('This symbol is not supported.', '1006805')
  const period = periodOf(peiod, periodNum)
  const bars = pageOf(symbol, { period, direction: type === 0 ? 'older' : 'newer', time, size, now })
  const today = lastTick(symbol, now)
  // A symbol that hasn't traded yet has an empty week all the same.
  if (bars.length === 0 || !today) throw noBars()
  return { symbol, period, bars, today }
}

/** What both kinds of pages share. */
function columnsOf(symbol: MarketSymbol, bars: readonly MarketBar[], today: Tick) {
  return {
    o: bars.map(({ bar }) => price(symbol, bar.open)),
    h: bars.map(({ bar }) => price(symbol, bar.high)),
    l: bars.map(({ bar }) => price(symbol, bar.low)),
    c: bars.map(({ bar }) => price(symbol, bar.close)),
    vt: bars.map(({ bar }) => bar.volume),
    to: bars.map(({ bar }) => bar.turnover),
    chg: bars.map(({ bar, closeBefore }) => price(symbol, bar.close - closeBefore)),
    chgRate: bars.map(({ bar, closeBefore }) => rate(bar.close - closeBefore, closeBefore)),
    precision: symbol.digits,
    vol: today.day.volume,
    turnOver: today.day.turnover,
  }
}

export function standardPage(request: BarRequest, time: number, now: number) {
  const { symbol, period, bars, today } = findBars(request, time, now)
  // Ticks lie closer together than a second.
  const inUnits = period.unit === unit.tick ? (time: number) => time : seconds
  return {
    t: bars.map(({ slot }) => inUnits(slot.start)),
    te: bars.map(({ slot }) => inUnits(slot.end)),
    ...columnsOf(symbol, bars, today),
    ask: bars.map(({ bar }) => price(symbol, bothPrices(symbol, bar.close).sell)),
    bid: bars.map(({ bar }) => price(symbol, bothPrices(symbol, bar.close).buy)),
    beginTime: inUnits(today.dayStart),
  }
}

function customPage(request: BarRequest, time: number, now: number) {
  const { symbol, period, bars: found, today } = findBars({ ...request, size: request.size + 1 }, time, now)
  const hasNext = found.length > request.size
  const bars = request.type === 0 ? found.slice(0, request.size) : found.slice(-request.size)
  return {
    // The end of a bar so far: the page itself works out where a growing one will end.
    t: bars.map(({ slot, progress }) => seconds(period.unit === unit.second ? slot.end : progress.lastUnit)),
    st: bars.map(({ slot }) => seconds(slot.start)),
    ...columnsOf(symbol, bars, today),
    aggregatedCount: bars.map(({ progress }) => progress.units),
    nextStatus: hasNext,
    nextTime: seconds(request.type === 0 ? bars[bars.length - 1].slot.start : bars[0].slot.end),
    beginTime: seconds(today.dayStart),
  }
}

export const barCalls: Calls = {
  'POST /quotes/quoteData/postOrvKline': ({ body, clock }) => {
    const request = read(body, barRequest)
    return standardPage(request, request.beginTimestamp, clock.now())
  },

  'POST /quotes/customCycle/getCustomIntervalKlineByTime': ({ body, clock }) => {
    const request = read(body, { ...barRequest, beginTime: number })
    return customPage(request, request.beginTime * 1000, clock.now())
  },
}
