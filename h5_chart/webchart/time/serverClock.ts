/**
 * The server's own time zone, in which some symbols are traded: UTC+2 in winter, UTC+3 in summer. Use this module
 * wherever trading days of these symbols are displayed or computed.
 */
import type { TradingSession } from '../state/records'
import { HOUR } from './lengths'
import { zoneOffset } from './zoneOffsets'

export type ServerClock = Pick<TradingSession, 'utc' | 'dst' | 'sumer_winter_time'>

/**
 * Hours between New York and the server. The trading day ends at 17:00 in New York, which is midnight on the server.
 */
const hoursAheadOfNewYork = 7

/**
 * Returns the server's offset from UTC in hours. Uses the summer time table of the year if there is one, otherwise New
 * York's summer time, if the server has summer time.
 */
export function serverOffsetHours(time: number, { utc, dst, sumer_winter_time }: ServerClock): number {
  const seasons = sumer_winter_time[new Date(time).getFullYear()]
  if (!seasons) return dst ? zoneOffset('America/New_York', time) / HOUR + hoursAheadOfNewYork : utc
  if (seasons.summer.length === 0) return utc
  const [summerStart, summerEnd] = seasons.summer[0]
  const isSummer = time > summerStart && time < summerEnd
  const isWinter = time < summerStart || time > summerEnd
  // The server's offset is 2 in winter and 3 in summer. `utc` may be that of the other season.
  if (utc === 3 && isWinter) return 2
  if (utc === 2 && isSummer) return 3
  return utc
}
