/** Reads a symbol's weekly session table, as the trading service sends it. */
import type { SessionHours } from '../../webchart/engine'

/** Our kinds of sessions and the service's keys for them. */
const kinds = {
  afterHours: 'afterMarket',
  closeCompetition: 'closeCallAuction',
  openCompetition: 'openCallAuction',
  preMarket: 'preMarket',
  pricing: 'pricingTrade',
  quotes: 'quotes',
  trade: 'trade',
} as const

const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'] as const

export type SessionKind = keyof typeof kinds
type SessionTable = Partial<Record<string, Partial<Record<string, SessionHours[]>>>>

interface TradeSessions {
  /** Some trading day crosses midnight. */
  readonly state: boolean
  /** Seven day lists, Sunday first; an empty list for a kind without any session. */
  readonly data: Readonly<Record<SessionKind, SessionHours[][]>>
}

/** A day that opens and closes at the same midnight has no session. */
const isClosed = ([first]: readonly SessionHours[]): boolean =>
  !first || (first.open === first.close && (first.open === 0 || first.open === 2400))

export function parseTradeSessions(table: string | SessionTable): TradeSessions {
  const week: SessionTable = typeof table === 'string' ? JSON.parse(table) : table
  const daysOf = (key: string) => {
    const days = weekdays.map((day) => {
      const sessions = week[day]?.[key] ?? []
      return isClosed(sessions) ? [] : sessions
    })
    return days.some((sessions) => sessions.length > 0) ? days : []
  }
  const data = Object.fromEntries(Object.entries(kinds).map(([kind, key]) => [kind, daysOf(key)])) as Record<
    SessionKind,
    SessionHours[][]
  >
  const state = data.trade.some((sessions) => (sessions[0]?.open ?? 0) >= (sessions.at(-1)?.close ?? 24))
  return { state, data }
}
