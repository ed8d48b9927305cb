/**
 * What a host calls on the page, there from the page's first script on. A host may call as soon as the page has loaded, while
 * the app still waits for its texts or its storage: such calls are kept, and made in their order.
 *
 * Two more stand there later. `getHasDialog()` comes with the chart, for the phone's way back: it closes what is open, or leaves
 * a replay, and gives back true. On anything else the host leaves the page. `setShareReplayContent(text)` comes with the first
 * replay: the host's words for a result that is shared.
 */
const hookNames = [
  /**
   * Opens a symbol; before the first call the page is empty. It takes the record that the quotes service lists for it, a `Stock`,
   * of which `symbolId` must be there, as a text. The page asks nobody else whether the symbol is on the user's watchlist, whether
   * its market is open, between which prices it was this year, and whether prices can be adjusted.
   */
  'openChart',
  /** The trader leaves the chart: it is emptied, and a replay ends. A look at something else needs no call. */
  'exitChart',
  /**
   * {fullType}: 0 small, 1 fills the upright phone, 2 the turned one. The small chart has no button for it, and the page doesn't
   * notice when the phone turns.
   */
  'chartFullScreen',
  /**
   * {uid, token}, and the account's three, if he has one. Also a new token: the page doesn't tell when the old one has ended.
   * Another account of the same user comes with `changeAccount`.
   */
  'login',
  'logout',
  /** {acctId, bindId, orvToken} */
  'changeAccount',
  /** {acctId}, or nothing for any. */
  'unbindAccount',
  /** What the services know of him has changed: his name and picture, or that he has shown who he is. */
  'updateUserInfo',
  'updateUserAuth',
  /** {symbolId, selected}: the symbol is on his watchlist (1), or isn't any more (0). After `login`, the page doesn't know. */
  'modifyOptional',
  /** {lang, dark, riseColor, fallColor, pointState}, all or some, as in the page's address. */
  'updateData',
  /** The phone is online again. */
  'reloadChart',
] as const
export type HookName = (typeof hookNames)[number]

/** Each hook takes one JSON text, or nothing. */
type Answer = (name: HookName, json: string) => void
let answer: Answer | undefined
const kept: [HookName, string][] = []

for (const name of hookNames) {
  const call = (json: string): void => {
    if (answer) answer(name, json)
    else kept.push([name, json])
  }
  Object.assign(window, { [name]: call })
}

/** Called once the page can act on what the host wants. */
export function answerHost(given: Answer): void {
  // A hook may make the host call again: that comes last.
  for (const [name, json] of kept) {
    try {
      given(name, json)
    } catch (error) {
      console.error(`${name} failed.`, error)
    }
  }
  kept.length = 0
  answer = given
}
