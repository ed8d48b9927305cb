/** The quote service: symbols, bars of every period, snapshots. */
import { anything, listOf, number, oneOf, read, text } from '../fields'
import { dayAt, dayLength } from '../market/hours'
import { lastTick, type MarketBar, pageOf, statusOf, type Tick } from '../market/market'
import { dateStart, type Period, type Unit, unit } from '../market/slots'
import { categories, type MarketSymbol, symbolById, symbols } from '../market/symbols'
import { Refusal } from '../refusal'
import { type Call, type Calls, symbolOf, userOf } from './calls'

const noBars = () => new Refusal('There are no bars in this period.', '1006804')

const price = (symbol: MarketSymbol, points: number) => Number((points / 10 ** symbol.digits).toFixed(symbol.digits))
const rate = (change: number, before: number) => Number((change / before).toFixed(6))
const seconds = (time: number) => Math.floor(time / 1000)

/** What a buyer pays and a seller gets for a last price, in points. */
export const bothPrices = ({ spread }: MarketSymbol, last: number) => {
  const sell = last - Math.floor(spread / 2)
  return { buy: sell + spread, sell }
}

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
  readonly type: 0 | 1
}

function findBars(request: BarRequest, time: number, now: number) {
  const { peiod, period: again, periodNum, size, type } = request
  if (peiod !== again) throw new Refusal('"peiod" and "period" name two different units.')
  if (size < 1 || size > 1001) throw new Refusal('A page has 1 to 1000 bars.')
  const symbol = symbolOf(request.symbolId)
  if (symbol.state === 'unsupported') throw new Refusal('This symbol is not supported.', '1006805')
  const period = periodOf(peiod, periodNum)
  const bars = pageOf(symbol, { period, direction: type === 0 ? 'older' : 'newer', time, size, now })
  if (bars.length === 0) throw noBars()
  return { symbol, period, bars, today: lastTick(symbol, now)! }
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

/** A quote under the names that ticks and snapshots have in common. */
export function quoteOf(symbol: MarketSymbol, tick: Tick) {
  const { buy, sell } = bothPrices(symbol, tick.price)
  return {
    symbolId: symbol.id,
    prePrice: price(symbol, tick.closeBefore),
    askPrice: price(symbol, sell),
    bidPrice: price(symbol, buy),
    openPrice: price(symbol, tick.day.open),
    close: price(symbol, tick.price),
    high: price(symbol, tick.day.high),
    low: price(symbol, tick.day.low),
    _time: seconds(tick.time),
    change: price(symbol, tick.price - tick.closeBefore),
    changeRate: rate(tick.price - tick.closeBefore, tick.closeBefore),
    precision: symbol.digits,
    vol: tick.day.volume,
    turnOver: tick.day.turnover,
    tickType: 1,
    appVersion: '1.0.0',
    tickVol: tick.volume,
    tickTurnOver: tick.turnover,
  }
}

/** A symbol as lists show it and as a host hands it to the chart. */
export function stockOf(symbol: MarketSymbol, now: number, favourites: readonly string[] = []) {
  const tick = symbol.state ? undefined : lastTick(symbol, now)
  const quote = tick && quoteOf(symbol, tick)
  return {
    symbolId: symbol.id,
    symbolCode: symbol.code,
    uniqueCode: symbol.uniqueCode,
    name: symbol.name,
    stockName: symbol.name,
    symbolType: symbol.type,
    digits: symbol.digits,
    precision: symbol.digits,
    selected: favourites.includes(symbol.id),
    active: 1,
    stockStatus: 3,
    tradeStatus: statusOf(symbol, now),
    dataPlatform: 1,
    ...(tick &&
      quote && {
        close: quote.close,
        time: seconds(tick.time),
        vol: quote.vol,
        change: quote.change,
        changeRate: quote.changeRate,
      }),
  }
}

function changeRates(symbol: MarketSymbol, now: number) {
  const days = pageOf(symbol, {
    period: { unit: unit.day, count: 1 },
    direction: 'older',
    time: now,
    size: 20_000,
    now,
  })
  if (days.length === 0) throw noBars()
  const closes = days.map(({ bar }) => bar.close)
  const since = (calendarDays: number) => {
    const start = dateStart(symbol.hours, dayAt(symbol.hours, now) - calendarDays)
    const before = days.find(({ slot }) => slot.start < start)?.bar.close ?? days[days.length - 1].bar.open
    return rate(closes[0] - before, before)
  }
  let top = 0
  let maxDrawDown = 0
  for (const close of [...closes].reverse()) {
    top = Math.max(top, close)
    maxDrawDown = Math.max(maxDrawDown, 1 - close / top)
  }
  return {
    day5: since(5),
    mon1: since(30),
    mon6: since(182),
    year1: since(365),
    year5: since(1826),
    all: since(Math.ceil(now / dayLength)),
    maxDrawDown: Number(maxDrawDown.toFixed(6)),
  }
}

function symbolList(call: Call) {
  const { pageIndex, pageSize, key, categoryId } = read(
    call.query,
    { pageIndex: number, pageSize: number, categoryId: text },
    { key: text },
  )
  const favourites = call.session.user ? userOf(call).data.favourites : []
  const isWatchList = categoryId === 'optional'
  // Whoever has no favourites sees what others look at.
  const isTrending = isWatchList && favourites.length === 0
  const listed = !isWatchList
    ? symbols.filter(({ category }) => category === categoryId)
    : isTrending
      ? symbols.slice(0, 6)
      : favourites.map((id) => symbolById(id)!)
  const wanted = (key ?? '').toLowerCase()
  const found = listed.filter((symbol) =>
    `${symbol.code} ${symbol.uniqueCode} ${symbol.name}`.toLowerCase().includes(wanted),
  )
  const first = (pageIndex - 1) * pageSize
  if (pageIndex > 1 && first >= found.length) throw new Refusal('There are no more symbols.', 'BA00D01')
  return {
    pageDatas: found.slice(first, first + pageSize).map((symbol) => stockOf(symbol, call.clock.now(), favourites)),
    totalCount: found.length,
    attach: isTrending ? '1' : '',
  }
}

export const quoteCalls: Calls = {
  'POST /quotes/quoteData/postOrvKline': ({ body, clock }) => {
    const request = read(body, barRequest)
    return standardPage(request, request.beginTimestamp, clock.now())
  },

  'POST /quotes/customCycle/getCustomIntervalKlineByTime': ({ body, clock }) => {
    const request = read(body, { ...barRequest, beginTime: number })
    return customPage(request, request.beginTime * 1000, clock.now())
  },

  'POST /quotes/quoteData/getSnapshot': ({ body, clock }) =>
    read(body, { symbolIdList: listOf(text) }).symbolIdList.flatMap((id) => {
      const symbol = symbolOf(id)
      const tick = symbol.state ? undefined : lastTick(symbol, clock.now())
      if (!tick) return []
      const status = statusOf(symbol, clock.now())
      return { ...quoteOf(symbol, tick), spread: symbol.spread, time: seconds(tick.time), marketDispStatus: status }
    }),

  'GET /quotes/symbol/getPlate': () => categories,

  'GET /quotes/symbol/marketListByKey': symbolList,

  'GET /quotes/symbol/getChgRateStats': ({ query, clock }) =>
    changeRates(symbolOf(read(query, { symbolId: text }).symbolId), clock.now()),

  'GET /quotes/userOperate/getOptionalList': (call) =>
    userOf(call).data.favourites.map((id) => ({ groupId: 0, symbolId: id })),

  'POST /quotes/userOperate/modifyOptional': async (call) => {
    const { data } = userOf(call)
    const { optional, stockArr } = read(
      call.body,
      { optional: oneOf(0, 1), stockArr: listOf(anything) },
      { deleteAll: oneOf(1) },
    )
    const ids = stockArr.map((stock) => symbolOf(read(stock, { groupId: oneOf(0), symbolId: text }).symbolId).id)
    data.favourites = data.favourites.filter((id) => !ids.includes(id))
    if (optional === 0) data.favourites.push(...ids)
    await call.store.save()
  },
}
