/**
 * Simulates several pages of the app on one phone, which send orders over a bad connection. The pages are suspended and
 * closed at random moments, and two users take turns. Each user must get a report on each order before they can place
 * another one on the same account. An order may only be reported twice if a page was closed during the report, or if
 * the database was too slow.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seededRandom } from '../../../standin/market/random'

// Node.js has its own `navigator`, which can't be replaced by an assignment.
vi.hoisted(() =>
  Object.defineProperties(globalThis, { addEventListener: { value() {} }, navigator: { value: { onLine: true } } }),
)
const addPageListener = (type: string, listener: Listener) => runningPage.getStore()?.listeners.push([type, listener])
/** The browser's globals. Each page gets its own values when its code runs. */
const pageGlobals = {
  get localStorage() {
    return Object.fromEntries(runningPage.getStore()?.storage ?? [])
  },
  window: { addEventListener: addPageListener },
  document: {
    createElement() {},
    addEventListener: addPageListener,
    get hidden() {
      return runningPage.getStore()?.isHidden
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

const userIds = [7, 8]
const accountsOf = (uid: number) => [uid * 10, uid * 10 + 1]
/** Returns a new order, like all that the users place. */
const makeOrder = (orderId: number, accountId: number, uid: number): Order => ({
  ...{ orderId, accountId, uid, openTime: Date.now() },
  ...{ symbolId: '5625', orderType: 0, ticket: 1 },
})
/** Returns the text that stands for a failed order in `failures` and `reports`. */
const failureText = (uid: number) => `none for ${uid}`
/** The page whose code is running. */
const runningPage = new AsyncLocalStorage<Page>()
/** Waits outside the pages, so that the time also passes while a page is suspended. */
const delay = <Value>(ms: number, value?: Value) =>
  new Promise<Value>((resolve) => runningPage.exit(() => setTimeout(resolve, ms, value)))
const never = new Promise<never>(() => {})

/** The phone with its storage and its database, the trading service, and the reports that the user has received. */
class Simulation {
  readonly pages: Page[] = []
  readonly storage = new Map<string, string>()
  readonly positions: Order[] = []
  /** Orders that were opened and closed on another device. No chart of this phone knows them. */
  private readonly unknownOrders: Order[] = []
  readonly failures: string[] = []
  /** The results that were reported to the users: numbers of placed orders, and failure texts. */
  readonly reports: unknown[] = []
  uid = userIds[0]
  /** The page with an open write transaction. */
  private writingPage?: Page
  /**
   * Number of reports that may be repeated, because a page was closed before it stored its report, or
   * the database was too slow.
   */
  allowedRepeats = 0
  /** Descriptions of events that must never happen. */
  readonly faults: unknown[] = []
  visiblePage?: Page
  /** When the user last switched to another page or received a report. */
  private lastSwitchOrReport = 0
  private lastOrderId = 0
  /** The accounts with an order on its way to the trading service. */
  private readonly busyAccounts = new Set<number>()
  /** The content of the database: the marks of reported orders. */
  private marks: string[] = []
  /** Resolves when the newest database transaction has ended. */
  private lastTransaction = Promise.resolve()
  /** Whether all requests succeed quickly. Set at the end of a simulation, so that all results can be reported. */
  isCalm = false

  /** Whether pages can detect that they are hidden. With some hosts, all pages seem to be visible. */
  private readonly updatesVisibility: boolean

  constructor(readonly random: () => number) {
    this.updatesVisibility = random() < 0.7
  }

  /** Switches to a page. The user needs a second for this. */
  showPage(page: Page): void {
    if (page === this.visiblePage || Date.now() - this.lastSwitchOrReport <= 1000) return
    this.visiblePage = page
    this.lastSwitchOrReport = Date.now()
    if (this.updatesVisibility) for (const openPage of this.pages) openPage.updateVisibility()
  }

  addReport(page: Page, result: unknown): void {
    const isDatabaseUpToDate =
      this.writingPage === page && this.pages.every(({ isOpen, unstoredReports }) => !isOpen || unstoredReports === 0)
    if (!isDatabaseUpToDate && this.reports.includes(result)) this.allowedRepeats += 1
    this.reports.push(result)
    // The user needs time to read the report before switching to another page.
    this.lastSwitchOrReport = Date.now()
    page.unstoredReports += 1
  }

  /** Adds an order that equals the user's next one, but was closed a second ago. */
  addUnknownOrder(accountId: number, uid: number): void {
    const order = makeOrder(++this.lastOrderId, accountId, uid)
    this.unknownOrders.push({ ...order, openTime: Date.now() - 5000, closeTime: Date.now() - 1000 })
  }

  /** Searches the open orders, then the closed ones. */
  findOrder = (isMatch: (order: Order) => boolean) => [...this.positions, ...this.unknownOrders].find(isMatch)

  happens = (probability: number) => !this.isCalm && this.random() < probability
  randomMs = (maxMs: number) => this.random() * (this.isCalm ? Math.min(maxMs, 100) : maxMs)

  /** Acts as the trading service. Places an order or refuses it, and may lose the request or the response. */
  async handleOrder(accountId: number, uid: number, createError: (isRefusal: boolean) => Error): Promise<Order> {
    if (this.busyAccounts.has(accountId)) this.faults.push('two orders at the same time')
    const isUnreported = (order: Order) => !this.reports.includes(order.orderId)
    const isOfUser = (order: Order) => order.accountId === accountId && order.uid === uid
    if (this.positions.some((order) => isOfUser(order) && isUnreported(order)))
      this.faults.push('a tap before the report on the last order')
    const orderId = ++this.lastOrderId
    this.busyAccounts.add(accountId)
    await delay(this.randomMs(this.happens(0.2) ? 25_000 : 500))
    this.busyAccounts.delete(accountId)
    const isRefused = this.happens(0.2)
    if (isRefused || this.happens(0.2)) {
      this.failures.push(failureText(uid))
      await delay(this.randomMs(500))
      throw createError(isRefused)
    }
    const order = makeOrder(orderId, accountId, uid)
    this.positions.push(order)
    await delay(this.randomMs(this.happens(0.2) ? 25_000 : 500))
    if (this.happens(0.3)) throw createError(false)
    return order
  }

  /**
   * Opens the database. Transactions run one after the other. If the page is closed during a
   * transaction, its changes are lost.
   */
  async openDatabase(page: Page, mode: IDBTransactionMode) {
    await page.waitUntilRunning()
    let release = () => {}
    const previousTransaction = this.lastTransaction
    this.lastTransaction = new Promise((resolve) => {
      release = resolve
    })
    await previousTransaction
    let newMarks: string[] | undefined
    const get = async () => {
      await delay(this.randomMs(this.happens(0.2) ? 5000 : 20))
      if (mode === 'readonly') release()
      await page.waitUntilRunning()
      if (mode === 'readwrite') this.writingPage = page
      setTimeout(() => {
        if (newMarks && page.isOpen) {
          this.marks = newMarks
          page.unstoredReports = 0
        }
        if (this.writingPage === page) this.writingPage = undefined
        release()
      })
      return page.isOpen ? this.marks : never
    }
    const put = (marks: string[]) => {
      newMarks = marks
    }
    return { get, put, transaction: {} }
  }
}

class Page {
  isOpen = true
  /** Number of reports by this page that the database doesn't contain yet. */
  unstoredReports = 0
  isHidden = false
  readonly listeners: [type: string, listener: Listener][] = []
  private suspendedUntil = 0
  /** The local storage as this page knows it. Changes by other pages arrive later. */
  readonly storage: Map<string, string>
  private sendOrderModule?: typeof import('./sendOrder')
  private reportedOrdersModule?: typeof import('../stores/reportedOrders')
  private main = { uid: 0, acctId: 0 }

  constructor(private readonly simulation: Simulation) {
    this.storage = new Map(simulation.storage)
    this.signIn(simulation.uid)
    simulation.pages.push(this)
  }

  close(): void {
    if (this.isOpen) this.simulation.allowedRepeats += this.unstoredReports
    this.isOpen = false
  }

  dispatch(type: string, key?: string): void {
    for (const [listenerType, listener] of this.listeners) {
      if (this.isOpen && listenerType === type) runningPage.run(this, () => listener({ key }))
    }
  }
  async updateVisibility(): Promise<void> {
    await this.waitUntilRunning()
    const isHidden = this.simulation.visiblePage !== this
    if (isHidden === this.isHidden) return
    this.isHidden = isHidden
    this.dispatch('visibilitychange')
  }

  /** A suspended page receives nothing, and its timers don't run. */
  isRunning = () => this.suspendedUntil <= Date.now()
  waitUntilRunning = async () => {
    do await delay(Math.max(0, this.suspendedUntil - Date.now()))
    while (!this.isRunning())
  }
  suspend(ms: number): void {
    this.suspendedUntil = Math.max(this.suspendedUntil, Date.now() + ms)
  }

  async start(): Promise<this> {
    const { simulation } = this
    const vue = await vi.importActual<typeof import('vue')>('vue')
    this.main = vue.shallowReactive(this.main)
    vi.resetModules()
    // All pages share one copy of Vue, which calls their watchers. So each callback must run as code of its page.
    const runInPage =
      <Args extends unknown[], Value>(callback: (...args: Args) => Value) =>
      (...args: Args) =>
        runningPage.run(this, () => callback(...args))
    const watch = (source: () => unknown, callback: () => void, options?: object) =>
      vue.watch(runInPage(source), runInPage(callback), options)
    vi.doMock('vue', () => ({ ...vue, watch }))
    const post = async (_path: string, { param }: { param: Order }) => {
      const createError = (isRefusal: boolean) => new ApiError(isRefusal ? '1' : 'Network Error')
      const result = await simulation.handleOrder(param.accountId, this.main.uid, createError).catch((error) => error)
      await this.waitUntilRunning()
      if (!this.isOpen) return never
      if (result instanceof Error) throw result
      return result
    }
    const findOrder = async (account: string, matches: (order: Order) => boolean) => {
      await delay(simulation.randomMs(500))
      await this.waitUntilRunning()
      if (!this.isOpen) return never
      if (simulation.happens(0.2)) throw new ApiError('Network Error')
      const found = simulation.findOrder((order) => String(order.accountId) === account && matches(order))
      return { found, isComplete: true }
    }
    const writeStorage = (key: string, value: unknown) => {
      const text = JSON.stringify(value)
      if (!this.isOpen || text === this.storage.get(key)) return
      simulation.storage.set(key, text)
      this.storage.set(key, text)
      for (const page of simulation.pages.filter((other) => other !== this)) {
        delay(5)
          .then(page.waitUntilRunning)
          .then(() => {
            page.storage.set(key, simulation.storage.get(key) ?? '')
            page.dispatch('storage', key)
          })
      }
    }
    const callNative = (_name: string, { state, data }: { state: number; data: Order }) => {
      if (simulation.happens(0.05)) this.close()
      if (!this.isOpen) return
      // Errors of the services have a code. An error without one is a bug, or a missing mock.
      if (state === 1 && !('code' in data)) simulation.faults.push(Object(data).message)
      if (state === 0 && data.uid !== simulation.uid) simulation.faults.push('reported to another user')
      simulation.addReport(this, state === 0 ? data.orderId : failureText(simulation.uid))
      // The host may cover the page with a screen of its own, which suspends the page.
      if (simulation.happens(0.3)) this.suspend(simulation.randomMs(30_000))
      if (simulation.happens(0.05)) this.close()
    }
    // The chart shows an order half a second after it was opened.
    const isOnChart = (order: Order) => order.accountId === this.main.acctId && Date.now() - order.openTime > 500
    vi.doMock('../../webchart/engine', () => ({
      get chart_order_list() {
        return simulation.positions.filter(isOnChart)
      },
      update_chart_order_list() {},
      isOpenOrder: ({ closeTime }: Order) => closeTime === undefined,
    }))
    vi.doMock('../tables/orders', () => ({ isMarketOrder: () => true }))
    vi.doMock('../../database', () => ({
      createTableOpener: () => (mode: IDBTransactionMode) => simulation.openDatabase(this, mode),
      resultOf: (request: unknown) => request,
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
      isStorageRestored: vue.ref(true),
      readStorage: (key: string) => JSON.parse(this.storage.get(key) ?? '""'),
      writeStorage,
    }))
    vi.doMock('../stores/accountOrders', () => ({ findOrder, getOrderInfo() {}, loadPastOrders: async () => [] }))
    vi.doMock('../stores/main', () => ({ useMainStore: () => this.main }))
    vi.doMock('../stores/replay', () => ({ useReplayStore: () => ({ isReplay: false }) }))
    vi.doMock('../stores/order', () => ({ useOrderStore: () => ({ createdOrder: this.createOrder }) }))
    vi.doMock('../widgets/orderTap', () => ({ markOrderChanged() {}, forgetLastTaps() {}, minReadingMs: 500 }))
    await runningPage.run(this, () => this.load())
    return this
  }
  private async load(): Promise<void> {
    const { createOrder } = await import('../stores/newOrder')
    this.createOrder = () => {
      const now = Date.now()
      const order = {
        symbolId: '5625',
        accountId: this.main.acctId,
        orderType: 0,
        ticketAmount: 100,
        price: 1,
        ts: now,
      }
      return createOrder(order, { lots: 1, priceTime: now })
    }
    this.reportedOrdersModule = await import('../stores/reportedOrders')
    this.sendOrderModule = await import('./sendOrder')
  }
  private createOrder = (): Promise<unknown> => never

  selectAccount(account: number): void {
    this.main.acctId = account
  }
  signIn(uid: number): void {
    Object.assign(this.main, { uid, acctId: accountsOf(uid)[0] })
  }

  areOrdersBlocked = () => this.sendOrderModule?.areOrdersBlocked()

  async tap(): Promise<void> {
    const { simulation, sendOrderModule, reportedOrdersModule } = this
    simulation.showPage(this)
    // The user reads the price before tapping.
    await delay(500)
    await this.waitUntilRunning()
    await delay(10)
    if (!this.isOpen || simulation.visiblePage !== this || !sendOrderModule || sendOrderModule.areOrdersBlocked())
      return
    simulation.addUnknownOrder(this.main.acctId, this.main.uid)
    runningPage.run(this, () => {
      if (sendOrderModule.prepareToSend())
        reportedOrdersModule?.reportOrderToHost(sendOrderModule.sendOrder({ orderType: 0 } as never))
      else simulation.faults.push('an enabled button ignored a tap')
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
  tooManyRequests: 429,
  isCancelled: ({ code }: ApiError) => code === 'cancelled',
  isOutcomeUnknown: ({ code }: ApiError) => code === 'Network Error',
  noResponseError: () => new ApiError('Network Error'),
}

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 18, 14) })
  const { setTimeout } = globalThis
  vi.stubGlobal('setTimeout', (callback: (value?: unknown) => void, ms?: number, value?: unknown) => {
    const page = runningPage.getStore()
    const run = () => page && runningPage.run(page, callback)
    return setTimeout(
      () => (!page ? callback(value) : page.isRunning() ? run() : page.waitUntilRunning().then(run)),
      ms,
    )
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

async function simulate(seed: number): Promise<Simulation> {
  const simulation = new Simulation(seededRandom(seed))
  let pages = [new Page(simulation), new Page(simulation)]
  for (const page of pages) await page.start()
  const signIn = (uid: number) => {
    simulation.uid = uid
    for (const page of pages) page.signIn(uid)
  }
  const replaceClosedPages = async () => {
    pages = pages.filter(({ isOpen }) => isOpen)
    while (pages.length < 2) pages.push(await new Page(simulation).start())
  }
  for (let i = 0; i < 60; i++) {
    await vi.advanceTimersByTimeAsync(100 + simulation.randomMs(simulation.happens(0.5) ? 500 : 4000))
    await replaceClosedPages()
    const page = pages[Math.floor(simulation.random() * pages.length)]
    const action = simulation.random()
    if (action < 0.05) page.close()
    else if (action < 0.2) page.selectAccount(accountsOf(simulation.uid)[Math.floor(simulation.random() * 2)])
    else if (action < 0.3) signIn(userIds[Math.floor(simulation.random() * 2)])
    else page.tap()
    if (simulation.happens(0.1))
      delay(simulation.randomMs(500)).then(() =>
        page.suspend(simulation.randomMs(simulation.happens(0.3) ? 200_000 : 2500)),
      )
  }
  simulation.isCalm = true
  await replaceClosedPages()
  // Wait until no page is suspended any more.
  await vi.advanceTimersByTimeAsync(200_000)
  for (const uid of [...userIds, ...userIds]) {
    signIn(uid)
    for (const account of accountsOf(uid)) {
      for (const page of pages) page.selectAccount(account)
      await vi.advanceTimersByTimeAsync(90_000)
      if (pages.some((page) => page.areOrdersBlocked())) simulation.faults.push('orders are blocked forever')
      pages[0].tap()
    }
  }
  await vi.advanceTimersByTimeAsync(90_000)
  return simulation
}

const firstSeed = Number(process.env.SEED) || 1
const count = Number(process.env.COUNT) || (process.env.SEED ? 1 : 40)
test.each(Array.from({ length: count }, (_, i) => firstSeed + i))(
  'each user gets one report on each order, whatever happens to pages, connection and services: seed %i',
  async (seed) => {
    const { reports, allowedRepeats, positions, failures, faults } = await simulate(seed)
    expect(faults).toEqual([])
    const results = [...positions.map(({ orderId }) => orderId), ...failures]
    const repeatedReports = [...reports]
    for (const result of results) {
      expect(repeatedReports, 'reported').toContain(result)
      repeatedReports.splice(repeatedReports.indexOf(result), 1)
    }
    expect(repeatedReports.length, `reported twice: ${repeatedReports}`).toBeLessThanOrEqual(allowedRepeats)
  },
  60_000,
)
