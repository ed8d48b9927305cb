/**
 * Converts the contract terms of a symbol to sections of labelled rows, which `specification.vue` shows. Replaces the
 * trading service's codes with texts.
 */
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
  /** Whether a tap on the row opens the sheet with the margin rates. */
  readonly opensRates?: boolean
}

interface ContractSection {
  readonly title: string
  readonly rows: readonly ContractRow[]
}

/** The account for which the terms are shown. Some terms depend on it. */
interface Account {
  readonly isReplay: boolean
  /** The currency of the trading account. */
  readonly depositCurrency?: string
}

type Labels = readonly string[] | Readonly<Record<number, string>>

const toText = (value: unknown) => String(value ?? '')
/** Returns the label of a code in the user's language, or the code itself if it has no label. */
const labelOf = (labelKeys: Labels, code: unknown): string => {
  const labelKey = (labelKeys as Readonly<Record<number, string>>)[Number(code)]
  return code !== undefined && code !== '' && labelKey ? t(labelKey) : toText(code)
}
const row = (labelKey: string, value: string): ContractRow => ({ label: t(labelKey), value })
const formatMoney = (value: number | undefined) => (value === undefined ? '' : (formatFixed(value, 2) ?? ''))
const formatPlain = (value: number | undefined) => String(toPlainNumberText(value))

/** Joins the names of the bits that are set in `mask`. */
const bitNamesText = (mask: number | undefined, nameKeys: Readonly<Record<number, string>>): string =>
  Object.entries(nameKeys)
    .filter(([bit]) => (Number(mask) & Number(bit)) !== 0)
    .map(([, name]) => t(name))
    .join(', ')

const spreadLabels: Readonly<Record<number, string>> = { 1: 'chart.floatMode', 2: 'chart.fixedMode' }
const spreadText = (mode: number | undefined) => (mode && spreadLabels[mode] ? t(spreadLabels[mode]) : '')

/** Joins the names of `rights`, which are trading or order rights. Leaves out rights without a name. */
const rightsText = (rights: number | number[], labelKeys: Readonly<Record<number, string>>): string =>
  [rights]
    .flat()
    .flatMap((right) => (labelKeys[right] ? [t(labelKeys[right])] : []))
    .join(', ')
/** Returns the names of the rights that `mask` grants, or an empty text if the service has sent no mask. */
export const tradeRightsText = (mask: number | undefined): string =>
  mask === undefined ? '' : rightsText(splitTradeRights(mask), tradeRightLabels)
export const orderRightsText = (mask: number | undefined): string =>
  mask === undefined ? '' : rightsText(splitOrderRights(mask), orderRightLabels)

/** The ends of the text keys for commissions, by the time at which the commission is charged. */
const timingKeys: Readonly<Record<number, string>> = {
  [CommissionTiming.open]: 'ByBuy',
  [CommissionTiming.close]: 'BySell',
  [CommissionTiming.openAndClose]: 'ByAll',
}
/** Describes a commission, such as "3 Points/lot, charged at open and close". */
export function commissionText(rule: CommissionRule): string {
  const {
    commissionsMode: mode = CommissionMode.fixedAmount,
    commissionsTiming = CommissionTiming.openAndClose,
    commissions = 0,
    commissionsCurrency = 'USD',
    minCommissions = 0,
    minCommissionsCurrency = 'USD',
  } = rule
  const timingKey = timingKeys[commissionsTiming]
  if (!timingKey) return ''
  const isPercent = mode === CommissionMode.percentagePrice
  const minimumKey = Number(minCommissions) ? 'WidthMin' : ''
  return t(`chart.commissions${minimumKey}${isPercent ? 'Percent' : 'Fixed'}${timingKey}`, {
    x: isPercent ? toPlainNumberText(Number((Number(commissions) * 100).toFixed(10))) : commissions,
    xunit: isPercent ? '' : mode === CommissionMode.fixedPoints ? 'Points' : commissionsCurrency,
    y: minCommissions,
    yunit: minCommissionsCurrency,
  })
}

function commissionRows(stock: Stock, { isReplay }: Account): ContractRow[] {
  if (isReplay) {
    const values = { x: stock.commissions ?? 0, xunit: 'USD', y: 0.01, yunit: 'USD' }
    return [{ label: '', value: t('chart.commissionsWidthMinFixedByBuy', values) }]
  }
  return [...(stock.commissionsConf ?? [])].reverse().map((rule) => ({ label: '', value: commissionText(rule) }))
}

/** The type of swap fees that are in the currency of the trading account. */
const depositCurrencySwapType = 4
const swapTypeText = ({ swapType }: Stock, account: Account) =>
  Number(swapType) === depositCurrencySwapType && account.depositCurrency
    ? account.depositCurrency
    : labelOf(specLabelTables.swapType, swapType)

/**
 * Returns the contract terms in sections, without the trading hours. Leaves out commissions and swap
 * fees if the symbol has none.
 */
export function contractSections(stock: Stock, account: Account): ContractSection[] {
  const commissions = commissionRows(stock, account)
  const section = (titleKey: string, ...rows: ContractRow[]) => ({ title: t(titleKey), rows })
  return [
    section(
      'chart.baseInfo',
      row('chart.stockCode', toText(stock.uniqueCode)),
      row('chart.stockFullName', toText(stock.name)),
      row('chart.symbolType', labelOf(symbolTypeLabels, stock.symbolType)),
      row('chart.decimalPlaces', toText(stock.digits)),
      row('chart.contractSize', toText(stock.contractSize)),
      row('chart.tradespred', spreadText(stock.spread)),
      row('chart.stoplosslevel', toText(stock.stopsLevel)),
      row('chart.Icondrawing', labelOf(specLabelTables.chartMode, stock.chartMode)),
    ),
    section(
      'chart.profitLoassPay',
      row('chart.prePaymentcurrency', toText(stock.marginCurrency)),
      row('chart.profitLoassCurrency', toText(stock.profitCurrency)),
      row('chart.settlementMode', labelOf(specLabelTables.calculation, stock.calculation)),
      { label: 'Tick Size', value: formatMoney(stock.tickSize) },
      { label: 'Tick Price', value: formatMoney(stock.tickPrice) },
      row('chart.initialprepayment', formatMoney(stock.initialMargin)),
      row('chart.maintenanceMargin', formatMoney(stock.maintenanceMargin)),
      { label: t('chart.prepaymentratio'), value: t('chart.clickToView'), opensRates: true },
    ),
    section(
      'chart.tradeAttrube',
      row('chart.transactionMode', labelOf(specLabelTables.matchMode, stock.matchMode)),
      row('chart.tradePower', tradeRightsText(stock.tradeRight)),
      row('chart.orderType', orderRightsText(stock.orderRight)),
      row('chart.fillMode', labelOf(specLabelTables.fillingType, stock.fillingType)),
      row('chart.overtimeType', bitNamesText(stock.expirationType, expirationTypeLabels)),
    ),
    section(
      'chart.closeAttrubete',
      row('chart.mintradeCount', formatPlain(stock.dispMinVolume)),
      row('chart.maxtradeCount', formatPlain(stock.dispMaxVolume)),
      row('chart.tradeStep', formatPlain(stock.volumeStep)),
    ),
    ...(commissions.length > 0 ? [section('chart.procedure', ...commissions)] : []),
    ...(stock.swapStatus === 1
      ? [
          section(
            'chart.inventoryfeerules',
            row('chart.inventoryfeecompute', swapTypeText(stock, account)),
            row('chart.buyorderinventoryfee', toText(stock.swapLong)),
            row('chart.sellorderinventoryfee', toText(stock.swapShort)),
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
  /** The columns of the table: the weekdays, then the trading hours for each kind of session. */
  readonly columns: readonly { readonly name: string; readonly days: readonly string[] }[]
}

/** Kinds of sessions, with the text keys of their names. */
const regularSessions: readonly (readonly [SessionKind, string])[] = [
  ['quotes', 'chart.maincontainer_market'],
  ['trade', 'chart.trade'],
]
const specialSessions: readonly (readonly [SessionKind, string])[] = [
  ['preMarket', 'chart.preMarketTrading'],
  ['afterHours', 'chart.nextMarketTrading'],
  ['openCompetition', 'chart.openCompetition'],
  ['closeCompetition', 'chart.closeCompetition'],
  ['pricing', 'chart.nextMarketTradingPostPrice'],
]

/** Converts 930 to "9:30". */
const formatClock = (hhmm: number) => `${Math.floor(hhmm / 100)}:${String(hhmm % 100).padStart(2, '0')}`

/**
 * Returns the trading hours of a week as tables: one for the regular sessions, and one for special
 * sessions if the symbol has any.
 */
export function tradingHoursTables({ tradeSessions, timezone }: Stock): HoursTable[] {
  if (!tradeSessions) return []
  const { data } = parseTradeSessions(tradeSessions)
  const createTable = (titleKey: string, sessionKinds: typeof regularSessions): HoursTable => ({
    title: `${t(titleKey)} (${timezone ?? ''})`,
    columns: [
      { name: t('chart.time'), days: specLabelTables.week.map((day) => t(day)) },
      ...sessionKinds.flatMap(([kind, labelKey]) => {
        const days = data[kind].map((sessions) =>
          sessions
            .filter(({ open, close }) => open !== 0 || close !== 0)
            .map(({ open, close }) => `${formatClock(open)} - ${formatClock(close)}`)
            .join(', '),
        )
        return days.some(Boolean) ? [{ name: t(labelKey), days: days.map((text) => text || '---') }] : []
      }),
    ],
  })
  return [
    createTable('chart.tradeTimeRange', regularSessions),
    createTable('chart.specialPeriod', specialSessions),
  ].filter(({ columns }) => columns.length > 1)
}

/** Returns the name, the initial margin rate and the maintenance margin rate of each order type. */
export function marginRateRows({ market, limit, stop }: Stock): readonly (readonly [string, string, string])[] {
  const rateText = (rate: number | string | undefined) => (rate === undefined || rate === '' ? '--' : String(rate))
  const buyAndSellRows = (name: string, rates: MarginRates = {}) =>
    [
      [`Buy${name}`, rateText(rates.initBuy), rateText(rates.maintenanceBuy)],
      [`Sell${name}`, rateText(rates.initSell), rateText(rates.maintenanceSell)],
    ] as const
  return [...buyAndSellRows('', market), ...buyAndSellRows(' Limit', limit), ...buyAndSellRows(' Stop', stop)]
}
