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
import { call, guest, headersOf, trader } from './testing'
import { users } from './users'

const wednesday = Date.UTC(2026, 2, 18, 14)
const silver = '562512062912135168'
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

const open: (() => unknown)[] = []
afterEach(async () => {
  for (const close of open.splice(0).reverse()) await close()
})

async function start(options: StandinOptions = {}): Promise<Standin> {
  const standin = await startStandin({ now: wednesday, ...options })
  open.push(standin.close)
  return standin
}

async function folder(): Promise<string> {
  const path = await mkdtemp(join(tmpdir(), 'standin-'))
  open.push(() => rm(path, { recursive: true }))
  return path
}

/** A socket whose frames can be awaited. */
async function connect({ port }: Standin, path: string) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`)
  const frames: { cmd?: number; category?: number; data: never }[] = []
  socket.on('message', (frame) => frames.push(JSON.parse(String(frame))))
  const closed = new Promise<number>((done) => socket.on('close', done))
  await new Promise((done) => socket.once('open', done))
  const next = async (fits: (frame: (typeof frames)[number]) => boolean) => {
    await expect.poll(() => frames.some(fits), { timeout: 3000 }).toBe(true)
    return frames.find(fits)!
  }
  return { frames, closed, next, send: (frame: unknown) => socket.send(JSON.stringify(frame)) }
}
const device = (token: string) => `/quov_push?orvToken=${token}&deviceId=1773842400000_12345678`

test('a request needs a proper signature and session, and every GET a new random number', async () => {
  const { address, refusals } = await start()
  const example = {
    ...headersOf(guest),
    Timestamp: '1700000000000',
    'Device-Id': '00000000-0000-4000-8000-000000000000',
    Nonce: '12345678',
    Sign: '2e4b6e3d59b92d4215415467b29a44ea',
  }
  const status = async (headers: Record<string, string>, random: string) =>
    (await fetch(`${address}/quotes/symbol/getPlate${random}`, { headers })).status
  // A browser sends a request again by itself when its connection breaks.
  for (let i = 0; i < 2; i++) expect(await status(example, '?r=0.25')).toBe(200)
  expect(refusals).toEqual([])
  const { Sign, ...unsigned } = example
  const cases: [Record<string, string>, string, number][] = [
    [headersOf(guest), '?r=0.25', 200],
    [example, '', 200],
    [{ ...example, Nonce: '12345679' }, '?r=0.5', 401],
    [unsigned, '?r=0.5', 401],
    [{ ...example, Lang: 'cn' }, '?r=0.5', 401],
    [{ ...example, Uid: '10001' }, '?r=0.5', 401],
    [{ ...example, 'Acct-Id': '' }, '?r=0.5', 401],
    [{ ...headersOf(trader), Token: 'another' }, '?r=0.5', 401],
    [{ ...headersOf(trader), 'Bind-Id': '1' }, '?r=0.5', 401],
  ]
  for (const [headers, random, expected] of cases) expect(await status(headers, random)).toBe(expected)
  expect(refusals).toHaveLength(cases.length)
})

test.each([
  ['no bars', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, beginTimestamp: 0 }, '1006804'],
  ['a new symbol', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, symbolId: '5803' }, '1006804'],
  ['no support for bars', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, symbolId: '5903' }, '1006805'],
  ['an unknown symbol', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, symbolId: '1' }, '1006805'],
  ['no support for trading', 'GET /trade/symbol', { symbolId: '5903' }, 'B221021'],
  ['a wrong type', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, size: 'many' }, '400'],
  ['a surplus parameter', 'POST /quotes/quoteData/postOrvKline', { ...silverBars, beginTime: 1 }, '400'],
  ['a guest’s wish', 'GET /quotes/syncLine/getUserPeriod', {}, '401'],
  ['a call that is not built', 'GET /quotes/nothing', {}, '404'],
])('%s is refused with a code', async (_, what, parameters, subCode) => {
  const answer = await call(await start(), guest, what, parameters)
  expect(answer).toMatchObject({ code: '1', subCode, message: expect.any(String) })
})

test('pages from files may ask, other web sites may not', async () => {
  const { address } = await start()
  const allowed = async (Origin: string) =>
    (await fetch(`${address}/trade/order`, { method: 'OPTIONS', headers: { Origin } })).headers.get(
      'access-control-allow-origin',
    )
  expect([await allowed('null'), await allowed('https://example.org')]).toEqual(['null', null])
})

test('an open page may ask while the stand-in starts', async () => {
  let answer: Promise<Response> | undefined
  const chart: StandinOptions['chart'] = async (server) => {
    answer = fetch(`http://127.0.0.1:${Object(server.address()).port}/control/state`)
    await once(server, 'request')
    return builtChart
  }
  await start({ chart })
  expect((await answer)?.status).toBe(200)
})

test('what a user saves is there after a restart, and an unreadable file is set aside', async () => {
  const path = await folder()
  const dataFile = join(path, 'users.json')
  const first = await startStandin({ dataFile, now: wednesday })
  const added = { peiod: 0, periodNum: 7 }
  await call(first, trader, 'POST /quotes/syncLine/postUserPeriod', added)
  const chart = { name: 'panel_1', sync: true, share: true, drawList: [], panelInfo: {}, updateTime: 5 }
  const shareId = await call(first, trader, 'POST /quotes/syncLine/v2/postUserSyncLine', {
    overwrite: 0,
    userSyncLineList: [chart],
  })
  await Promise.all([
    call(first, trader, 'PUT /quotes/syncLine/putEnableSyncStock', { enabled: 0 }),
    call(first, trader, 'POST /quotes/syncLine/postUseChartConfig', { indicator: [208] }),
    call(first, trader, 'POST /quotes/userOperate/modifyOptional', {
      optional: 0,
      stockArr: [{ groupId: 0, symbolId: '5801' }],
    }),
  ])
  await first.close()

  const second = await startStandin({ dataFile, now: wednesday })
  const periods = (await call(second, trader, 'GET /quotes/syncLine/getUserPeriod')).data
  expect(periods).toContainEqual({ ...added, id: expect.any(Number), name: 'M7', delete: true, selected: false })
  expect((await call(second, trader, 'GET /quotes/syncLine/getUserSyncInfo')).data).toEqual({
    enabled: false,
    userSyncLineList: [{ ...chart, shareId: shareId.data }],
  })
  expect((await call(second, trader, 'GET /quotes/syncLine/getUseChartConfig')).data).toEqual({ indicator: [208] })
  const watched = { pageIndex: 1, pageSize: 30, key: 'harb', categoryId: 'optional' }
  expect((await call(second, trader, 'GET /quotes/symbol/marketListByKey', watched)).data.totalCount).toBe(1)
  const own = periods.at(-1).id
  expect(
    (await call(second, trader, 'DELETE /quotes/syncLine/deleteUserPeriod', { idList: [periods[0].id, own] })).code,
  ).toBe('1')
  expect((await call(second, trader, 'DELETE /quotes/syncLine/deleteUserPeriod', { idList: [own] })).code).toBe('0')
  await second.close()

  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  await writeFile(dataFile, '{"half')
  const third = await start({ dataFile })
  expect((await call(third, trader, 'GET /quotes/syncLine/getUserPeriod')).data).toHaveLength(26)
  expect(await readdir(path)).toContain('users.json.unreadable')
  expect(complaint).toHaveBeenCalledOnce()
  complaint.mockRestore()
})

test('an encrypted order fills at the buyer’s price and reaches every device of the account', async () => {
  const standin = await start()
  const { orderKey, orderIv } = readSettings()
  const send = (order: object, key = orderKey) => {
    const cipher = createCipheriv('aes-256-cbc', key, orderIv)
    const param = cipher.update(JSON.stringify(order), 'utf8', 'base64') + cipher.final('base64')
    return call(standin, trader, 'POST /trade/order', { param })
  }
  const phone = await connect(standin, device(trader.account!.token))
  const wish = {
    operation: 0,
    orderType: 0,
    price: '33',
    ticketAmount: 500,
    digits: 3,
    symbolId: silver,
    accountId: 880001,
    ts: 1,
  }
  const { data: order } = await send(wish)
  expect(order).toMatchObject({ orderStatus: 5, ticket: 0.1, accountId: 880001 })
  const [quote] = (await call(standin, guest, 'POST /quotes/quoteData/getSnapshot', { symbolIdList: [silver] })).data
  expect(order.realOpenPrice).toBeCloseTo(quote.bidPrice, 1)
  expect((await phone.next(({ cmd }) => cmd === 11)).data).toEqual(order)
  const held = await call(standin, trader, 'GET /trade/order/list', { accountId: 880001, orderStatus: 2 })
  expect(held.data).toContainEqual(order)

  const refused = [
    send(wish, orderKey.replace('standin', 'nidnats')),
    send({ ...wish, ticketAmount: 1 }),
    send({ ...wish, accountId: 880101 }),
    send({ ...wish, symbolId: '5802', ticketAmount: 5 }),
  ]
  expect((await Promise.all(refused)).map(({ message }) => message)).toEqual([
    'The order can’t be decrypted.',
    '0.0002 lots can’t be traded.',
    'This is not the bound account.',
    'The market is closed.',
  ])
})

test('the market opens pending orders and closes held ones once their price has come', async () => {
  const standin = await start({ speed: 10 })
  const accountId = 880002
  const owner = { ...trader, account: users[0].accounts[1] }
  // Silver trades at some thirty dollars.
  const [below, above] = [1, 100]
  const wishes = [
    [{ orderType: 2, pendingPrice: above }, 'opens'],
    [{ orderType: 2, pendingPrice: below }, 'waits'],
    [{ orderType: 3, pendingPrice: below }, 'opens'],
    [{ orderType: 4, pendingPrice: above }, 'waits'],
    [{ orderType: 4, pendingPrice: below }, 'opens'],
    [{ orderType: 5, pendingPrice: above }, 'opens'],
    [{ orderType: 0, takeProfit: above, stopLoss: below }, 'stays'],
    [{ orderType: 0, takeProfit: below }, 'closes'],
    [{ orderType: 0, stopLoss: above }, 'closes'],
    [{ orderType: 1, takeProfit: below, stopLoss: above }, 'stays'],
    [{ orderType: 1, takeProfit: above }, 'closes'],
    [{ orderType: 1, stopLoss: below }, 'closes'],
  ] as const
  const ids: number[] = []
  for (const [wish] of wishes) {
    ids.push((await standin.control.order({ accountId, symbolId: silver, ticket: 0.1, ...wish })).orderId)
  }
  const outcomes = async () => {
    const { data } = await call(standin, owner, 'GET /trade/order/list', { accountId, orderStatus: 2 })
    return ids.map((id, i) => {
      const order = data.find(({ orderId }: { orderId: number }) => orderId === id)
      if (!order) return 'closes'
      if (order.orderStatus === 1) return 'waits'
      return 'pendingPrice' in wishes[i][0] ? 'opens' : 'stays'
    })
  }
  await expect.poll(outcomes).toEqual(wishes.map(([, outcome]) => outcome))
})

test('a review counts each order once, also when messages come again and late', async () => {
  const standin = await start()
  const ask = async (what: string, body: object) => (await call(standin, trader, what, body)).data
  const account = { accountNum: 1, depositCurrency: 'USD', initFund: 1000, lever: 1, stopOutLevel: 50, commissions: 0 }
  const terms = { reviewMode: 2, commissionsCurrency: 'USD', spreads: 0, profitLossCurrency: 'USD', exType: 1 }
  const range = { startTime: 0, endTime: 30 * 86_400_000, symbolId: '5625' }
  const reviewId = await ask('POST /review/addViewInfo', { ...account, ...terms, ...range })
  const order = { reviewId, orderId: 10_001, orderType: 0, orderStatus: 5, ticket: 1 }
  const closing = { reviewId, updateList: [{ ...order, orderStatus: 9, totalProfit: -3457 }], addList: [] }
  for (const [what, body] of [
    ['POST /review/addOrder', order],
    ['POST /review/closeOrderBatch', closing],
    ['POST /review/closeOrderBatch', closing],
    ['POST /review/addOrder', order],
  ] as const) {
    await ask(what, body)
  }
  const result = await ask('POST /review/finish', { reviewId, reviewEndTime: range.endTime, duration: 1 })
  // Nobody else in an exam of a month has lost so much.
  expect(result).toMatchObject({ profitLoss: -3457, numberOfTransactions: 1, ranking: 46, beyond: 0 })
})

test('the tick socket sends what the bars hold, however fast the clock runs', async () => {
  const standin = await start()
  const page = await connect(standin, '/tick')
  page.send({ accountId: '', t: `${silver}|5802` })
  standin.control.clock({ speed: 60 })
  expect(await page.next(({ category }) => category === 3)).toMatchObject({
    id: 'MARKET_1',
    data: { stockIds: [silver] },
  })
  await page.next(({ category, data }) => category === 1 && Number(String(data).split(',')[20]) > wednesday + 130_000)
  const ticks = page.frames.filter(({ category }) => category === 1).map(({ data }) => String(data).split(','))
  expect(ticks.every((fields) => fields.length === 21 && fields[0] === silver)).toBe(true)
  const request = { ...silverBars, beginTimestamp: wednesday + 60_000, size: 1 }
  const bar = (await call(standin, guest, 'POST /quotes/quoteData/postOrvKline', request)).data
  const inBar = ticks.filter(({ 20: time }) => Number(time) >= bar.t[0] * 1000 && Number(time) < bar.te[0] * 1000)
  const prices = inBar.map(({ 5: close }) => Number(close))
  expect([prices[0], Math.max(...prices), Math.min(...prices), prices.at(-1)]).toEqual([
    bar.o[0],
    bar.h[0],
    bar.l[0],
    bar.c[0],
  ])
  expect(inBar.reduce((sum, { 18: volume }) => sum + Number(volume), 0)).toBe(bar.vt[0])
  expect(standin.refusals).toEqual([])
})

test('the quote socket tells of markets that close, and passes saved charts on to the user’s other devices', async () => {
  const standin = await start()
  const { token } = trader.account!
  const [phone, tablet, stranger] = await Promise.all(
    [token, token, users[1].accounts[0].token].map((t) => connect(standin, device(t))),
  )
  const news = { type: 'chartData', data: { name: 'panel_1', sync: false } }
  phone.send({ cmd: 200, data: [880001] })
  phone.send({ cmd: 220, data: ['5701', silver] })
  phone.send({ cmd: 301, data: JSON.stringify(news) })
  expect(JSON.parse((await tablet.next(({ cmd }) => cmd === 301)).data)).toEqual(news)
  await standin.control.chartSync({ uid: '10001', enabled: 0 })
  await phone.next(({ cmd, data }) => cmd === 301 && String(data).includes('syncSwitch'))
  expect([phone, stranger].map(({ frames }) => frames.some(({ data }) => String(data).includes('panel_1')))).toEqual([
    false,
    false,
  ])
  const statuses = () => phone.frames.filter(({ cmd }) => cmd === 221).map(({ data }) => data)
  const before = [
    { symbolId: '5701', marketStatus: 1 },
    { symbolId: silver, marketStatus: 1 },
  ]
  expect(statuses()).toEqual(before)
  standin.control.clock({ now: Date.UTC(2026, 2, 21) })
  await expect.poll(statuses).toEqual([...before, { symbolId: silver, marketStatus: 2 }])
  expect(standin.refusals).toEqual([])
  expect(await (await connect(standin, device('wrong'))).closed).toBe(4444)
})

test('bad weather comes and goes on demand', async () => {
  const standin = await start()
  const control = async (action: string, body: object = {}) => {
    const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
    expect((await fetch(`${standin.address}/control/${action}`, request)).status).toBe(200)
  }
  const bars = () => call(standin, guest, 'POST /quotes/quoteData/postOrvKline', silverBars)

  await control('fail', { path: 'postOrvKline', subCode: '1006804', times: 1 })
  expect((await call(standin, guest, 'GET /quotes/symbol/getPlate')).code).toBe('0')
  expect([(await bars()).subCode, (await bars()).code]).toEqual(['1006804', '0'])

  await control('delay', { ms: 300 })
  const asked = Date.now()
  await bars()
  expect(Date.now() - asked).toBeGreaterThanOrEqual(295)
  await control('calm')

  const page = await connect(standin, '/tick')
  await control('hold', { ms: 700 })
  page.send({ accountId: '', t: silver })
  await new Promise((done) => setTimeout(done, 500))
  expect(page.frames).toEqual([])
  await page.next(({ category }) => category === 1)

  await control('offline', { ms: 300 })
  await page.closed
  await expect(bars()).rejects.toThrow()
  await expect.poll(() => bars().catch(() => undefined), { timeout: 2000 }).toMatchObject({ code: '0' })
})

test('a picture is taken as the form of the page, and served again', async () => {
  const { address } = await start({ dataFile: join(await folder(), 'users.json') })
  const upload = async (name: string, fields: Record<string, string>, headers = {}) => {
    const form = new FormData()
    form.append('env', '2')
    form.append('file', new Blob(['picture'], { type: 'image/png' }), name)
    for (const [field, value] of Object.entries(fields)) form.append(field, value)
    return (await fetch(`${address}/upload/file`, { method: 'POST', body: form, headers })).json()
  }
  const fields = { keepName: 'true', mediaType: '1', productType: '26' }
  const name = `${'0a'.repeat(16)}.png`
  const { data: path } = await upload(name, fields)
  const picture = await fetch(address + path)
  expect([picture.headers.get('content-type'), await picture.text()]).toEqual(['image/png', 'picture'])
  const refused = [
    upload('../users.json', fields),
    upload(name, { keepName: 'true' }),
    upload(name, fields, { Sign: 'a' }),
  ]
  expect((await Promise.all(refused)).map(({ code }) => code)).toEqual(['1', '1', '1'])
})
