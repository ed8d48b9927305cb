/** Parses the weekly trading sessions of a symbol, which the trading service sends as a table. */
import type { SessionHours } from '../../webchart/engine'

const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'] as const

type SessionTable = Partial<Record<string, Partial<Record<string, SessionHours[]>>>>

interface TradeSessions {
  /** Whether any trading day crosses midnight. */
  readonly state: boolean
  /**
   * Lists of sessions for each weekday, beginning with Sunday. Empty if the symbol has no
   * session of this kind all week.
   */
  readonly data: ReturnType<typeof sessionsByKind>
}
export type SessionKind = keyof TradeSessions['data']

/**
 * Whether a day has no sessions. The service may send such a day as one session that opens and
 * closes at the same midnight.
 */
const hasNoSession = ([session]: readonly SessionHours[]): boolean =>
  !session || (session.open === session.close && (session.open === 0 || session.open === 2400))

/** Returns the sessions of each weekday, or an empty list if no day has any. */
function weeklySessions(week: SessionTable, sessionKey: string): SessionHours[][] {
  const days = weekdays.map((day) => {
    const sessions = week[day]?.[sessionKey] ?? []
    return hasNoSession(sessions) ? [] : sessions
  })
  const hasSessions = days.some((sessions) => sessions.length > 0)
  return hasSessions ? days : []
}

const sessionsByKind = (week: SessionTable) => ({
  afterHours: weeklySessions(week, 'afterMarket'),
  closeCompetition: weeklySessions(week, 'closeCallAuction'),
  openCompetition: weeklySessions(week, 'openCallAuction'),
  preMarket: weeklySessions(week, 'preMarket'),
  pricing: weeklySessions(week, 'pricingTrade'),
  quotes: weeklySessions(week, 'quotes'),
  trade: weeklySessions(week, 'trade'),
})

/**
 * Whether a trading day crosses midnight. Then its last session closes at an earlier clock time than the first opens.
 */
function crossesMidnight(sessions: readonly SessionHours[]): boolean {
  return sessions.length > 0 && sessions[0].open >= sessions[sessions.length - 1].close
}

export function parseTradeSessions(table: string | SessionTable): TradeSessions {
  const data = sessionsByKind(typeof table === 'string' ? JSON.parse(table) : table)
  return { state: data.trade.some(crossesMidnight), data }
}
