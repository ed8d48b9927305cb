/** The events behind a marker on the chart: what is asked for, and what each kind says in its row. */

import { amountInOrder, dateText } from '../format/bidiText'
import { deviceOffset } from '../format/dates'
import { formatBigNumber, formatFixed } from '../format/numbers'
import { t } from '../locales/translator'

/** The engine's own numbers. */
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

/** The marker that was tapped; times in ms. */
export interface EventMark {
  readonly type: number
  readonly subType?: readonly unknown[]
  readonly sTime: number
  readonly eTime: number
}

type Figure = number | string | null

interface Income {
  readonly period: number
  readonly operatingRevenue?: Figure
  readonly predictionRate?: Figure
  readonly firstPredictionRate?: Figure
  readonly eps?: Figure
  readonly consensus?: Figure
  readonly secondPredictionRate?: Figure
}

/** One event; which fields it has follows from its kind. The odd spelling is the service's. */
export interface EventItem {
  readonly type?: number
  readonly star?: number
  readonly timezone?: number
  readonly currency?: string
  readonly releasedDate?: number
  readonly exDividendDate?: number
  readonly executionTime?: number
  readonly time?: number
  readonly publishTime?: number
  readonly calendarDataModel?: {
    readonly star?: number
    readonly important?: boolean
    readonly countryImg?: string
    readonly title?: string
    readonly actual?: Figure
    readonly consensus?: Figure
    readonly previous?: Figure
    readonly revised?: Figure
    readonly unit?: string
  }
  readonly calenderEventModel?: { readonly star?: number; readonly countryImg?: string; readonly eventContent?: string }
  readonly calenderHolidayModel?: { readonly countryImg?: string; readonly holidayName?: string }
  readonly cashFrom?: number
  readonly cashAmount?: number
  readonly splitFrom?: number
  readonly splitTo?: number
  readonly incomeList?: readonly Income[]
  readonly source?: string
  readonly title?: string
  readonly important?: boolean
  readonly translateTitle?: string
}

const { CALENDAR, DIVIDEND, SPLIT, NEWS } = EventListType
const day = 86_400_000

/** Dividends, splits and reports have a date, but no hour: they are asked for by whole days of the exchange. */
export function eventRange(
  { type, sTime, eTime }: EventMark,
  exchangeOffset: number,
): { startTime: number; endTime: number } {
  if (type === CALENDAR || type === NEWS) return { startTime: sTime, endTime: eTime }
  const shift = exchangeOffset * 3_600_000
  const dayOf = (time: number) => Math.floor((time + shift) / day) * day - shift
  return { startTime: dayOf(sTime), endTime: dayOf(eTime) + day - 1000 }
}

const timeFields = ['releasedDate', 'exDividendDate', 'executionTime', 'time', 'publishTime'] as const

/** Calendar and news in the chart's zone; what has a date alone, in that of its exchange. */
export function eventTime(item: EventItem, type: number, chartOffset = deviceOffset()): string {
  const time = item[timeFields[type]]
  if (type === CALENDAR || type === NEWS) return dateText(time, 1, chartOffset)
  const { timezone = 0 } = item
  const hours = String(Math.abs(timezone)).padStart(2, '0')
  return `${dateText(time, 3, timezone)} (UTC${timezone < 0 ? '-' : '+'}${hours}:00)`
}

/** 1 to 3; holidays and news have none. */
export function eventStars(item: EventItem, type: number): number | undefined {
  if (type === NEWS || (type === CALENDAR && item.type === CalendarItemType.HOLIDAY)) return undefined
  if (type !== CALENDAR) return item.star ?? 0
  return (item.calendarDataModel ?? item.calenderEventModel)?.star ?? 0
}

const isNothing = (value: Figure | undefined) => value === undefined || value === null || value === '' || value === 0

interface LabelledFigure {
  readonly label: string
  readonly value: string
  readonly colour?: string
  /** Corrected since it was published. */
  readonly isRevised?: boolean
}

const colourOf = (difference: number) => (difference > 0 ? 'rise-color' : difference < 0 ? 'fall-color' : undefined)

export function calendarFigures({
  actual,
  consensus,
  previous,
  revised,
  unit,
}: NonNullable<EventItem['calendarDataModel']>) {
  const text = (value: Figure | undefined) =>
    isNothing(value) ? '--' : amountInOrder(formatBigNumber(value, unit === '%' ? '%' : ''))
  const isRevised = !isNothing(revised)
  const hasBoth = !isNothing(actual) && !isNothing(consensus)
  const figures: LabelledFigure[] = [
    {
      label: t('chart.calendar_act_up'),
      value: text(actual),
      colour: hasBoth ? colourOf(Number(actual) - Number(consensus)) : undefined,
    },
    { label: t('chart.calendar_est_up'), value: text(consensus) },
    { label: t('chart.calendar_prev_up'), value: text(isRevised ? revised : previous), isRevised },
  ]
  return figures
}

function amount(value: Figure | undefined, currency = '', isSigned = false): string {
  if (isNothing(value)) return '--'
  const sign = isSigned && Number(value) >= 0 ? '+' : ''
  return amountInOrder(`${sign}${formatBigNumber(formatFixed(value, 2), '', 2).trim()} ${currency}`.trim())
}

/** What a company earned, and how that compares with what was expected. */
export function reportFigures({ currency, timezone, incomeList = [] }: EventItem) {
  const compared = (result: string, value?: Figure, expected?: Figure, difference?: Figure): LabelledFigure[] => [
    { label: result, value: amount(value, currency) },
    ...(isNothing(expected)
      ? []
      : [
          { label: t('chart.expectedValue'), value: amount(expected, currency) },
          {
            label: t('chart.compareExpected'),
            value: amount(difference, currency, true),
            colour: Number(difference) >= 0 ? 'rise-color' : 'fall-color',
          },
        ]),
  ]
  return incomeList.map((income) => ({
    title: `${t('chart.reportPublish')} (${dateText(income.period, 21, timezone)})`,
    blocks: [
      compared(t('chart.operatingIncome'), income.operatingRevenue, income.predictionRate, income.firstPredictionRate),
      compared(t('chart.earningsPerShare'), income.eps, income.consensus, income.secondPredictionRate),
    ],
  }))
}

/** The one line that a dividend or a split has to say. */
export function shareText(item: EventItem, type: number, decimals: number): string | undefined {
  const { cashFrom = 1, cashAmount, currency = '', splitFrom = 1, splitTo = 1 } = item
  if (type === DIVIDEND) {
    const y = `${formatFixed(cashAmount, decimals)} ${currency}`
    return t('chart.dividendPerShare', { x: cashFrom, y }, cashFrom)
  }
  if (type !== SPLIT) return undefined
  return t(splitFrom < splitTo ? 'chart.stockSplit' : 'chart.stockJoin', { x: splitFrom, y: splitTo })
}
