/**
 * What a host calls on the page, there from the page's first script on. A host may call as soon as the page has loaded, while
 * the app still waits for its texts or its storage: such calls are kept, and made in their order.
 */
const hookNames = [
  'updateData',
  'login',
  'changeAccount',
  'unbindAccount',
  'exitChart',
  'logout',
  'openChart',
  'chartFullScreen',
  'modifyOptional',
  'updateUserInfo',
  'updateUserAuth',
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
