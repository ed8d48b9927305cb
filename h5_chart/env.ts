/**
 * The page's environment: runs before the engine and the app, since option tables read the primary colour while they
 * load. Publishes `env`, `orvPIds`, `primaryColor` and `logWithTime`.
 */
import { getUrlQuery } from './pageAddress'
import { type Mode, settingsOf, unfitSettings } from './settings'

interface PageEnvironment {
  readonly mode: string
  readonly tlApi: string
  readonly proxyApi: string
  readonly quoteWs: string
  readonly tickWs: string
  readonly tlUUID: string
  readonly tlKey: string
  readonly tlVi: string
  readonly socketToken: string
}

declare global {
  interface Window {
    env: PageEnvironment
    orvPIds: readonly number[]
    primaryColor: string
    logWithTime: (...values: unknown[]) => void
  }
}

/**
 * One console line with the device's local time in front, as 13:43:05. The platform's own form would cost the page's start
 * a tenth of its time: the first one that is asked for loads the rules of its language.
 */
export function logWithTime(...values: unknown[]): void {
  console.log(new Date().toTimeString().slice(0, 8), ...values)
}

/** The product ids of the trading platform's own app. */
export const orvPIds: readonly number[] = [22, 47]

const query = getUrlQuery()
const mode = query.mode || 'dev'
const knownMode: Mode = mode === 'prod' || mode === 'test' ? mode : 'dev'

/** Of the mode in the page address. Secret in part: never log it. */
export const pageSettings = settingsOf(knownMode)

export const env: PageEnvironment = {
  mode,
  tlApi: query.tlApi || pageSettings.tlApi,
  proxyApi: query.proxyApi || pageSettings.proxyApi,
  quoteWs: query.quoteWs || pageSettings.quoteWs,
  tickWs: query.tickWs || pageSettings.tickWs,
  tlUUID: pageSettings.tlUUID,
  tlKey: pageSettings.tlKey,
  tlVi: pageSettings.tlVi,
  socketToken: pageSettings.socketToken,
}

const ownApp = orvPIds.includes(Number(query.productId ?? orvPIds[0]))
const primaryColor = ownApp ? '#83EF75' : '#fbdc1b'

const { token: _token, orvToken: _orvToken, ...shownQuery } = query
logWithTime('query', shownQuery)
logWithTime('env', mode, env.tlApi, env.proxyApi, env.quoteWs, env.tickWs)
const unfit = unfitSettings(knownMode)
if (unfit.length > 0) logWithTime('This build has no proper value for', unfit.join(', '))

const rootElement = document.documentElement
rootElement.setAttribute('mode', mode)
rootElement.classList.toggle('own-app', ownApp)
rootElement.style.setProperty('--primary-color', primaryColor)
rootElement.style.setProperty('--primary-txt-color', ownApp ? '#3FAC32' : '#deaa0d')

Object.assign(window, { env, orvPIds, primaryColor, logWithTime })
