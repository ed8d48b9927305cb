/**
 * The stand-in host app: it frames the chart page as a phone does, calls its hooks, and answers its messages. The page
 * reaches it through `window.phone` before its own scripts run.
 */
import type { Account, User } from '../users'
import { chartAddress } from './address'

interface Stock {
  readonly symbolId: string
  readonly symbolCode: string
  readonly name: string
  readonly tradeStatus: number
  readonly close?: number
  readonly changeRate?: number
  readonly digits: number
}

type Hook = (argument?: string) => unknown
type PageWindow = Window & typeof globalThis & Record<string, unknown>

const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!
const frame = find<HTMLIFrameElement>('iframe')
const phone = find('#phone')
const pageWindow = () => frame.contentWindow as PageWindow | null

async function control<T>(action: string, body?: object): Promise<T> {
  const headers = { 'Content-Type': 'application/json' }
  const request = body ? { method: 'POST', headers, body: JSON.stringify(body) } : {}
  const { code, data, message } = await (await fetch(`/control/${action}`, request)).json()
  if (code !== '0') throw new Error(message)
  return data
}

// ---- What is chosen, kept over a reload ----

const preset = {
  view: 'chart',
  device: 'android',
  posture: 'upright',
  theme: matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light',
  user: '',
  account: '',
  lang: 'en',
  colours: 'green',
  symbol: '',
}
type Choices = typeof preset
const chosen: Choices = { ...preset, ...JSON.parse(localStorage.getItem('host') ?? '{}') }

function choose<K extends keyof Choices>(name: K, value: Choices[K]) {
  chosen[name] = value
  localStorage.setItem('host', JSON.stringify(chosen))
}

const people: readonly User[] = await control('people')
const user = () => people.find(({ uid }) => uid === chosen.user)
const account = (): Account | undefined => user()?.accounts.find(({ id }) => String(id) === chosen.account)

const colours = { green: ['#00a480', '#e63c51'], red: ['#e63c51', '#00a480'] } as const
const riseAndFall = () => {
  const [riseColor, fallColor] = colours[chosen.colours as keyof typeof colours]
  return { riseColor, fallColor }
}

// ---- The conversation ----

function note(speaker: 'host' | 'page', name: string, payload?: unknown) {
  const entry = document.createElement('li')
  entry.className = speaker
  const [time, title, text] = ['small', 'b', 'code'].map((tag) => document.createElement(tag))
  time.textContent = new Date().toLocaleTimeString()
  title.textContent = name
  entry.append(time, title)
  if (payload !== undefined) {
    text.textContent = String(payload).slice(0, 4000)
    entry.append(text)
  }
  const list = find('#talk ol')
  list.prepend(entry)
  if (list.children.length > 200) list.lastChild?.remove()
  return entry
}

/** Calls a hook of the page with an argument in JSON. */
function tell(hook: string, argument?: object): unknown {
  const call = pageWindow()?.[hook] as Hook | undefined
  const text = argument && JSON.stringify(argument)
  note('host', call ? hook : `${hook} (the page doesn’t have it)`, text)
  return argument ? call?.(text) : call?.()
}

const draw = (selector: string) => {
  const card = find(selector)
  card.classList.remove('asked')
  requestAnimationFrame(() => card.classList.add('asked'))
}

/** What this host does when the page asks. Other messages are only noted. */
const answers: Readonly<Record<string, (payload: Record<string, never>) => void>> = {
  toLogin: () => draw('#person'),
  addAccount: () => draw('#person'),
  toSearch: () => draw('#symbols'),
  onBack: leaveChart,
  chartBack: leaveChart,
  chartFullScreen: ({ fullType }) => turn(Number(fullType) === 2 ? 'turned' : 'upright'),
  changeStock: ({ symbolId }) => markSymbol(symbolId),
  copyText: ({ text }) => navigator.clipboard.writeText(text),
}

function hear(name: string, payload?: unknown) {
  const text = typeof payload === 'string' ? payload : undefined
  const entry = note('page', name, payload)
  let content: Record<string, never> = {}
  try {
    content = JSON.parse(text ?? '{}')
  } catch {
    // A plain text is a payload too.
  }
  const { base64 } = content as { base64?: string }
  if (base64?.startsWith('data:image/')) {
    const picture = new Image()
    picture.src = base64
    entry.append(picture)
  }
  answers[name]?.(content)
}

// ---- The phone ----

const iPhone =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148'

let clock = { now: Date.now(), speed: 1, readAt: Date.now() }
const marketTime = () => Math.floor(clock.now + (Date.now() - clock.readAt) * clock.speed)
const isRealTime = () => clock.speed === 1 && Math.abs(marketTime() - Date.now()) < 2000

/** Gives the page the host's bridge, and the market's time where that isn't the real one. */
function enter(page: PageWindow) {
  if (chosen.device === 'iphone') {
    Object.defineProperty(page.navigator, 'userAgent', { get: () => iPhone })
    const handler = (name: string) => ({ postMessage: (payload?: unknown) => hear(name, payload ?? undefined) })
    page.webkit = { messageHandlers: new Proxy({}, { get: (_, name) => handler(String(name)) }) }
  } else {
    page.native = new Proxy({}, { get: (_, name) => (payload?: unknown) => hear(String(name), payload) })
  }
  if (isRealTime()) return
  page.Date = new Proxy(page.Date, {
    construct: (RealDate, values) => new RealDate(...((values.length > 0 ? values : [marketTime()]) as [number])),
    get: (RealDate, name) => (name === 'now' ? marketTime : Reflect.get(RealDate, name)),
  })
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const real = page[name].bind(page) as (handler: TimerHandler, ms?: number, ...values: unknown[]) => number
    Object.assign(page, {
      [name]: (handler: TimerHandler, ms = 0, ...values: unknown[]) => real(handler, ms / clock.speed, ...values),
    })
  }
}
Object.assign(window, { phone: { enter } })

function loadPage() {
  document.documentElement.classList.toggle('news', chosen.view === 'news')
  const [dark, { riseColor, fallColor }] = [chosen.theme === 'dark', riseAndFall()]
  // The page decodes colours a second time.
  const more = { riseColor: encodeURIComponent(riseColor), fallColor: encodeURIComponent(fallColor) }
  const address = chartAddress(location.origin, { lang: chosen.lang, dark, user: user(), account: account(), more })
  frame.src = chosen.view === 'news' ? '/news/' : address
}

frame.addEventListener('load', () => {
  if (chosen.view === 'chart') openChart(chosen.symbol)
})

async function openChart(symbolId: string) {
  markSymbol(symbolId)
  find('#left').hidden = true
  tell('openChart', await control<object>('stock', { symbolId, kline: 1 }))
}

function leaveChart() {
  tell('exitChart')
  turn('upright')
  find('#left').hidden = false
}

function turn(posture: string) {
  choose('posture', posture)
  phone.classList.toggle('turned', posture === 'turned')
  for (const input of document.querySelectorAll<HTMLInputElement>('[name=posture]')) {
    input.checked = input.value === posture
  }
  fitPhone()
}

function fitPhone() {
  const { clientWidth, clientHeight } = find('#stage')
  const scale = Math.min(1, (clientWidth - 32) / phone.offsetWidth, (clientHeight - 32) / phone.offsetHeight)
  phone.style.setProperty('--scale', String(scale))
}
new ResizeObserver(fitPhone).observe(find('#stage'))

// ---- The levers beside it ----

/** A row of which one is chosen. */
function choice(
  place: string,
  name: keyof Choices,
  options: readonly (readonly [string, string])[],
  change: () => void,
) {
  const row = document.createElement('fieldset')
  row.className = 'choice'
  for (const [value, title] of options) {
    const [label, input] = [document.createElement('label'), document.createElement('input')]
    Object.assign(input, { type: 'radio', name, value, checked: chosen[name] === value })
    input.addEventListener('change', () => {
      choose(name, value)
      change()
    })
    label.append(input, title)
    row.append(label)
  }
  find(place).append(row)
  return row
}

function button(place: string, title: string, press: () => unknown) {
  const made = document.createElement('button')
  made.type = 'button'
  made.textContent = title
  made.addEventListener('click', press)
  find(place).append(made)
}

const setTheme = () => document.documentElement.classList.toggle('dark', chosen.theme === 'dark')

choice(
  '#switches',
  'view',
  [
    ['chart', 'Chart'],
    ['news', 'News'],
  ],
  loadPage,
)
choice(
  '#switches',
  'device',
  [
    ['android', 'Android'],
    ['iphone', 'iPhone'],
  ],
  loadPage,
)
choice(
  '#switches',
  'posture',
  [
    ['upright', 'Upright'],
    ['turned', 'Turned'],
  ],
  () => turn(chosen.posture),
)
choice(
  '#switches',
  'theme',
  [
    ['light', 'Light'],
    ['dark', 'Dark'],
  ],
  () => {
    setTheme()
    tell('updateData', { dark: chosen.theme === 'dark' ? 1 : 0 })
  },
)

const sessionOf = (who: User) => ({ uid: who.uid, token: who.token })
const accountOf = ({ id, bindId, token }: Account) => ({ acctId: String(id), bindId, orvToken: token })

const names = people.map(({ uid, nickname }) => [uid, nickname] as const)
choice('#person', 'user', [['', 'Guest'], ...names], () => {
  choose('account', '')
  offerAccounts()
  const who = user()
  if (who) tell('login', sessionOf(who))
  else tell('logout')
})
let accountRow: HTMLElement | undefined
function offerAccounts() {
  accountRow?.remove()
  const who = user()
  if (!who) return
  const titles = who.accounts.map(({ id, name }) => [String(id), name] as const)
  accountRow = choice('#person', 'account', [['', 'None'], ...titles], () => {
    const bound = account()
    if (bound) tell('changeAccount', accountOf(bound))
    else tell('unbindAccount', {})
  })
}
offerAccounts()

const languages: Readonly<Record<string, string>> = {
  en: 'English',
  es: 'Español',
  ar: 'العربية',
  id: 'Bahasa Indonesia',
  ms: 'Bahasa Melayu',
  vi: 'Tiếng Việt',
  th: 'ภาษาไทย',
  fr: 'Français',
  it: 'Italiano',
  tr: 'Türkçe',
  pt: 'Português',
  ru: 'Русский язык',
  jp: '日本語',
  ko: '한국어',
  cn: '简中',
  tw: '繁中',
}
const language = document.createElement('select')
language.ariaLabel = 'Language'
language.append(
  ...Object.entries(languages).map(([code, title]) => new Option(title, code, false, chosen.lang === code)),
)
language.addEventListener('change', () => {
  choose('lang', language.value)
  tell('updateData', { lang: language.value })
})
find('#look').append(language)
choice(
  '#look',
  'colours',
  [
    ['green', 'Green rises'],
    ['red', 'Red rises'],
  ],
  () => tell('updateData', riseAndFall()),
)

button('#actions', 'Back', () => {
  if (!tell('getHasDialog')) leaveChart()
})
button('#actions', 'Full screen', () => tell('chartFullScreen', { fullType: 1 }))
button('#actions', 'Full screen, turned', () => {
  turn('turned')
  tell('chartFullScreen', { fullType: 2 })
})
button('#actions', 'End full screen', () => {
  turn('upright')
  tell('chartFullScreen', { fullType: 0 })
})
button('#actions', 'Star', () => tell('modifyOptional', { symbolId: chosen.symbol, selected: 1 }))
button('#actions', 'No star', () => tell('modifyOptional', { symbolId: chosen.symbol, selected: 0 }))
button('#actions', 'Back online', () => tell('reloadChart'))
button('#actions', 'User changed', () => {
  tell('updateUserInfo')
  tell('updateUserAuth')
})
find('#left button').addEventListener('click', () => openChart(chosen.symbol))

const moment = document.createElement('input')
Object.assign(moment, { type: 'datetime-local', ariaLabel: 'Market time in UTC' })
moment.addEventListener('change', () => setClock({ now: Date.parse(`${moment.value}Z`) }))
find('#market').append(moment)
button('#market', 'Now', () => setClock({ now: Date.now(), speed: 1 }))
for (const speed of [1, 5, 20]) button('#market', `× ${speed}`, () => setClock({ speed }))

async function readClock() {
  clock = { ...(await control<typeof clock>('state')), readAt: Date.now() }
  moment.value = new Date(marketTime()).toISOString().slice(0, 16)
}

/** The page lives in the market's time from its start, so it starts again. */
async function setClock(setting: { now?: number; speed?: number }) {
  await control('clock', setting)
  await readClock()
  loadPage()
}

const weather: readonly (readonly [string, string, object])[] = [
  ['Slow answers', 'delay', { ms: 3000 }],
  ['Next bars fail', 'fail', { path: 'line', subCode: '1006804', times: 1 }],
  ['Tunnel, 20 s', 'offline', { ms: 20_000 }],
  ['No ticks, 10 s', 'hold', { ms: 10_000 }],
  ['Cut ticks', 'cut', { socket: 'tick' }],
  ['Calm', 'calm', {}],
]
for (const [title, action, body] of weather) button('#weather', title, () => control(action, body))
button('#weather', 'Order on another device', () => {
  const bound = account()
  if (!bound) return draw('#person')
  return control('order', { accountId: bound.id, symbolId: chosen.symbol, orderType: 0, ticket: 0.1 })
})

// ---- Symbols and the clock, kept current ----

const rows = new Map<string, HTMLButtonElement>()

function markSymbol(symbolId: string) {
  choose('symbol', symbolId)
  for (const [id, row] of rows) row.classList.toggle('chosen', id === symbolId)
}

function showStock(stock: Stock) {
  let row = rows.get(stock.symbolId)
  if (!row) {
    row = document.createElement('button')
    row.type = 'button'
    row.innerHTML = '<i></i><span><strong></strong><small></small></span><b></b><b></b>'
    row.addEventListener('click', () => openChart(stock.symbolId))
    rows.set(stock.symbolId, row)
    find('#symbols').append(row)
  }
  const { close, changeRate = 0 } = stock
  const [light, , code, name, price, change] = row.querySelectorAll<HTMLElement>('*')
  light.className = stock.tradeStatus === 1 ? 'open' : ''
  light.title = stock.tradeStatus === 1 ? 'Open' : 'Closed'
  code.textContent = stock.symbolCode
  name.textContent = stock.name
  price.textContent = close?.toFixed(stock.digits) ?? ''
  change.textContent = close === undefined ? '' : `${changeRate < 0 ? '' : '+'}${(changeRate * 100).toFixed(2)}%`
  change.className = changeRate < 0 ? 'falls' : 'rises'
}

async function refresh() {
  const stocks = await control<Stock[]>('stocks')
  stocks.forEach(showStock)
  return stocks
}

const statusTime = find('#status time')
setInterval(() => {
  statusTime.textContent = new Date(marketTime()).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })
}, 500)

setTheme()
turn(chosen.posture)
await readClock()
const stocks = await refresh()
// On a weekend the first open market has more to show than the first symbol.
const first = stocks.find(({ tradeStatus }) => tradeStatus === 1) ?? stocks[0]
markSymbol(stocks.some(({ symbolId }) => symbolId === chosen.symbol) ? chosen.symbol : first.symbolId)
loadPage()
setInterval(() => refresh().catch(() => undefined), 2000)
