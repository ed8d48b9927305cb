/**
 * Converts the contract terms of a symbol to sections of labelled rows, which `specification.vue` shows. Replaces the
 * trading service's codes with texts.
 */
import { twoDigits } from '../format/dates'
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
  // `Number('')` is 0, and 0 may have a label.
  if (code === undefined || code === '') return ''
  const labelKey = (labelKeys as Readonly<Record<number, string>>)[Number(code)]
  return labelKey ? t(labelKey) : toText(code)
}
const row = (labelKey: string, value: string): ContractRow => ({ label: t(labelKey), value })
const formatMoney = (value: number | undefined, decimals = 2) =>
  value === undefined ? '' : (formatFixed(value, decimals) ?? '')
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
function rightsText(rights: number | number[], labelKeys: Readonly<Record<number, string>>): string {
  const namedRights = [rights].flat().filter((right) => labelKeys[right])
  return namedRights.map((right) => t(labelKeys[right])).join(', ')
}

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
  const minimumKey = Number(minCommissions) ? 'WidthMin' : ''
  const minimum = { y: minCommissions, yunit: minCommissionsCurrency }
  if (mode === CommissionMode.percentagePrice) {
    // Removes rounding errors, such as 0.07 * 100 = 7.000000000000001.
    const percentage = Number((Number(commissions) * 100).toFixed(10))
    const values = { x: toPlainNumberText(percentage), xunit: '', ...minimum }
    return t(`chart.commissions${minimumKey}Percent${timingKey}`, values)
  }

  const unit = mode === CommissionMode.fixedPoints ? 'Points' : commissionsCurrency
  return t(`chart.commissions${minimumKey}Fixed${timingKey}`, { x: commissions, xunit: unit, ...minimum })
}

function commissionRows(stock: Stock, { isReplay }: Account): ContractRow[] {
  if (isReplay) {
    const values = { x: stock.commissions ?? 0, xunit: 'USD', y: 0.01, yunit: 'USD' }
    return [{ label: '', value: t('chart.commissionsWidthMinFixedByBuy', values) }]
  }
  const newestRulesFirst = [...(stock.commissionsConf ?? [])].reverse()
  return newestRulesFirst.map((rule) => ({ label: '', value: commissionText(rule) }))
}

/** The type of swap fees that are in the currency of the trading account. */
const depositCurrencySwapType = 4
function swapTypeText({ swapType }: Stock, { depositCurrency }: Account): string {
  if (Number(swapType) === depositCurrencySwapType && depositCurrency) return depositCurrency
  return labelOf(specLabelTables.swapType, swapType)
}

const section = (titleKey: string, rows: ContractRow[]): ContractSection => ({ title: t(titleKey), rows })

/**
 * Returns the contract terms in sections, without the trading hours. Leaves out commissions and swap
 * fees if the symbol has none.
 */
export function contractSections(stock: Stock, account: Account): ContractSection[] {
  const commissions = commissionRows(stock, account)
  const sections = [
    section('chart.baseInfo', [
      row('chart.stockCode', toText(stock.uniqueCode)),
      row('chart.stockFullName', toText(stock.name)),
      row('chart.symbolType', labelOf(symbolTypeLabels, stock.symbolType)),
      row('chart.decimalPlaces', toText(stock.digits)),
      row('chart.contractSize', toText(stock.contractSize)),
      row('chart.tradespred', spreadText(stock.spread)),
      row('chart.stoplosslevel', toText(stock.stopsLevel)),
      row('chart.Icondrawing', labelOf(specLabelTables.chartMode, stock.chartMode)),
    ]),
    section('chart.profitLoassPay', [
      row('chart.prePaymentcurrency', toText(stock.marginCurrency)),
      row('chart.profitLoassCurrency', toText(stock.profitCurrency)),
      row('chart.settlementMode', labelOf(specLabelTables.calculation, stock.calculation)),
      { label: 'Tick Size', value: formatMoney(stock.tickSize, Math.max(2, Number(stock.digits) || 0)) },
      { label: 'Tick Price', value: formatMoney(stock.tickPrice) },
      row('chart.initialprepayment', formatMoney(stock.initialMargin)),
      row('chart.maintenanceMargin', formatMoney(stock.maintenanceMargin)),
      { label: t('chart.prepaymentratio'), value: t('chart.clickToView'), opensRates: true },
    ]),
    section('chart.tradeAttrube', [
      row('chart.transactionMode', labelOf(specLabelTables.matchMode, stock.matchMode)),
      row('chart.tradePower', tradeRightsText(stock.tradeRight)),
      row('chart.orderType', orderRightsText(stock.orderRight)),
      row('chart.fillMode', labelOf(specLabelTables.fillingType, stock.fillingType)),
      row('chart.overtimeType', bitNamesText(stock.expirationType, expirationTypeLabels)),
    ]),
    section('chart.closeAttrubete', [
      row('chart.mintradeCount', formatPlain(stock.dispMinVolume)),
      row('chart.maxtradeCount', formatPlain(stock.dispMaxVolume)),
      row('chart.tradeStep', formatPlain(stock.volumeStep)),
    ]),
  ]
  if (commissions.length > 0) sections.push(section('chart.procedure', commissions))
  if (stock.swapStatus === 1) sections.push(swapSection(stock, account))
  return sections
}

function swapSection(stock: Stock, account: Account): ContractSection {
  const { swapLong, swapShort, swapCoefficient } = stock
  return section('chart.inventoryfeerules', [
    row('chart.inventoryfeecompute', swapTypeText(stock, account)),
    row('chart.buyorderinventoryfee', toText(swapLong)),
    row('chart.sellorderinventoryfee', toText(swapShort)),
    row('chart.swapCoefficient', swapCoefficient ? `${t('chart.fromSunToSat')}${swapCoefficient}` : ''),
  ])
}

interface HoursColumn {
  readonly name: string
  readonly days: readonly string[]
}

interface HoursTable {
  readonly title: string
  /** The weekdays, then the trading hours for each kind of session. */
  readonly columns: readonly HoursColumn[]
}

interface SessionName {
  readonly kind: SessionKind
  readonly labelKey: string
}

const regularSessions: readonly SessionName[] = [
  { kind: 'quotes', labelKey: 'chart.maincontainer_market' },
  { kind: 'trade', labelKey: 'chart.trade' },
]
const specialSessions: readonly SessionName[] = [
  { kind: 'preMarket', labelKey: 'chart.preMarketTrading' },
  { kind: 'afterHours', labelKey: 'chart.nextMarketTrading' },
  { kind: 'openCompetition', labelKey: 'chart.openCompetition' },
  { kind: 'closeCompetition', labelKey: 'chart.closeCompetition' },
  { kind: 'pricing', labelKey: 'chart.nextMarketTradingPostPrice' },
]

/** Converts 930 to "9:30". */
const formatClock = (hhmm: number) => `${Math.floor(hhmm / 100)}:${twoDigits(hhmm % 100)}`

/**
 * Returns the trading hours of a week as tables: one for the regular sessions, and one for special
 * sessions if the symbol has any.
 */
export function tradingHoursTables({ tradeSessions, timezone }: Stock): HoursTable[] {
  if (!tradeSessions) return []
  const { data } = parseTradeSessions(tradeSessions)
  const weekdays: HoursColumn = { name: t('chart.time'), days: specLabelTables.week.map((day) => t(day)) }
  const createTable = (titleKey: string, sessionNames: readonly SessionName[]): HoursTable => {
    const hours = sessionNames.map(({ kind, labelKey }) => ({ name: t(labelKey), days: data[kind].map(sessionsText) }))
    const usedKinds = hours.filter(({ days }) => days.some((text) => text !== noSessions))
    return { title: `${t(titleKey)} (${timezone ?? ''})`, columns: [weekdays, ...usedKinds] }
  }
  const tables = [
    createTable('chart.tradeTimeRange', regularSessions),
    createTable('chart.specialPeriod', specialSessions),
  ]
  // Leaves out a table that contains only the weekdays.
  return tables.filter(({ columns }) => columns.length > 1)
}

/** The text for a day without trading hours. */
const noSessions = '---'

/** Returns the trading hours of a day. A session from 0 to 0 is an empty entry. */
function sessionsText(sessions: readonly { readonly open: number; readonly close: number }[]): string {
  const realSessions = sessions.filter(({ open, close }) => open !== 0 || close !== 0)
  return realSessions.map(({ open, close }) => `${formatClock(open)} - ${formatClock(close)}`).join(', ') || noSessions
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
