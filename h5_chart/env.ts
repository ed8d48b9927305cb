/**
 * Sets up the environment of the page. Runs before the engine and the app, because the engine's default options use the
 * primary colour. Publishes `env`, `orvPIds`, `primaryColor` and `logWithTime` on `window`.
 */
import { getUrlQuery } from './pageAddress'
import { invalidSettings, type Mode, settingsOf } from './settings'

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
 * Writes a line to the console, with the local time before it (13:43:05). `toTimeString` is fast. Localized formats
 * would slow down the start of the page by a tenth, because the browser first loads the rules of the language.
 */
export function logWithTime(...values: unknown[]): void {
  console.log(new Date().toTimeString().slice(0, 8), ...values)
}

/** The product ids of the trading platform's own app. */
export const orvPIds: readonly number[] = [22, 47]

const query = getUrlQuery()
const mode = query.mode || 'dev'
const settingsMode: Mode = mode === 'prod' || mode === 'test' ? mode : 'dev'

/** The settings for the mode in the page's URL. Never log them, because some are secret. */
export const pageSettings = settingsOf(settingsMode)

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

const isOwnApp = orvPIds.includes(Number(query.productId ?? orvPIds[0]))
const primaryColor = isOwnApp ? '#83EF75' : '#fbdc1b'

const { token: _token, orvToken: _orvToken, ...loggableQuery } = query
logWithTime('query', loggableQuery)
logWithTime('env', mode, env.tlApi, env.proxyApi, env.quoteWs, env.tickWs)
const invalidNames = invalidSettings(settingsMode)
if (invalidNames.length > 0) logWithTime('This build has no proper value for', invalidNames.join(', '))

const rootElement = document.documentElement
rootElement.setAttribute('mode', mode)
rootElement.classList.toggle('own-app', isOwnApp)
rootElement.style.setProperty('--primary-color', primaryColor)
rootElement.style.setProperty('--primary-txt-color', isOwnApp ? '#3FAC32' : '#deaa0d')

Object.assign(window, { env, orvPIds, primaryColor, logWithTime })
