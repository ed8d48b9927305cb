/**
 * What the page asks of the app around it: each message with what it carries, and what the app does then. `bridge.ts` says how
 * they travel, `hostCalls.ts` what the app calls. A message that the app doesn't know is passed over, so a trader who taps there
 * sees nothing happen.
 */
import type { OrderRecord, Stock } from '../records'

/** Carries nothing. */
type Nothing = undefined

interface Refusal {
  readonly message: string
  /** The services' own numbers for it. */
  readonly code?: string
  readonly subCode?: string
}

export interface HostMessages {
  /**
   * What became of the order that the trader has sent with one tap: placed (0) or refused (1), with a text for him. The page
   * itself shows nothing of it. Where the app doesn't tell him either, he taps again. On a bad line it may come a minute later,
   * and from the next page. Orders of a replay (`switchReplay`) come, too. An `orderType` of 0 buys, 1 sells; `ticket` is in lots.
   */
  addOrderItem: { readonly state: 0; readonly data: OrderRecord } | { readonly state: 1; readonly data: Refusal }

  // ---- Who he is: the app shows its own screen, and calls the page when he is through ----

  /** To sign in; then `login`. */
  toLogin: Nothing
  /** To get or to choose a trading account; then `changeAccount`. */
  addAccount: Nothing
  /** To show who he is, before his first live order; then `updateUserAuth`. An iPhone app isn't asked. */
  authentication: Nothing

  // ---- The app's own screens, for the symbol on show ----

  /** A new order. */
  createOrder: Nothing
  /** His orders. */
  orderList: Nothing
  /** An alarm for a price. */
  addAlarm: Nothing
  /** The symbol's own page. */
  quotesDetail: Nothing
  /** The search for a symbol; then `openChart`. */
  toSearch: Nothing
  toHelpCenter: { readonly isMultipleChart: boolean }
  /** 5 is a date of the economic calendar, 6 a piece of news, with its record as the quotes service lists it. */
  navigateTo: { readonly type: number; readonly params?: unknown }

  // ---- Ways out ----

  /** Back from the small chart, and from full screen: the app leaves the page, and calls `exitChart`. */
  onBack: Nothing
  chartBack: Nothing
  /**
   * The answer to `getHasDialog`, for web views that bring none back: false, and the app leaves the page. It also comes right
   * before `chartBack`, for the same tap.
   */
  hasDialog: { readonly has: boolean }
  /** As long as it is true, a finger draws: a swipe from the screen's edge isn't the phone's way back. */
  forbidSlideBack: { readonly forbid: boolean }

  // ---- What he has done on the page, and the app follows ----

  /** Another symbol is on show. */
  changeStock: Stock
  /** The symbol is on his watchlist now, or isn't any more. The services know already. */
  modifyOptional: { readonly symbolId?: string; readonly selected: boolean; readonly groupId: 0 }
  /** 1: the page fills the upright phone. 2: it fills the turned one. The app turns it. */
  chartFullScreen: { readonly fullType: number }
  /** He trains with bars of the past, or is back at the market. */
  switchReplay: { readonly open: boolean }

  // ---- What a web view can't do itself ----

  /** Goes among the phone's pictures: a PNG as a `data:` address. The page tells the trader at once that it is saved. */
  saveImage: { readonly base64: string }
  /** Goes to the clipboard. Only an iPhone that runs the page from local files is asked. */
  copyText: { readonly text: string }
}
