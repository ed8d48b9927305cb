/**
 * Stores the weekly trading hours of a symbol in its main panel, in the time zones of the exchange and of the user.
 * Trading hours that cross midnight are also stored in a virtual time zone, in which each trading day is one calendar
 * day. The page calls these functions with the symbol's trading data.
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

const minutesPerDay = 1440
/**
 * The summer time table is stored with dates that are this many ms earlier than the server's. The
 * engine relies on these dates.
 */
const summerTableShift = 2 * DAY

/** Converts an HHMM time to minutes since midnight. */
export function timeToMinutes(hhmm: number | string): number {
  const value = Number.parseInt(String(hhmm), 10)
  return Math.floor(value / 100) * 60 + (value % 100)
}

/**
 * Converts minutes since midnight to an HHMM time. Accepts values up to one day too low or too high. 1440 minutes
 * become 2400, the midnight at the end of the day.
 */
export function minutesToTime(minutes: number): number {
  let minuteOfDay = minutes
  if (minutes < 0) minuteOfDay += minutesPerDay
  else if (minutes > minutesPerDay) minuteOfDay -= minutesPerDay
  return Math.floor(minuteOfDay / 60) * 100 + (minuteOfDay % 60)
}

/** Stores the trading hours of a symbol. Omits sessions in which the symbol has prices but can't be traded. */
export function webChartSetTradingSession(
  panelName: string,
  tradingWeek: Week,
  pricingWeek: Week,
  offsetHours: number,
  timezone: string,
  dst: boolean,
  summerWinterList: readonly SummerWinterYear[] = [],
): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) return
  const isPricingSession = (weekday: number, { open, close }: SessionHours) =>
    pricingWeek[weekday]?.some((session) => session.open === open && session.close === close)
  const moveEarlier = (ranges: SummerWinterYear['summer_time']) =>
    ranges.map(([start, end]): [number, number] => [start - summerTableShift, end - summerTableShift])

  Object.assign(panel.trading_session, {
    ori_array: tradingWeek.map((sessions, weekday) =>
      sessions.filter((session) => !isPricingSession(weekday, session)),
    ),
    pricing: pricingWeek,
    utc: offsetHours,
    timezone,
    dst,
    sumer_winter_time: Object.fromEntries(
      summerWinterList.map(({ year, summer_time, winter_time }) => [
        year,
        { summer: moveEarlier(summer_time), winter: moveEarlier(winter_time) },
      ]),
    ),
    // Resets the fields of a previous symbol whose trading day crossed midnight.
    origin_trading_hour: undefined,
    trading_across_status: false,
    zoneDiff: undefined,
  })
  _conversionTradingSession(panel)
  services.redrawPanel(panel)
}

/** Computes the trading hours in the user's time zone. Sessions that cross midnight there are split. */
export function _conversionTradingSession(panel: _PanelParam): void {
  const { ori_array, utc } = panel.trading_session
  const shiftMinutes = (panel.cur_utc - utc) * 60
  const week: SessionHours[][] = Array.from({ length: 7 }, () => [])
  ori_array.forEach((sessions, weekday) => {
    for (const { open, close } of sessions) {
      const opening = splitMinutes(timeToMinutes(open) + shiftMinutes)
      const closing = splitMinutes(timeToMinutes(close) + shiftMinutes)
      // If two time zones are far apart, a session can move by two days. Such sessions are omitted.
      if (Math.abs(opening.day) > 1 || Math.abs(closing.day) > 1) continue
      const openingDay = week[(weekday + opening.day + 7) % 7]
      if (opening.day === closing.day) {
        openingDay.push({ open: opening.hhmm, close: closing.hhmm })
      } else {
        openingDay.push({ open: opening.hhmm, close: 2400 })
        week[(weekday + closing.day + 7) % 7].push({ open: 0, close: closing.hhmm })
      }
    }
  })
  panel.trading_session.array = week
}

function splitMinutes(minutes: number): { day: number; hhmm: number } {
  const day = Math.floor(minutes / minutesPerDay)
  return { day, hhmm: minutesToTime(minutes - day * minutesPerDay) }
}

export function webChartChangeUtc(panelName: string, offsetHours: number): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) return
  panel.cur_utc = offsetHours
  _conversionTradingSession(panel)
}

/**
 * Stores trading hours that cross midnight. Shifts them to a virtual time zone, in which each trading
 * day is one calendar day. This zone may have an offset that no real zone has.
 *
 * With `diff`, a trading day begins on the evening before its date. Otherwise, it ends after the
 * midnight at the end of its date.
 */
export function webchartSetOriginTradingHourByTL(request: { panelName: string; diff: boolean; trade: Week }): void {
  const panel = webChart_GetPanelParamByName(request.panelName)
  const days = request.trade.filter((sessions) => sessions.length > 0)
  if (!panel || days.length === 0) return
  const shiftMinutes = request.diff
    ? Math.max(...days.map((sessions) => minutesPerDay - timeToMinutes(sessions[0].open)))
    : -Math.max(...days.map((sessions) => timeToMinutes(sessions[sessions.length - 1].close)))

  const session = panel.trading_session
  session.origin_trading_hour = request.trade.map((sessions) =>
    sessions.map(({ open, close }) => ({
      open: splitMinutes(timeToMinutes(open) + shiftMinutes).hhmm,
      // A close at midnight is 2400 of the ending day, not 0 of the next day.
      close: minutesToTime(timeToMinutes(close) + shiftMinutes || minutesPerDay),
    })),
  )
  session.trading_across_status = true
  session.zoneDiff = shiftMinutes / 60
}

/**
 * Called by hosts. Returns whether a time zone moved earlier by `startMinutes` stays within UTC-12, and whether one
 * moved later by `endMinutes` stays within UTC+14.
 */
export function checkDiffMinutesWidthZone({ utc = 0, startMinutes = 0, endMinutes = 0 } = {}): [boolean, boolean] {
  return [utc - startMinutes / 60 >= -12, utc + endMinutes / 60 <= 14]
}
