/**
 * The clock of the server's own zone, by which symbols with the special time zone trade: at 2 hours in winter and 3 in
 * summer. Whatever shows or reckons their days asks here.
 */
import type { TradingSession } from '../state/records'
import { HOUR } from './lengths'
import { zoneOffset } from './zoneOffsets'

export type ServerClock = Pick<TradingSession, 'utc' | 'dst' | 'sumer_winter_time'>

/** The market's day ends at 17:00 in New York, which is the server's midnight. */
const aheadOfNewYork = 7

/** Hours east of UTC at a time: by the year's table, else by New York's clocks if the server has summer time at all. */
export function serverOffset(time: number, { utc, dst, sumer_winter_time }: ServerClock): number {
  const year = sumer_winter_time[new Date(time).getFullYear()]
  if (!year) return dst ? zoneOffset('America/New_York', time) / HOUR + aheadOfNewYork : utc
  if (year.summer.length === 0) return utc
  const [start, end] = year.summer[0]
  if (utc === 3 && (time < start || time > end)) return 2
  if (utc === 2 && time > start && time < end) return 3
  return utc
}
