/**
 * The values that the whole page shares. Each render and the host's calls change them.
 * The host and the console can read them on `window`, under the same names.
 */
import type { AnalystOrderState, MiniKlineData } from './record'

export const PHONE_TYPE = { IOS: 1, ANDROID: 2 } as const

interface PriceChart {
  readonly container: HTMLElement
  show(data: MiniKlineData): void
  resize(): void
}

export const page = {
  /** The language id of the last render, from 0 to 16 (see `languages.ts`). */
  langId: undefined as number | undefined,
  /** The time zone in which the page shows times, in hours west of UTC. */
  UTC: undefined as number | undefined,
  /** The device's time zone when the page loaded, in hours west of UTC. */
  nowUTC: new Date().getTimezoneOffset() / 60,
  /** One of `PHONE_TYPE`, which decides how messages are sent to the host. With any other value, none are sent. */
  phoneType: undefined as number | undefined,
  /** 1 to show the profit or loss of an analyst's opinion in points, any other value for pips. */
  point_pip: 2,
  /** Ids of all symbols that the page has shown since it loaded. Quotes of other symbols are ignored. */
  stockIdAll: [] as string[],
  /**
   * Maps article ids to the analysts' opinions on the page. A closed or expired opinion is removed, because quotes
   * can't change it any more.
   */
  allNewsObj: {} as Record<string, AnalystOrderState | undefined>,
  /** URLs of the images in the article, in page order. */
  imgBoxList: [] as string[],
  /**
   * Whether all videos of an article have loaded at least their first frame. Stays true when another article is shown.
   */
  videoFinish: false,
  /** The price chart on the opinion card. */
  chartData: undefined as PriceChart | undefined,
  /**
   * Whether the page accepts taps on buttons that add an article to the user's collection. False for half a second
   * after such a tap, or until the host responds.
   */
  collectFlag: true,
}

/** Lets the page react to quotes of a symbol. */
export function acceptQuotes(stockId: string): void {
  if (!page.stockIdAll.includes(stockId)) page.stockIdAll.push(stockId)
}
