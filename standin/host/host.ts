/** The page of the mock host app: a phone with the chart page, and controls for everything that a host app can do. */
import { addButton, addOptions, changeSetting, findElement, highlightSection, settings } from './choices'
import { callPage, changeFullType, colourParameters, leaveChart, loadPage, openChart, turnPhone } from './phone'
import { callControl, currentAccount, currentUser, fetchClock, marketTime, users } from './services'
import { refreshSymbols } from './symbols'

/**
 * `Object.entries` turns number keys into text and lists them in ascending order, so `{ 0:
 * 'Small', 1: 'Full screen' }` gives `['0', 'Small'], ['1', 'Full screen']`. That suits the
 * settings, which are all text.
 */
const optionsOf = (labels: Readonly<Record<string, string>>) => Object.entries(labels)

// ---- Phone ----

const applyTheme = () => document.documentElement.classList.toggle('dark', settings.theme === 'dark')

// The radio buttons store the new value before they call their callback, so `loadPage` and the
// other callbacks can already rely on `settings`.
addOptions('#switches', 'view', optionsOf({ chart: 'Chart', news: 'News' }), loadPage)
addOptions('#switches', 'device', optionsOf({ android: 'Android', iphone: 'iPhone' }), loadPage)
addOptions('#switches', 'fullType', optionsOf({ 0: 'Small', 1: 'Full screen', 2: 'Landscape' }), () =>
  changeFullType(settings.fullType),
)
addOptions('#switches', 'theme', optionsOf({ light: 'Light', dark: 'Dark' }), () => {
  applyTheme()
  callPage('updateData', { dark: settings.theme === 'dark' ? 1 : 0 })
})
findElement('#left button').addEventListener('click', openChart)

// ---- User ----

let accountOptions: HTMLElement | undefined

/**
 * Replaces the group of accounts, because each user has other ones. Without a user, the old group
 * is removed and no new one is added.
 */
function showAccounts() {
  accountOptions?.remove()
  const accounts = currentUser()?.accounts.map(({ id, name }): [string, string] => [String(id), name])
  if (accounts) accountOptions = addOptions('#person', 'account', [['', 'None'], ...accounts], sendAccountToPage)
}

/**
 * Tokens are passed as they are here. Only `chartAddress` encodes them, for the URL.
 */
function sendAccountToPage() {
  const account = currentAccount()
  if (account)
    callPage('changeAccount', { acctId: String(account.id), bindId: account.bindId, orvToken: account.token })
  else callPage('unbindAccount', {})
}

const userOptions = users.map(({ uid, nickname }): [string, string] => [uid, nickname])
// The account is cleared before `showAccounts` runs, because new radio buttons take their checked
// state from `settings`. So "None" is checked after each change of user.
addOptions('#person', 'user', [['', 'Guest'], ...userOptions], async () => {
  changeSetting('account', '')
  showAccounts()
  const { uid, token } = currentUser() ?? {}
  if (!uid) return callPage('logout')
  callPage('login', { uid, token })
  const symbolId = settings.symbol
  // Empty while the list of symbols is loading.
  if (!symbolId) return
  // Favourites belong to a user, so the mark of the open symbol has to be fetched again with the
  // new `uid`.
  const { selected } = await callControl<{ selected: boolean }>('stock', { symbolId, uid })
  callPage('modifyOptional', { symbolId, selected: selected ? 1 : 0 })
})
// The user is restored from the local storage, so their accounts must be shown without waiting for
// a change.
showAccounts()

// ---- Language and colours ----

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
const languageSelect = findElement<HTMLSelectElement>('#look select')
languageSelect.append(
  ...optionsOf(languages).map(([code, title]) => new Option(title, code, false, settings.lang === code)),
)
// This list isn't made by `addOptions`, so it has to store its value itself.
languageSelect.addEventListener('change', () => {
  changeSetting('lang', languageSelect.value)
  callPage('updateData', { lang: languageSelect.value })
})
addOptions('#look', 'colours', optionsOf({ green: 'Green up', red: 'Red up' }), () =>
  callPage('updateData', colourParameters()),
)

// ---- Host actions ----

addButton('#actions', 'Back', async () => {
  if (!(await callPage('getHasDialog'))) leaveChart()
})
addButton('#actions', 'Add to watchlist', () => callPage('modifyOptional', { symbolId: settings.symbol, selected: 1 }))
addButton('#actions', 'Remove from watchlist', () =>
  callPage('modifyOptional', { symbolId: settings.symbol, selected: 0 }),
)
addButton('#actions', 'Phone back online', () => callPage('reloadChart'))
addButton('#actions', 'User data changed', () => {
  callPage('updateUserInfo')
  callPage('updateUserAuth')
})

// ---- Market clock (UTC) ----

const timeInput = findElement<HTMLInputElement>('#market input')

/**
 * Shows the time in UTC and cuts off the seconds: 1765807200000 becomes "2025-12-15T14:00".
 * Setting `value` in code triggers no `input` event, so this doesn't set the clock.
 */
const showTime = (time: number) => {
  timeInput.value = new Date(time).toISOString().slice(0, 16)
}

/** Sets the market's clock. Also reloads the page, because it takes over the clock only when it starts. */
async function setClockAndReload(setting: { now?: number; speed?: number }) {
  // The order matters: the server's clock changes first, then this page fetches it, and only then
  // does the chart page start with it. Without `now`, the market continues from its current time.
  await callControl('clock', setting)
  await fetchClock()
  loadPage()
}

/**
 * The timer of the last edit. Each further edit replaces it, so typing four digits quickly sets
 * the clock once, a second after the last digit.
 */
let inputTimer: ReturnType<typeof setTimeout> | undefined
// Browsers send an event for each digit, so wait until the user has stopped typing.
timeInput.addEventListener('input', () => {
  clearTimeout(inputTimer)
  inputTimer = setTimeout(() => timeInput.validity.valid && setClockAndReload({ now: timeInput.valueAsNumber }), 1000)
})
addButton('#market', 'Now', () => {
  // Otherwise a time typed less than a second ago would still replace the current one.
  clearTimeout(inputTimer)
  showTime(Date.now())
  setClockAndReload({ now: Date.now(), speed: 1 })
})
/**
 * At × 20, an hour of the market takes 3 minutes.
 */
const speeds = ['1', '5', '20'].map((speed): [string, string] => [speed, `× ${speed}`])
addOptions('#market', 'speed', speeds, () => setClockAndReload({ speed: Number(settings.speed) }))

// ---- Network conditions ----

addButton('#weather', 'Delay responses by 3 s', () => callControl('delay', { ms: 3000 }))
addButton('#weather', 'Fail next bar request', () =>
  callControl('fail', { path: 'line', subCode: '1006804', times: 1 }),
)
addButton('#weather', 'Offline for 20 s', () => callControl('offline', { ms: 20_000 }))
addButton('#weather', 'No ticks for 10 s', () => callControl('hold', { ms: 10_000 }))
addButton('#weather', 'Close tick socket', () => callControl('cut', { socket: 'tick' }))
// This also ends the pause of the ticks, not only the problems of calls.
addButton('#weather', 'Back to normal', () => callControl('calm', {}))
addButton('#weather', 'Order from another device', () => {
  const account = currentAccount()
  if (!account) return highlightSection('#person')
  return callControl('order', { accountId: account.id, symbolId: settings.symbol, orderType: 0, ticket: 0.1 })
})

// ---- Start ----

applyTheme()
turnPhone(settings.fullType)
// These steps wait for each other: `marketTime` is used only after the clock was fetched, and the
// chart page loads after the symbols. If one of them fails, the timers below don't start.
await fetchClock()
showTime(marketTime())
await refreshSymbols()
loadPage()
let isServerGone = false
// The stand-in has another clock after a restart, so reload this page.
const reloadAfterRestart = () => isServerGone && location.reload()
// A failed refresh only sets the flag, and the next successful one reloads the page. The flag
// needs no reset, because the reload starts this module anew.
setInterval(() => refreshSymbols().then(reloadAfterRestart, () => (isServerGone = true)), 2000)
// Unlike the input for the market's time, this shows the browser's time zone. Two updates per
// second are enough even at × 20, where a minute lasts 3 s.
setInterval(() => {
  findElement('#status time').textContent = new Date(marketTime()).toLocaleTimeString([], {
    hour: '2-digit',
    minute: '2-digit',
  })
}, 500)
