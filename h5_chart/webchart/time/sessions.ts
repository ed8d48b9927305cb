/**
 * Stores the weekly trading hours of a symbol in its main panel, in the time zones of the exchange and of the user.
 * Trading hours that cross midnight are also stored in a virtual time zone, in which each trading day is one calendar
 * day. The page calls these functions with the symbol's trading data.
 */
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, SessionHours, SummerWinterTable, TradingWeek } from '../state/records'
import { services } from '../state/services'
import { DAY } from './lengths'

type Season = readonly [start: number, end: number]

interface SummerWinterYear {
  readonly year: number | string
  readonly summer_time: readonly Season[]
  readonly winter_time: readonly Season[]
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
  tradingWeek: TradingWeek,
  pricingWeek: TradingWeek,
  offsetHours: number,
  timezone: string,
  dst: boolean,
  summerWinterList: readonly SummerWinterYear[] = [],
): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) return
  Object.assign(panel.trading_session, {
    ori_array: withoutPricingSessions(tradingWeek, pricingWeek),
    pricing: pricingWeek,
    utc: offsetHours,
    timezone,
    dst,
    sumer_winter_time: toSummerWinterTable(summerWinterList),
    // Resets the fields of a previous symbol whose trading day crossed midnight.
    origin_trading_hour: undefined,
    trading_across_status: false,
    zoneDiff: undefined,
  })
  _conversionTradingSession(panel)
  services.redrawPanel(panel)
}

function withoutPricingSessions(tradingWeek: TradingWeek, pricingWeek: TradingWeek): SessionHours[][] {
  const isPricingSession = (weekday: number, { open, close }: SessionHours) =>
    pricingWeek[weekday]?.some((session) => session.open === open && session.close === close)
  return tradingWeek.map((sessions, weekday) => sessions.filter((session) => !isPricingSession(weekday, session)))
}

function toSummerWinterTable(years: readonly SummerWinterYear[]): SummerWinterTable {
  const moveEarlier = ([start, end]: Season): [number, number] => [start - summerTableShift, end - summerTableShift]
  const table: SummerWinterTable = {}
  for (const { year, summer_time, winter_time } of years) {
    table[year] = { summer: summer_time.map(moveEarlier), winter: winter_time.map(moveEarlier) }
  }
  return table
}

/** Computes the trading hours in the user's time zone. Sessions that cross midnight there are split. */
export function _conversionTradingSession(panel: _PanelParam): void {
  const { ori_array, utc } = panel.trading_session
  const shiftMinutes = (panel.cur_utc - utc) * 60
  const week: SessionHours[][] = Array.from({ length: 7 }, () => [])
  ori_array.forEach((sessions, weekday) => {
    const addSession = (days: number, open: number, close: number) => {
      // `days` may be -1, hence the + 7.
      week[(weekday + days + 7) % 7].push({ open, close })
    }
    for (const session of sessions) {
      const open = shiftTime(session.open, shiftMinutes)
      const close = shiftTime(session.close, shiftMinutes)
      // Between zones that are far apart, a session can move by two days. Hosts expect that it's missing then.
      if (Math.abs(open.days) > 1 || Math.abs(close.days) > 1) continue
      if (open.days === close.days) {
        addSession(open.days, open.hhmm, close.hhmm)
      } else {
        // A session that ends exactly at midnight leaves an empty one, 0 to 0, on the next day.
        addSession(open.days, open.hhmm, 2400)
        addSession(close.days, 0, close.hhmm)
      }
    }
  })
  panel.trading_session.array = week
}

/** Moves an HHMM time. `days` is the number of days by which its date changes, negative for earlier days. */
function shiftTime(hhmm: number | string, shiftMinutes: number): { days: number; hhmm: number } {
  const minutes = timeToMinutes(hhmm) + shiftMinutes
  const days = Math.floor(minutes / minutesPerDay)
  return { days, hhmm: minutesToTime(minutes - days * minutesPerDay) }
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
 * `trade` contains the sessions of each trading day, split at midnight. With `diff`, trading days begin on the evening
 * before their date. Otherwise, they end after the midnight at the end of their date.
 */
export function webchartSetOriginTradingHourByTL(hours: {
  panelName: string
  diff: boolean
  trade: TradingWeek
}): void {
  const { panelName, diff: beginsEveningBefore, trade } = hours
  const panel = webChart_GetPanelParamByName(panelName)
  const tradingDays = trade.filter((sessions) => sessions.length > 0)
  if (!panel || tradingDays.length === 0) return
  // 2100–2400 and 0–1500 move 3 hours later, to 0–300 and 300–1800. 900–2400 and 0–200 move 2 hours earlier.
  const shiftMinutes = beginsEveningBefore ? minutesBeforeMidnight(tradingDays) : -minutesAfterMidnight(tradingDays)

  const session = panel.trading_session
  session.origin_trading_hour = trade.map((sessions) =>
    sessions.map(({ open, close }) => ({
      open: shiftTime(open, shiftMinutes).hhmm,
      // A close at midnight is 2400 of the ending day, not 0 of the next day.
      close: shiftTime(close, shiftMinutes).hhmm || 2400,
    })),
  )
  session.trading_across_status = true
  session.zoneDiff = shiftMinutes / 60
}

/** Returns the time from the earliest opening to midnight, for trading days that begin on the evening before. */
function minutesBeforeMidnight(tradingDays: TradingWeek): number {
  return Math.max(...tradingDays.map(([firstSession]) => minutesPerDay - timeToMinutes(firstSession.open)))
}

/** Returns the time from midnight to the latest close, for trading days that end after midnight. */
function minutesAfterMidnight(tradingDays: TradingWeek): number {
  return Math.max(...tradingDays.map((sessions) => timeToMinutes(sessions[sessions.length - 1].close)))
}

/**
 * Called by hosts. Returns whether a time zone moved earlier by `startMinutes` stays within UTC-12, and whether one
 * moved later by `endMinutes` stays within UTC+14.
 */
export function checkDiffMinutesWidthZone({ utc = 0, startMinutes = 0, endMinutes = 0 } = {}): [boolean, boolean] {
  return [utc - startMinutes / 60 >= -12, utc + endMinutes / 60 <= 14]
}
