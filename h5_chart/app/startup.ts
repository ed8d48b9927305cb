/** The first step of the app: the session from the page address, the stored settings, the live events. */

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
import { LangIndex } from './tables/languages'
import { MarketStatus, PointState, unknownMarket } from './tables/symbols'
import { applyTheme, defaultFallColor, defaultRiseColor } from './theme'

type Query = ReturnType<typeof getUrlQuery>

/** The number of the address's language; none for a language we don't have. */
const getLangIndex = (): number | undefined => (LangIndex as Record<string, number>)[getQueryLang()]

export function appStartup(): void {
  const main = useMainStore()
  Object.assign(window, { localUTC: deviceOffset(), showToast: showNotice })
  main.deviceId = getDeviceId()
  readSession(getUrlQuery())
  // The default style in the page's storage may be of the other mode.
  handleChangeWebchartTheme(main.isDark, true)
  applyTheme(main)
  readSettings()
  subscribeMarket()
}

/** Who uses the page, as the address says. Half a user or half an account counts as none. */
function readSession(query: Query): void {
  const main = useMainStore()
  const { fullType, uid, token, acctId, bindId, orvToken } = query
  if (fullType) useChartStore().toggleChartFull(fullType, false)
  if (query.Gray) main.gray = query.Gray
  if (query.Review) main.review = query.Review
  main.productId = Number(query.productId) || orvPIds[0]
  main.clientType = query.clientType ?? 'H5'
  main.dark = query.dark ?? 0
  main.pointState = query.pointState ?? PointState.Point
  main.riseColor = decodeSafely(query.riseColor ?? defaultRiseColor)
  main.fallColor = decodeSafely(query.fallColor ?? defaultFallColor)
  main.changeLanguage(getLangIndex() ? getQueryLang() : main.lang)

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

function readSettings(): void {
  const chart = useChartStore()
  watch(() => useMainStore().uid, chart.openUserFavourites, { immediate: true, flush: 'sync' })
  const readChartSetting = () => {
    const stored = readStorage('chartSetting')
    chart.modifyChartSetting(stored && typeof stored === 'object' ? stored : {})
  }
  readChartSetting()
  const readTimeZone = () => {
    const stored = readStorage('curUtc')
    const offset = stored === '' ? deviceOffset() : Number(stored)
    chart.curUtc = utcOffsetList.find(({ value }) => value === offset) ?? utcOffsetList[0]
  }
  readTimeZone()
  // Another page of the app may change some of them, or a guest's periods. What a slow database brings back may be any of them.
  window.addEventListener('storage', ({ key }) => {
    if (key === null || key === 'chartSetting') readChartSetting()
    if (key === null) readTimeZone()
    if ((key === null || key === 'userPeriodList') && !useMainStore().isLogin) chart.getPeriodList()
  })
  watch(() => [chart.setting.kLineTime, chart.setting.chartHeightLevel, chart.curUtc?.value], showSettings, {
    immediate: true,
  })
}

/** Hands the engine what it has to know of the settings, whoever has changed them: the trader, undo or the server. */
function showSettings(): void {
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

/** Ticks that arrive while the page is hidden are dropped: when it is back, it asks for what it has missed. */
function subscribeMarket(): void {
  const variety = useVarietyStore()
  const isShown = (symbolId: string) => symbolId === variety.stock.symbolId
  eventBus.on('quote_tick_socket', (tick) => {
    if (!document.hidden && isShown(tick.symbolId)) variety.updateStock(tick, { isTick: true })
  })
  eventBus.on('tick_socket_missed', variety.loseTicks)
  eventBus.on('tick_socket_heard', () => {
    const feed = usePriceFeed()
    // On a quiet market the next tick is far away.
    if (feed.isCutOff) variety.getSnapshotData()
    feed.isCutOff = false
  })
  watch(
    () => variety.isStale,
    (isStale) => {
      engine.hasOldPrice = isStale
      engine.need_refresh = true
    },
  )
  eventBus.on('quote_status_socket', ({ symbolId, marketStatus }) => {
    if (isShown(symbolId)) variety.updateStock({ tradeStatus: marketStatus })
  })
  eventBus.on('trade_initialize_socket', ({ id, data }) => {
    if (data.stockIds.some(isShown)) variety.updateStock({ tradeStatus: MarketStatus[id] ?? unknownMarket })
  })
}
