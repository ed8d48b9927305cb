/** What a symbol's contract says, as sections of rows: the trading service's codes in the trader's words. */
import { formatFixed, toPlainNumberText } from '../format/numbers'
import { t } from '../locales/translator'
import type { CommissionRule, MarginRates, Stock } from '../records'
import { orderRightLabels, splitOrderRights, splitTradeRights, tradeRightLabels } from '../tables/orders'
import {
  CommissionMode,
  CommissionTiming,
  expirationTypeLabels,
  specLabelTables,
  symbolTypeLabels,
} from '../tables/symbols'
import { parseTradeSessions, type SessionKind } from '../tables/tradeSessions'

interface ContractRow {
  readonly label: string
  readonly value: string
  /** Leads to the sheet of margin rates. */
  readonly opensRates?: boolean
}

interface ContractSection {
  readonly title: string
  readonly rows: readonly ContractRow[]
}

/** What a contract says differently to different readers. */
interface Reader {
  readonly isReplay: boolean
  /** Of the trading account. */
  readonly depositCurrency?: string
}

type Labels = readonly string[] | Readonly<Record<number, string>>

const textOf = (value: unknown) => String(value ?? '')
/** The text of a code; one without a text is shown as it came. */
const labelled = (labels: Labels, code: unknown): string => {
  const label = (labels as Readonly<Record<number, string>>)[Number(code)]
  return code !== undefined && code !== '' && label ? t(label) : textOf(code)
}
const row = (label: string, value: string): ContractRow => ({ label: t(label), value })
const money = (value: number | undefined) => (value === undefined ? '' : (formatFixed(value, 2) ?? ''))
const plain = (value: number | undefined) => String(toPlainNumberText(value))

/** The names of the bits that are set. */
const flags = (mask: number | undefined, names: Readonly<Record<number, string>>): string =>
  Object.entries(names)
    .filter(([bit]) => (Number(mask) & Number(bit)) !== 0)
    .map(([, name]) => t(name))
    .join(', ')

const spreads: Readonly<Record<number, string>> = { 1: 'chart.floatMode', 2: 'chart.fixedMode' }
const spreadText = (mode: number | undefined) => (mode && spreads[mode] ? t(spreads[mode]) : '')

/** The names of the rights that a mask grants; nothing for a symbol that says nothing of them. */
const rightsText = (rights: number | number[], labels: Readonly<Record<number, string>>): string =>
  [rights]
    .flat()
    .flatMap((right) => (labels[right] ? [t(labels[right])] : []))
    .join(', ')
export const tradeRightText = (mask: number | undefined): string =>
  mask === undefined ? '' : rightsText(splitTradeRights(mask), tradeRightLabels)
export const orderRightText = (mask: number | undefined): string =>
  mask === undefined ? '' : rightsText(splitOrderRights(mask), orderRightLabels)

const timings: Readonly<Record<number, string>> = {
  [CommissionTiming.open]: 'ByBuy',
  [CommissionTiming.close]: 'BySell',
  [CommissionTiming.openAndClose]: 'ByAll',
}
export function commissionText(rule: CommissionRule): string {
  const {
    commissionsMode: mode = CommissionMode.fixedAmount,
    commissionsTiming = CommissionTiming.openAndClose,
    commissions = 0,
    commissionsCurrency = 'USD',
    minCommissions = 0,
    minCommissionsCurrency = 'USD',
  } = rule
  const timing = timings[commissionsTiming]
  if (!timing) return ''
  const isPercent = mode === CommissionMode.percentagePrice
  const minimum = Number(minCommissions) ? 'WidthMin' : ''
  return t(`chart.commissions${minimum}${isPercent ? 'Percent' : 'Fixed'}${timing}`, {
    x: isPercent ? toPlainNumberText(Number((Number(commissions) * 100).toFixed(10))) : commissions,
    xunit: isPercent ? '' : mode === CommissionMode.fixedPoints ? 'Points' : commissionsCurrency,
    y: minCommissions,
    yunit: minCommissionsCurrency,
  })
}

function commissionRows(stock: Stock, { isReplay }: Reader): ContractRow[] {
  if (isReplay) {
    const values = { x: stock.commissions ?? 0, xunit: 'USD', y: 0.01, yunit: 'USD' }
    return [{ label: '', value: t('chart.commissionsWidthMinFixedByBuy', values) }]
  }
  return [...(stock.commissionsConf ?? [])].reverse().map((rule) => ({ label: '', value: commissionText(rule) }))
}

const depositCurrency = 4
const swapTypeText = ({ swapType }: Stock, reader: Reader) =>
  Number(swapType) === depositCurrency && reader.depositCurrency
    ? reader.depositCurrency
    : labelled(specLabelTables.swapType, swapType)

/** All sections that the symbol has, but for its trading hours. */
export function contractSections(stock: Stock, reader: Reader): ContractSection[] {
  const commissions = commissionRows(stock, reader)
  const section = (title: string, ...rows: ContractRow[]) => ({ title: t(title), rows })
  return [
    section(
      'chart.baseInfo',
      row('chart.stockCode', textOf(stock.uniqueCode)),
      row('chart.stockFullName', textOf(stock.name)),
      row('chart.symbolType', labelled(symbolTypeLabels, stock.symbolType)),
      row('chart.decimalPlaces', textOf(stock.digits)),
      row('chart.contractSize', textOf(stock.contractSize)),
      row('chart.tradespred', spreadText(stock.spread)),
      row('chart.stoplosslevel', textOf(stock.stopsLevel)),
      row('chart.Icondrawing', labelled(specLabelTables.chartMode, stock.chartMode)),
    ),
    section(
      'chart.profitLoassPay',
      row('chart.prePaymentcurrency', textOf(stock.marginCurrency)),
      row('chart.profitLoassCurrency', textOf(stock.profitCurrency)),
      row('chart.settlementMode', labelled(specLabelTables.calculation, stock.calculation)),
      { label: 'Tick Size', value: money(stock.tickSize) },
      { label: 'Tick Price', value: money(stock.tickPrice) },
      row('chart.initialprepayment', money(stock.initialMargin)),
      row('chart.maintenanceMargin', money(stock.maintenanceMargin)),
      { label: t('chart.prepaymentratio'), value: t('chart.clickToView'), opensRates: true },
    ),
    section(
      'chart.tradeAttrube',
      row('chart.transactionMode', labelled(specLabelTables.matchMode, stock.matchMode)),
      row('chart.tradePower', tradeRightText(stock.tradeRight)),
      row('chart.orderType', orderRightText(stock.orderRight)),
      row('chart.fillMode', labelled(specLabelTables.fillingType, stock.fillingType)),
      row('chart.overtimeType', flags(stock.expirationType, expirationTypeLabels)),
    ),
    section(
      'chart.closeAttrubete',
      row('chart.mintradeCount', plain(stock.dispMinVolume)),
      row('chart.maxtradeCount', plain(stock.dispMaxVolume)),
      row('chart.tradeStep', plain(stock.volumeStep)),
    ),
    ...(commissions.length > 0 ? [section('chart.procedure', ...commissions)] : []),
    ...(stock.swapStatus === 1
      ? [
          section(
            'chart.inventoryfeerules',
            row('chart.inventoryfeecompute', swapTypeText(stock, reader)),
            row('chart.buyorderinventoryfee', textOf(stock.swapLong)),
            row('chart.sellorderinventoryfee', textOf(stock.swapShort)),
            row(
              'chart.swapCoefficient',
              stock.swapCoefficient ? `${t('chart.fromSunToSat')}${stock.swapCoefficient}` : '',
            ),
          ),
        ]
      : []),
  ]
}

interface HoursTable {
  readonly title: string
  /** The days first, then each kind of session that the symbol has. */
  readonly columns: readonly { readonly name: string; readonly days: readonly string[] }[]
}

const usual: readonly (readonly [SessionKind, string])[] = [
  ['quotes', 'chart.maincontainer_market'],
  ['trade', 'chart.trade'],
]
const special: readonly (readonly [SessionKind, string])[] = [
  ['preMarket', 'chart.preMarketTrading'],
  ['afterHours', 'chart.nextMarketTrading'],
  ['openCompetition', 'chart.openCompetition'],
  ['closeCompetition', 'chart.closeCompetition'],
  ['pricing', 'chart.nextMarketTradingPostPrice'],
]

/** 930 is 9:30. */
const clock = (time: number) => `${Math.floor(time / 100)}:${String(time % 100).padStart(2, '0')}`

/** The symbol's week: usual hours, and others when it has them. */
export function tradingHours({ tradeSessions, timezone }: Stock): HoursTable[] {
  if (!tradeSessions) return []
  const { data } = parseTradeSessions(tradeSessions)
  const table = (title: string, kinds: typeof usual): HoursTable => ({
    title: `${t(title)} (${timezone ?? ''})`,
    columns: [
      { name: t('chart.time'), days: specLabelTables.week.map((day) => t(day)) },
      ...kinds.flatMap(([kind, name]) => {
        const days = data[kind].map((sessions) =>
          sessions
            .filter(({ open, close }) => open !== 0 || close !== 0)
            .map(({ open, close }) => `${clock(open)} - ${clock(close)}`)
            .join(', '),
        )
        return days.some(Boolean) ? [{ name: t(name), days: days.map((text) => text || '---') }] : []
      }),
    ],
  })
  return [table('chart.tradeTimeRange', usual), table('chart.specialPeriod', special)].filter(
    ({ columns }) => columns.length > 1,
  )
}

/** Initial and maintenance margin of each kind of order. */
export function marginRateRows({ market, limit, stop }: Stock): readonly (readonly [string, string, string])[] {
  const shown = (rate: number | string | undefined) => (rate === undefined || rate === '' ? '--' : String(rate))
  const pair = (name: string, rates: MarginRates = {}) =>
    [
      [`Buy${name}`, shown(rates.initBuy), shown(rates.maintenanceBuy)],
      [`Sell${name}`, shown(rates.initSell), shown(rates.maintenanceSell)],
    ] as const
  return [...pair('', market), ...pair(' Limit', limit), ...pair(' Stop', stop)]
}
