/** Parses the weekly trading sessions of a symbol, which the trading service sends as a table. */
import type { SessionHours } from '../../webchart/engine'

/** Maps each kind of session to its key in the service's table. */
const sessionKeys = {
  afterHours: 'afterMarket',
  closeCompetition: 'closeCallAuction',
  openCompetition: 'openCallAuction',
  preMarket: 'preMarket',
  pricing: 'pricingTrade',
  quotes: 'quotes',
  trade: 'trade',
} as const

const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'] as const

export type SessionKind = keyof typeof sessionKeys
type SessionTable = Partial<Record<string, Partial<Record<string, SessionHours[]>>>>

interface TradeSessions {
  /** Whether any trading day crosses midnight. */
  readonly state: boolean
  /**
   * Lists of sessions for each weekday, beginning with Sunday. Empty if the symbol has no
   * session of this kind all week.
   */
  readonly data: Readonly<Record<SessionKind, SessionHours[][]>>
}

/**
 * Whether a day has no sessions. The service may send such a day as one session that opens and
 * closes at the same midnight.
 */
const hasNoSession = ([session]: readonly SessionHours[]): boolean =>
  !session || (session.open === session.close && (session.open === 0 || session.open === 2400))

export function parseTradeSessions(table: string | SessionTable): TradeSessions {
  const week: SessionTable = typeof table === 'string' ? JSON.parse(table) : table
  const dailySessionsOf = (sessionKey: string): SessionHours[][] => {
    const days = weekdays.map((day) => {
      const sessions = week[day]?.[sessionKey] ?? []
      return hasNoSession(sessions) ? [] : sessions
    })
    const hasSessions = days.some((sessions) => sessions.length > 0)
    return hasSessions ? days : []
  }
  const sessionsByKind = Object.fromEntries(
    Object.entries(sessionKeys).map(([kind, sessionKey]) => [kind, dailySessionsOf(sessionKey)]),
  ) as Record<SessionKind, SessionHours[][]>
  // On such a day, the last session closes at an earlier clock time than the first one opens.
  const crossesMidnight = sessionsByKind.trade.some(
    (sessions) => sessions.length > 0 && sessions[0].open >= sessions[sessions.length - 1].close,
  )
  return { state: crossesMidnight, data: sessionsByKind }
}
