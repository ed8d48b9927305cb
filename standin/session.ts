/** Checks the headers that every request of the page carries: who asks, from which device, and the signature. */
import { createHash } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import type { Settings } from '../h5_chart/settings'
import { Refusal } from './refusal'
import { type Account, type User, users } from './users'

export interface Session {
  readonly lang: string
  /** No two requests have the same one, unless a connection broke and the browser sent one again. */
  readonly sign: string
  readonly user?: User
  readonly account?: Account
}

const languages = 'en es ar id ms vi th fr it tr pt ru jp ko zh-cn zh-tw'.split(' ')

const forms: Readonly<Record<string, RegExp>> = {
  'Device-Id': /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/,
  'Client-Version': /^1\.0\.0$/,
  // A request made while the page starts may come before it knows these two.
  'Client-Type': /^\w*$/,
  'Product-Id': /^\d*$/,
  Timestamp: /^\d{13}$/,
  Nonce: /^\d{1,8}$/,
  Token: /^.*$/,
  Lang: new RegExp(`^(${languages.join('|')})$`),
  Sign: /^[\da-f]+$/,
}
const accountHeaders = ['Uid', 'Acct-Id', 'Bind-Id', 'ORV-Token']

const unauthorised = (message: string) => new Refusal(message, '401', 401)

export function checkSession(headers: IncomingHttpHeaders, settings: Settings): Session {
  const header = (name: string) => headers[name.toLowerCase()]?.toString()
  for (const [name, form] of Object.entries(forms)) {
    const value = header(name)
    if (value === undefined) throw unauthorised(`The header "${name}" is missing.`)
    if (!form.test(value)) throw unauthorised(`The header "${name}" has no proper value.`)
  }
  const signed = ['Client-Type', 'Client-Version', 'Timestamp', 'Device-Id', 'Nonce'].map(header).join('')
  if (
    header('Sign') !==
    createHash(settings.signDigest)
      .update(signed + settings.signConstant)
      .digest('hex')
  ) {
    throw unauthorised('The signature is wrong.')
  }
  return { lang: header('Lang')!, sign: header('Sign')!, ...whoAsks(header) }
}

/** A guest sends an empty token and no account headers, a user all of them, empty ones while no account is bound. */
function whoAsks(header: (name: string) => string | undefined): { user?: User; account?: Account } {
  const [uid, accountId, bindId, accountToken] = accountHeaders.map(header)
  if (uid === undefined) {
    const stray = accountHeaders.find((name) => header(name) !== undefined)
    if (stray || header('Token')) throw unauthorised(`A guest sends no "${stray ?? 'Token'}".`)
    return {}
  }
  const user = users.find((known) => known.uid === uid && known.token === header('Token'))
  if (!user) throw unauthorised('Nobody is signed in with this user id and token.')
  if (!accountId && !bindId && !accountToken) return { user }
  const account = user.accounts.find(({ id }) => String(id) === accountId)
  if (account?.bindId !== bindId || account?.token !== accountToken) {
    throw unauthorised('The account headers name no account of this user.')
  }
  return { user, account }
}
