/** Calls of the quotes service: symbols with their last price, snapshots, and a user's favourites. */
import { anything, listOf, number, oneOf, readFields, text } from '../fields'
import { dayMs, tradingDayAt, utcOffsetHours } from '../market/hours'
import { getBars, lastTick, marketStatusOf, type Tick } from '../market/market'
import { tradingDayStart, unit } from '../market/slots'
import { categories, type MarketSymbol, symbolById, symbols } from '../market/symbols'
import { Refusal } from '../refusal'
import { noBarsError } from './bars'
import { type Call, type Calls, requireSymbol, requireUser } from './calls'
import { toPrice, toRate, toSeconds, tradePrices } from './values'

/** Returns a quote with the fields that ticks and snapshots have in common. */
export function quoteOf(symbol: MarketSymbol, tick: Tick) {
  // The change and its rate are both measured against the previous close, not against the day's
  // open. With a previous close of 100 and a price of 102, toRate gets the difference 2 and the
  // base 100.
  const { buy, sell } = tradePrices(symbol, tick.price)
  return {
    symbolId: symbol.id,
    prePrice: toPrice(symbol, tick.previousClose),
    askPrice: toPrice(symbol, sell),
    bidPrice: toPrice(symbol, buy),
    openPrice: toPrice(symbol, tick.dayBar.open),
    close: toPrice(symbol, tick.price),
    high: toPrice(symbol, tick.dayBar.high),
    low: toPrice(symbol, tick.dayBar.low),
    _time: toSeconds(tick.time),
    change: toPrice(symbol, tick.price - tick.previousClose),
    changeRate: toRate(tick.price - tick.previousClose, tick.previousClose),
    utc: utcOffsetHours(symbol.hours.zone, tick.time),
    precision: symbol.digits,
    vol: tick.dayBar.volume,
    turnOver: tick.dayBar.turnover,
    tickType: 1,
    appVersion: '1.0.0',
    tickVol: tick.volume,
    tickTurnOver: tick.turnover,
  }
}

/** Returns the 21 values of a tick in the order in which the tick socket sends them. */
export function tickFields(symbol: MarketSymbol, tick: Tick) {
  // Readers find these values by position only, so a new or moved entry shifts the meaning of
  // those after it. The spread comes from the symbol because quoteOf leaves it out. The last entry
  // is the tick's own time, while _time has gone through toSeconds.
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

/** Returns the highest and the lowest price of the last 52 weeks. */
function yearPriceRange(symbol: MarketSymbol, now: number) {
  const period = { unit: unit.day, count: 1 }
  // At one bar a day, 366 bars cover the 364 days (52 weeks of 7 days) with a small reserve. A
  // symbol that pauses at weekends gets bars from further back, which the filter on yearStart
  // removes.
  const dayBars = getBars(symbol, { period, direction: 'older', time: now, size: 366, now })
  const yearStart = now - 364 * dayMs
  const yearBars = dayBars.filter(({ slot }) => slot.start >= yearStart).map(({ bar }) => bar)
  // This needs at least one bar in the window, because Math.max without arguments is -Infinity.
  // stockOf asks for the range only if the symbol has a tick.
  return {
    price52WeekHigh: toPrice(symbol, Math.max(...yearBars.map(({ high }) => high))),
    price52WeekLow: toPrice(symbol, Math.min(...yearBars.map(({ low }) => low))),
  }
}

/** Returns a symbol in the format of symbol lists. Hosts pass it to the chart in the same format. */
export function stockOf(symbol: MarketSymbol, now: number, favourites: readonly string[] = []) {
  // A symbol with a state gets no tick. Without a tick, the spread below adds nothing, so the
  // price fields are absent from the result rather than null or 0.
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
    tradeStatus: marketStatusOf(symbol, now),
    dataPlatform: 1,
    exType: symbol.dividend ? 1 : 2,
    ...(tick &&
      quote && {
        close: quote.close,
        time: toSeconds(tick.time),
        vol: quote.vol,
        change: quote.change,
        changeRate: quote.changeRate,
        ...yearPriceRange(symbol, now),
      }),
  }
}

/** Returns how the price has changed over several durations, and the largest loss after a peak. */
function changeRates(symbol: MarketSymbol, now: number) {
  // The bars come newest first: closes[0] is the latest close, and the last element is the oldest
  // bar.
  const dayBars = getBars(symbol, {
    period: { unit: unit.day, count: 1 },
    direction: 'older',
    time: now,
    size: 20_000,
    now,
  })
  // This must come before the calculations, which read the newest close and the oldest bar without
  // a check.
  if (dayBars.length === 0) throw noBarsError()
  const closes = dayBars.map(({ bar }) => bar.close)
  // Compares the latest close with the close of the newest bar that starts before the trading day
  // `calendarDays` ago. If today is trading day 1000, then 5 days lead to the start of day 995, so
  // the base is usually the close of day 994, or of an earlier day after a pause. If the history
  // is too short, the open of the oldest bar is the base.
  const changeOverDays = (calendarDays: number) => {
    const start = tradingDayStart(symbol.hours, tradingDayAt(symbol.hours, now) - calendarDays)
    const previousClose =
      dayBars.find(({ slot }) => slot.start < start)?.bar.close ?? dayBars[dayBars.length - 1].bar.open
    return toRate(closes[0] - previousClose, previousClose)
  }
  let peak = 0
  let maxDrawDown = 0
  // A loss counts only after its peak, so the closes are needed oldest first. The copy keeps
  // reverse from changing `closes`, whose first element changeOverDays reads later. Closes of 100,
  // 120, 90 and 130 give 1 - 90 / 120 = 0.25, and the later peak of 130 doesn't reduce it.
  for (const close of [...closes].reverse()) {
    peak = Math.max(peak, close)
    maxDrawDown = Math.max(maxDrawDown, 1 - close / peak)
  }
  // The days for `all` reach back to about the start of 1970. If no bar is that old,
  // changeOverDays falls back to the open of the oldest bar, so the rate covers the whole history.
  return {
    day5: changeOverDays(5),
    mon1: changeOverDays(30),
    mon6: changeOverDays(182),
    year1: changeOverDays(365),
    year5: changeOverDays(1826),
    all: changeOverDays(Math.ceil(now / dayMs)),
    maxDrawDown: Number(maxDrawDown.toFixed(6)),
  }
}

function symbolList(call: Call) {
  const { pageIndex, pageSize, key, categoryId } = readFields(
    call.query,
    { pageIndex: number, pageSize: number, categoryId: text },
    { key: text },
  )
  // Guests may call this too, so the user is required only if the session has one.
  const favourites = call.session.user ? requireUser(call).data.favourites : []
  const isWatchList = categoryId === 'optional'
  // A user without favourites gets the trending symbols instead.
  const isTrending = isWatchList && favourites.length === 0
  // Favourites keep the user's order. The `!` relies on each favourite being a known symbol, which
  // is why modifyOptional passes new ids through requireSymbol.
  const candidates = !isWatchList
    ? symbols.filter(({ category }) => category === categoryId)
    : isTrending
      ? symbols.slice(0, 6)
      : favourites.map((id) => symbolById(id)!)
  const searchText = (key ?? '').toLowerCase()
  const matches = candidates.filter((symbol) =>
    `${symbol.code} ${symbol.uniqueCode} ${symbol.name}`.toLowerCase().includes(searchText),
  )
  // Pages count from 1. With 45 matches and a page size of 20, page 3 starts at index 40 and has 5
  // symbols, and page 4 is refused. Page 1 is never refused, so a search without matches returns
  // an empty list.
  const firstIndex = (pageIndex - 1) * pageSize
  if (pageIndex > 1 && firstIndex >= matches.length) throw new Refusal('There are no more symbols.', 'BA00D01')
  return {
    pageDatas: matches
      .slice(firstIndex, firstIndex + pageSize)
      .map((symbol) => stockOf(symbol, call.clock.now(), favourites)),
    totalCount: matches.length,
    attach: isTrending ? '1' : '',
  }
}

export const quoteCalls: Calls = {
  'POST /quotes/quoteData/getSnapshot': ({ body, clock }) =>
    readFields(body, { symbolIdList: listOf(text) }).symbolIdList.flatMap((id) => {
      // Returning an empty list makes flatMap drop a symbol without a tick, so the response can
      // have fewer entries than the request.
      const symbol = requireSymbol(id)
      const tick = symbol.state ? undefined : lastTick(symbol, clock.now())
      if (!tick) return []
      const status = marketStatusOf(symbol, clock.now())
      return { ...quoteOf(symbol, tick), spread: symbol.spread, time: toSeconds(tick.time), marketDispStatus: status }
    }),

  'GET /quotes/symbol/getPlate': () => categories,

  'GET /quotes/symbol/marketListByKey': symbolList,

  'GET /quotes/symbol/getChgRateStats': ({ query, clock }) =>
    changeRates(requireSymbol(readFields(query, { symbolId: text }).symbolId), clock.now()),

  'GET /quotes/userOperate/getOptionalList': (call) =>
    requireUser(call).data.favourites.map((id) => ({ groupId: 0, symbolId: id })),

  'POST /quotes/userOperate/modifyOptional': async (call) => {
    const { data } = requireUser(call)
    const { optional, stockArr } = readFields(
      call.body,
      { optional: oneOf(0, 1), stockArr: listOf(anything) },
      { deleteAll: oneOf(1) },
    )
    // All ids are resolved before the favourites change, so a refused entry leaves the list as it
    // was.
    const ids = stockArr.map(
      (stock) => requireSymbol(readFields(stock, { groupId: oneOf(0), symbolId: text }).symbolId).id,
    )
    // Both actions remove the ids first, and 0 then appends them. Adding A to A, B, C therefore
    // gives B, C, A, without a second A.
    data.favourites = data.favourites.filter((id) => !ids.includes(id))
    if (optional === 0) data.favourites.push(...ids)
    await call.store.save()
  },
}
