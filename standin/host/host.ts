/** The stand-in host app: a phone with the chart page, and beside it everything that the app around the page may do. */
import { button, choose, chosen, find, pointAt, row } from './choices'
import { fill, leaveChart, loadPage, openChart, riseAndFall, showFull, tell } from './phone'
import { account, control, marketTime, people, readClock, user } from './services'
import { refreshSymbols } from './symbols'

const pairs = (titles: Readonly<Record<string, string>>) => Object.entries(titles)

// ---- The phone itself ----

const setTheme = () => document.documentElement.classList.toggle('dark', chosen.theme === 'dark')

row('#switches', 'view', pairs({ chart: 'Chart', news: 'News' }), loadPage)
row('#switches', 'device', pairs({ android: 'Android', iphone: 'iPhone' }), loadPage)
row('#switches', 'fullType', pairs({ 0: 'Small', 1: 'Full screen', 2: 'Turned' }), () => showFull(chosen.fullType))
row('#switches', 'theme', pairs({ light: 'Light', dark: 'Dark' }), () => {
  setTheme()
  tell('updateData', { dark: chosen.theme === 'dark' ? 1 : 0 })
})
find('#left button').addEventListener('click', openChart)

// ---- Who holds it ----

let accountRow: HTMLElement | undefined

function offerAccounts() {
  accountRow?.remove()
  const accounts = user()?.accounts.map(({ id, name }): [string, string] => [String(id), name])
  if (accounts) accountRow = row('#person', 'account', [['', 'None'], ...accounts], bindAccount)
}

function bindAccount() {
  const bound = account()
  if (bound) tell('changeAccount', { acctId: String(bound.id), bindId: bound.bindId, orvToken: bound.token })
  else tell('unbindAccount', {})
}

const names = people.map(({ uid, nickname }): [string, string] => [uid, nickname])
row('#person', 'user', [['', 'Guest'], ...names], async () => {
  choose('account', '')
  offerAccounts()
  const { uid, token } = user() ?? {}
  if (!uid) return tell('logout')
  tell('login', { uid, token })
  const symbolId = chosen.symbol
  const { selected } = await control<{ selected: boolean }>('stock', { symbolId, uid })
  tell('modifyOptional', { symbolId, selected: selected ? 1 : 0 })
})
offerAccounts()

// ---- How the page looks ----

const languages = {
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
const language = find<HTMLSelectElement>('#look select')
language.append(...pairs(languages).map(([code, title]) => new Option(title, code, false, chosen.lang === code)))
language.addEventListener('change', () => {
  choose('lang', language.value)
  tell('updateData', { lang: language.value })
})
row('#look', 'colours', pairs({ green: 'Green rises', red: 'Red rises' }), () => tell('updateData', riseAndFall()))

// ---- What the app does ----

button('#actions', 'Back', async () => {
  if (!(await tell('getHasDialog'))) leaveChart()
})
button('#actions', 'Star', () => tell('modifyOptional', { symbolId: chosen.symbol, selected: 1 }))
button('#actions', 'No star', () => tell('modifyOptional', { symbolId: chosen.symbol, selected: 0 }))
button('#actions', 'Back online', () => tell('reloadChart'))
button('#actions', 'User changed', () => {
  tell('updateUserInfo')
  tell('updateUserAuth')
})

// ---- The market's clock, in UTC ----

const moment = find<HTMLInputElement>('#market input')

const showTime = (time: number) => {
  moment.value = new Date(time).toISOString().slice(0, 16)
}

/** The page lives in the market's time from its start, so it starts again. */
async function setClock(setting: { now?: number; speed?: number }) {
  await control('clock', setting)
  await readClock()
  loadPage()
}

let typing: ReturnType<typeof setTimeout> | undefined
// A browser tells of each digit that is typed.
moment.addEventListener('input', () => {
  clearTimeout(typing)
  typing = setTimeout(() => moment.validity.valid && setClock({ now: moment.valueAsNumber }), 1000)
})
button('#market', 'Now', () => {
  clearTimeout(typing)
  showTime(Date.now())
  setClock({ now: Date.now(), speed: 1 })
})
const speeds = ['1', '5', '20'].map((speed): [string, string] => [speed, `× ${speed}`])
row('#market', 'speed', speeds, () => setClock({ speed: Number(chosen.speed) }))

// ---- Bad days ----

button('#weather', 'Slow answers', () => control('delay', { ms: 3000 }))
button('#weather', 'Next bars fail', () => control('fail', { path: 'line', subCode: '1006804', times: 1 }))
button('#weather', 'Tunnel, 20 s', () => control('offline', { ms: 20_000 }))
button('#weather', 'No ticks, 10 s', () => control('hold', { ms: 10_000 }))
button('#weather', 'Cut ticks', () => control('cut', { socket: 'tick' }))
button('#weather', 'Calm', () => control('calm', {}))
button('#weather', 'Order on another device', () => {
  const bound = account()
  if (!bound) return pointAt('#person')
  return control('order', { accountId: bound.id, symbolId: chosen.symbol, orderType: 0, ticket: 0.1 })
})

// ---- Start ----

setTheme()
fill(chosen.fullType)
await readClock()
showTime(marketTime())
await refreshSymbols()
loadPage()
let isGone = false
// Once started again, the stand-in has another clock.
const comeBack = () => isGone && location.reload()
setInterval(() => refreshSymbols().then(comeBack, () => (isGone = true)), 2000)
setInterval(() => {
  find('#status time').textContent = new Date(marketTime()).toLocaleTimeString([], {
    hour: '2-digit',
    minute: '2-digit',
  })
}, 500)
