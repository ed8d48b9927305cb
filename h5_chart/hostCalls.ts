/**
 * The functions that the host app may call on the page's `window`, as soon as the page has loaded. Each function takes
 * one JSON text or nothing. The comments below name its fields.
 *
 * Two more functions are added later:
 * - `getHasDialog()`: call it when the user goes back. It closes what is open on the page, or ends a replay, and
 * returns true. If it returns false, nothing was open: leave the page, and call `exitChart()`.
 * - `setShareReplayContent(text)`: sets your text for the picture that users share after a replay. It takes the plain
 * text, not JSON, and exists once the user has opened a replay.
 */
const hostFunctionNames = [
  /**
   * Opens a symbol. The page is empty before the first call. Pass the complete record of the symbol from your
   * quotes service. Only `symbolId` is required, as a string.
   *
   * The page doesn't request these fields itself: `selected` (1 if the symbol is on the user's watchlist),
   * `tradeStatus` (the state of its market), `price52WeekHigh`, `price52WeekLow`, and `exType` (whether
   * prices can be adjusted).
   */
  'openChart',
  /**
   * Call it when the user leaves the chart. Empties the chart, and ends a replay. Don't call it if the user only looks
   * at something else and comes back.
   */
  'exitChart',
  /**
   * Changes the size of the chart. `fullType`: 0 for the small chart, 1 for full screen, 2 for full screen in
   * landscape. Also call it when the phone was turned, because the page doesn't notice that.
   */
  'chartFullScreen',
  /**
   * Signs a user in, or updates the token. Fields: `uid`, `token`, and `acctId`, `bindId`, `orvToken` if the user has a
   * trading account. Call it again with a new token before the old one expires: the page doesn't report an expired
   * token. To switch to another account of the same user, call `changeAccount`.
   */
  'login',
  /** Signs the user out. */
  'logout',
  /**
   * Switches to another trading account of the user. Fields: `acctId`, `bindId`, `orvToken`. All three are required.
   */
  'changeAccount',
  /** Removes the user's trading account from the page. With the field `acctId`, only if this is the current account. */
  'unbindAccount',
  /** Call it when the user's name or picture has changed. The page loads them again. */
  'updateUserInfo',
  /** Call it when the user's identity was verified. The page loads the new state from the service. */
  'updateUserAuth',
  /**
   * Tells the page whether a symbol is on the user's watchlist. Fields: `symbolId`, and `selected` (1 or 0). Call it
   * when the watchlist has changed, and after `login` for the current symbol.
   */
  'modifyOptional',
  /**
   * Changes the language and the look of the page. Fields: `lang`, `dark`, `riseColor`, `fallColor`, `pointState`, with
   * the same values as in the page's URL (see `pageAddress.ts`). Omit the fields that stay as they are.
   */
  'updateData',
  /**
   * Call it when the phone is online again. If the chart has loaded the symbol's newest bars, the page loads them
   * again. Does nothing during a replay.
   */
  'reloadChart',
] as const
export type HostFunctionName = (typeof hostFunctionNames)[number]

type CallHandler = (name: HostFunctionName, json: string) => void
let handleCall: CallHandler | undefined
const queuedCalls: [HostFunctionName, string][] = []

for (const name of hostFunctionNames) {
  const receiveCall = (json: string): void => {
    if (handleCall) handleCall(name, json)
    else queuedCalls.push([name, json])
  }
  Object.assign(window, { [name]: receiveCall })
}

/**
 * Passes the host's calls to `handler`: first the queued ones, then each new call at once. Call
 * it when the page is ready.
 */
export function handleHostCalls(handler: CallHandler): void {
  // While a queued call is handled, the host may make another one. It is added to the end of the queue.
  for (const [name, json] of queuedCalls) {
    try {
      handler(name, json)
    } catch (error) {
      console.error(`${name} failed.`, error)
    }
  }
  queuedCalls.length = 0
  handleCall = handler
}
