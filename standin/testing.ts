/** Speaks to the stand-in as the page does: signed, with the session's headers. For the tests of the stand-in. */
import { createHash, randomUUID } from 'node:crypto'
import { readSettings } from './settings'
import type { Standin } from './standin'
import { type Account, type User, users } from './users'

interface Client {
  readonly user?: User
  readonly account?: Account
}

export const guest: Client = {}
export const trader: Client = { user: users[0], account: users[0].accounts[0] }

const settings = readSettings()

export function headersOf({ user, account }: Client, time = Date.now()): Record<string, string> {
  const headers: Record<string, string> = {
    'Device-Id': randomUUID(),
    'Client-Version': '1.0.0',
    'Client-Type': 'H5',
    'Product-Id': '22',
    Timestamp: String(time),
    Nonce: String(Math.random()).slice(2, 10),
    Token: user?.token ?? '',
    Lang: 'en',
  }
  const signed = ['Client-Type', 'Client-Version', 'Timestamp', 'Device-Id', 'Nonce'].map((name) => headers[name])
  headers.Sign = createHash(settings.signDigest)
    .update(signed.join('') + settings.signConstant)
    .digest('hex')
  if (user) {
    headers.Uid = user.uid
    headers['Acct-Id'] = String(account?.id ?? '')
    headers['Bind-Id'] = account?.bindId ?? ''
    headers['ORV-Token'] = account?.token ?? ''
  }
  return headers
}

interface Answer {
  readonly status: number
  readonly code: string
  readonly subCode?: string
  readonly message?: string
  // biome-ignore lint/suspicious/noExplicitAny: a test knows the payload that it asks for.
  readonly data: any
}

/** `call(standin, trader, 'GET /trade/order/list', { … })`: a GET and a DELETE send a query, a PUT a form, a POST JSON. */
export async function call(
  { address }: Pick<Standin, 'address'>,
  client: Client,
  what: string,
  parameters: object = {},
  headers: Record<string, string> = {},
): Promise<Answer> {
  const [method, path] = what.split(' ')
  const pairs = Object.entries(parameters).flatMap(([name, value]) =>
    [value].flat().map((entry): [string, string] => [name, String(entry)]),
  )
  if (method === 'GET') pairs.push(['r', String(Math.random())])
  const isQuery = method === 'GET' || method === 'DELETE'
  const form = new URLSearchParams(pairs)
  const type: Record<string, string> = method === 'POST' ? { 'Content-Type': 'application/json' } : {}
  const response = await fetch(`${address}${path}${isQuery ? `?${form}` : ''}`, {
    method,
    headers: { ...headersOf(client), ...type, ...headers },
    body: isQuery ? undefined : method === 'PUT' ? form : JSON.stringify(parameters),
  })
  return { status: response.status, ...(await response.json()) }
}
