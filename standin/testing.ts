/** Sends requests to the stand-in as the page does, with a signature and session headers. For tests. */
import { createHash, randomUUID } from 'node:crypto'
import { readSettings } from './settings'
import type { Standin } from './standin'
import { type Account, type User, users } from './users'

interface Client {
  readonly user?: User
  readonly account?: Account
}

export const guest: Client = {}
export const signedInUser: Client = { user: users[0], account: users[0].accounts[0] }

const settings = readSettings()

export function signedHeaders({ user, account }: Client, time = Date.now()): Record<string, string> {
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
  const signedValues = ['Client-Type', 'Client-Version', 'Timestamp', 'Device-Id', 'Nonce'].map((name) => headers[name])
  headers.Sign = createHash(settings.signDigest)
    .update(signedValues.join('') + settings.signConstant)
    .digest('hex')
  if (user) {
    headers.Uid = user.uid
    headers['Acct-Id'] = String(account?.id ?? '')
    headers['Bind-Id'] = account?.bindId ?? ''
    headers['ORV-Token'] = account?.token ?? ''
  }
  return headers
}

interface ServiceResponse {
  readonly status: number
  readonly code: string
  readonly subCode?: string
  readonly message?: string
  // biome-ignore lint/suspicious/noExplicitAny: a test knows the type of the data that it requests.
  readonly data: any
}

/**
 * Sends a request and returns the response: `call(standin, signedInUser, 'GET /trade/order/list', { … })`. The
 * parameters are sent as a query (GET and DELETE), a form (PUT) or JSON (POST).
 */
export async function call(
  { address }: Pick<Standin, 'address'>,
  client: Client,
  endpoint: string,
  parameters: object = {},
  headers: Record<string, string> = {},
): Promise<ServiceResponse> {
  const [method, path] = endpoint.split(' ')
  const fields = Object.entries(parameters).flatMap(([name, value]) =>
    [value].flat().map((item): [string, string] => [name, String(item)]),
  )
  if (method === 'GET') fields.push(['r', String(Math.random())])
  const isQuery = method === 'GET' || method === 'DELETE'
  const form = new URLSearchParams(fields)
  const contentType: Record<string, string> = method === 'POST' ? { 'Content-Type': 'application/json' } : {}
  const response = await fetch(`${address}${path}${isQuery ? `?${form}` : ''}`, {
    method,
    headers: { ...signedHeaders(client), ...contentType, ...headers },
    body: isQuery ? undefined : method === 'PUT' ? form : JSON.stringify(parameters),
  })
  return { status: response.status, ...(await response.json()) }
}
