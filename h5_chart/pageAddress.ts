/** What the page's address says: the session, the endpoints and the language. It imports nothing: the environment reads it. */

type Value = string | null

/** What the app writes into the address, each value encoded. All of it may be missing. */
export interface PageAddress {
  /** "prod", or the page looks for the services of `npm start`. */
  readonly mode?: Value
  /** In place of the build's own services. */
  readonly tlApi?: Value
  readonly proxyApi?: Value
  readonly quoteWs?: Value
  readonly tickWs?: Value
  /** Who is signed in: both, or nobody is. Tokens and colours are decoded twice, which matters only to one with a "%". */
  readonly uid?: Value
  readonly token?: Value
  /** His trading account: all three, or he has none. */
  readonly acctId?: Value
  readonly bindId?: Value
  readonly orvToken?: Value
  /** A code of `app/tables/languages.ts`, not the phone's: Japanese is "jp". With any other, or none, the page is Chinese. */
  readonly lang?: Value
  /** "1" is dark. */
  readonly dark?: Value
  /** As "#00a480". */
  readonly riseColor?: Value
  readonly fallColor?: Value
  /** 1 begins in full screen, 2 on a turned phone; else the chart is small, among the symbol's prices and terms. */
  readonly fullType?: Value
  /** The app's number at the services. Those of `orvPIds` (`env.ts`) have the platform's own colours and pictures. So has none. */
  readonly productId?: Value
  /** Kept for the app; the page shows nothing by it. */
  readonly pointState?: Value
  /** These go to the services with each request. */
  readonly clientType?: Value
  readonly Gray?: Value
  readonly Review?: Value
}

/** A piece that can't be decoded counts as written, so that no address stops the page. */
export function getUrlQuery(address: string = window.location.href): PageAddress {
  const query: Record<string, Value> = {}
  const start = address.indexOf('?')
  if (start < 0) return query
  for (const piece of address.slice(start + 1).split('&')) {
    const [key, value] = piece.split('=')
    query[key] = value ? decodeSafely(value) : null
  }
  return query
}

export function decodeSafely(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export const getQueryLang = (): string => getUrlQuery().lang ?? 'cn'
