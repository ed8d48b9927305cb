/** The trading service's terms of a symbol: its contract, margins, fees and weekly sessions. */
import { number, read, text } from '../fields'
import { dateChange, type Hours, type Session, zoneFacts } from '../market/hours'
import type { MarketSymbol } from '../market/symbols'
import { Refusal } from '../refusal'
import { accountOf, type Calls, symbolOf } from './calls'

const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']

/** The week as the service writes it: for every day the sessions of each kind. */
function weekOf({ trade, preMarket, afterMarket }: Hours) {
  const onDay = (sessions: readonly (Session | undefined)[], weekDay: number) =>
    sessions.flatMap((session) => (session ? { ...session, weekDay } : []))
  const days = trade.map((sessions, weekDay) => ({
    trade: onDay(sessions, weekDay),
    quotes: onDay(sessions, weekDay),
    preMarket: onDay(sessions.length > 0 ? [preMarket] : [], weekDay),
    afterMarket: onDay(sessions.length > 0 ? [afterMarket] : [], weekDay),
    pricingTrade: [],
    openCallAuction: [],
    closeCallAuction: [],
  }))
  return Object.fromEntries(days.map((day, i) => [weekdays[i], day]))
}

/** By these an account's leverage holds as it stands: at 1:400, a lot of 100,000 euros takes 250 of them. */
const marginRates = { initBuy: 1, initSell: 1, maintenanceBuy: 1, maintenanceSell: 1 }

export function contractOf(symbol: MarketSymbol) {
  const { hours } = symbol
  const isForex = symbol.type === 1
  const isStock = symbol.type === 5
  const smallest = isStock ? 1 : 0.01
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
    minVolume: smallest,
    maxVolume: 100,
    dispMinVolume: smallest,
    dispMaxVolume: 100,
    volumeStep: smallest,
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
    tradeSessions: JSON.stringify(weekOf(hours)),
    ...zoneFacts(hours.zone),
    quotesCrossDay: dateChange(hours) < 0 ? 2 : 1,
  }
}

export const contractCalls: Calls = {
  'GET /trade/symbol': (call) => {
    const { symbolId, accountId } = read(call.query, { symbolId: text }, { accountId: number })
    if (accountId !== undefined) accountOf(call, accountId)
    const symbol = symbolOf(symbolId)
    if (symbol.state === 'unsupported') throw new Refusal('This symbol can’t be traded here.', 'B221021')
    return contractOf(symbol)
  },
}
