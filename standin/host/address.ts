/** The address at which a host opens the chart page. Used by the host page and by tests, so it needs no platform. */
import type { Account, User } from '../users'

export interface Visit {
  readonly lang?: string
  readonly dark?: boolean
  readonly user?: User
  readonly account?: Account
  /** Further keys of the page's address. */
  readonly more?: Readonly<Record<string, string>>
}

/** `chartAddress(standin.address, { lang: 'en', user, account })` */
export function chartAddress(services: string, { lang = 'en', dark = false, user, account, more }: Visit = {}): string {
  const sockets = services.replace(/^http/, 'ws')
  const query: Record<string, string> = {
    mode: 'test',
    tlApi: services,
    proxyApi: services,
    quoteWs: `${sockets}/quov_push`,
    tickWs: sockets,
    lang,
    dark: dark ? '1' : '0',
    // The page decodes tokens and colours a second time.
    ...(user && { uid: user.uid, token: encodeURIComponent(user.token) }),
    ...(account && { acctId: String(account.id), bindId: account.bindId, orvToken: encodeURIComponent(account.token) }),
    ...more,
  }
  const pairs = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  return `${services}/chart/?${pairs.join('&')}`
}
