import { createCipheriv } from 'node:crypto'
import { once } from 'node:events'
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { builtChart } from './host/pages'
import { readSettings } from './settings'
import { type Standin, type StandinOptions, startStandin } from './standin'
import { call, guest, signedHeaders, signedInUser } from './testing'
import { users } from './users'

/**
 * Months count from 0 in `Date.UTC`, so 2 is March. The fixed weekday keeps the results
 * independent of the day on which the tests run: silver is traded at this time, while symbol 5802
 * is not.
 */
const wednesday = Date.UTC(2026, 2, 18, 14)
const silver = '562512062912135168'
/**
 * Tests copy this request and override single fields. An unknown parameter is refused with "400",
 * so a renamed or additional key would break every test that uses it. `beginTimestamp` is in ms,
 * but the times in the returned bars are in seconds.
 */
const silverBars = {
  beginTimestamp: wednesday,
  peiod: 0,
  period: 0,
  periodNum: 1,
  size: 3,
  symbolId: silver,
  exType: 0,
  type: 0,
}

const cleanups: (() => unknown)[] = []
afterEach(async () => {
  // `splice(0)` empties the list, so the next test starts without old entries. The reverse order
  // matters when a folder was created before its server: closing the server writes the data file,
  // which would fail if the folder were already gone.
  for (const cleanup of cleanups.splice(0).reverse()) await cleanup()
})

async function start(options: StandinOptions = {}): Promise<Standin> {
  const standin = await startStandin({ now: wednesday, ...options })
  // `close` can be passed without its object, because it uses only variables of `startStandin` and
  // never `this`.
  cleanups.push(standin.close)
  return standin
}

async function createFolder(): Promise<string> {
  const path = await mkdtemp(join(tmpdir(), 'standin-'))
  cleanups.push(() => rm(path, { recursive: true }))
  return path
}

/** Opens a WebSocket. `waitForFrame` returns the first frame that matches. */
async function connect({ port }: Standin, path: string) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`)
  const frames: { cmd?: number; category?: number; data: never }[] = []
  // The listeners are attached before the wait for "open", because the server may send a frame or
  // close the connection right after the handshake, and such an event would otherwise be lost.
  socket.on('message', (frame) => frames.push(JSON.parse(String(frame))))
  // The promise keeps the close code, so a test can await it long after the connection was closed.
  const closed = new Promise<number>((resolve) => socket.on('close', resolve))
  await new Promise((resolve) => socket.once('open', resolve))
  // Frames that arrived before the call count too, and nothing is removed from `frames`. Waiting
  // twice with the same condition therefore returns the same frame again.
  const waitForFrame = async (matches: (frame: (typeof frames)[number]) => boolean) => {
    await expect.poll(() => frames.some(matches), { timeout: 3000 }).toBe(true)
    return frames.find(matches)!
  }
  return { frames, closed, waitForFrame, send: (frame: unknown) => socket.send(JSON.stringify(frame)) }
}
/**
 * The token is deliberately not encoded. It is base64 and may contain a "+", which the server has
 * to read as a plus sign and not as a space.
 */
const quoteSocketPath = (token: string) => `/quov_push?orvToken=${token}&deviceId=1773842400000_12345678`

test('a request needs a valid signature and session, and a GET request also a new random number', async () => {
  const { address, refusals } = await start()
  // The signature is a fixed value, so this checks the server without relying on `signedHeaders`
  // to compute it. It covers the client type and version, the three values above it and a constant
  // from the settings; if one of them changes, `Sign` has to be replaced. The timestamp is years
  // old and still accepted.
  const example = {
    ...signedHeaders(guest),
    Timestamp: '1700000000000',
    'Device-Id': '00000000-0000-4000-8000-000000000000',
    Nonce: '12345678',
    Sign: '2e4b6e3d59b92d4215415467b29a44ea',
  }
  const requestStatus = async (headers: Record<string, string>, query: string) =>
    (await fetch(`${address}/quotes/symbol/getPlate${query}`, { headers })).status
  // Browsers repeat a request by themselves when its connection breaks.
  for (let i = 0; i < 2; i++) expect(await requestStatus(example, '?r=0.25')).toBe(200)
  expect(refusals).toEqual([])
  const { Sign, ...unsigned } = example
  // The first two cases get status 200 although they are refused: one reuses the number 0.25 with
  // other headers, the other has no number. `Lang`, `Uid`, `Acct-Id`, `Token` and `Bind-Id` are
  // not among the signed values, so their cases show that the headers are checked apart from the
  // signature. Even an empty `Acct-Id` is wrong for a guest, who doesn't send that header.
  const cases: [Record<string, string>, string, number][] = [
    [signedHeaders(guest), '?r=0.25', 200],
    [example, '', 200],
    [{ ...example, Nonce: '12345679' }, '?r=0.5', 401],
    [unsigned, '?r=0.5', 401],
    [{ ...example, Lang: 'cn' }, '?r=0.5', 401],
    [{ ...example, Uid: '10001' }, '?r=0.5', 401],
    [{ ...example, 'Acct-Id': '' }, '?r=0.5', 401],
    [{ ...signedHeaders(signedInUser), Token: 'another' }, '?r=0.5', 401],
    [{ ...signedHeaders(signedInUser), 'Bind-Id': '1' }, '?r=0.5', 401],
  ]
  for (const [headers, query, expected] of cases) expect(await requestStatus(headers, query)).toBe(expected)
  // `refusals` was empty before the loop, so its length proves that the cases with status 200 were
  // recorded as well.
  expect(refusals).toHaveLength(cases.length)
})

test.each([
  ['a time without bars', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, beginTimestamp: 0 }, '1006804'],
  ['an untraded symbol', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, symbolId: '5803' }, '1006804'],
  ['an unsupported symbol', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, symbolId: '5903' }, '1006805'],
  ['an unknown symbol', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, symbolId: '1' }, '1006805'],
  ['a symbol that can’t be traded', 'GET /trade/symbol', { symbolId: '5903' }, 'B221021'],
  ['a parameter of a wrong type', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, size: 'many' }, '400'],
  ['an unknown parameter', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, beginTime: 1 }, '400'],
  ['a guest instead of a user', 'GET /quotes/syncLine/getUserPeriod', {}, '401'],
  ['an unknown path', 'GET /quotes/nothing', {}, '404'],
])('a request with %s is refused with an error code', async (_, endpoint, parameters, subCode) => {
  const response = await call(await start(), guest, endpoint, parameters)
  // These codes are in the body. `toMatchObject` ignores the HTTP status that `call` adds to the
  // response, so "401" and "404" say nothing about it.
  expect(response).toMatchObject({ code: '1', subCode, message: expect.any(String) })
})

test('pages from local files may send requests, pages of other web sites may not', async () => {
  const { address } = await start()
  const allowedOrigin = async (Origin: string) =>
    (await fetch(`${address}/trade/order`, { method: 'OPTIONS', headers: { Origin } })).headers.get(
      'access-control-allow-origin',
    )
  // Browsers send the text "null" as the origin of a page from a local file, and the server has to
  // repeat it. The second value is the real `null` of a missing header, which makes a browser
  // block the request.
  expect([await allowedOrigin('null'), await allowedOrigin('https://example.org')]).toEqual(['null', null])
})

test('a request that arrives while the stand-in starts gets a response', async () => {
  let response: Promise<Response> | undefined
  const chart: StandinOptions['chart'] = async (server) => {
    // At this point the server already listens, but its middlewares aren't ready. `Object` only
    // gets past the type of `address()`, which may also be a string or null.
    response = fetch(`http://127.0.0.1:${Object(server.address()).port}/control/state`)
    // Waiting for the request event guarantees that the request arrives during the start. Awaiting
    // the response here would block forever: it needs the middlewares, and they need the result of
    // this function.
    await once(server, 'request')
    return builtChart
  }
  await start({ chart })
  expect((await response)?.status).toBe(200)
})

test('the users’ data is there after a restart', async () => {
  const path = await createFolder()
  const dataFile = join(path, 'users.json')
  // Calls `startStandin` directly, because the test itself has to close this server before the
  // second one reads the file.
  const first = await startStandin({ dataFile, now: wednesday })
  const newPeriod = { peiod: 0, periodNum: 7 }
  await call(first, signedInUser, 'POST /quotes/syncLine/postUserPeriod', newPeriod)
  const chart = { name: 'panel_1', sync: true, share: true, drawList: [], panelInfo: {}, updateTime: 5 }
  const shareResponse = await call(first, signedInUser, 'POST /quotes/syncLine/v2/postUserSyncLine', {
    overwrite: 0,
    userSyncLineList: [chart],
  })
  await Promise.all([
    call(first, signedInUser, 'PUT /quotes/syncLine/putEnableSyncStock', { enabled: 0 }),
    call(first, signedInUser, 'POST /quotes/syncLine/postUseChartConfig', { indicator: [208] }),
    call(first, signedInUser, 'POST /quotes/userOperate/modifyOptional', {
      optional: 0,
      stockArr: [{ groupId: 0, symbolId: '5801' }],
    }),
  ])
  await first.close()

  const second = await startStandin({ dataFile, now: wednesday })
  const periods = (await call(second, signedInUser, 'GET /quotes/syncLine/getUserPeriod')).data
  expect(periods).toContainEqual({ ...newPeriod, id: expect.any(Number), name: 'M7', delete: true, selected: false })
  expect((await call(second, signedInUser, 'GET /quotes/syncLine/getUserSyncInfo')).data).toEqual({
    enabled: false,
    userSyncLineList: [{ ...chart, shareId: shareResponse.data }],
  })
  expect((await call(second, signedInUser, 'GET /quotes/syncLine/getUseChartConfig')).data).toEqual({
    indicator: [208],
  })
  const search = { pageIndex: 1, pageSize: 30, key: 'harb', categoryId: 'optional' }
  expect((await call(second, signedInUser, 'GET /quotes/symbol/marketListByKey', search)).data.totalCount).toBe(1)
  const newPeriodId = periods.at(-1).id
  // The list with the first period and the new one is refused, but the new one alone can be
  // deleted afterwards. So it is the first period that causes the refusal.
  expect(
    (
      await call(second, signedInUser, 'DELETE /quotes/syncLine/deleteUserPeriod', {
        idList: [periods[0].id, newPeriodId],
      })
    ).code,
  ).toBe('1')
  expect(
    (await call(second, signedInUser, 'DELETE /quotes/syncLine/deleteUserPeriod', { idList: [newPeriodId] })).code,
  ).toBe('0')
  await second.close()
})

test('an unreadable data file is renamed', async () => {
  const path = await createFolder()
  const dataFile = join(path, 'users.json')
  const logError = vi.spyOn(console, 'error').mockImplementation(() => {})
  // The JSON breaks off in the middle, so `JSON.parse` throws. The store then renames the file and
  // starts without users, and the user gets the 26 periods of a new one.
  await writeFile(dataFile, '{"half')
  const standin = await start({ dataFile })
  expect((await call(standin, signedInUser, 'GET /quotes/syncLine/getUserPeriod')).data).toHaveLength(26)
  expect(await readdir(path)).toContain('users.json.unreadable')
  // Errors in request handlers are logged with `console.error` too, so exactly one call also means
  // that the requests after the start ran without such an error.
  expect(logError).toHaveBeenCalledOnce()
  logError.mockRestore()
})

test('an encrypted order is filled at the buy price and sent to all devices of the account', async () => {
  const standin = await start()
  const { orderKey, orderIv } = readSettings()
  const placeOrder = (order: object, key = orderKey) => {
    const cipher = createCipheriv('aes-256-cbc', key, orderIv)
    // Node keeps incomplete base64 groups between `update` and `final`, so the two parts can
    // simply be joined.
    const param = cipher.update(JSON.stringify(order), 'utf8', 'base64') + cipher.final('base64')
    return call(standin, signedInUser, 'POST /trade/order', { param })
  }
  // Connects before the order is placed, since the order is pushed only once. This socket plays
  // the part of another device with the same account.
  const connection = await connect(standin, quoteSocketPath(signedInUser.account!.token))
  // 500 units become 0.1 lots, as one unit is 0.0002 lots. The price of 33 isn't the one at which
  // the order is filled: that is the current `bidPrice`.
  const request = {
    operation: 0,
    orderType: 0,
    price: '33',
    ticketAmount: 500,
    digits: 3,
    symbolId: silver,
    accountId: 880001,
    ts: 1,
  }
  const { data: order } = await placeOrder(request)
  expect(order).toMatchObject({ orderStatus: 5, ticket: 0.1, accountId: 880001 })
  const [quote] = (await call(standin, guest, 'POST /quotes/quoteData/getSnapshot', { symbolIdList: [silver] })).data
  // The clock keeps running between the order and the snapshot, so one decimal is compared, which
  // allows a difference of less than 0.05.
  expect(order.realOpenPrice).toBeCloseTo(quote.bidPrice, 1)
  expect((await connection.waitForFrame(({ cmd }) => cmd === 11)).data).toEqual(order)
  // The status 2 in this query is a filter and not the status of the orders: the list contains
  // open orders with status 5 and also pending ones with status 1.
  const openOrders = await call(standin, signedInUser, 'GET /trade/order/list', { accountId: 880001, orderStatus: 2 })
  expect(openOrders.data).toContainEqual(order)

  // The changed key has the same length, because `createCipheriv` throws for a key of another
  // length. Account 880101 belongs to another user, and 5802 isn't traded at this time.
  const refusedOrders = [
    placeOrder(request, orderKey.replace('standin', 'nidnats')),
    placeOrder({ ...request, ticketAmount: 1 }),
    placeOrder({ ...request, accountId: 880101 }),
    placeOrder({ ...request, symbolId: '5802', ticketAmount: 5 }),
  ]
  expect((await Promise.all(refusedOrders)).map(({ message }) => message)).toEqual([
    'The order can’t be decrypted.',
    '0.0002 lots can’t be traded.',
    'This is not the bound account.',
    'The market is closed.',
  ])
})

test('pending orders open, and open orders close, when the market reaches their price', async () => {
  const standin = await start({ speed: 10 })
  const accountId = 880002
  const demoUser = { ...signedInUser, account: users[0].accounts[1] }
  // Silver costs about 30 dollars.
  const [lowPrice, highPrice] = [1, 100]
  // Both prices are so far from the market that its movements can't change an outcome. Types 2 and
  // 5 open when the market is at or below the pending price, types 3 and 4 when it is at or above.
  // For type 0, a take profit of 1 is already exceeded at 30, so the order closes; for type 1, the
  // directions are swapped.
  const cases = [
    [{ orderType: 2, pendingPrice: highPrice }, 'opens'],
    [{ orderType: 2, pendingPrice: lowPrice }, 'waits'],
    [{ orderType: 3, pendingPrice: lowPrice }, 'opens'],
    [{ orderType: 4, pendingPrice: highPrice }, 'waits'],
    [{ orderType: 4, pendingPrice: lowPrice }, 'opens'],
    [{ orderType: 5, pendingPrice: highPrice }, 'opens'],
    [{ orderType: 0, takeProfit: highPrice, stopLoss: lowPrice }, 'stays'],
    [{ orderType: 0, takeProfit: lowPrice }, 'closes'],
    [{ orderType: 0, stopLoss: highPrice }, 'closes'],
    [{ orderType: 1, takeProfit: lowPrice, stopLoss: highPrice }, 'stays'],
    [{ orderType: 1, takeProfit: highPrice }, 'closes'],
    [{ orderType: 1, stopLoss: lowPrice }, 'closes'],
  ] as const
  const ids: number[] = []
  for (const [fields] of cases) {
    ids.push((await standin.control.order({ accountId, symbolId: silver, ticket: 0.1, ...fields })).orderId)
  }
  const outcomes = async () => {
    const { data } = await call(standin, demoUser, 'GET /trade/order/list', { accountId, orderStatus: 2 })
    // The ids have the same order as the cases, so the index leads back to the fields. A closed
    // order is recognized by its absence from the list.
    return ids.map((id, i) => {
      const order = data.find(({ orderId }: { orderId: number }) => orderId === id)
      if (!order) return 'closes'
      if (order.orderStatus === 1) return 'waits'
      return 'pendingPrice' in cases[i][0] ? 'opens' : 'stays'
    })
  }
  // Orders are processed on the server's timer, so the first lists may still contain orders that
  // are about to open or close. The outcomes "waits" and "stays" hold from the beginning and count
  // only because all others must match in the same poll.
  await expect.poll(outcomes).toEqual(cases.map(([, outcome]) => outcome))
})

test('the result of a training counts each order once, even if messages are repeated or arrive late', async () => {
  const standin = await start()
  const request = async (endpoint: string, body: object) => (await call(standin, signedInUser, endpoint, body)).data
  const account = { accountNum: 1, depositCurrency: 'USD', initFund: 1000, lever: 1, stopOutLevel: 50, commissions: 0 }
  const terms = { reviewMode: 2, commissionsCurrency: 'USD', spreads: 0, profitLossCurrency: 'USD', exType: 1 }
  const range = { startTime: 0, endTime: 30 * 86_400_000, symbolId: '5625' }
  const reviewId = await request('POST /review/addViewInfo', { ...account, ...terms, ...range })
  const order = { reviewId, orderId: 10_001, orderType: 0, orderStatus: 5, ticket: 1 }
  const closing = { reviewId, updateList: [{ ...order, orderStatus: 9, totalProfit: -3457 }], addList: [] }
  // The closing is sent twice, and then the opening arrives again. Adding up the messages would
  // give a loss of 6914 in two transactions, and letting the last message win would reopen the
  // order and drop its loss.
  for (const [endpoint, body] of [
    ['POST /review/addOrder', order],
    ['POST /review/closeOrderBatch', closing],
    ['POST /review/closeOrderBatch', closing],
    ['POST /review/addOrder', order],
  ] as const) {
    await request(endpoint, body)
  }
  const result = await request('POST /review/finish', { reviewId, reviewEndTime: range.endTime, duration: 1 })
  // No other user has lost as much in an exam of one month.
  expect(result).toMatchObject({ profitLoss: -3457, numberOfTransactions: 1, ranking: 46, beyond: 0 })
})

test('the ticks of the tick socket match the bars, even if the clock runs fast', async () => {
  const standin = await start()
  const connection = await connect(standin, '/tick')
  connection.send({ accountId: '', t: `${silver}|5802` })
  // At this speed, a second of real time is a minute of market time. The wait for a tick later
  // than 130 seconds thus takes about 2.2 seconds, within the 3 seconds of `waitForFrame`.
  standin.control.clock({ speed: 60 })
  expect(await connection.waitForFrame(({ category }) => category === 3)).toMatchObject({
    id: 'MARKET_1',
    data: { stockIds: [silver] },
  })
  // Waits until the minute that starts at 60 seconds is over, with 10 seconds to spare, so that no
  // tick of the compared bar is missing.
  await connection.waitForFrame(
    ({ category, data }) => category === 1 && Number(String(data).split(',')[20]) > wednesday + 130_000,
  )
  const ticks = connection.frames.filter(({ category }) => category === 1).map(({ data }) => String(data).split(','))
  expect(ticks.every((fields) => fields.length === 21 && fields[0] === silver)).toBe(true)
  const request = { ...silverBars, beginTimestamp: wednesday + 60_000, size: 1 }
  const bar = (await call(standin, guest, 'POST /quotes/quoteData/postOrvKline', request)).data
  // Tick times are in ms and bar times in seconds. The end is exclusive, so a tick exactly on the
  // boundary counts only for the next bar.
  const barTicks = ticks.filter(({ 20: time }) => Number(time) >= bar.t[0] * 1000 && Number(time) < bar.te[0] * 1000)
  const prices = barTicks.map(({ 5: close }) => Number(close))
  expect([prices[0], Math.max(...prices), Math.min(...prices), prices.at(-1)]).toEqual([
    bar.o[0],
    bar.h[0],
    bar.l[0],
    bar.c[0],
  ])
  expect(barTicks.reduce((sum, { 18: volume }) => sum + Number(volume), 0)).toBe(bar.vt[0])
  expect(standin.refusals).toEqual([])
})

test('the quote socket passes saved charts on to the user’s other devices', async () => {
  const standin = await start()
  const { token } = signedInUser.account!
  const [phone, tablet, otherUser] = await Promise.all(
    [token, token, users[1].accounts[0].token].map((t) => connect(standin, quoteSocketPath(t))),
  )
  const message = { type: 'chartData', data: { name: 'panel_1', sync: false } }
  // The chart is JSON text inside a JSON frame, so the receiver has to parse `data` a second time.
  phone.send({ cmd: 301, data: JSON.stringify(message) })
  expect(JSON.parse((await tablet.waitForFrame(({ cmd }) => cmd === 301)).data)).toEqual(message)
  await standin.control.chartSync({ uid: '10001', enabled: 0 })
  // This later message shows that the phone has had time to receive its own chart. Without the
  // wait, the check below could pass just because nothing had arrived yet.
  await phone.waitForFrame(({ cmd, data }) => cmd === 301 && String(data).includes('syncSwitch'))
  expect([phone, otherUser].map(({ frames }) => frames.some(({ data }) => String(data).includes('panel_1')))).toEqual([
    false,
    false,
  ])
  expect(standin.refusals).toEqual([])
})

test('the quote socket reports closed markets', async () => {
  const standin = await start()
  const phone = await connect(standin, quoteSocketPath(signedInUser.account!.token))
  phone.send({ cmd: 200, data: [880001] })
  phone.send({ cmd: 220, data: ['5701', silver] })
  const statuses = () => phone.frames.filter(({ cmd }) => cmd === 221).map(({ data }) => data)
  const openStatuses = [
    { symbolId: '5701', marketStatus: 1 },
    { symbolId: silver, marketStatus: 1 },
  ]
  await expect.poll(statuses).toEqual(openStatuses)
  standin.control.clock({ now: Date.UTC(2026, 2, 21) })
  // The new time is a Saturday. Only silver is reported again, so the server sends changes and not
  // the whole list, and 5701 stays open at the weekend.
  await expect.poll(statuses).toEqual([...openStatuses, { symbolId: silver, marketStatus: 2 }])
  expect(standin.refusals).toEqual([])
})

test('the quote socket closes a connection with an invalid token', async () => {
  const standin = await start()
  // The server completes the handshake before it closes the connection, which is why `connect`
  // succeeds and the close code can be read.
  expect(await (await connect(standin, quoteSocketPath('wrong'))).closed).toBe(4444)
})

/** Sends a request that changes how the stand-in responds. */
async function callControl({ address }: Standin, action: string, body: object = {}): Promise<void> {
  const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
  expect((await fetch(`${address}/control/${action}`, request)).status).toBe(200)
}
const requestBars = (standin: Standin) => call(standin, guest, 'POST /quotes/quoteData/postOrvKline', silverBars)

test('the control action “fail” refuses the given number of requests', async () => {
  const standin = await start()
  await callControl(standin, 'fail', { path: 'postOrvKline', subCode: '1006804', times: 1 })
  expect((await call(standin, guest, 'GET /quotes/symbol/getPlate')).code).toBe('0')
  // The elements are evaluated one after the other, so the first request uses up the single
  // failure. The request to the other path above didn't count.
  expect([(await requestBars(standin)).subCode, (await requestBars(standin)).code]).toEqual(['1006804', '0'])
})

test('the control action “delay” delays responses', async () => {
  const standin = await start()
  await callControl(standin, 'delay', { ms: 300 })
  const startTime = Date.now()
  await requestBars(standin)
  // Leaves 5 ms of tolerance, because timers and `Date.now` don't agree to the millisecond.
  expect(Date.now() - startTime).toBeGreaterThanOrEqual(295)
  await callControl(standin, 'calm')
})

test('the control action “hold” holds messages back for the given time', async () => {
  const standin = await start()
  const connection = await connect(standin, '/tick')
  await callControl(standin, 'hold', { ms: 700 })
  connection.send({ accountId: '', t: silver })
  // 500 ms are ten update intervals, enough for a tick to arrive if it weren't held back, and
  // still 200 ms before the end of the hold.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(connection.frames).toEqual([])
  await connection.waitForFrame(({ category }) => category === 1)
})

test('the control action “offline” interrupts all connections for the given time', async () => {
  const standin = await start()
  const connection = await connect(standin, '/tick')
  await callControl(standin, 'offline', { ms: 300 })
  await connection.closed
  await expect(requestBars(standin)).rejects.toThrow()
  // A failed request becomes `undefined`, which doesn't match, so polling goes on until the server
  // answers again.
  await expect.poll(() => requestBars(standin).catch(() => undefined), { timeout: 2000 }).toMatchObject({ code: '0' })
})

/** Starts a stand-in that stores uploads. */
async function startWithUploads() {
  // Pictures are stored in a folder next to the data file, so uploads need a `dataFile`. The
  // folder is created first and is therefore removed after the server has been closed.
  const { address } = await start({ dataFile: join(await createFolder(), 'users.json') })
  const upload = async (name: string, fields: Record<string, string>, headers = {}) => {
    const form = new FormData()
    form.append('env', '2')
    form.append('file', new Blob(['picture'], { type: 'image/png' }), name)
    for (const [field, value] of Object.entries(fields)) form.append(field, value)
    // No content type is set, because `fetch` has to add the one with the boundary of the form
    // itself. Uploads are also sent without a signature.
    return (await fetch(`${address}/upload/file`, { method: 'POST', body: form, headers })).json()
  }
  return { address, upload }
}
const uploadFields = { keepName: 'true', mediaType: '1', productType: '26' }
const pictureName = `${'0a'.repeat(16)}.png`

test('an uploaded picture is served again', async () => {
  const { address, upload } = await startWithUploads()
  const { data: path } = await upload(pictureName, uploadFields)
  const picture = await fetch(address + path)
  expect([picture.headers.get('content-type'), await picture.text()]).toEqual(['image/png', 'picture'])
})

test('an invalid upload is refused', async () => {
  const { upload } = await startWithUploads()
  // Seen from the picture folder, the first name would lead to the data file. The second upload
  // lacks two fields, and the third is refused because of its `Sign` header, which a valid upload
  // doesn't have.
  const refusedUploads = [
    upload('../users.json', uploadFields),
    upload(pictureName, { keepName: 'true' }),
    upload(pictureName, uploadFields, { Sign: 'a' }),
  ]
  expect((await Promise.all(refusedUploads)).map(({ code }) => code)).toEqual(['1', '1', '1'])
})
