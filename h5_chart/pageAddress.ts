/**
 * Reads the parameters of the page's URL. Imports no other module, because `env.ts` needs the parameters before the
 * engine and the app load.
 */

type Value = string | null

/** The parameters that the host adds to the page's URL. Encode each value. */
export interface PageAddress {
  /** Must be "prod" in an app. Otherwise the page connects to the services of `npm start`. */
  readonly mode?: Value
  /** Each of these four replaces a service address that was set when the page was built (see `h5_chart/.env`). */
  readonly tlApi?: Value
  readonly proxyApi?: Value
  readonly quoteWs?: Value
  readonly tickWs?: Value
  /**
   * The signed-in user. Omit both for a guest.
   * The page decodes tokens and colours twice, so encode a token that contains a "%" twice.
   */
  readonly uid?: Value
  readonly token?: Value
  /** The user's trading account. Omit all three if there is none. */
  readonly acctId?: Value
  readonly bindId?: Value
  readonly orvToken?: Value
  /**
   * A language code of `app/tables/languages.ts`. Some differ from the phone's: Japanese is "jp". Without a valid
   * code, the page is Chinese.
   */
  readonly lang?: Value
  /** "1" for the dark theme. */
  readonly dark?: Value
  /** The colours of rising and falling prices, for example "#00a480". */
  readonly riseColor?: Value
  readonly fallColor?: Value
  /**
   * "1" for full screen, "2" for full screen in landscape. Otherwise the chart is small, and the page also shows
   * prices and contract terms.
   */
  readonly fullType?: Value
  /**
   * The id of your app at the services. If it is one of `orvPIds` (`env.ts`) or missing, the page has the colours and
   * pictures of the trading platform's own app.
   */
  readonly productId?: Value
  /** Has no effect on the page. */
  readonly pointState?: Value
  /** The page sends these three to the services with each request. */
  readonly clientType?: Value
  readonly Gray?: Value
  readonly Review?: Value
}

/** Returns the parameters of a URL. A value that can't be decoded stays as it is. */
export function getUrlQuery(url: string = window.location.href): PageAddress {
  const query: Record<string, Value> = {}
  const queryStart = url.indexOf('?')
  if (queryStart < 0) return query
  for (const parameter of url.slice(queryStart + 1).split('&')) {
    const [key, value] = parameter.split('=')
    query[key] = value ? decodeSafely(value) : null
  }
  return query
}

/** Decodes a text of a URL. Returns it unchanged if it can't be decoded. */
export function decodeSafely(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export const getQueryLang = (): string => getUrlQuery().lang ?? 'cn'
