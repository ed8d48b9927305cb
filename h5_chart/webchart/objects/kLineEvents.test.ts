/*
 * Checks how stored events are placed in time and how they are read back. The table adds one event
 * to a panel with a given period and time zone, then reads the stored time, which the adding step
 * may have moved to the start of the exchange's day. The last test stores events without a panel,
 * so their times stay as given and only the filter by bars is at work.
 */
import { afterEach, expect, test } from 'vitest'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { kLineEventType } from '../vocabulary/enumerations'
import { webChart_addKLineEventList, webChart_clearKLineEventList, webChart_getKLineEventList } from './kLineEvents'

const { FINANCE, REPORT } = kLineEventType

afterEach(() => {
  clearCharts()
  // Adding appends to the list under 'p', so an event left from one row would turn up beside the
  // single one that the next row expects.
  webChart_clearKLineEventList('p')
})

test.each([
  {
    event: 'a report',
    period: 'H1',
    type: REPORT,
    time: '2024-03-05T14:30:07Z',
    at: '2024-03-05T00:00:07.000Z',
  },
  {
    event: 'a report',
    period: 'M5',
    timezone: 'America/New_York',
    type: REPORT,
    time: '2024-03-05T02:30Z',
    at: '2024-03-04T05:00:00.000Z',
  },
  {
    event: 'a report in summer',
    period: 'H1',
    timezone: 'America/New_York',
    type: REPORT,
    time: '2024-07-05T04:00Z',
    at: '2024-07-05T04:00:00.000Z',
  },
  {
    event: 'a report of an exchange whose time zone is unknown',
    period: 'H1',
    timezone: '',
    type: REPORT,
    time: '2024-03-05T14:30Z',
    at: '2024-03-05T14:30:00.000Z',
  },
  { event: 'a report', period: 'D1', type: REPORT, time: '2024-03-05T14:30Z', at: '2024-03-05T14:30:00.000Z' },
  {
    event: 'economic data',
    period: 'H1',
    type: FINANCE,
    time: '2024-03-05T14:30Z',
    at: '2024-03-05T14:30:00.000Z',
  },
])('$event at $time is shown at $at on the period $period', ({ period, timezone = 'UTC', type, time, at }) => {
  // The time zone must be set before the event is added, because times are moved only at that
  // moment. The `utc` of -5 stays the same in all rows, yet the summer row needs an offset of -4:
  // 04:00Z is then local midnight and stays put, while -5 would give 05:00Z on 4 July.
  Object.assign(addPanel('p', [], { period }).trading_session, { timezone, utc: -5 })
  webChart_addKLineEventList('p', [{ type, time: Date.parse(time) }])
  expect(webChart_getKLineEventList('p').map((event) => new Date(event.time).toISOString())).toEqual([at])
})

test('webChart_getKLineEventList returns the events from the oldest bar to 15 days after the newest one', () => {
  const day = 86_400_000
  // The newest bar opens on 9 March and the oldest on 1 March. The 15 days count from the newest
  // bar's end, 10 March, so the range ends just before 25 March 00:00.
  const bars = makeBars(9, Date.UTC(2024, 2, 9), day)
  const times = ['2024-02-29T23:59Z', '2024-03-01T00:00Z', '2024-03-24T23:59Z', '2024-03-25T00:00Z'].map(Date.parse)
  webChart_addKLineEventList(
    'p',
    times.map((time) => ({ type: FINANCE, time })),
  )
  expect(webChart_getKLineEventList('p', bars).map(({ time }) => time)).toEqual(times.slice(1, 3))
  expect(webChart_getKLineEventList('p')).toHaveLength(4)
  expect(webChart_getKLineEventList('other', bars)).toEqual([])
})
