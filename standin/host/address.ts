/**
 * Creates the URL with which a host opens the chart page. The mock host app and the tests use it, so it runs in
 * browsers and in Node.js.
 */
import type { Account, User } from '../users'

export interface ChartUrlOptions {
  readonly lang?: string
  readonly dark?: boolean
  readonly user?: User
  readonly account?: Account
  /** Other parameters of the URL. */
  readonly query?: Readonly<Record<string, string>>
}

/** Example: `chartAddress(standin.address, { lang: 'en', user, account })` */
export function chartAddress(
  serverAddress: string,
  { lang = 'en', dark = false, user, account, query }: ChartUrlOptions = {},
): string {
  const socketAddress = serverAddress.replace(/^http/, 'ws')
  const parameters: Record<string, string> = {
    mode: 'test',
    tlApi: serverAddress,
    proxyApi: serverAddress,
    quoteWs: `${socketAddress}/quov_push`,
    tickWs: socketAddress,
    lang,
    dark: dark ? '1' : '0',
    // Tokens are encoded twice, because the page decodes them twice.
    ...(user && { uid: user.uid, token: encodeURIComponent(user.token) }),
    ...(account && { acctId: String(account.id), bindId: account.bindId, orvToken: encodeURIComponent(account.token) }),
    ...query,
  }
  const pairs = Object.entries(parameters).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  return `${serverAddress}/chart/?${pairs.join('&')}`
}
