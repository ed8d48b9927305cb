/**
 * The types of REST calls, and functions that look up the user, account or symbol of a call. They refuse
 * the call if there is none.
 */
import type { Clock } from '../clock'
import { withAdjustedPrices } from '../market/market'
import { type MarketSymbol, symbolById } from '../market/symbols'
import { Refusal } from '../refusal'
import type { Session } from '../session'
import type { PushServer } from '../sockets/pushes'
import type { UserStore } from '../userData'

export interface ServiceContext {
  readonly clock: Clock
  readonly store: UserStore
  readonly pushServer: PushServer
}

export interface Call extends ServiceContext {
  readonly session: Session
  /** Parameters of a GET or DELETE request. A parameter that was sent several times is a list. */
  readonly query: Readonly<Record<string, string | string[]>>
  /** Parameters of a POST or PUT request. */
  readonly body: unknown
}

/**
 * Maps a method and path, such as "GET /trade/symbol", to the function that returns the response's data. To add a call,
 * add an entry to one of these maps.
 */
export type Calls = Readonly<Record<string, (call: Call) => unknown>>

export function requireUser({ session, store }: Call) {
  if (!session.user) throw new Refusal('Sign in first.', '401')
  return { user: session.user, data: store.dataOf(session.user.uid) }
}

export function requireAccount({ session }: Call, accountId: number) {
  if (!session.account) throw new Refusal('Bind a trading account first.', '401')
  if (session.account.id !== accountId) throw new Refusal('This is not the bound account.', '401')
  return session.account
}

export function requireSymbol(id: string): MarketSymbol {
  const symbol = symbolById(id)
  if (!symbol) throw new Refusal(`No symbol has the id ${id}.`, '1006805')
  return symbol
}

/**
 * Returns the symbol whose prices a chart requests. The prices are adjusted for dividends, unless
 * `exType` is 0 or missing.
 */
export const symbolForPrices = (id: string, exType: number | undefined, now: number): MarketSymbol =>
  exType ? withAdjustedPrices(requireSymbol(id), now) : requireSymbol(id)
