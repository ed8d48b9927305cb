/** The session data for requests. The session store (`stores/main.ts`) provides it. */

export interface RequestSession {
  readonly deviceId: string
  readonly clientType: string
  readonly productId: number | string
  readonly token: string
  /** The code of the page's language for the services. */
  readonly serverLang: string
  readonly review?: string | null
  readonly gray?: string | null
  readonly isLogin: boolean
  readonly uid: number | string
  readonly acctId: number | string
  readonly bindId: number | string
  readonly orvToken: string
}

let readSession: (() => RequestSession) | undefined

/** Sets the function that reads the session. Called once, when the session store (`stores/main.ts`) is loaded. */
export function setSessionReader(reader: () => RequestSession): void {
  readSession = reader
}

export function currentSession(): RequestSession {
  if (!readSession) throw new Error('The session store must exist before the first request.')
  return readSession()
}
