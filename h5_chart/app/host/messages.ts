/**
 * The messages that the page sends to the host app: the data of each message, and what the host should do.
 * `EMBEDDING.md` describes how messages arrive, and `hostCalls.ts` the functions that the host can call.
 *
 * If the host has no handler for a message, the page doesn't notice this, and the user's tap has no effect.
 */
import type { OrderRecord, Stock } from '../records'

type NoData = undefined

/** An order that was not placed. */
interface OrderRefusal {
  /** The reason, as a text for the user. */
  readonly message: string
  /** The error codes of the trading service. */
  readonly code?: string
  readonly subCode?: string
}

export interface HostMessages {
  /**
   * The result of an order that the user has sent with one tap. **Show it to the user.** The page doesn't, and a user
   * who sees no result taps again.
   *
   * `state` 0: the order was placed, and `data` is its record. `orderType` 0 is a buy order, 1 a sell order. `ticket`
   * is the volume in lots. `state` 1: the order was refused.
   *
   * On a bad connection, the message may arrive a minute later, or from a page that was opened after the order. Orders
   * of a replay (see `switchReplay`) are reported, too.
   */
  addOrderItem: { readonly state: 0; readonly data: OrderRecord } | { readonly state: 1; readonly data: OrderRefusal }

  // ---- Sign-in and account: show your own screen, then call the page ----

  /** Let the user sign in. Then call `login`. */
  toLogin: NoData
  /** Let the user open or choose a trading account. Then call `changeAccount`. */
  addAccount: NoData
  /**
   * Let the user prove their identity, which the first live order requires. Then call `updateUserAuth`. The page
   * doesn't send this message on an iPhone.
   */
  authentication: NoData

  // ---- Screens of the host. They are about the current symbol: the last one of `openChart` or `changeStock` ----

  /** Open the form for a new order. */
  createOrder: NoData
  /** Show the user's orders. */
  orderList: NoData
  /** Open the form for a price alarm. */
  addAlarm: NoData
  /** Show the details of the symbol. */
  quotesDetail: NoData
  /** Let the user search for another symbol. Then call `openChart`. */
  toSearch: NoData
  /** Open the help centre. `isMultipleChart` is always false. */
  toHelpCenter: { readonly isMultipleChart: boolean }
  /**
   * Show an event. `type` 5 is an entry of the economic calendar, 6 a news item. `params` is the record of the event
   * from the quotes service.
   */
  navigateTo: { readonly type: number; readonly params?: unknown }

  // ---- Leaving the page ----

  /**
   * The user goes back from the small chart (`onBack`) or from full screen (`chartBack`). Leave the
   * page, and call `exitChart`.
   */
  onBack: NoData
  chartBack: NoData
  /**
   * The result of `getHasDialog()`, for web views that can't return values. If `has` is false, leave the page.
   *
   * Before each `chartBack`, the page sends this message, too. Leave the page only once for the two messages.
   */
  hasDialog: { readonly has: boolean }
  /**
   * Whether the user creates or edits a drawing. While `forbid` is true, disable the gesture that goes back with a
   * swipe from the screen's edge.
   */
  forbidSlideBack: { readonly forbid: boolean }

  // ---- Changes by the user ----

  /** The chart has changed to another symbol. The data is the record of this symbol. */
  changeStock: Stock
  /** The user has added a symbol to the watchlist, or removed it. The page has already told the services. */
  modifyOptional: { readonly symbolId?: string; readonly selected: boolean; readonly groupId: 0 }
  /** The chart has changed to full screen. Turn the screen to portrait (`fullType` 1) or landscape (2). */
  chartFullScreen: { readonly fullType: number }
  /** The user has opened or closed a replay, which is a training with past prices. */
  switchReplay: { readonly open: boolean }

  // ---- Functions that a web view doesn't have ----

  /**
   * Save an image to the phone's photos. `base64` is a PNG as a `data:` URL. The page tells the user at once
   * that the image is saved.
   */
  saveImage: { readonly base64: string }
  /**
   * Copy a text to the clipboard. The page sends this message only on an iPhone, and only if it was
   * loaded from local files.
   */
  copyText: { readonly text: string }
}
