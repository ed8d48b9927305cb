import { afterEach, expect, test, vi } from 'vitest'
import { env, pageSettings } from '../../env'
import { ClientKind, createClient } from './client'
import { uploadImage } from './upload'

/** Answers every request with this, or lets it wait. */
function serve(answer?: { status: number; text: string } | 'fails') {
  const asked: { address: string; headers: Headers; body?: unknown }[] = []
  class Call {
    status = 0
    responseText = ''
    onload = () => {}
    onloadend = () => {}
    // Refuses what a request refuses.
    setRequestHeader = (name: string, value: string) => asked[asked.length - 1].headers.append(name, value)
    open = (method: string, url: string) => asked.push({ address: `${method} ${url}`, headers: new Headers() })
    abort = () => this.onloadend()
    send(body: unknown) {
      asked[asked.length - 1].body = body
      if (!answer) return
      if (answer !== 'fails') {
        Object.assign(this, { status: answer.status, responseText: answer.text })
        this.onload()
      }
      this.onloadend()
    }
  }
  vi.stubGlobal('XMLHttpRequest', Call)
  return asked
}
afterEach(() => vi.unstubAllGlobals())

const client = createClient(ClientKind.CUSTOM, () => 'https://service/')
const html = '<html>Sign in to the network</html>'
const refusal = '{"code":"7","subCode":"71","message":"Closed"}'

test.each([
  ['a refusal', { status: 200, text: refusal }, { code: '7', subCode: '71', message: 'Closed', status: undefined }],
  ['an HTTP error with its reason', { status: 401, text: refusal }, { code: '7', status: 401 }],
  ['an HTTP error that looks fine', { status: 502, text: '{"code":"0"}' }, { code: '0', status: 502 }],
  ["a gateway's own page", { status: 502, text: html }, { code: 'Network Error', status: undefined }],
  ["a hotel's sign-in page", { status: 200, text: html }, { code: 'Network Error' }],
  ['a cut line', 'fails', { code: 'Network Error' }],
] as const)('%s is told as a failure', async (_, answer, failure) => {
  serve(answer)
  await expect(client.get('/a')).rejects.toMatchObject(failure)
  await expect(client.post('/a')).rejects.toMatchObject(failure)
})

test('a request that is cancelled before or after it went out says so', async () => {
  const asked = serve()
  const request = new AbortController()
  const sent = client.post('/a', {}, request.signal)
  request.abort()
  const late = client.ask('/b', {}, request.signal)
  for (const call of [sent, late]) await expect(call).rejects.toMatchObject({ code: 'ERR_CANCELED' })
  expect(asked).toHaveLength(1)
})

test('values go into the address or the body as the services read them', async () => {
  const asked = serve({ status: 200, text: '{"code":"0","data":{"id":5}}' })
  expect(await client.get('/a', { text: 'a&b', none: undefined, no: false })).toEqual({ id: 5 })
  await client.delete('/b', { idList: [1, 2] })
  await client.put('/c', { name: 'Gold', enabled: 0 })
  await client.post('/d', { lots: 0.1 })
  await client.post('/e')
  expect(asked.map(({ address, body }) => `${address.replace(/\d\.\d+/, '*')} ${body ?? ''}`)).toEqual([
    'GET https://service/a?text=a%26b&no=false&r=* ',
    'DELETE https://service/b?idList=1&idList=2 ',
    'PUT https://service/c name=Gold&enabled=0',
    'POST https://service/d {"lots":0.1}',
    'POST https://service/e ',
  ])
})

test('a picture goes to the service for pictures and is found at their host, or both at the usual one', async () => {
  const asked = serve({ status: 200, text: '{"code":"0","data":"/a.png"}' })
  for (const [uploadApi, imageHost, to, at] of [
    ['https://upload', 'https://pictures', 'https://upload', 'https://pictures'],
    ['', '', env.tlApi, env.tlApi],
  ]) {
    Object.assign(pageSettings, { uploadApi, imageHost })
    expect(await uploadImage(new Blob([], { type: 'image/png' }), 1)).toEqual({ url: `${at}/a.png` })
    expect(asked.pop()?.address).toBe(`POST ${to}/upload/file`)
  }
})

test('a header goes without what none may hold, such as the line breaks in a token', async () => {
  const asked = serve({ status: 200, text: '{"code":"0"}' })
  await client.ask('/a', {}, undefined, { Token: 'c2Vj\r\ncmV0 😀ü\n' })
  expect(asked[0].headers.get('Token')).toBe('c2VjcmV0 ü')
})
