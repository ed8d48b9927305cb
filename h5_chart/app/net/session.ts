/** What requests and sockets need to know of the session. The session store fills it in when it is created. */

export interface RequestSession {
  readonly deviceId: string
  readonly clientType: string
  readonly productId: number | string
  readonly token: string
  /** The language's code for the services. */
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

export function provideSession(read: () => RequestSession): void {
  readSession = read
}

export function currentSession(): RequestSession {
  if (!readSession) throw new Error('The session store must exist before the first request.')
  return readSession()
}
