/**
 * Functions that control the stand-in while a page uses it: they simulate network problems and changes from other
 * devices, and set the market's clock. Tests call them directly, for example `standin.control.delay({ ms: 3000 })`.
 * Other programs send the same JSON over HTTP: `POST /control/delay`.
 */
import { anything, flag, number, oneOf, readFields, record, text } from './fields'
import { type Middleware, parseParameters, readParameters, sendError, sendResult } from './http'
import { symbols } from './market/symbols'
import type { NetworkConditions } from './networkConditions'
import { Refusal } from './refusal'
import { standardBars } from './services/bars'
import type { ServiceContext } from './services/calls'
import { requireSymbol } from './services/calls'
import { closeOrder, createOrder, type OrderRequest } from './services/orders'
import { stockOf } from './services/quotes'
import type { ChartMessage } from './sockets/pushes'
import type { TickServer } from './sockets/ticks'
import { findUserAndAccount, users } from './users'

interface ControlContext extends ServiceContext {
  readonly network: NetworkConditions
  readonly tickServer: TickServer
  /** Refused requests and WebSocket frames, with the reasons. */
  readonly refusals: readonly string[]
}

type Body = Readonly<Record<string, unknown>>

const userId = oneOf(...users.map(({ uid }) => uid))

export type Control = ReturnType<typeof createControl>

export function createControl({ clock, store, pushServer, tickServer, network, refusals }: ControlContext) {
  const sockets = { tick: tickServer, quote: pushServer }
  const dataOfAccount = (accountId: number) => {
    const accountEntry = findUserAndAccount(({ id }) => id === accountId)
    if (!accountEntry) throw new Refusal(`There is no account ${accountId}.`)
    return store.dataOf(accountEntry.user.uid)
  }

  return {
    /** Returns the market's time and speed, the number of open connections, and all refusals. */
    state: () => ({
      now: clock.now(),
      speed: clock.speed,
      quoteSockets: pushServer.connectionCount,
      tickSockets: tickServer.connectionCount,
      refusals,
    }),

    /** Sets the market's time (in ms), its speed, or both: `{ "now": 1765807200000, "speed": 20 }`. */
    clock(body: Body) {
      const { now, speed } = readFields(body, {}, { now: number, speed: number })
      clock.set(now, speed)
    },

    /**
     * Delays calls: `{ "ms": 3000, "path": "postOrvKline", "times": 1 }`. Each field is optional. Without `ms`, the
     * calls wait until `calm` is called.
     */
    delay(body: Body) {
      const { ms = 'until calm', ...filter } = readFields(body, {}, { ms: number, path: text, times: number })
      network.addProblem({ ...filter, delay: ms })
    },

    /** Makes calls fail: `{ "subCode": "1006804" }` or `{ "status": 500 }`. `path` and `times` work as in `delay`. */
    fail(body: Body) {
      const problem = readFields(body, {}, { subCode: text, status: number, message: text, path: text, times: number })
      network.addProblem(problem.status === undefined ? { subCode: '500', ...problem } : problem)
    },

    /**
     * Carries out calls, but ends their connections without a response: `{ "ms": 20000 }`. `path` and
     * `times` work as in `delay`.
     */
    lose(body: Body) {
      const { ms, ...filter } = readFields(body, {}, { ms: number, path: text, times: number })
      network.addProblem({ ...filter, delay: ms, losesResponse: true })
    },

    /** Makes all services unreachable for a while: `{ "ms": 60000 }`. */
    offline(body: Body) {
      network.goOffline(readFields(body, { ms: number }).ms)
      pushServer.disconnect()
      tickServer.disconnect()
    },

    /**
     * Closes the connections of a WebSocket service: `{ "socket": "tick" }` or `{ "socket": "quote" }`. The pages
     * connect again, unless the `code` is 4444.
     */
    cut(body: Body) {
      const { socket, code } = readFields(body, { socket: oneOf('tick', 'quote') }, { code: number })
      sockets[socket].disconnect(code)
    },

    /** Sends a frame to all pages. The frame may be invalid: `{ "socket": "tick", "frame": "{" }`. */
    push(body: Body) {
      const { socket, frame } = readFields(body, { socket: oneOf('tick', 'quote'), frame: text })
      sockets[socket].broadcast(frame)
    },

    /** Pauses the tick socket: `{ "ms": 6000 }`. The ticks of the pause are sent after it. */
    hold(body: Body) {
      tickServer.pause(readFields(body, { ms: number }).ms)
    },

    /** Ends all simulated network problems. */
    calm() {
      network.reset()
      tickServer.pause(0)
    },

    /**
     * Opens an order as if the user did it on another device:
     * `{ "accountId": 880001, "symbolId": "5625", "orderType": 0, "ticket": 0.1 }`
     */
    async order(body: Body) {
      const { accountId, symbolId, ...details } = readFields(
        body,
        { accountId: number, symbolId: text, orderType: oneOf(0, 1, 2, 3, 4, 5), ticket: number },
        { pendingPrice: number, takeProfit: number, stopLoss: number, comment: text },
      )
      const data = dataOfAccount(accountId)
      const request: OrderRequest = { ...details, symbol: requireSymbol(symbolId) }
      const order = createOrder(data.nextId++, accountId, request, clock.now())
      data.orders.push(order)
      await store.save()
      pushServer.sendOrder(order)
      return order
    },

    /** Closes an order as if the user did it on another device: `{ "accountId": 880001, "orderId": 31 }`. */
    async closeOrder(body: Body) {
      const { accountId, orderId } = readFields(body, { accountId: number, orderId: number })
      const order = dataOfAccount(accountId).orders.find((candidate) => candidate.orderId === orderId)
      if (!order) throw new Refusal(`There is no order ${orderId}.`)
      closeOrder(order, clock.now())
      await store.save()
      pushServer.sendOrder(order)
      return order
    },

    /**
     * Saves a chart as if the user did it on another device:
     * `{ "uid": "10001", "chart": { "name": …, "sync": true, … } }`. Without `sync`, the chart is deleted.
     */
    async chart(body: Body) {
      const { uid, chart } = readFields(body, { uid: userId, chart: record })
      const { name, sync } = readFields({ name: chart.name, sync: chart.sync }, { name: text, sync: anything })
      const data = store.dataOf(uid)
      data.charts = data.charts.filter((savedChart) => savedChart.name !== name)
      if (sync) data.charts.unshift({ ...chart, name })
      await store.save()
      pushServer.sendChartMessage(uid, { type: 'chartData', data: chart })
    },

    /** Turns Sync on or off as if the user did it on another device: `{ "uid": "10001", "enabled": 1 }`. */
    async chartSync(body: Body) {
      const { uid, enabled } = readFields(body, { uid: userId, enabled: flag })
      store.dataOf(uid).chartSync = enabled
      await store.save()
      const message: ChartMessage = { type: 'syncSwitch', data: { enabled: enabled ? 1 : 0 } }
      pushServer.sendChartMessage(uid, message)
    },

    /** Returns all symbols with their last price. */
    stocks: () => symbols.map((symbol) => stockOf(symbol, clock.now())),

    /** Returns all users with their accounts and tokens. */
    people: () => users,

    /**
     * Returns a symbol as a host passes it to the chart: `{ "symbolId": "5625", "uid": "10001" }`. The `uid` is needed
     * to mark the user's favourites. With `"kline": 1`, the result contains the newest H1 bars.
     */
    stock(body: Body) {
      const { symbolId, uid, kline } = readFields(body, { symbolId: text }, { uid: userId, kline: flag })
      const stock = stockOf(requireSymbol(symbolId), clock.now(), uid ? store.dataOf(uid).favourites : [])
      if (!kline || stock.close === undefined) return stock
      const request = { peiod: 1, period: 1, periodNum: 1, size: 100, symbolId, type: 0 } as const
      const { t, te, o, h, l, c, vt: v, to, chg, chgRate, precision } = standardBars(request, clock.now(), clock.now())
      return { ...stock, kline: { t, te, o, h, l, c, v, to, chg, chgRate, precision } }
    },
  }
}

/** Serves the functions of `control` at "/control/", for the host page and for other programs. */
export const controlMiddleware =
  (control: Control): Middleware =>
  async (request, response, next) => {
    const [, action, query = ''] = /^\/control\/(\w*)\??(.*)$/.exec(request.url!) ?? []
    if (action === undefined) return next()
    try {
      if (!Object.hasOwn(control, action)) {
        throw new Refusal(`Unknown action. Use one of these: ${Object.keys(control).join(', ')}.`, '404', 404)
      }
      const body = request.method === 'GET' ? parseParameters(query) : ((await readParameters(request)) ?? {})
      sendResult(response, await control[action as keyof Control](body as Body))
    } catch (error) {
      sendError(response, error)
    }
  }
