/** Codes for a symbol's type, its market status and its contract terms, and their labels. Labels are text keys. */

export const SymbolActive = { ENABLED: 1 } as const
export const StockStatus = { LISTED: 3, DELIST: 4 } as const
export const PointState = { Point: 2 } as const

const SymbolType = {
  forex: 1,
  cryptos: 3,
  stock: 5,
  etf: 6,
  bonds: 7,
  fund: 8,
  rate: 9,
  commodity_metal: 10,
  commodity_energy: 11,
  commodity_agri: 12,
  commodity_other: 13,
  indices_currency: 14,
  indices_stock: 15,
  indices_cfd: 16,
  indices_other: 17,
  other: 18,
} as const

export const symbolTypeLabels: Readonly<Record<number, string>> = {
  [SymbolType.forex]: 'chart.foreignExchange',
  [SymbolType.cryptos]: 'chart.cryptocurrency',
  [SymbolType.stock]: 'chart.stock',
  [SymbolType.etf]: 'chart.etf',
  [SymbolType.bonds]: 'chart.bonds',
  [SymbolType.fund]: 'chart.fund',
  [SymbolType.rate]: 'chart.interestRate',
  [SymbolType.commodity_metal]: 'chart.commodityMetal',
  [SymbolType.commodity_energy]: 'chart.commodityEnergy',
  [SymbolType.commodity_agri]: 'chart.commodityAgri',
  [SymbolType.commodity_other]: 'chart.commodityOther',
  [SymbolType.indices_currency]: 'chart.indicesCurrency',
  [SymbolType.indices_stock]: 'chart.indicesStock',
  [SymbolType.indices_cfd]: 'chart.indicesCfd',
  [SymbolType.indices_other]: 'chart.indicesOther',
  [SymbolType.other]: 'chart.other',
}

/** `MARKET_0` to `MARKET_21`. The value of each status is the number in its name. */
export const MarketStatus: Readonly<Record<string, number>> = Object.fromEntries(
  [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 16, 17, 18, 21].map((code) => [`MARKET_${code}`, code]),
)

/** Stands for a market status that the page doesn't know. */
export const unknownMarketStatus = -1

interface MarketStatusRow {
  readonly type: number
  readonly color: string
  readonly label: string
}

const [grey, green, orange, blue] = ['#8E939D', '#01E0AF', '#FE7800', '#2A78FE']
const statusRow = (type: number, color: string, label: string): MarketStatusRow => ({ type, color, label })

/**
 * The colours and labels of the market statuses. A status without a row has the label "---" and the
 * colour of the first row.
 */
export const marketStatusTable: readonly MarketStatusRow[] = [
  statusRow(0, grey, 'chart.offMarket'),
  statusRow(1, green, 'chart.midMarketTrading'),
  statusRow(2, grey, 'chart.offMarket'),
  statusRow(3, grey, 'chart.offMarket'),
  statusRow(4, grey, 'chart.offMarket'),
  statusRow(5, grey, 'chart.offMarket'),
  statusRow(6, orange, 'chart.preMarketTrading'),
  statusRow(7, orange, 'chart.callAuction'),
  statusRow(8, orange, 'chart.callAuction'),
  statusRow(9, orange, 'chart.nextMarketTradingPostPrice'),
  statusRow(10, blue, 'chart.nextMarketTrading'),
  statusRow(12, grey, 'chart.postClose'),
  statusRow(16, grey, 'chart.pauseTrading'),
  statusRow(17, grey, 'chart.closed'),
  statusRow(18, grey, 'chart.notOpen'),
  statusRow(21, grey, 'chart.delisted'),
]

export const CommissionMode = { fixedAmount: 1, fixedPoints: 2, percentagePrice: 3 } as const

export const CommissionTiming = { open: 1, close: 2, openAndClose: 3 } as const
export const commissionTimingLabels: Readonly<Record<number, string>> = {
  [CommissionTiming.open]: 'chart.openPosition',
  [CommissionTiming.close]: 'chart.closePosition',
  [CommissionTiming.openAndClose]: 'chart.openAndClose',
}

/** How long a pending order is valid. Each value is a bit of a mask. */
const ExpirationType = { gtc: 1, today: 2, diyDay: 4, diyTime: 8 } as const
export const expirationTypeLabels: Readonly<Record<number, string>> = {
  [ExpirationType.gtc]: 'chart.longTermEffectiveness',
  [ExpirationType.today]: 'chart.validOntheSameDay',
  [ExpirationType.diyDay]: 'chart.validFortheSpecifiedDay',
  [ExpirationType.diyTime]: 'chart.validFortheSpecifiedTime',
}

/**
 * Labels for other contract terms, by field and code, and for weekdays. The filling types are
 * the same in every language.
 */
export const specLabelTables = {
  chartMode: ['chart.quote_table_bid', 'chart.quote_table_ask', 'chart.newPrice', 'chart.middlePrice'],
  calculation: [
    'chart.differenctContract',
    'chart.differenctContractLeverage',
    'chart.differenctContractExponential',
    'chart.futuresMode',
    'chart.foreignExchangeModel',
    'chart.foreignExchangeModelUnleveraged',
  ],
  matchMode: { 1: 'chart.immediaeTransaction', 2: 'chart.marketPrice' },
  fillingType: ['NONE', 'FOK(Fill or Kill)', 'IOC(Immediate or Cancel)', 'ALL'],
  swapType: [
    'chart.byPoint',
    'chart.byBaseCurrency',
    'chart.byProfitLossCurrency',
    'chart.byPrepaidCurrency',
    'chart.byDepositCurrency',
  ],
  week: [0, 1, 2, 3, 4, 5, 6].map((day) => `chart.week${day}`),
} as const

interface NamedSymbol {
  readonly symbolType?: number
  readonly name?: string
  readonly uniqueCode?: string
  readonly symbolCode?: string
}

const typesShownByName: readonly number[] = [
  SymbolType.indices_currency,
  SymbolType.indices_stock,
  SymbolType.indices_cfd,
  SymbolType.indices_other,
  SymbolType.stock,
]

/** Returns a symbol's name and code. The name comes first for stocks and indices, the code for all other symbols. */
export function symbolNames({ symbolType, name, uniqueCode, symbolCode }: NamedSymbol): (string | undefined)[] {
  const code = uniqueCode || symbolCode
  return typesShownByName.includes(Number(symbolType)) ? [name, code] : [code, name]
}

/** Returns the text that stands for a symbol on the screen, such as "EUR/USD" for the code EUR-USD. */
export const symbolDisplayName = (stock: NamedSymbol): string | undefined =>
  symbolNames(stock)[0]?.replace('-', '/') || undefined
