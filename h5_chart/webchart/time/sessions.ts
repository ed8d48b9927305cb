/**
 * A symbol's weekly trading hours on its main panel: stored as the exchange gives them, in the viewer's offset, and for a
 * trading day that crosses midnight in a virtual zone in which it doesn't. The app calls these with a symbol's trading data.
 */
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, SessionHours } from '../state/records'
import { services } from '../state/services'
import { DAY } from './lengths'

type Week = readonly (readonly SessionHours[])[]

interface SummerWinterYear {
  readonly year: number | string
  readonly summer_time: readonly (readonly [number, number])[]
  readonly winter_time: readonly (readonly [number, number])[]
}

const minutesOfDay = 1440
/** The engine reckons with ranges that lie this much earlier than the server's table. */
const summerTableLead = 2 * DAY

/** Minutes since midnight of an HHMM time. */
export function timeToMinutes(time: number | string): number {
  const value = Number.parseInt(String(time), 10)
  return Math.floor(value / 100) * 60 + (value % 100)
}

/** The HHMM time of minutes since midnight, up to a day early or late. The midnight that ends the day stays 2400. */
export function minutesToTime(minutes: number): number {
  let inDay = minutes
  if (minutes < 0) inDay += minutesOfDay
  else if (minutes > minutesOfDay) inDay -= minutesOfDay
  return Math.floor(inDay / 60) * 100 + (inDay % 60)
}

/** Stores a symbol's hours without the sessions that are only for pricing after hours. */
export function webChartSetTradingSession(
  panelName: string,
  trade: Week,
  pricing: Week,
  utc: number,
  timezone: string,
  dst: boolean,
  summerWinterList: readonly SummerWinterYear[] = [],
): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) return
  const isPricing = (weekday: number, { open, close }: SessionHours) =>
    pricing[weekday]?.some((session) => session.open === open && session.close === close)
  const earlier = (ranges: SummerWinterYear['summer_time']) =>
    ranges.map(([start, end]): [number, number] => [start - summerTableLead, end - summerTableLead])

  Object.assign(panel.trading_session, {
    ori_array: trade.map((sessions, weekday) => sessions.filter((session) => !isPricing(weekday, session))),
    pricing,
    utc,
    timezone,
    dst,
    sumer_winter_time: Object.fromEntries(
      summerWinterList.map(({ year, summer_time, winter_time }) => [
        year,
        { summer: earlier(summer_time), winter: earlier(winter_time) },
      ]),
    ),
    // The panel may have shown a symbol whose trading day crosses midnight.
    origin_trading_hour: undefined,
    trading_across_status: false,
    zoneDiff: undefined,
  })
  _conversionTradingSession(panel)
  services.redrawPanel(panel)
}

/** Works out the hours in the viewer's offset. A session that crosses the viewer's midnight is cut there. */
export function _conversionTradingSession(panel: _PanelParam): void {
  const { ori_array, utc } = panel.trading_session
  const shift = (panel.cur_utc - utc) * 60
  const week: SessionHours[][] = Array.from({ length: 7 }, () => [])
  ori_array.forEach((sessions, weekday) => {
    for (const { open, close } of sessions) {
      const from = dayAndTime(timeToMinutes(open) + shift)
      const to = dayAndTime(timeToMinutes(close) + shift)
      // Between the far ends of the world a session can lie two days away; it has no place in this table.
      if (Math.abs(from.day) > 1 || Math.abs(to.day) > 1) continue
      const fromDay = week[(weekday + from.day + 7) % 7]
      if (from.day === to.day) {
        fromDay.push({ open: from.time, close: to.time })
      } else {
        fromDay.push({ open: from.time, close: 2400 })
        week[(weekday + to.day + 7) % 7].push({ open: 0, close: to.time })
      }
    }
  })
  panel.trading_session.array = week
}

function dayAndTime(minutes: number): { day: number; time: number } {
  const day = Math.floor(minutes / minutesOfDay)
  return { day, time: minutesToTime(minutes - day * minutesOfDay) }
}

export function webChartChangeUtc(panelName: string, utc: number): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) return
  panel.cur_utc = utc
  _conversionTradingSession(panel)
}

/**
 * Moves the hours of a trading day that crosses midnight into a virtual zone in which it is one calendar day: the one whose
 * hours they are. Such a day opens on the evening before when `diff` is set, else on its own. The zone needn't exist anywhere.
 */
export function webchartSetOriginTradingHourByTL(request: { panelName: string; diff: boolean; trade: Week }): void {
  const panel = webChart_GetPanelParamByName(request.panelName)
  const days = request.trade.filter((sessions) => sessions.length > 0)
  if (!panel || days.length === 0) return
  const shift = request.diff
    ? Math.max(...days.map((sessions) => minutesOfDay - timeToMinutes(sessions[0].open)))
    : -Math.max(...days.map((sessions) => timeToMinutes(sessions[sessions.length - 1].close)))

  const session = panel.trading_session
  session.origin_trading_hour = request.trade.map((sessions) =>
    sessions.map(({ open, close }) => ({
      open: dayAndTime(timeToMinutes(open) + shift).time,
      // A close at midnight ends its day.
      close: minutesToTime(timeToMinutes(close) + shift || minutesOfDay),
    })),
  )
  session.trading_across_status = true
  session.zoneDiff = shift / 60
}

/**
 * For hosts: whether a zone moved earlier by `startMinutes` stays within UTC-12, and one moved later by `endMinutes` within
 * UTC+14.
 */
export function checkDiffMinutesWidthZone({ utc = 0, startMinutes = 0, endMinutes = 0 } = {}): [boolean, boolean] {
  return [utc - startMinutes / 60 >= -12, utc + endMinutes / 60 <= 14]
}
