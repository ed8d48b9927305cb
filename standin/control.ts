/**
 * What tests and people can do to the stand-in while a page uses it. `standin.control.delay({ … })` in a test is
 * `POST /control/delay` with the same JSON from anywhere else.
 */
import { anything, flag, number, oneOf, read, record, text } from './fields'
import { answerFailure, answerSuccess, type Middleware, parametersIn, parametersOf } from './http'
import { symbols } from './market/symbols'
import type { Weather } from './networkConditions'
import { Refusal } from './refusal'
import { standardPage } from './services/bars'
import type { World } from './services/calls'
import { symbolOf } from './services/calls'
import { closeOrder, type OrderWish, openOrder } from './services/orders'
import { stockOf } from './services/quotes'
import type { ChartNews } from './sockets/pushes'
import type { TickFeed } from './sockets/ticks'
import { findAccount, users } from './users'

interface Levers extends World {
  readonly weather: Weather
  readonly ticks: TickFeed
  /** Requests and frames that were turned down, with the reason. */
  readonly refusals: readonly string[]
}

type Body = Readonly<Record<string, unknown>>

const userId = oneOf(...users.map(({ uid }) => uid))

export type Control = ReturnType<typeof controlOf>

export function controlOf({ clock, store, pushes, ticks, weather, refusals }: Levers) {
  const sockets = { tick: ticks, quote: pushes }
  const orderOwner = (accountId: number) => {
    const owner = findAccount(({ id }) => id === accountId)
    if (!owner) throw new Refusal(`There is no account ${accountId}.`)
    return store.of(owner.user.uid)
  }

  return {
    /** The clock, who is connected, and what has been refused so far. */
    state: () => ({
      now: clock.now(),
      speed: clock.speed,
      quoteSockets: pushes.connections,
      tickSockets: ticks.connections,
      refusals,
    }),

    /** Another market time (ms) or pace: `{ "now": 1765807200000, "speed": 20 }`. */
    clock(body: Body) {
      const { now, speed } = read(body, {}, { now: number, speed: number })
      clock.set(now, speed)
    },

    /** Slow answers: `{ "ms": 3000, "path": "postOrvKline", "times": 1 }`. All may be left out; without ms, they come with `calm`. */
    delay(body: Body) {
      const { ms = 'until calm', ...calls } = read(body, {}, { ms: number, path: text, times: number })
      weather.add({ ...calls, delay: ms })
    },

    /** Failing calls: `{ "subCode": "1006804" }` or `{ "status": 500 }`, and path and times as for a delay. */
    fail(body: Body) {
      const trouble = read(body, {}, { subCode: text, status: number, message: text, path: text, times: number })
      weather.add(trouble.status === undefined ? { subCode: '500', ...trouble } : trouble)
    },

    /** Calls that are carried out, but whose connection ends without an answer: `{ "ms": 20000 }`, path and times as above. */
    lose(body: Body) {
      const { ms, ...calls } = read(body, {}, { ms: number, path: text, times: number })
      weather.add({ ...calls, delay: ms, losesAnswer: true })
    },

    /** Nothing can be reached for a while, as in a tunnel: `{ "ms": 60000 }`. */
    offline(body: Body) {
      weather.goOffline(read(body, { ms: number }).ms)
      pushes.cut()
      ticks.cut()
    },

    /** Ends a socket: `{ "socket": "tick" }`, or "quote". With the code 4444 the page stays away. */
    cut(body: Body) {
      const { socket, code } = read(body, { socket: oneOf('tick', 'quote') }, { code: number })
      sockets[socket].cut(code)
    },

    /** Sends any frame to every page, a broken one too: `{ "socket": "tick", "frame": "{" }`. */
    push(body: Body) {
      const { socket, frame } = read(body, { socket: oneOf('tick', 'quote'), frame: text })
      sockets[socket].broadcast(frame)
    },

    /** Holds the tick socket's frames back for a while: `{ "ms": 6000 }`. */
    hold(body: Body) {
      ticks.hold(read(body, { ms: number }).ms)
    },

    /** Ends delays, failures, silence and the tunnel. */
    calm() {
      weather.clear()
      ticks.hold(0)
    },

    /** Opens an order from another device: `{ "accountId": 880001, "symbolId": "5625", "orderType": 0, "ticket": 0.1 }`. */
    async order(body: Body) {
      const { accountId, symbolId, ...wish } = read(
        body,
        { accountId: number, symbolId: text, orderType: oneOf(0, 1, 2, 3, 4, 5), ticket: number },
        { pendingPrice: number, takeProfit: number, stopLoss: number, comment: text },
      )
      const data = orderOwner(accountId)
      const wanted: OrderWish = { ...wish, symbol: symbolOf(symbolId) }
      const order = openOrder(data.nextId++, accountId, wanted, clock.now())
      data.orders.push(order)
      await store.save()
      pushes.order(order)
      return order
    },

    /** Closes an order from another device: `{ "accountId": 880001, "orderId": 31 }`. */
    async closeOrder(body: Body) {
      const { accountId, orderId } = read(body, { accountId: number, orderId: number })
      const order = orderOwner(accountId).orders.find((known) => known.orderId === orderId)
      if (!order) throw new Refusal(`There is no order ${orderId}.`)
      closeOrder(order, clock.now())
      await store.save()
      pushes.order(order)
      return order
    },

    /** A chart saved on another device: `{ "uid": "10001", "chart": { "name": …, "sync": true, … } }`. */
    async chart(body: Body) {
      const { uid, chart } = read(body, { uid: userId, chart: record })
      const { name, sync } = read({ name: chart.name, sync: chart.sync }, { name: text, sync: anything })
      const data = store.of(uid)
      data.charts = data.charts.filter((known) => known.name !== name)
      if (sync) data.charts.unshift({ ...chart, name })
      await store.save()
      pushes.charts(uid, { type: 'chartData', data: chart })
    },

    /** The switch for saved charts, turned on another device: `{ "uid": "10001", "enabled": 1 }`. */
    async chartSync(body: Body) {
      const { uid, enabled } = read(body, { uid: userId, enabled: flag })
      store.of(uid).chartSync = enabled
      await store.save()
      const news: ChartNews = { type: 'syncSwitch', data: { enabled: enabled ? 1 : 0 } }
      pushes.charts(uid, news)
    },

    /** All symbols with their last price. */
    stocks: () => symbols.map((symbol) => stockOf(symbol, clock.now())),

    /** Who can sign in, with their accounts and tokens. */
    people: () => users,

    /** A symbol as a user's host opens it: `{ "symbolId": "5625", "uid": "10001" }`, with `"kline": 1` also its newest H1 bars. */
    stock(body: Body) {
      const { symbolId, uid, kline } = read(body, { symbolId: text }, { uid: userId, kline: flag })
      const stock = stockOf(symbolOf(symbolId), clock.now(), uid ? store.of(uid).favourites : [])
      if (!kline || stock.close === undefined) return stock
      const request = { peiod: 1, period: 1, periodNum: 1, size: 100, symbolId, type: 0 } as const
      const { t, te, o, h, l, c, vt: v, to, chg, chgRate, precision } = standardPage(request, clock.now(), clock.now())
      return { ...stock, kline: { t, te, o, h, l, c, v, to, chg, chgRate, precision } }
    },
  }
}

/** The control under "/control/", for everything that isn't in this process. */
export const controlAddress =
  (control: Control): Middleware =>
  async (request, response, next) => {
    const [, action, query = ''] = /^\/control\/(\w*)\??(.*)$/.exec(request.url!) ?? []
    if (action === undefined) return next()
    try {
      if (!Object.hasOwn(control, action)) {
        throw new Refusal(`The control has ${Object.keys(control).join(', ')}.`, '404', 404)
      }
      const body = request.method === 'GET' ? parametersOf(query) : ((await parametersIn(request)) ?? {})
      answerSuccess(response, await control[action as keyof Control](body as Body))
    } catch (error) {
      answerFailure(response, error)
    }
  }
