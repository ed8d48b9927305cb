/** Checks the headers that the page sends with every request except uploads: the user, the device and the signature. */
import { createHash } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import type { Settings } from '../h5_chart/settings'
import { Refusal } from './refusal'
import { type Account, type User, users } from './users'

export interface Session {
  readonly lang: string
  /** Signature of the request. It is unique, unless the browser repeats a request after a broken connection. */
  readonly sign: string
  readonly user?: User
  readonly account?: Account
}

const languages = 'en es ar id ms vi th fr it tr pt ru jp ko zh-cn zh-tw'.split(' ')

const headerPatterns: Readonly<Record<string, RegExp>> = {
  'Device-Id': /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/,
  'Client-Version': /^1\.0\.0$/,
  // The client type and the product id may be empty, because the page may not know them for its first requests.
  'Client-Type': /^\w*$/,
  'Product-Id': /^\d*$/,
  Timestamp: /^\d{13}$/,
  Nonce: /^\d{1,8}$/,
  Token: /^.*$/,
  Lang: new RegExp(`^(${languages.join('|')})$`),
  Sign: /^[\da-f]+$/,
}
const accountHeaders = ['Uid', 'Acct-Id', 'Bind-Id', 'ORV-Token']

const unauthorisedError = (message: string) => new Refusal(message, '401', 401)

export function checkSession(headers: IncomingHttpHeaders, settings: Settings): Session {
  const getHeader = (name: string) => headers[name.toLowerCase()]?.toString()
  for (const [name, pattern] of Object.entries(headerPatterns)) {
    const value = getHeader(name)
    if (value === undefined) throw unauthorisedError(`The header "${name}" is missing.`)
    if (!pattern.test(value)) throw unauthorisedError(`The header "${name}" has an invalid value.`)
  }
  const signedText = ['Client-Type', 'Client-Version', 'Timestamp', 'Device-Id', 'Nonce'].map(getHeader).join('')
  if (
    getHeader('Sign') !==
    createHash(settings.signDigest)
      .update(signedText + settings.signConstant)
      .digest('hex')
  ) {
    throw unauthorisedError('The signature is wrong.')
  }
  return { lang: getHeader('Lang')!, sign: getHeader('Sign')!, ...authenticate(getHeader) }
}

/**
 * Returns the user and the account of a request. A guest sends an empty token and no account headers. A signed-in user
 * sends all account headers. While no account is bound, all of them except the user id are empty.
 */
function authenticate(getHeader: (name: string) => string | undefined): { user?: User; account?: Account } {
  const [uid, accountId, bindId, accountToken] = accountHeaders.map(getHeader)
  if (uid === undefined) {
    const extraHeader = accountHeaders.find((name) => getHeader(name) !== undefined)
    if (extraHeader || getHeader('Token')) throw unauthorisedError(`A guest must not send "${extraHeader ?? 'Token'}".`)
    return {}
  }
  const user = users.find((candidate) => candidate.uid === uid && candidate.token === getHeader('Token'))
  if (!user) throw unauthorisedError('No user has this user id and token.')
  if (!accountId && !bindId && !accountToken) return { user }
  const account = user.accounts.find(({ id }) => String(id) === accountId)
  if (account?.bindId !== bindId || account?.token !== accountToken) {
    throw unauthorisedError('This user has no account that matches the account headers.')
  }
  return { user, account }
}
