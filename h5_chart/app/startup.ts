/**
 * Prepares the page before its screens are created: reads the session from the URL and the stored settings,
 * and handles live prices.
 */

import { watch } from 'vue'
import { orvPIds } from '../env'
import { decodeSafely, getQueryLang, getUrlQuery } from '../pageAddress'
import {
  engine,
  handleChangeWebchartTheme,
  utcOffsetList,
  webChart_LayoutPanel,
  webChart_OperateHabit,
  webChart_refresh_now,
  webChartPanelArray,
} from '../webchart/engine'
import { eventBus } from './eventBus'
import { deviceOffset } from './format/dates'
import { showNotice } from './host/notices'
import { QuoteSocket } from './net/QuoteSocket'
import { getDeviceId, readStorage } from './storage'
import { currentPanel, useChartStore } from './stores/chart'
import { useMainStore } from './stores/main'
import { usePriceFeed } from './stores/priceFeed'
import { useVarietyStore } from './stores/variety'
import { mainPanelHeights } from './tables/chartSettings'
import { languageTable } from './tables/languages'
import { MarketStatus, PointState, unknownMarketStatus } from './tables/symbols'
import { applyTheme, defaultFallColor, defaultRiseColor } from './theme'

type Query = ReturnType<typeof getUrlQuery>

/** Returns the number of the language in the URL, or undefined if the page doesn't have this language. */
const getLangIndex = (): number | undefined => languageTable.find(({ value }) => value === getQueryLang())?.index

export function appStartup(): void {
  const main = useMainStore()
  Object.assign(window, { localUTC: deviceOffset(), showToast: showNotice })
  main.deviceId = getDeviceId()
  const query = getUrlQuery()
  applyQuerySettings(query)
  applyQuerySession(query)
  // Also updates the stored default style of the charts, which may have the other theme.
  handleChangeWebchartTheme(main.isDark, true)
  applyTheme(main)
  restoreSettings()
  subscribeMarket()
}

/** Applies the settings in the URL. */
function applyQuerySettings(query: Query): void {
  const main = useMainStore()
  if (query.fullType) useChartStore().toggleChartFull(query.fullType, false)
  if (query.Gray) main.gray = query.Gray
  if (query.Review) main.review = query.Review
  main.productId = Number(query.productId) || orvPIds[0]
  main.clientType = query.clientType ?? 'H5'
  main.dark = query.dark ?? 0
  main.pointState = query.pointState ?? PointState.Point
  main.riseColor = decodeSafely(query.riseColor ?? defaultRiseColor)
  main.fallColor = decodeSafely(query.fallColor ?? defaultFallColor)
  main.changeLanguage(getLangIndex() ? getQueryLang() : main.lang)
}

/** Applies the user and the account in the URL. Ignores a user or an account with missing parameters. */
function applyQuerySession({ uid, token, acctId, bindId, orvToken }: Query): void {
  const main = useMainStore()
  if (uid && token) {
    main.uid = uid
    main.token = decodeSafely(token)
    main.getUserInfo()
  }
  if (acctId && bindId && orvToken) {
    main.setAccount(acctId, bindId, decodeSafely(orvToken))
    QuoteSocket.getInstance(main.orvToken).subscribeAccount(acctId)
  }
}

function restoreSettings(): void {
  const chart = useChartStore()
  watch(() => useMainStore().uid, chart.loadUserFavourites, { immediate: true, flush: 'sync' })
  restoreChartSetting()
  restoreTimeZone()
  // Another page of the app may change the settings, or the periods of a guest. If the key is null, the local storage
  // was restored from its backup, and any setting may have changed.
  window.addEventListener('storage', ({ key }) => {
    if (key === null || key === 'chartSetting') restoreChartSetting()
    if (key === null) restoreTimeZone()
    if ((key === null || key === 'userPeriodList') && !useMainStore().isLogin) chart.getPeriodList()
  })
  // The clocks may have changed while the page was hidden, or the user may have travelled.
  document.addEventListener('visibilitychange', restoreTimeZone)
  watch(() => [chart.setting.kLineTime, chart.setting.chartHeightLevel, chart.curUtc?.value], applySettings, {
    immediate: true,
  })
}

function restoreChartSetting(): void {
  const stored = readStorage('chartSetting')
  useChartStore().modifyChartSetting(stored && typeof stored === 'object' ? stored : {})
}

/** Sets the time zone that the user has chosen or, if there is none, that of the device. */
function restoreTimeZone(): void {
  const stored = readStorage('curUtc')
  const offset = stored === '' ? deviceOffset() : Number(stored)
  useChartStore().curUtc = utcOffsetList.find(({ value }) => value === offset) ?? utcOffsetList[0]
}

/** Applies the settings to the engine. Runs after each change by the user, by undo, or by the server. */
function applySettings(): void {
  const { setting, curUtc } = useChartStore()
  webChart_OperateHabit.kLineTime = setting.kLineTime
  for (const panel of webChartPanelArray) panel.cur_utc = curUtc?.value ?? 0
  const height = mainPanelHeights[setting.chartHeightLevel - 1] ?? mainPanelHeights[3]
  if (height !== engine.webChart_mainPanelH) {
    engine.webChart_mainPanelH = height
    const panel = currentPanel()
    if (panel) webChart_LayoutPanel(panel, true)
  }
  webChart_refresh_now()
}

/**
 * Handles live prices and market states. Ignores ticks while the page is hidden: it loads missed data
 * when it is visible again.
 */
function subscribeMarket(): void {
  const symbolStore = useVarietyStore()
  const isCurrentSymbol = (symbolId: string) => symbolId === symbolStore.stock.symbolId
  eventBus.on('quote_tick_socket', (tick) => {
    if (!document.hidden && isCurrentSymbol(tick.symbolId)) symbolStore.updateStock(tick, { isTick: true })
  })
  eventBus.on('tick_socket_missed', symbolStore.startPricePolling)
  eventBus.on('tick_socket_heard', () => {
    const feed = usePriceFeed()
    // The connection for ticks works again. Requests the price, because the next tick may take long on a quiet market.
    if (feed.isTickFeedDown) symbolStore.getSnapshotData()
    feed.isTickFeedDown = false
  })
  watch(
    () => symbolStore.isPriceStale,
    (isStale) => {
      engine.isPriceStale = isStale
      engine.need_refresh = true
    },
  )
  eventBus.on('quote_status_socket', ({ symbolId, marketStatus }) => {
    if (isCurrentSymbol(symbolId)) symbolStore.updateStock({ tradeStatus: marketStatus })
  })
  eventBus.on('trade_initialize_socket', ({ id, data }) => {
    if (data.stockIds.some(isCurrentSymbol))
      symbolStore.updateStock({ tradeStatus: MarketStatus[id] ?? unknownMarketStatus })
  })
}
