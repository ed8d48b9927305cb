/**
 * Access codes for testers, who type them into the field for a custom period. The codes show and hide the debug
 * console, and log the state of the stores. A build without codes in its settings has no access codes.
 */
import { getActivePinia } from 'pinia'
import { pageSettings } from '../../env'

interface DebugConsole {
  show(): void
  hide(): void
}

const secrets = /token|password/i

/**
 * Logs the state of the stores. Leaves out tokens and passwords, so that nobody who sees the
 * console can use the session.
 */
function logStores(): void {
  const withoutSecrets = (key: string, value: unknown) => (secrets.test(key) ? undefined : value)
  console.log(JSON.stringify(getActivePinia()?.state.value, withoutSecrets))
}

/** Runs the debug command of an access code that a tester has typed. Returns false if `text` isn't such a code. */
export function runAccessCode(text: string): boolean {
  const { debugConsole } = window as { debugConsole?: DebugConsole }
  if (!debugConsole || text === '') return false
  const { consoleShowCode, consoleHideCode, consoleStateCode } = pageSettings
  if (text === consoleShowCode) debugConsole.show()
  else if (text === consoleHideCode) debugConsole.hide()
  else if (text === consoleStateCode) logStores()
  else return false
  return true
}
