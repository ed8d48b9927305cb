/** The quote service: symbols with their last price, snapshots, and a user's favourites. */
import { anything, listOf, number, oneOf, read, text } from '../fields'
import { dayAt, dayLength, hoursEast } from '../market/hours'
import { lastTick, pageOf, statusOf, type Tick } from '../market/market'
import { dateStart, unit } from '../market/slots'
import { categories, type MarketSymbol, symbolById, symbols } from '../market/symbols'
import { Refusal } from '../refusal'
import { noBars } from './bars'
import { type Call, type Calls, symbolOf, userOf } from './calls'
import { bothPrices, price, rate, seconds } from './values'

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
    utc: hoursEast(symbol.hours.zone, tick.time),
    precision: symbol.digits,
    vol: tick.day.volume,
    turnOver: tick.day.turnover,
    tickType: 1,
    appVersion: '1.0.0',
    tickVol: tick.volume,
    tickTurnOver: tick.turnover,
  }
}

/** The 21 values of a tick, in the order of the wire. */
export function tickFields(symbol: MarketSymbol, tick: Tick) {
  const quote = quoteOf(symbol, tick)
  return [
    quote.symbolId,
    quote.prePrice,
    quote.askPrice,
    quote.bidPrice,
    quote.openPrice,
    quote.close,
    quote.high,
    quote.low,
    symbol.spread,
    quote._time,
    quote.change,
    quote.changeRate,
    quote.utc,
    quote.precision,
    quote.vol,
    quote.turnOver,
    quote.tickType,
    quote.appVersion,
    quote.tickVol,
    quote.tickTurnOver,
    tick.time,
  ] as const
}

/** The highest and the lowest price of 52 weeks of daily bars. */
function yearRange(symbol: MarketSymbol, now: number) {
  const period = { unit: unit.day, count: 1 }
  const days = pageOf(symbol, { period, direction: 'older', time: now, size: 366, now })
  const since = now - 364 * dayLength
  const year = days.filter(({ slot }) => slot.start >= since).map(({ bar }) => bar)
  return {
    price52WeekHigh: price(symbol, Math.max(...year.map(({ high }) => high))),
    price52WeekLow: price(symbol, Math.min(...year.map(({ low }) => low))),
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
    exType: symbol.dividend ? 1 : 2,
    ...(tick &&
      quote && {
        close: quote.close,
        time: seconds(tick.time),
        vol: quote.vol,
        change: quote.change,
        changeRate: quote.changeRate,
        ...yearRange(symbol, now),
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
