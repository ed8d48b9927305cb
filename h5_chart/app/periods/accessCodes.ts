/**
 * Numbers that a tester types where a period's count goes, since a phone has no other console: they show and hide the page's
 * own one, and write the state of the stores into it. A build without these settings has none.
 */
import { getActivePinia } from 'pinia'
import { pageSettings } from '../../env'

interface DebugConsole {
  show(): void
  hide(): void
}

const secret = /token|password/i

/** Nobody who reads over a tester's shoulder gets a session. */
function writeStores(): void {
  const text = JSON.stringify(getActivePinia()?.state.value, (key, value) => (secret.test(key) ? undefined : value))
  console.log(text)
}

/** True when the text was a code: it has done its work and the field is emptied. */
export function runAccessCode(text: string): boolean {
  const { debugConsole } = window as { debugConsole?: DebugConsole }
  if (!debugConsole || text === '') return false
  const { consoleShowCode, consoleHideCode, consoleStateCode } = pageSettings
  if (text === consoleShowCode) debugConsole.show()
  else if (text === consoleHideCode) debugConsole.hide()
  else if (text === consoleStateCode) writeStores()
  else return false
  return true
}
