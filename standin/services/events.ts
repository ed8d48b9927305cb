/**
 * Call for the event markers of a chart. For any time range, it returns a few invented events of the requested type.
 */
import { number, readFields, text } from '../fields'
import { utcOffsetHours } from '../market/hours'
import { type Calls, requireSymbol } from './calls'

const flag =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 3 2'%3E%3Cpath fill='%23c33' d='M0 0h3v2H0z'/%3E%3C/svg%3E"

const createReleases = (releasedDate: number) => [
  {
    type: 1,
    releasedDate,
    calendarDataModel: {
      star: 3,
      important: true,
      countryImg: flag,
      title: 'Inflation rate (year)',
      actual: 2.7,
      consensus: 2.5,
      previous: 2.4,
      revised: 2.6,
      unit: '%',
    },
  },
  {
    type: 2,
    releasedDate,
    calenderEventModel: { star: 2, countryImg: flag, eventContent: 'Minutes of the central bank' },
  },
  { type: 3, releasedDate, calenderHolidayModel: { countryImg: flag, holidayName: 'Spring holiday' } },
]
const createDividends = (time: number, timezone: number) => [
  { exDividendDate: time, timezone, star: 2, cashFrom: 10, cashAmount: 2.5, currency: 'USD' },
]
const createSplits = (time: number, timezone: number) => [
  { executionTime: time, timezone, star: 3, splitFrom: 1, splitTo: 4 },
]
const createReports = (time: number, timezone: number) => [
  {
    time,
    timezone,
    star: 3,
    currency: 'USD',
    incomeList: [
      {
        period: time,
        operatingRevenue: 94_836_000_000,
        predictionRate: 93_100_000_000,
        firstPredictionRate: 1_736_000_000,
        eps: 1.57,
        consensus: 1.6,
        secondPredictionRate: -0.03,
      },
    ],
  },
]
const createNews = (publishTime: number, _timezone: number, pageIndex: number) =>
  Array.from({ length: 10 }, (_, i) => ({
    publishTime: publishTime - i * 60_000,
    source: 'Market desk',
    title: `What moved the market, part ${(pageIndex - 1) * 10 + i + 1}`,
    important: i % 4 === 0,
    translateTitle: i % 3 === 0 ? 'A second title in the reader’s language' : undefined,
  }))

/** The function at the index `type` creates the events of this type. */
const eventCreators = [createReleases, createDividends, createSplits, createReports, createNews]
const newsPageCount = 3

export const eventCalls: Calls = {
  'POST /quotes/chart/getEventItemByTime': (call) => {
    const fields = {
      symbolId: text,
      startTime: number,
      endTime: number,
      pageIndex: number,
      type: number,
      review: number,
    }
    const { symbolId, endTime, pageIndex, type } = readFields(call.body, fields, { subType: number })
    const { zone } = requireSymbol(symbolId).hours
    // A marker for a whole day is on the last day of the range, which may begin on the day before.
    const time = endTime - 60_000
    const list = eventCreators[type]?.(time, utcOffsetHours(zone, time), pageIndex) ?? []
    return { list, nextPage: eventCreators[type] === createNews && pageIndex < newsPageCount }
  },
}
