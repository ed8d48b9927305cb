/**
 * The mock phone: shows the chart page or the news in a frame, provides the bridge of an Android or iPhone app, and
 * handles the page's messages.
 */
import type { HostMessages } from '../../h5_chart/app/host/messages'
import { chartAddress } from './address'
import { changeSetting, findElement, highlightSection, settings } from './choices'
import { simulateTouches } from './finger'
import { logMessage } from './messageLog'
import { callControl, clock, currentAccount, currentUser, isRealTime, marketTime } from './services'

type PageWindow = Window & typeof globalThis & Record<string, unknown>

const frame = findElement<HTMLIFrameElement>('iframe')
const phone = findElement('#phone')

/** Resolves when the latest page has loaded. */
let pageLoaded: Promise<unknown> = Promise.resolve()

/** Calls a function of the page, with the argument as JSON. */
export async function callPage(functionName: string, argument?: object): Promise<unknown> {
  await pageLoaded
  const page = frame.contentWindow as PageWindow
  const pageFunction = page[functionName] as ((argument?: string) => unknown) | undefined
  const argumentJson = argument && JSON.stringify(argument)
  logMessage('app', pageFunction ? functionName : `${functionName} (missing on the page)`, argumentJson)
  return argumentJson ? pageFunction?.(argumentJson) : pageFunction?.()
}

/** Shows a toast of the host app. */
function showToast(text: string) {
  const toast = findElement('output')
  toast.textContent = text
  toast.animate({ opacity: [0, 1, 1, 0], offset: [0, 0.04, 0.92, 1] }, 5000)
}

/** Handles messages of the page. Messages without a handler are only logged. */
const messageHandlers: { readonly [Name in keyof HostMessages]?: (payload: HostMessages[Name]) => unknown } = {
  addOrderItem({ state, data }) {
    if (state === 0) showToast(`${data.orderType % 2 ? 'Sold' : 'Bought'} ${data.ticket} at ${data.realOpenPrice}`)
    else showToast(`Refused: ${data.message}`)
  },
  toLogin: () => highlightSection('#person'),
  addAccount: () => highlightSection('#person'),
  authentication: () => showToast(`No order: ${currentUser()?.nickname} isn’t verified`),
  createOrder: () => currentAccount() ?? highlightSection('#person'),
  toSearch: () => highlightSection('#symbols'),
  onBack: leaveChart,
  chartBack: leaveChart,
  chartFullScreen: ({ fullType }) => turnPhone(String(fullType)),
  changeStock: ({ symbolId }) => changeSetting('symbol', symbolId!),
  copyText: ({ text }) => navigator.clipboard.writeText(text),
}

function handleMessage(name: string, payload?: string) {
  logMessage('page', name, payload)
  const handler = messageHandlers[name as keyof HostMessages] as ((payload: unknown) => unknown) | undefined
  handler?.(JSON.parse(payload ?? '{}'))
}

/**
 * Installs the host's bridge in a page. The first script of the page calls this function, so that the bridge exists
 * before the page looks for it.
 */
function installBridge(page: PageWindow) {
  if (settings.device === 'iphone') {
    const createHandler = (name: string) => ({ postMessage: (payload?: string) => handleMessage(name, payload) })
    page.webkit = { messageHandlers: new Proxy({}, { get: (_, name) => createHandler(String(name)) }) }
  } else {
    page.native = new Proxy({}, { get: (_, name) => (payload?: string) => handleMessage(String(name), payload) })
  }
  if (!isRealTime()) followMarketClock(page)
  simulateTouches(page)
  // Pass swipes on to the host page, whose style prevents the browser from going back. In a frame, the style of the
  // chart page can't prevent this.
  page.document.documentElement.style.overscrollBehavior = 'auto'
}
Object.assign(window, { phone: { enter: installBridge, makeFinger: simulateTouches } })

/**
 * Makes the page's clock and timers follow the market's clock. Short timeouts keep their real duration, because
 * gestures depend on them.
 */
function followMarketClock(page: PageWindow) {
  page.Date = new Proxy(page.Date, {
    construct: (RealDate, values) => new RealDate(...((values.length > 0 ? values : [marketTime()]) as [number])),
    get: (RealDate, name) => (name === 'now' ? marketTime : Reflect.get(RealDate, name)),
  })
  const { speed } = clock
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const originalTimer = page[name].bind(page) as (handler: TimerHandler, ms: number, ...values: unknown[]) => number
    const isGestureTimeout = (ms: number) => name === 'setTimeout' && ms < 1000
    const scaledTimer = (handler: TimerHandler, ms = 0, ...values: unknown[]) =>
      originalTimer(handler, isGestureTimeout(ms) ? ms : ms / speed, ...values)
    Object.assign(page, { [name]: scaledTimer })
  }
}

const priceColours: Readonly<Record<string, readonly [string, string]>> = {
  green: ['#00a480', '#e63c51'],
  red: ['#e63c51', '#00a480'],
}
export const colourParameters = () => ({
  riseColor: priceColours[settings.colours][0],
  fallColor: priceColours[settings.colours][1],
})

/** Reloads the page with the current settings in its URL. */
export function loadPage() {
  const isNews = settings.view === 'news'
  findElement('#left').hidden = true
  document.documentElement.classList.toggle('news', isNews)
  const parameters = { ...colourParameters(), fullType: settings.fullType }
  // Colours are encoded twice, because the page decodes them twice.
  const query = Object.fromEntries(Object.entries(parameters).map(([name, value]) => [name, encodeURIComponent(value)]))
  const pageOptions = {
    lang: settings.lang,
    dark: settings.theme === 'dark',
    user: currentUser(),
    account: currentAccount(),
    query,
  }
  pageLoaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  const pageUrl = isNews ? `/news/?dark=${pageOptions.dark ? 1 : 0}` : chartAddress(location.origin, pageOptions)
  // Replace the page's entry in the browser's history, so that the browser's back button leaves the host page and
  // doesn't show an old page in the phone.
  frame.contentWindow!.location.replace(pageUrl)
}
// The page also reloads by itself when its code is edited.
frame.addEventListener('load', () => settings.view === 'chart' && openChart())

export async function openChart() {
  findElement('#left').hidden = true
  await callPage(
    'openChart',
    await callControl<object>('stock', { symbolId: settings.symbol, uid: currentUser()?.uid, kline: 1 }),
  )
}

export function leaveChart() {
  callPage('exitChart')
  if (settings.fullType === '2') changeFullType('1')
  findElement('#left').hidden = false
}

/** Turns the phone. `fullType` is the parameter of the page's URL: "2" is landscape. */
export function turnPhone(fullType: string) {
  changeSetting('fullType', fullType)
  phone.classList.toggle('turned', fullType === '2')
  scalePhone()
}

export function changeFullType(fullType: string) {
  turnPhone(fullType)
  callPage('chartFullScreen', { fullType: Number(fullType) })
}

function scalePhone() {
  const { clientWidth, clientHeight } = findElement('#stage')
  const scale = Math.min(1, (clientWidth - 32) / phone.offsetWidth, (clientHeight - 32) / phone.offsetHeight)
  phone.style.setProperty('--scale', String(scale))
}
new ResizeObserver(scalePhone).observe(findElement('#stage'))
