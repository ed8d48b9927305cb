/**
 * The kinds of events behind the event markers on the chart: the time range of their request, and the texts that
 * `eventList.vue` shows for them.
 */

import { addDirectionMarks, dateText } from '../format/bidiText'
import { DateFormat } from '../format/datePatterns'
import { deviceOffset } from '../format/dates'
import { formatBigNumber, formatFixed } from '../format/numbers'
import { trendClassOf } from '../format/quotes'
import { t } from '../locales/translator'
import { findUtcOffset } from '../tables/utcOffsets'

/** The kinds of events. The engine uses the same numbers. */
export const EventListType = { CALENDAR: 0, DIVIDEND: 1, SPLIT: 2, REPORT: 3, NEWS: 4 } as const
export const CalendarItemType = { DATA: 1, EVENT: 2, HOLIDAY: 3 } as const
const NewsSubType = { NOTICE: 1, MESSAGE: 2, VARIETY: 3 } as const

export const eventTitles = [
  'chart.financialCalendar',
  'chart.dividend',
  'chart.splitStock',
  'chart.financialReport',
  'chart.news',
] as const
export const newsTabs = [
  { value: NewsSubType.MESSAGE, label: 'chart.quickInformation' },
  { value: NewsSubType.NOTICE, label: 'chart.notice' },
  { value: NewsSubType.VARIETY, label: 'chart.news' },
] as const

/** The event marker that the user has tapped. Its times are in ms. */
export interface EventMark {
  readonly type: number
  readonly subType?: readonly unknown[]
  readonly sTime: number
  readonly eTime: number
}

type ReportedValue = number | string | null

interface Income {
  /** A time in the reported month, ms. */
  readonly period: number
  /** The revenue, the expected revenue, and the difference between them. */
  readonly operatingRevenue?: ReportedValue
  readonly predictionRate?: ReportedValue
  readonly firstPredictionRate?: ReportedValue
  /** The earnings per share, the expected ones, and the difference between them. */
  readonly eps?: ReportedValue
  readonly consensus?: ReportedValue
  readonly secondPredictionRate?: ReportedValue
}

/**
 * An event that is marked on the chart, such as a dividend, a financial report or news. Each kind of event has other
 * fields. Their names, some of them misspelt, are those of the service. Times are in ms.
 */
export interface EventItem {
  /** Only in the economic calendar: a value of `CalendarItemType`. */
  readonly type?: number
  /** The importance, from 0 to 3. */
  readonly star?: number
  /** The offset of the exchange from UTC on the date of the event, in hours: -4 for New York in summer. */
  readonly timezone?: number
  readonly currency?: string
  /**
   * The time of the event. Each kind of event has another field: calendar, dividend, split, financial report, news.
   * Dividends, splits and reports have midnight at the exchange.
   */
  readonly releasedDate?: number
  readonly exDividendDate?: number
  readonly executionTime?: number
  readonly time?: number
  readonly publishTime?: number
  readonly calendarDataModel?: {
    readonly star?: number
    readonly important?: boolean
    /** The complete URL of a flag, also in the next two records. */
    readonly countryImg?: string
    readonly title?: string
    readonly actual?: ReportedValue
    readonly consensus?: ReportedValue
    readonly previous?: ReportedValue
    readonly revised?: ReportedValue
    readonly unit?: string
  }
  readonly calenderEventModel?: { readonly star?: number; readonly countryImg?: string; readonly eventContent?: string }
  readonly calenderHolidayModel?: { readonly countryImg?: string; readonly holidayName?: string }
  /** The dividend is `cashAmount` for every `cashFrom` shares. */
  readonly cashFrom?: number
  readonly cashAmount?: number
  /** A split turns `splitFrom` shares into `splitTo`. */
  readonly splitFrom?: number
  readonly splitTo?: number
  readonly incomeList?: readonly Income[]
  readonly source?: string
  readonly title?: string
  readonly important?: boolean
  readonly translateTitle?: string
}

const { CALENDAR, DIVIDEND, SPLIT, NEWS } = EventListType
const dayMs = 86_400_000

/**
 * Returns the time range of the request. Dividends, splits and reports have a date without an hour, so their range is
 * extended to whole days at the exchange. `exchangeOffset` returns its offset from UTC at a time, in hours.
 */
export function eventRange({ type, sTime, eTime }: EventMark, exchangeOffset: (time: number) => number) {
  if (type === CALENDAR || type === NEWS) return { startTime: sTime, endTime: eTime }
  function startOfDay(time: number): number {
    const offsetMs = exchangeOffset(time) * 3_600_000
    return Math.floor((time + offsetMs) / dayMs) * dayMs - offsetMs
  }
  return { startTime: startOfDay(sTime), endTime: startOfDay(eTime) + dayMs - 1000 }
}

/** The field with the time of an event, for each kind of event. */
const timeFields = ['releasedDate', 'exDividendDate', 'executionTime', 'time', 'publishTime'] as const

/**
 * Returns the time of a calendar event or of news in the chart's time zone. Other events only have a date, which is in
 * the time zone of their exchange.
 */
export function eventTimeText(item: EventItem, type: number, chartOffset = deviceOffset()): string {
  const time = item[timeFields[type]]
  if (type === CALENDAR || type === NEWS) return dateText(time, DateFormat.dateAndSeconds, chartOffset)
  const { timezone = 0 } = item
  return `${dateText(time, DateFormat.date, timezone)} (UTC${findUtcOffset(timezone)?.label ?? timezone})`
}

/** Returns the number of stars of an event. Holidays and news have none. */
export function eventStarCount(item: EventItem, type: number): number | undefined {
  if (type === NEWS) return undefined
  if (type !== CALENDAR) return item.star ?? 0
  if (item.type === CalendarItemType.HOLIDAY) return undefined
  return (item.calendarDataModel ?? item.calenderEventModel)?.star ?? 0
}

const isEmptyOrZero = (value: ReportedValue | undefined) =>
  value === undefined || value === null || value === '' || value === 0

interface LabelledValue {
  readonly label: string
  readonly value: string
  readonly colour?: string
  /** Whether the value has been corrected since its publication. */
  readonly isRevised?: boolean
}

/** Returns the published, the expected and the previous value of a calendar event. */
export function calendarValues(data: NonNullable<EventItem['calendarDataModel']>): LabelledValue[] {
  const { actual, consensus, previous, revised, unit } = data
  const valueText = (value: ReportedValue | undefined) =>
    isEmptyOrZero(value) ? '--' : addDirectionMarks(formatBigNumber(value, unit === '%' ? '%' : ''))
  const isComparable = !isEmptyOrZero(actual) && !isEmptyOrZero(consensus)
  const trendClass = isComparable ? trendClassOf(Number(actual) - Number(consensus)) : undefined
  const isRevised = !isEmptyOrZero(revised)
  return [
    { label: t('chart.calendar_act_up'), value: valueText(actual), colour: trendClass },
    { label: t('chart.calendar_est_up'), value: valueText(consensus) },
    { label: t('chart.calendar_prev_up'), value: valueText(isRevised ? revised : previous), isRevised },
  ]
}

function formatAmount(value: ReportedValue | undefined, currency = '', isSigned = false): string {
  if (isEmptyOrZero(value)) return '--'
  const sign = isSigned && Number(value) >= 0 ? '+' : ''
  // Rounded first, because `formatBigNumber` would write 0.004 with an exponent.
  const roundedValue = formatFixed(value, 2)
  const amount = formatBigNumber(roundedValue, '', 2).trim()
  return addDirectionMarks(`${sign}${amount} ${currency}`.trim())
}

interface ReportedFigure {
  readonly labelKey: string
  readonly value?: ReportedValue
  readonly expected?: ReportedValue
  /** The difference between the value and the expected value. */
  readonly difference?: ReportedValue
}

/**
 * Returns a row with a figure of a financial report, and rows that compare it with the expected value if there is one.
 */
function figureRows({ labelKey, value, expected, difference }: ReportedFigure, currency?: string): LabelledValue[] {
  const valueRow = { label: t(labelKey), value: formatAmount(value, currency) }
  if (isEmptyOrZero(expected)) return [valueRow]
  return [
    valueRow,
    { label: t('chart.expectedValue'), value: formatAmount(expected, currency) },
    {
      label: t('chart.compareExpected'),
      value: formatAmount(difference, currency, true),
      colour: Number(difference) >= 0 ? 'rise-color' : 'fall-color',
    },
  ]
}

/** Returns the revenue and the earnings per share of each report, compared with the expected values. */
export function financialReports({ currency, timezone, incomeList = [] }: EventItem) {
  // The service names the expected revenue `predictionRate`, but the expected earnings `consensus`.
  return incomeList.map((income) => {
    const revenue: ReportedFigure = {
      labelKey: 'chart.operatingIncome',
      value: income.operatingRevenue,
      expected: income.predictionRate,
      difference: income.firstPredictionRate,
    }
    const earningsPerShare: ReportedFigure = {
      labelKey: 'chart.earningsPerShare',
      value: income.eps,
      expected: income.consensus,
      difference: income.secondPredictionRate,
    }
    return {
      title: `${t('chart.reportPublish')} (${dateText(income.period, DateFormat.month, timezone)})`,
      blocks: [figureRows(revenue, currency), figureRows(earningsPerShare, currency)],
    }
  })
}

/** Describes a dividend or a split in one line. */
export function dividendOrSplitText(item: EventItem, type: number, decimals: number): string | undefined {
  const { cashFrom = 1, cashAmount, currency = '', splitFrom = 1, splitTo = 1 } = item
  if (type === DIVIDEND) {
    const dividendText = `${formatFixed(cashAmount, decimals)} ${currency}`
    return t('chart.dividendPerShare', { x: cashFrom, y: dividendText }, cashFrom)
  }
  if (type !== SPLIT) return undefined
  return t(splitFrom < splitTo ? 'chart.stockSplit' : 'chart.stockJoin', { x: splitFrom, y: splitTo })
}
