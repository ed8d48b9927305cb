/** Call for the contract terms of a symbol: lot sizes, margins, fees and weekly trading hours. */
import { number, readFields, text } from '../fields'
import { dayStartMinutes, type Hours, type Session, zoneInfo } from '../market/hours'
import type { MarketSymbol } from '../market/symbols'
import { Refusal } from '../refusal'
import { type Calls, requireAccount, requireSymbol } from './calls'

/**
 * The order matters: `weeklySessions` uses the position of a day in `trade` as an index into this
 * list, so index 0 must be Sunday.
 */
const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']

/** Returns the weekly trading hours in the service's format: the sessions of each kind for each weekday. */
function weeklySessions({ trade, preMarket, afterMarket }: Hours) {
  // Copies each session and adds its weekday. An undefined session yields an empty list, which
  // `flatMap` drops, so a symbol without pre-market hours gets an empty list instead of a gap.
  const withWeekday = (sessions: readonly (Session | undefined)[], weekDay: number) =>
    sessions.flatMap((session) => (session ? { ...session, weekDay } : []))
  // Quotes have the same sessions as trade. The pre-market and after-market sessions are the same
  // for the whole week, so they are added only to days that have a trade session. Otherwise a
  // closed Sunday would list a pre-market.
  const days = trade.map((sessions, weekDay) => ({
    trade: withWeekday(sessions, weekDay),
    quotes: withWeekday(sessions, weekDay),
    preMarket: withWeekday(sessions.length > 0 ? [preMarket] : [], weekDay),
    afterMarket: withWeekday(sessions.length > 0 ? [afterMarket] : [], weekDay),
    pricingTrade: [],
    openCallAuction: [],
    closeCallAuction: [],
  }))
  return Object.fromEntries(days.map((day, i) => [weekdays[i], day]))
}

/** With rates of 1, the account's leverage applies unchanged. At 1:400, a lot of 100,000 euros needs 250 euros. */
const marginRates = { initBuy: 1, initSell: 1, maintenanceBuy: 1, maintenanceSell: 1 }

/**
 * Builds the contract from the symbol alone. `placeOrder` reads its lot limits and contract size
 * from here as well, so the terms that a page shows are those by which orders are checked.
 */
export function contractOf(symbol: MarketSymbol) {
  const { hours } = symbol
  const isForex = symbol.type === 1
  const isStock = symbol.type === 5
  // Serves as the smallest order and as the step between volumes: stocks trade in whole lots,
  // everything else in hundredths of a lot.
  const minLots = isStock ? 1 : 0.01
  // With 3 digits, the tick size is 0.001. Multiplied by a contract size of 5,000, that gives a
  // tick price of 5. The rounding to 8 decimals below removes floating-point noise from this
  // product.
  const tickSize = 10 ** -symbol.digits
  return {
    symbolId: symbol.id,
    symbolCode: symbol.code,
    uniqueCode: symbol.uniqueCode,
    name: symbol.name,
    symbolType: symbol.type,
    digits: symbol.digits,
    spread: 1,
    spreadVal: symbol.spread,
    chartMode: 2,
    calculation: isForex ? 4 : 1,
    contractSize: symbol.contractSize,
    tickSize,
    tickPrice: Number((tickSize * symbol.contractSize).toFixed(8)),
    initialMargin: 0,
    maintenanceMargin: 0,
    matchMode: 2,
    tradeRight: 7,
    orderRight: 127,
    fillingType: 3,
    expirationType: 15,
    minVolume: minLots,
    maxVolume: 100,
    dispMinVolume: minLots,
    dispMaxVolume: 100,
    volumeStep: minLots,
    stopsLevel: symbol.spread * 2,
    baseCurrency: symbol.code.slice(0, 3),
    profitCurrency: symbol.profitCurrency,
    marginCurrency: isForex ? symbol.code.slice(0, 3) : symbol.profitCurrency,
    commissions: isStock ? 1 : 0,
    commissionsConf: isStock
      ? [
          {
            commissionsMode: 1,
            commissionsTiming: 3,
            commissions: 1,
            commissionsCurrency: 'USD',
            minCommissions: 1,
            minCommissionsCurrency: 'USD',
          },
        ]
      : [],
    swapStatus: isStock ? 0 : 1,
    swapType: 0,
    swapLong: -3.2,
    swapShort: 0.8,
    swapCoefficient: 1,
    market: marginRates,
    limit: marginRates,
    stop: marginRates,
    tradeSessions: JSON.stringify(weeklySessions(hours)),
    ...zoneInfo(hours.zone),
    quotesCrossDay: dayStartMinutes(hours) < 0 ? 2 : 1,
  }
}

export const contractCalls: Calls = {
  'GET /trade/symbol': (call) => {
    const { symbolId, accountId } = readFields(call.query, { symbolId: text }, { accountId: number })
    // The account is optional, but if one is given, the user must have access to it. The terms
    // themselves don't depend on the account.
    if (accountId !== undefined) requireAccount(call, accountId)
    const symbol = requireSymbol(symbolId)
    // An unsupported symbol is known, so `requireSymbol` lets it pass and it needs a refusal of
    // its own.
    if (symbol.state === 'unsupported') throw new Refusal('This symbol can’t be traded here.', 'B221021')
    return contractOf(symbol)
  },
}
