/** The phone: it frames the chart page, gives it the bridge of an Android or iPhone host, and answers its messages. */
import type { HostMessages } from '../../h5_chart/app/host/messages'
import { chartAddress } from './address'
import { choose, chosen, find, pointAt } from './choices'
import { makeFinger } from './finger'
import { note } from './messageLog'
import { account, clock, control, isRealTime, marketTime, user } from './services'

type PageWindow = Window & typeof globalThis & Record<string, unknown>

const frame = find<HTMLIFrameElement>('iframe')
const phone = find('#phone')

/** Settles when the page that was last asked for has started. */
let loaded: Promise<unknown> = Promise.resolve()

/** Calls a hook of the page with an argument in JSON. */
export async function tell(hook: string, argument?: object): Promise<unknown> {
  await loaded
  const page = frame.contentWindow as PageWindow
  const call = page[hook] as ((argument?: string) => unknown) | undefined
  const text = argument && JSON.stringify(argument)
  note('app', call ? hook : `${hook} (the page doesn’t have it)`, text)
  return text ? call?.(text) : call?.()
}

/** The app's own short notice. */
function say(text: string) {
  const notice = find('output')
  notice.textContent = text
  notice.animate({ opacity: [0, 1, 1, 0], offset: [0, 0.04, 0.92, 1] }, 5000)
}

/** What this host does when the page asks. Other messages are only noted. */
const answers: { readonly [Name in keyof HostMessages]?: (payload: HostMessages[Name]) => unknown } = {
  addOrderItem({ state, data }) {
    if (state === 0) say(`${data.orderType % 2 ? 'Sold' : 'Bought'} ${data.ticket} at ${data.realOpenPrice}`)
    else say(`Refused: ${data.message}`)
  },
  toLogin: () => pointAt('#person'),
  addAccount: () => pointAt('#person'),
  authentication: () => say(`No order: ${user()?.nickname} hasn’t shown who he is`),
  createOrder: () => account() ?? pointAt('#person'),
  toSearch: () => pointAt('#symbols'),
  onBack: leaveChart,
  chartBack: leaveChart,
  chartFullScreen: ({ fullType }) => fill(String(fullType)),
  changeStock: ({ symbolId }) => choose('symbol', symbolId!),
  copyText: ({ text }) => navigator.clipboard.writeText(text),
}

function hear(name: string, payload?: string) {
  note('page', name, payload)
  const answer = answers[name as keyof HostMessages] as ((payload: unknown) => unknown) | undefined
  answer?.(JSON.parse(payload ?? '{}'))
}

/** The page's first script calls this, so that the bridge is there before the page looks for it. */
function enter(page: PageWindow) {
  if (chosen.device === 'iphone') {
    const handler = (name: string) => ({ postMessage: (payload?: string) => hear(name, payload) })
    page.webkit = { messageHandlers: new Proxy({}, { get: (_, name) => handler(String(name)) }) }
  } else {
    page.native = new Proxy({}, { get: (_, name) => (payload?: string) => hear(String(name), payload) })
  }
  if (!isRealTime()) liveInMarketTime(page)
  makeFinger(page)
  // A page that ends a swipe by itself has the browser go back, though the page around it wouldn't.
  page.document.documentElement.style.overscrollBehavior = 'auto'
}
Object.assign(window, { phone: { enter, makeFinger } })

/** The page's clock and timers follow the market's, wherever and however fast that runs. A hand is as quick as ever. */
function liveInMarketTime(page: PageWindow) {
  page.Date = new Proxy(page.Date, {
    construct: (RealDate, values) => new RealDate(...((values.length > 0 ? values : [marketTime()]) as [number])),
    get: (RealDate, name) => (name === 'now' ? marketTime : Reflect.get(RealDate, name)),
  })
  const { speed } = clock
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const real = page[name].bind(page) as (handler: TimerHandler, ms: number, ...values: unknown[]) => number
    const isHand = (ms: number) => name === 'setTimeout' && ms < 1000
    const fast = (handler: TimerHandler, ms = 0, ...values: unknown[]) =>
      real(handler, isHand(ms) ? ms : ms / speed, ...values)
    Object.assign(page, { [name]: fast })
  }
}

const colours: Readonly<Record<string, readonly [string, string]>> = {
  green: ['#00a480', '#e63c51'],
  red: ['#e63c51', '#00a480'],
}
export const riseAndFall = () => ({ riseColor: colours[chosen.colours][0], fallColor: colours[chosen.colours][1] })

/** Starts the page anew, with everything that is chosen in its address. */
export function loadPage() {
  const isNews = chosen.view === 'news'
  document.documentElement.classList.toggle('news', isNews)
  const settings = { ...riseAndFall(), fullType: chosen.fullType }
  // The page decodes colours a second time.
  const more = Object.fromEntries(Object.entries(settings).map(([name, value]) => [name, encodeURIComponent(value)]))
  const visit = { lang: chosen.lang, dark: chosen.theme === 'dark', user: user(), account: account(), more }
  loaded = new Promise((done) => frame.addEventListener('load', done, { once: true }))
  const address = isNews ? `/news/?dark=${visit.dark ? 1 : 0}` : chartAddress(location.origin, visit)
  // The browser's way back leaves the phone, not the page in it.
  frame.contentWindow!.location.replace(address)
}
// The page also starts anew by itself, after an edit.
frame.addEventListener('load', () => chosen.view === 'chart' && openChart())

export async function openChart() {
  find('#left').hidden = true
  await tell('openChart', await control<object>('stock', { symbolId: chosen.symbol, uid: user()?.uid, kline: 1 }))
}

export function leaveChart() {
  tell('exitChart')
  if (chosen.fullType === '2') showFull('1')
  find('#left').hidden = false
}

/** Holds the phone as the page fills it, by the numbers of its address: 2 is turned. */
export function fill(fullType: string) {
  choose('fullType', fullType)
  phone.classList.toggle('turned', fullType === '2')
  scalePhone()
}

export function showFull(fullType: string) {
  fill(fullType)
  tell('chartFullScreen', { fullType: Number(fullType) })
}

function scalePhone() {
  const { clientWidth, clientHeight } = find('#stage')
  const scale = Math.min(1, (clientWidth - 32) / phone.offsetWidth, (clientHeight - 32) / phone.offsetHeight)
  phone.style.setProperty('--scale', String(scale))
}
new ResizeObserver(scalePhone).observe(find('#stage'))
