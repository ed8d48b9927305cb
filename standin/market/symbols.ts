/** The symbols of the mock market. There is at least one for each case that the page handles in its own way. */
import { dayMs, type Hours, type Session, serverZone, serverZoneWithSummer } from './hours'

export interface MarketSymbol {
  readonly id: string
  readonly code: string
  readonly uniqueCode: string
  readonly name: string
  /**
   * The services' code for the type of a symbol: 1 forex, 3 crypto, 5 stock, 10 metal, 11 energy, 12 crops, 13
   * other, 15 and 16 indices.
   */
  readonly type: number
  readonly category: string
  readonly digits: number
  /** Price at the beginning of 2026. */
  readonly price: number
  /** Usual price change in a day, as a fraction of the price. */
  readonly volatility: number
  /** Price growth in a year, as a fraction of the price. */
  readonly growth: number
  /** Difference between the buy price and the sell price, in points (units of the last decimal). */
  readonly spread: number
  readonly contractSize: number
  readonly profitCurrency: string
  readonly hours: Hours
  /** First trading day, as the number of days since 1970. */
  readonly since: number
  /** Dividend that is paid at the turn of each year, as a fraction of the price. */
  readonly dividend?: number
  /**
   * The latest year whose dividend is taken into account in the adjusted prices. Missing if the prices aren't adjusted.
   */
  readonly adjustedTo?: number
  /**
   * "unsupported": the services list the symbol, but refuse requests for its bars and contract terms. "new": the first
   * trading day is always tomorrow.
   */
  readonly state?: 'unsupported' | 'new'
}

const parseDay = (date: string) => Date.parse(date) / dayMs

/** Returns the sessions of a week: the same ones on each day from `firstWeekday` to `lastWeekday`. 0 is Sunday. */
const weekdaySessions = (firstWeekday: number, lastWeekday: number, ...sessions: Session[]): Session[][] =>
  Array.from({ length: 7 }, (_, weekday) => (weekday >= firstWeekday && weekday <= lastWeekday ? sessions : []))
const createSession = (open: number, close: number): Session => ({ open, close })
const allDay = createSession(0, 2400)

const shanghaiAllDay: Hours = { zone: 'Asia/Shanghai', trade: weekdaySessions(1, 5, allDay) }
const serverAllDay: Hours = { zone: serverZone, trade: weekdaySessions(1, 5, allDay) }
const serverWithSummer: Hours = { zone: serverZoneWithSummer, trade: weekdaySessions(1, 5, allDay) }
const aroundTheClock: Hours = { zone: 'UTC', trade: weekdaySessions(0, 6, allDay) }
const newYorkFromTheEvening: Hours = {
  zone: 'America/New_York',
  trade: weekdaySessions(1, 5, createSession(1800, 2400), createSession(0, 1700)),
}
const newYorkDay: Hours = {
  zone: 'America/New_York',
  trade: weekdaySessions(1, 5, createSession(930, 1600)),
  preMarket: createSession(400, 930),
  afterMarket: createSession(1600, 2000),
}
const shanghaiWithLunch: Hours = {
  zone: 'Asia/Shanghai',
  trade: weekdaySessions(1, 5, createSession(930, 1130), createSession(1300, 1500)),
}
const hongKongFromTheEvening: Hours = {
  zone: 'Asia/Hong_Kong',
  trade: weekdaySessions(
    1,
    5,
    createSession(1715, 2400),
    createSession(0, 300),
    createSession(915, 1200),
    createSession(1300, 1630),
  ),
}
const berlinDay: Hours = { zone: 'Europe/Berlin', trade: weekdaySessions(1, 5, createSession(900, 1730)) }
const chicagoDay: Hours = { zone: 'America/Chicago', trade: weekdaySessions(1, 5, createSession(830, 1330)) }

const forex = { type: 1, category: 'forex', contractSize: 100_000, hours: serverAllDay, growth: 0 }
const metal = { type: 10, category: 'commodity', profitCurrency: 'USD' }
const crypto = { type: 3, category: 'crypto', contractSize: 1, profitCurrency: 'USD', hours: aroundTheClock }
const stock = { type: 5, category: 'stock', contractSize: 1, digits: 2, dividend: 0.03 }

export const symbols: readonly MarketSymbol[] = [
  {
    ...metal,
    id: '562512062912135168',
    code: 'XAGUSD',
    uniqueCode: 'XAG-USD',
    name: 'Silver',
    digits: 3,
    price: 31.25,
    volatility: 0.015,
    growth: 0.04,
    spread: 25,
    contractSize: 5000,
    hours: shanghaiAllDay,
    since: parseDay('1986-01-06'),
  },
  {
    ...metal,
    id: '5625',
    code: 'XAUUSD',
    uniqueCode: 'XAU-USD',
    name: 'Gold',
    digits: 2,
    price: 2301,
    volatility: 0.009,
    growth: 0.05,
    spread: 30,
    contractSize: 100,
    hours: newYorkFromTheEvening,
    since: parseDay('1986-01-06'),
  },
  {
    ...forex,
    id: '5601',
    code: 'EURUSD',
    uniqueCode: 'EUR-USD',
    name: 'Euro / US Dollar',
    digits: 5,
    price: 1.0842,
    volatility: 0.0045,
    spread: 12,
    profitCurrency: 'USD',
    since: parseDay('1999-01-04'),
  },
  {
    ...forex,
    id: '5602',
    code: 'USDJPY',
    uniqueCode: 'USD-JPY',
    name: 'US Dollar / Japanese Yen',
    digits: 3,
    price: 149.35,
    volatility: 0.0055,
    spread: 14,
    profitCurrency: 'JPY',
    since: parseDay('1990-01-01'),
  },
  {
    ...forex,
    id: '5603',
    code: 'GBPUSD',
    uniqueCode: 'GBP-USD',
    name: 'British Pound / US Dollar',
    digits: 5,
    price: 1.2715,
    volatility: 0.005,
    spread: 14,
    profitCurrency: 'USD',
    hours: serverWithSummer,
    since: parseDay('1990-01-01'),
  },
  {
    ...crypto,
    id: '5701',
    code: 'BTCUSD',
    uniqueCode: 'BTC-USD',
    name: 'Bitcoin',
    digits: 2,
    price: 68_400,
    volatility: 0.028,
    growth: 0.45,
    spread: 1800,
    since: parseDay('2014-03-01'),
  },
  {
    ...crypto,
    id: '5702',
    code: 'ETHUSD',
    uniqueCode: 'ETH-USD',
    name: 'Ether',
    digits: 2,
    price: 3420,
    volatility: 0.034,
    growth: 0.4,
    spread: 160,
    since: parseDay('2017-08-01'),
  },
  {
    ...stock,
    id: '5801',
    code: 'HRBR',
    uniqueCode: 'HRBR',
    name: 'Harbour Robotics',
    price: 184.2,
    volatility: 0.018,
    growth: 0.14,
    spread: 3,
    profitCurrency: 'USD',
    hours: newYorkDay,
    since: parseDay('2009-05-18'),
  },
  {
    ...stock,
    id: '5802',
    code: '600918',
    uniqueCode: '600918',
    name: 'Jade River Instruments',
    price: 48.6,
    volatility: 0.021,
    growth: 0.08,
    spread: 1,
    profitCurrency: 'CNY',
    hours: shanghaiWithLunch,
    since: parseDay('2012-09-03'),
  },
  {
    ...metal,
    type: 11,
    id: '5901',
    code: 'USOIL',
    uniqueCode: 'USOIL',
    name: 'Crude Oil',
    digits: 2,
    price: 74.6,
    volatility: 0.021,
    growth: 0.02,
    spread: 4,
    contractSize: 1000,
    hours: newYorkFromTheEvening,
    since: parseDay('1990-01-02'),
  },
  {
    ...metal,
    type: 12,
    id: '5902',
    code: 'WHEAT',
    uniqueCode: 'WHEAT',
    name: 'Wheat',
    digits: 2,
    price: 568.25,
    volatility: 0.016,
    growth: 0.01,
    spread: 50,
    contractSize: 50,
    hours: chicagoDay,
    since: parseDay('1986-01-06'),
  },
  {
    id: '6001',
    code: 'EU50',
    uniqueCode: 'EU50',
    name: 'Europe 50 Index',
    type: 15,
    category: 'index',
    digits: 1,
    price: 4985.5,
    volatility: 0.01,
    growth: 0.05,
    spread: 12,
    contractSize: 1,
    profitCurrency: 'EUR',
    hours: berlinDay,
    since: parseDay('1998-02-26'),
  },
  {
    id: '6002',
    code: 'US500',
    uniqueCode: 'US500',
    name: 'US 500 Index CFD',
    type: 16,
    category: 'index',
    digits: 1,
    price: 5890.2,
    volatility: 0.01,
    growth: 0.08,
    spread: 6,
    contractSize: 1,
    profitCurrency: 'USD',
    hours: newYorkFromTheEvening,
    since: parseDay('1995-01-03'),
  },
  {
    id: '6003',
    code: 'HK50',
    uniqueCode: 'HK50',
    name: 'Hong Kong 50 Index CFD',
    type: 16,
    category: 'index',
    digits: 0,
    price: 19_840,
    volatility: 0.014,
    growth: 0.03,
    spread: 8,
    contractSize: 1,
    profitCurrency: 'HKD',
    hours: hongKongFromTheEvening,
    since: parseDay('1995-01-03'),
  },
  {
    ...stock,
    id: '5803',
    code: 'DAWN',
    uniqueCode: 'DAWN',
    name: 'Dawn Materials (new)',
    price: 20,
    volatility: 0.03,
    growth: 0,
    spread: 4,
    profitCurrency: 'USD',
    hours: newYorkDay,
    since: parseDay('2026-01-01'),
    state: 'new',
  },
  {
    ...metal,
    type: 13,
    id: '5903',
    code: 'RUBBER',
    uniqueCode: 'RUBBER',
    name: 'Rubber (unsupported)',
    digits: 1,
    price: 1650,
    volatility: 0.02,
    growth: 0,
    spread: 5,
    contractSize: 10,
    hours: shanghaiWithLunch,
    since: parseDay('2000-01-03'),
    state: 'unsupported',
  },
]

const symbolsById = new Map(symbols.map((symbol) => [symbol.id, symbol]))

export const symbolById = (id: string) => symbolsById.get(id)

/** The categories of the symbol search, in their order on the screen. */
export const categories = [
  { categoryId: 'forex', categoryName: 'Forex' },
  { categoryId: 'crypto', categoryName: 'Crypto' },
  { categoryId: 'stock', categoryName: 'Stocks' },
  { categoryId: 'commodity', categoryName: 'Commodities' },
  { categoryId: 'index', categoryName: 'Indices' },
]
