/** What the services' calls have in common: what a call gets to see, and how it finds the user and the symbol. */
import type { Clock } from '../clock'
import { adjusted } from '../market/market'
import { type MarketSymbol, symbolById } from '../market/symbols'
import { Refusal } from '../refusal'
import type { Session } from '../session'
import type { Pushes } from '../sockets/pushes'
import type { UserStore } from '../userData'

export interface World {
  readonly clock: Clock
  readonly store: UserStore
  readonly pushes: Pushes
}

export interface Call extends World {
  readonly session: Session
  /** The parameters of a GET or DELETE. One that comes more than once is a list. */
  readonly query: Readonly<Record<string, string | string[]>>
  /** The parameters of a POST or PUT. */
  readonly body: unknown
}

/** Calls by method and path; the result is the payload. A new call of the page is one more entry in one of these tables. */
export type Calls = Readonly<Record<string, (call: Call) => unknown>>

export function userOf({ session, store }: Call) {
  if (!session.user) throw new Refusal('Sign in first.', '401')
  return { user: session.user, data: store.of(session.user.uid) }
}

export function accountOf({ session }: Call, accountId: number) {
  if (!session.account) throw new Refusal('Bind a trading account first.', '401')
  if (session.account.id !== accountId) throw new Refusal('This is not the bound account.', '401')
  return session.account
}

export function symbolOf(id: string): MarketSymbol {
  const symbol = symbolById(id)
  if (!symbol) throw new Refusal(`No symbol has the id ${id}.`, '1006805')
  return symbol
}

/** The symbol with the prices that a chart asks for: as they were, or adjusted. */
export const pricedSymbolOf = (id: string, exType: number | undefined, now: number): MarketSymbol =>
  exType ? adjusted(symbolOf(id), now) : symbolOf(id)
