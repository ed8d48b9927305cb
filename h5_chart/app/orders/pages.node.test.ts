/**
 * Several pages of the app on one phone send orders on a bad line, stand still and end at any moment. In the end the trader must
 * have heard of each tap once: of the position that it has made, or that there is none.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chanceFrom } from '../../../standin/market/chance'

vi.hoisted(() => Object.assign(globalThis, { addEventListener() {}, navigator: { onLine: true } }))

interface Order {
  readonly orderId: number
  readonly accountId: number
  readonly [field: string]: unknown
}

const accounts = [70, 71]
const later = <Value>(ms: number, value?: Value) => new Promise<Value>((done) => setTimeout(done, ms, value))
const never = new Promise<never>(() => {})

/** The phone with its storage and its database, the trading service, and what the trader has heard. */
class Scene {
  readonly pages: Page[] = []
  readonly storage = new Map<string, string>()
  readonly positions: Order[] = []
  taps = 0
  /** Numbers of positions, and "none" for each order that has failed. */
  readonly told: unknown[] = []
  private readonly underWay = new Set<number>()
  private marks: string[] = []
  private queue = Promise.resolve()
  isCalm = false

  constructor(readonly chance: () => number) {}

  happens = (share: number) => !this.isCalm && this.chance() < share
  below = (ms: number) => this.chance() * (this.isCalm ? Math.min(ms, 100) : ms)

  async take(accountId: number, fail: (isRefusal: boolean) => Error): Promise<Order> {
    expect(this.underWay, 'accounts with an order on its way').not.toContain(accountId)
    const orderId = ++this.taps
    this.underWay.add(accountId)
    await later(this.below(this.happens(0.2) ? 25_000 : 500))
    this.underWay.delete(accountId)
    if (this.happens(0.2)) throw fail(false)
    if (this.happens(0.2)) throw fail(true)
    const order = { orderId, accountId, symbolId: '5625', orderType: 0, ticket: 1, openTime: Date.now() }
    this.positions.push(order)
    await later(this.below(this.happens(0.2) ? 25_000 : 500))
    if (this.happens(0.3)) throw fail(false)
    return order
  }

  /** Transactions come one after the other. One whose page ends meanwhile changes nothing. */
  async open(page: Page) {
    let release = () => {}
    const before = this.queue
    this.queue = new Promise((done) => {
      release = done
    })
    await before
    let changed: string[] | undefined
    const get = async () => {
      await later(this.below(20))
      await page.awake()
      setTimeout(() => {
        if (changed && page.isOpen) this.marks = changed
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
  private standsUntil = 0
  /** What this page has read or heard of the local storage. */
  readonly storage: Map<string, string>
  private sending?: typeof import('./sending')
  private toldOrders?: typeof import('../stores/toldOrders')
  private main = { uid: 7, acctId: accounts[0] }

  constructor(private readonly scene: Scene) {
    this.storage = new Map(scene.storage)
    scene.pages.push(this)
  }

  /** Nothing reaches a page that stands still. */
  awake = () => later(Math.max(0, this.standsUntil - Date.now()))
  standStill(ms: number): void {
    this.standsUntil = Date.now() + ms
  }

  async start(): Promise<this> {
    const { scene } = this
    const { ref, shallowReactive } = await import('vue')
    this.main = shallowReactive(this.main)
    vi.resetModules()
    const post = async (_path: string, { param }: { param: Order }) => {
      const fail = (isRefusal: boolean) => new ApiError(isRefusal ? '1' : 'Network Error')
      const answer = await scene.take(param.accountId, fail).catch((error) => error)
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
      if (!this.isOpen) return
      const text = JSON.stringify(value)
      scene.storage.set(key, text)
      this.storage.set(key, text)
      for (const page of scene.pages.filter((other) => other !== this)) {
        later(5)
          .then(page.awake)
          .then(() => page.storage.set(key, text))
      }
    }
    const callNative = (_name: string, { state, data }: { state: number; data: Order }) => {
      if (this.isOpen) scene.told.push(state === 0 ? data.orderId : 'none')
    }
    vi.doMock('../../webchart/engine', () => ({ chart_order_list: [] }))
    vi.doMock('../../database', () => ({
      tableIn: () => () => scene.open(this),
      answerTo: (request: unknown) => request,
    }))
    vi.doMock('../format/errors', () => ({ messageOf: String }))
    vi.doMock('../format/numbers', () => ({ isNumeric: () => true }))
    vi.doMock('../host/bridge', () => ({ callNative }))
    vi.doMock('../net/client', () => errors)
    vi.doMock('../net/orderCipher', () => ({ encryptOrderPayload: (order: Order) => order }))
    vi.doMock('../net/tradeApi', () => ({ client: { post } }))
    vi.doMock('../storage', () => ({
      isStorageWhole: ref(true),
      readStorage: (key: string) => JSON.parse(this.storage.get(key) ?? '""'),
      writeStorage,
    }))
    vi.doMock('../stores/accountOrders', () => ({ findOrder, getOrderInfo() {} }))
    vi.doMock('../stores/main', () => ({ useMainStore: () => this.main }))
    vi.doMock('../stores/replay', () => ({ useReplayStore: () => ({ isReplay: false }) }))
    vi.doMock('../stores/order', () => ({ useOrderStore: () => ({ createdOrder: this.createOrder }) }))
    vi.doMock('../widgets/costlyTap', () => ({ noteNewTrade() {}, readingTime: 500 }))
    const { createOrder } = await import('../stores/newOrder')
    this.createOrder = () =>
      createOrder({ symbolId: '5625', accountId: this.main.acctId, orderType: 0 }, { lots: 1, priceTime: Date.now() })
    this.toldOrders = await import('../stores/toldOrders')
    this.sending = await import('./sending')
    return this
  }
  private createOrder = (): Promise<unknown> => never

  choose(account: number): void {
    this.main.acctId = account
  }

  async tap(): Promise<void> {
    await this.awake()
    await later(10)
    if (this.isOpen && this.sending?.maySend())
      this.toldOrders?.report(this.sending.sendOrder({ orderType: 0 } as never))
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
  isCancelled: ({ code }: ApiError) => code === 'cancelled',
  leavesOpen: ({ code }: ApiError) => code === 'Network Error',
  noAnswer: () => new ApiError('Network Error'),
}

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 18, 14) })
})
afterEach(() => {
  vi.useRealTimers()
})

async function live(seed: number): Promise<Scene> {
  const scene = new Scene(chanceFrom(seed))
  let pages = await Promise.all([0, 1].map(() => new Page(scene)))
  for (const page of pages) await page.start()
  for (let i = 0; i < 60; i++) {
    await vi.advanceTimersByTimeAsync(100 + scene.below(scene.happens(0.5) ? 500 : 4000))
    const page = pages[Math.floor(scene.chance() * pages.length)]
    const act = scene.chance()
    if (act < 0.1) {
      page.isOpen = false
      pages = pages.filter((other) => other !== page)
      pages.push(await new Page(scene).start())
    } else if (act < 0.2) page.standStill(scene.below(2500))
    else if (act < 0.4) page.choose(accounts[Math.floor(scene.chance() * 2)])
    else page.tap()
  }
  scene.isCalm = true
  for (const account of [...accounts, ...accounts]) {
    await vi.advanceTimersByTimeAsync(90_000)
    for (const page of pages) page.choose(account)
    pages[0].tap()
  }
  await vi.advanceTimersByTimeAsync(90_000)
  return scene
}

const seeds = Array.from({ length: 40 }, (_, i) => i + 1)
test.each(seeds)(
  'the trader hears once of each tap, whatever pages, line and service do: %i',
  async (seed) => {
    const { told, positions, taps } = await live(seed)
    const none = Array(taps - positions.length).fill('none')
    expect([...told].sort()).toEqual([...positions.map(({ orderId }) => orderId), ...none].sort())
  },
  60_000,
)
