/**
 * Several pages of the app on one phone send orders on a bad line, stand still and end at any moment, for one user after the
 * other. In the end each must have heard of each of his taps, of the position that it has made or that there is none, before he
 * could tap again: once, unless a page has ended in that very moment.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chanceFrom } from '../../../standin/market/random'

// Node.js has a navigator of its own, which takes no other value.
vi.hoisted(() =>
  Object.defineProperties(globalThis, { addEventListener: { value() {} }, navigator: { value: { onLine: true } } }),
)
/** The browser of the page whose code runs. */
const listenTo = (type: string, hear: Listener) => running.getStore()?.listeners.push([type, hear])
const pageGlobals = {
  get localStorage() {
    return Object.fromEntries(running.getStore()?.storage ?? [])
  },
  window: { addEventListener: listenTo },
  document: {
    createElement() {},
    addEventListener: listenTo,
    get hidden() {
      return running.getStore()?.isHidden
    },
  },
}
Object.defineProperties(globalThis, Object.getOwnPropertyDescriptors(pageGlobals))
type Listener = (event: { key?: string }) => void

interface Order {
  readonly orderId: number
  readonly accountId: number
  readonly uid: number
  readonly openTime: number
  readonly [field: string]: unknown
}

const users = [7, 8]
const accountsOf = (uid: number) => [uid * 10, uid * 10 + 1]
const failureOf = (uid: number) => `none for ${uid}`
/** Whose code runs. */
const running = new AsyncLocalStorage<Page>()
const later = <Value>(ms: number, value?: Value) =>
  new Promise<Value>((done) => running.exit(() => setTimeout(done, ms, value)))
const never = new Promise<never>(() => {})

/** The phone with its storage and its database, the trading service, and what the trader has heard. */
class Scene {
  readonly pages: Page[] = []
  readonly storage = new Map<string, string>()
  readonly positions: Order[] = []
  readonly failures: string[] = []
  /** Numbers of positions, and each failure. */
  readonly told: unknown[] = []
  uid = users[0]
  /** Whose turn it is in the database. */
  private turn?: Page
  /** So much may he hear twice: a page has ended before it could note what it told, or the database was silent. */
  repeats = 0
  /** What must never happen. */
  readonly faults: unknown[] = []
  seen?: Page
  private seenAt = 0
  private taps = 0
  private readonly underWay = new Set<number>()
  private marks: string[] = []
  private queue = Promise.resolve()
  isCalm = false

  /** Some hosts show pages that believe to be seen all the time. */
  private readonly saysWhoIsSeen: boolean

  constructor(readonly chance: () => number) {
    this.saysWhoIsSeen = chance() < 0.7
  }

  /** The trader needs a second to go from one page to another. */
  goTo(page: Page): void {
    if (page === this.seen || Date.now() - this.seenAt <= 1000) return
    this.seen = page
    this.seenAt = Date.now()
    if (this.saysWhoIsSeen) for (const each of this.pages) each.lookWhetherHidden()
  }

  tell(page: Page, fate: unknown): void {
    const isNoted = this.turn === page && this.pages.every(({ isOpen, unnoted }) => !isOpen || unnoted === 0)
    if (!isNoted && this.told.includes(fate)) this.repeats += 1
    this.told.push(fate)
    // He hears of it wherever he is.
    this.seenAt = Date.now()
    page.unnoted += 1
  }

  happens = (share: number) => !this.isCalm && this.chance() < share
  below = (ms: number) => this.chance() * (this.isCalm ? Math.min(ms, 100) : ms)

  async take(accountId: number, uid: number, fail: (isRefusal: boolean) => Error): Promise<Order> {
    if (this.underWay.has(accountId)) this.faults.push('two orders on their way')
    const isUntold = (order: Order) => !this.told.includes(order.orderId)
    const isOwn = (order: Order) => order.accountId === accountId && order.uid === uid
    if (this.positions.some((order) => isOwn(order) && isUntold(order)))
      this.faults.push('tapped again before the word')
    const orderId = ++this.taps
    this.underWay.add(accountId)
    await later(this.below(this.happens(0.2) ? 25_000 : 500))
    this.underWay.delete(accountId)
    const isRefused = this.happens(0.2)
    if (isRefused || this.happens(0.2)) {
      this.failures.push(failureOf(uid))
      await later(this.below(500))
      throw fail(isRefused)
    }
    const order = { orderId, accountId, uid, symbolId: '5625', orderType: 0, ticket: 1, openTime: Date.now() }
    this.positions.push(order)
    await later(this.below(this.happens(0.2) ? 25_000 : 500))
    if (this.happens(0.3)) throw fail(false)
    return order
  }

  /** Transactions come one after the other. One whose page ends meanwhile changes nothing. */
  async open(page: Page, mode: IDBTransactionMode) {
    await page.awake()
    let release = () => {}
    const before = this.queue
    this.queue = new Promise((done) => {
      release = done
    })
    await before
    let changed: string[] | undefined
    const get = async () => {
      await later(this.below(this.happens(0.2) ? 5000 : 20))
      if (mode === 'readonly') release()
      await page.awake()
      if (mode === 'readwrite') this.turn = page
      setTimeout(() => {
        if (changed && page.isOpen) {
          this.marks = changed
          page.unnoted = 0
        }
        if (this.turn === page) this.turn = undefined
        release()
      })
      return page.isOpen ? this.marks : never
    }
    const put = (marks: string[]) => {
      changed = marks
    }
    return { get, put, transaction: {} }
  }
}

class Page {
  isOpen = true
  /** So much has it told that the database doesn't know. */
  unnoted = 0
  isHidden = false
  readonly listeners: [type: string, hear: Listener][] = []
  private standsUntil = 0
  /** What this page has read or heard of the local storage. */
  readonly storage: Map<string, string>
  private sending?: typeof import('./sendOrder')
  private toldOrders?: typeof import('../stores/reportedOrders')
  private main = { uid: 0, acctId: 0 }

  constructor(private readonly scene: Scene) {
    this.storage = new Map(scene.storage)
    this.signIn(scene.uid)
    scene.pages.push(this)
  }

  end(): void {
    if (this.isOpen) this.scene.repeats += this.unnoted
    this.isOpen = false
  }

  hear(type: string, key?: string): void {
    for (const [heard, listener] of this.listeners) {
      if (this.isOpen && heard === type) running.run(this, () => listener({ key }))
    }
  }
  async lookWhetherHidden(): Promise<void> {
    await this.awake()
    const isHidden = this.scene.seen !== this
    if (isHidden === this.isHidden) return
    this.isHidden = isHidden
    this.hear('visibilitychange')
  }

  /** Nothing reaches a page that stands still, nor do its timers. */
  isAwake = () => this.standsUntil <= Date.now()
  awake = async () => {
    do await later(Math.max(0, this.standsUntil - Date.now()))
    while (!this.isAwake())
  }
  standStill(ms: number): void {
    this.standsUntil = Math.max(this.standsUntil, Date.now() + ms)
  }

  async start(): Promise<this> {
    const { scene } = this
    const vue = await vi.importActual<typeof import('vue')>('vue')
    this.main = vue.shallowReactive(this.main)
    vi.resetModules()
    // All pages share its queue.
    const here =
      <Given extends unknown[], Value>(act: (...given: Given) => Value) =>
      (...given: Given) =>
        running.run(this, () => act(...given))
    const watch = (source: () => unknown, act: () => void, options?: object) =>
      vue.watch(here(source), here(act), options)
    vi.doMock('vue', () => ({ ...vue, watch }))
    const post = async (_path: string, { param }: { param: Order }) => {
      const fail = (isRefusal: boolean) => new ApiError(isRefusal ? '1' : 'Network Error')
      const answer = await scene.take(param.accountId, this.main.uid, fail).catch((error) => error)
      await this.awake()
      if (!this.isOpen) return never
      if (answer instanceof Error) throw answer
      return answer
    }
    const findOrder = async (account: string, isThis: (order: Order) => boolean) => {
      await later(scene.below(500))
      await this.awake()
      if (!this.isOpen) return never
      if (scene.happens(0.2)) throw new ApiError('Network Error')
      const found = scene.positions.find((order) => String(order.accountId) === account && isThis(order))
      return { found, isWhole: true }
    }
    const writeStorage = (key: string, value: unknown) => {
      const text = JSON.stringify(value)
      if (!this.isOpen || text === this.storage.get(key)) return
      scene.storage.set(key, text)
      this.storage.set(key, text)
      for (const page of scene.pages.filter((other) => other !== this)) {
        later(5)
          .then(page.awake)
          .then(() => {
            page.storage.set(key, scene.storage.get(key) ?? '')
            page.hear('storage', key)
          })
      }
    }
    const callNative = (_name: string, { state, data }: { state: number; data: Order }) => {
      if (scene.happens(0.05)) this.end()
      if (!this.isOpen) return
      // Each error of a service has a code. One without is a bug, or a missing mock.
      if (state === 1 && !('code' in data)) scene.faults.push(Object(data).message)
      if (state === 0 && data.uid !== scene.uid) scene.faults.push('told somebody else')
      scene.tell(this, state === 0 ? data.orderId : failureOf(scene.uid))
      // The host may show a screen of its own, and the page stands still under it.
      if (scene.happens(0.3)) this.standStill(scene.below(30_000))
      if (scene.happens(0.05)) this.end()
    }
    // The chart shows an order soon after its opening.
    const isOnChart = (order: Order) => order.accountId === this.main.acctId && Date.now() - order.openTime > 500
    vi.doMock('../../webchart/engine', () => ({
      get chart_order_list() {
        return scene.positions.filter(isOnChart)
      },
      update_chart_order_list() {},
    }))
    vi.doMock('../tables/orders', () => ({ isMarketOrder: () => true }))
    vi.doMock('../../database', () => ({
      tableIn: () => (mode: IDBTransactionMode) => scene.open(this, mode),
      answerTo: (request: unknown) => request,
    }))
    vi.doMock('../format/errors', () => ({ messageOf: String }))
    vi.doMock('../format/numbers', () => ({ isNumeric: () => true }))
    vi.doMock('../host/bridge', () => ({ callNative }))
    vi.doMock('../net/client', () => errors)
    vi.doMock('../net/orderCipher', () => ({ encryptOrderPayload: (order: Order) => order }))
    vi.doMock('../net/tradeApi', () => ({ client: { post } }))
    vi.doMock('../storage', () => ({
      isPlainRecord: (value: unknown) => typeof value === 'object',
      omitKeys: (record: object, keys: string[]) =>
        Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key))),
      isStorageWhole: vue.ref(true),
      readStorage: (key: string) => JSON.parse(this.storage.get(key) ?? '""'),
      writeStorage,
    }))
    vi.doMock('../stores/accountOrders', () => ({ findOrder, getOrderInfo() {}, pastOrders: async () => [] }))
    vi.doMock('../stores/main', () => ({ useMainStore: () => this.main }))
    vi.doMock('../stores/replay', () => ({ useReplayStore: () => ({ isReplay: false }) }))
    vi.doMock('../stores/order', () => ({ useOrderStore: () => ({ createdOrder: this.createOrder }) }))
    vi.doMock('../widgets/orderTap', () => ({ noteNewTrade() {}, noteRefusal() {}, readingTime: 500 }))
    await running.run(this, () => this.load())
    return this
  }
  private async load(): Promise<void> {
    const { createOrder } = await import('../stores/newOrder')
    this.createOrder = () =>
      createOrder({ symbolId: '5625', accountId: this.main.acctId, orderType: 0 }, { lots: 1, priceTime: Date.now() })
    this.toldOrders = await import('../stores/reportedOrders')
    this.sending = await import('./sendOrder')
  }
  private createOrder = (): Promise<unknown> => never

  choose(account: number): void {
    this.main.acctId = account
  }
  signIn(uid: number): void {
    Object.assign(this.main, { uid, acctId: accountsOf(uid)[0] })
  }

  isShut = () => this.sending?.isSending()

  async tap(): Promise<void> {
    const { scene, sending, toldOrders } = this
    scene.goTo(this)
    // He reads first.
    await later(500)
    await this.awake()
    await later(10)
    if (!this.isOpen || scene.seen !== this || !sending || sending.isSending()) return
    running.run(this, () => {
      if (sending.maySend()) toldOrders?.report(sending.sendOrder({ orderType: 0 } as never))
      else scene.faults.push('a tap without an answer')
    })
  }
}

class ApiError extends Error {
  constructor(readonly code: string) {
    super(code)
  }
}
const errors = {
  ApiError,
  requestCancel: 'cancelled',
  unauthorised: 401,
  overloaded: 429,
  isCancelled: ({ code }: ApiError) => code === 'cancelled',
  leavesOpen: ({ code }: ApiError) => code === 'Network Error',
  noAnswer: () => new ApiError('Network Error'),
}

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 18, 14) })
  const { setTimeout } = globalThis
  vi.stubGlobal('setTimeout', (act: (value?: unknown) => void, ms?: number, value?: unknown) => {
    const page = running.getStore()
    const run = () => page && running.run(page, act)
    return setTimeout(() => (!page ? act(value) : page.isAwake() ? run() : page.awake().then(run)), ms)
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

async function live(seed: number): Promise<Scene> {
  const scene = new Scene(chanceFrom(seed))
  let pages = [new Page(scene), new Page(scene)]
  for (const page of pages) await page.start()
  const signIn = (uid: number) => {
    scene.uid = uid
    for (const page of pages) page.signIn(uid)
  }
  const replaceEnded = async () => {
    pages = pages.filter(({ isOpen }) => isOpen)
    while (pages.length < 2) pages.push(await new Page(scene).start())
  }
  for (let i = 0; i < 60; i++) {
    await vi.advanceTimersByTimeAsync(100 + scene.below(scene.happens(0.5) ? 500 : 4000))
    await replaceEnded()
    const page = pages[Math.floor(scene.chance() * pages.length)]
    const act = scene.chance()
    if (act < 0.05) page.end()
    else if (act < 0.2) page.choose(accountsOf(scene.uid)[Math.floor(scene.chance() * 2)])
    else if (act < 0.3) signIn(users[Math.floor(scene.chance() * 2)])
    else page.tap()
    if (scene.happens(0.1))
      later(scene.below(500)).then(() => page.standStill(scene.below(scene.happens(0.3) ? 200_000 : 2500)))
  }
  scene.isCalm = true
  await replaceEnded()
  // Until the last one that stands still has woken.
  await vi.advanceTimersByTimeAsync(200_000)
  for (const uid of [...users, ...users]) {
    signIn(uid)
    for (const account of accountsOf(uid)) {
      for (const page of pages) page.choose(account)
      await vi.advanceTimersByTimeAsync(90_000)
      if (pages.some((page) => page.isShut())) scene.faults.push('shut for good')
      pages[0].tap()
    }
  }
  await vi.advanceTimersByTimeAsync(90_000)
  return scene
}

const first = Number(process.env.SEED) || 1
const count = Number(process.env.COUNT) || (process.env.SEED ? 1 : 40)
test.each(Array.from({ length: count }, (_, i) => first + i))(
  'the trader hears once of each tap, whatever pages, line and service do: %i',
  async (seed) => {
    const { told, repeats, positions, failures, faults } = await live(seed)
    expect(faults).toEqual([])
    const all = [...positions.map(({ orderId }) => orderId), ...failures]
    const twice = [...told]
    for (const fate of all) {
      expect(twice, 'told').toContain(fate)
      twice.splice(twice.indexOf(fate), 1)
    }
    expect(twice.length, `told twice: ${twice}`).toBeLessThanOrEqual(repeats)
  },
  60_000,
)
