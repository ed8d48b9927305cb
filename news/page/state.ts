/**
 * The page's one set of values. Each render and the host's calls write it; everything on the page reads it here, and
 * the host and the console read it under the same names on `window`.
 */
import type { AnalystOrderState, MiniKlineData } from './record'

export const PHONE_TYPE = { IOS: 1, ANDROID: 2 } as const

interface PriceChart {
  readonly place: HTMLElement
  show(data: MiniKlineData): void
  resize(): void
}

export const page = {
  /** News language id of the last render, 0 to 16. */
  langId: undefined as number | undefined,
  /** Display zone of the last render, in hours west of UTC. */
  UTC: undefined as number | undefined,
  /** The device's zone when the page loaded, in hours west of UTC. */
  nowUTC: new Date().getTimezoneOffset() / 60,
  /** Whose bridge the messages take; without one they go nowhere. */
  phoneType: undefined as number | undefined,
  /** 1 shows an opinion's result in points, anything else in pips. */
  point_pip: 2,
  /** Symbols that the page has shown since it loaded; quotes of any other are dropped. */
  stockIdAll: [] as string[],
  /** Opinions that a quote can still change, by news id. */
  allNewsObj: {} as Record<string, AnalystOrderState | undefined>,
  /** Sources of the article's images, in page order. */
  imgBoxList: [] as string[],
  /** Every video of the article has data. */
  videoFinish: false,
  /** The price chart of the opinion card. */
  chartData: undefined as PriceChart | undefined,
  /** False for half a second after a tap on a collect button. */
  collectFlag: true,
}

/** From now on quotes of this symbol count. */
export function followQuotes(stockId: string): void {
  if (!page.stockIdAll.includes(stockId)) page.stockIdAll.push(stockId)
}
