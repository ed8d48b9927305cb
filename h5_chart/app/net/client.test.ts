/*
 * Checks how the REST client and the image upload build requests and turn responses into data or
 * an `ApiError`, without a network. The tests replace `XMLHttpRequest` through `mockService`
 * before they call the client, then look at the result or at the recorded requests. The mock
 * answers at once inside `send`, or stays silent so that a test can drive cancellation and timers
 * itself.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { env, pageSettings } from '../../env'
import { ClientKind, createClient } from './client'
import { uploadImage } from './upload'

/** Mocks a service that gives the same response to every request, or none. Returns the requests. */
function mockService(response?: { status: number; text: string } | 'fails') {
  // `open` adds an entry, and headers and body go to the newest one, so a request must be sent
  // before the next one opens.
  const requests: { address: string; headers: Headers; body?: unknown; xhr: MockXhr }[] = []
  class MockXhr {
    status = 0
    responseText = ''
    onload = () => {}
    onprogress = () => {}
    onloadend = () => {}
    // `Headers` rejects the same values as a real request.
    setRequestHeader = (name: string, value: string) => requests[requests.length - 1].headers.append(name, value)
    open = (method: string, url: string) =>
      requests.push({ address: `${method} ${url}`, headers: new Headers(), xhr: this })
    /**
     * A cancelled request ends without `onload`, so its status stays 0 and its text empty.
     */
    abort = () => this.onloadend()
    send(body: unknown) {
      requests[requests.length - 1].body = body
      if (!response) return
      // A lost connection skips `onload` and only reports the end of the request.
      if (response !== 'fails') {
        Object.assign(this, { status: response.status, responseText: response.text })
        this.onload()
      }
      this.onloadend()
    }
  }
  vi.stubGlobal('XMLHttpRequest', MockXhr)
  return requests
}
afterEach(() => vi.unstubAllGlobals())

const client = createClient(ClientKind.CUSTOM, () => 'https://service/')
const html = '<html>Sign in to the network</html>'
const refusal = '{"code":"7","subCode":"71","message":"Closed"}'

test.each([
  [
    'an error of the service',
    { status: 200, text: refusal },
    { code: '7', subCode: '71', message: 'Closed', status: undefined },
  ],
  ['an HTTP error with a message', { status: 401, text: refusal }, { code: '7', status: 401 }],
  ['an HTTP error with a success code in its body', { status: 502, text: '{"code":"0"}' }, { code: '0', status: 502 }],
  ['a page of a gateway', { status: 502, text: html }, { code: 'Network Error', status: undefined }],
  ["a hotel's sign-in page", { status: 200, text: html }, { code: 'Network Error' }],
  ['a lost connection', 'fails', { code: 'Network Error' }],
] as const)('%s rejects the request with an ApiError', async (_, response, expectedError) => {
  mockService(response)
  // `get` runs through the timeout wrapper and `post` doesn't, so both paths are covered.
  await expect(client.get('/a')).rejects.toMatchObject(expectedError)
  await expect(client.post('/a')).rejects.toMatchObject(expectedError)
})

test('codes may be numbers', async () => {
  mockService({ status: 200, text: '{"code":0,"data":5}' })
  expect(await client.get('/a')).toBe(5)
  // The text now has `"code":7` and `"subCode":71`, but the error still contains strings.
  mockService({ status: 200, text: refusal.replace('"71"', '71').replace('"7"', '7') })
  await expect(client.get('/a')).rejects.toMatchObject({ code: '7', subCode: '71' })
})

test('a request that is cancelled before or after it was sent rejects with the code ERR_CANCELED', async () => {
  const requests = mockService()
  const controller = new AbortController()
  // This request is already open when `abort` runs. The later one starts with an aborted signal
  // and must never open, hence the single recorded request.
  const sentRequest = client.post('/a', {}, controller.signal)
  controller.abort()
  const lateRequest = client.postWithTimeout('/b', {}, controller.signal)
  for (const call of [sentRequest, lateRequest]) await expect(call).rejects.toMatchObject({ code: 'ERR_CANCELED' })
  expect(requests).toHaveLength(1)
})

test('a request fails like one with a lost connection if no data arrives for 15 seconds', async () => {
  // Must run before `client.get`, which starts its timer immediately.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const [onError, requests] = [vi.fn(), mockService()]
  client.get('/bars').catch(onError)
  await vi.advanceTimersByTimeAsync(14_000)
  // New data at 14 s restarts the 15 s limit, so the request is still alive at 28 s and fails at
  // 29 s.
  requests[0].xhr.onprogress()
  await vi.advanceTimersByTimeAsync(14_000)
  expect(onError).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(onError).toHaveBeenCalledWith(expect.objectContaining({ code: 'Network Error' }))
})

test('requests contain their values in the URL or in the body, as the services expect them', async () => {
  const requests = mockService({ status: 200, text: '{"code":"0","data":{"id":5}}' })
  expect(await client.get('/a', { text: 'a&b', none: undefined, no: false })).toEqual({ id: 5 })
  await client.delete('/b', { idList: [1, 2] })
  await client.put('/c', { name: 'Gold', enabled: 0 })
  await client.post('/d', { lots: 0.1 })
  await client.post('/e')
  // Masks the random `r` of GET requests, which differs in each run. Bodies are compared as text,
  // so the form appears URL-encoded.
  expect(requests.map(({ address, body }) => `${address.replace(/\d\.\d+/, '*')} ${body ?? ''}`)).toEqual([
    'GET https://service/a?text=a%26b&no=false&r=* ',
    'DELETE https://service/b?idList=1&idList=2 ',
    'PUT https://service/c name=Gold&enabled=0',
    'POST https://service/d {"lots":0.1}',
    'POST https://service/e ',
  ])
})

test('an image is uploaded to the upload service, and its URL points to the image host; if these aren’t configured, the quotes service replaces both', async () => {
  const requests = mockService({ status: 200, text: '{"code":"0","data":"/a.png"}' })
  for (const [uploadApi, imageHost, expectedTarget, expectedHost] of [
    ['https://upload', 'https://pictures', 'https://upload', 'https://pictures'],
    ['', '', env.tlApi, env.tlApi],
  ]) {
    Object.assign(pageSettings, { uploadApi, imageHost })
    expect(await uploadImage(new Blob([], { type: 'image/png' }), 1)).toEqual({ url: `${expectedHost}/a.png` })
    // `pop` removes the request, so each round checks its own.
    expect(requests.pop()?.address).toBe(`POST ${expectedTarget}/upload/file`)
  }
})

test('characters that a header can’t contain, such as the line breaks in a token, are removed', async () => {
  const requests = mockService({ status: 200, text: '{"code":"0"}' })
  await client.postWithTimeout('/a', {}, undefined, { Token: 'c2Vj\r\ncmV0 😀ü\n' })
  // `ü` stays because it fits into one byte, while the emoji doesn't and would make `Headers`
  // throw.
  expect(requests[0].headers.get('Token')).toBe('c2VjcmV0 ü')
})
