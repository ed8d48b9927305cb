/**
 * Carries out the calls from the host app, which `hostCalls.ts` describes. The host manages the sign-in, the trading
 * account and the navigation, and reports all changes through these calls.
 */
import { nextTick } from 'vue'
import { logWithTime } from '../env'
import { type HostFunctionName, handleHostCalls } from '../hostCalls'
import {
  delete_all_order_list,
  loadType,
  webChart_ClearPointsInPanel,
  webChart_RedrawPanel,
  webChart_ShowLoading,
  webchart_history_center,
} from '../webchart/engine'
import { eventBus } from './eventBus'
import { closeDialog } from './host/dialogs'
import { closeToast } from './host/uiKit'
import { parseJson } from './net/json'
import { QuoteSocket } from './net/QuoteSocket'
import type { Stock } from './records'
import { replayController } from './replay/lazyController'
import { isPlainRecord, omitKeys } from './storage'
import { currentPanel, useChartStore } from './stores/chart'
import { useMainStore } from './stores/main'
import { useReplayStore } from './stores/replay'
import { useVarietyStore } from './stores/variety'
import { applyTheme } from './theme'

/** Delay before the host call `reloadChart` reloads the bars, ms. */
const reloadDelay = 1000
/** Maximum length of the JSON text that is logged when the host opens a symbol, in characters. */
const maxLoggedLength = 230

/** A trading account. It is only valid with all three fields. */
interface Account {
  acctId?: number | string
  bindId?: number | string
  orvToken?: string
}

interface User extends Account {
  uid: number | string
  token: string
}

interface DataUpdate {
  lang?: string
  dark?: number | string
  pointState?: number | string
  riseColor?: string
  fallColor?: string
}

/** An invalid call from the host. It is logged and changes nothing. */
class InvalidHostCall extends Error {}

/**
 * Parses the JSON text of a call. Throws if it isn't a record, or if `isValid` returns false because a required
 * field is missing or invalid.
 */
function parseRecord<Fields extends object>(json: string, isValid: (record: Fields) => boolean = () => true): Fields {
  let record: Fields | undefined
  try {
    record = parseJson(json)
  } catch {
    // `record` stays undefined.
  }
  if (!isPlainRecord(record)) throw new InvalidHostCall('This takes the JSON text of a record.')
  if (!isValid(record)) throw new InvalidHostCall('A field is missing, or of another type.')
  return record
}

const isNonEmptyText = (value: unknown): value is string => typeof value === 'string' && value !== ''
const isId = (value: unknown): value is number | string =>
  isNonEmptyText(value) || (typeof value === 'number' && value !== 0)
const isSet = (value: unknown) => value !== undefined && value !== null && value !== '' && value !== false
const withoutTokens = (value: object) => omitKeys(value, ['token', 'orvToken'])

/**
 * Starts to handle the calls from the host. Call this function when the chart screen exists, because the first call
 * from the host usually opens a symbol.
 */
export function installNativeHooks(): void {
  const main = useMainStore()
  const chart = useChartStore()
  const symbolStore = useVarietyStore()
  const replay = useReplayStore()

  const getQuoteSocket = () => QuoteSocket.getInstance(main.orvToken)

  function redrawChart(): void {
    const panel = currentPanel()
    if (panel) webChart_RedrawPanel(panel)
  }

  /** Removes the account's orders from the chart, and its subscription from the socket. */
  function disconnectAccount(): void {
    const socket = getQuoteSocket()
    socket.removeSubscription('account')
    socket.updateOrvToken()
    delete_all_order_list()
  }

  function bindAccount({ acctId, bindId, orvToken }: Account): void {
    if (!isId(acctId) || !isId(bindId) || !isNonEmptyText(orvToken)) return
    const socket = getQuoteSocket()
    if (orvToken !== main.orvToken) socket.updateOrvToken(orvToken)
    const isOtherAccount = String(acctId) !== String(main.acctId)
    main.setAccount(acctId, bindId, orvToken)
    symbolStore.changeAccount(isOtherAccount)
    delete_all_order_list()
    redrawChart()
    socket.subscribeAccount(acctId)
    eventBus.emit('changeAccount')
  }

  function endSession(): void {
    // Closes an open dialog: it may ask this user a question, which the next user must not answer.
    closeDialog()
    // Ends a replay first, because the user's own chart can't be saved during a replay.
    if (main.isLogin) replayController.value?.quitReplay()
    // Sends the last changes before the session ends, so that they are saved for this user.
    chart.saveNow(true)
    main.clearLoginInfo()
    symbolStore.subscribeTicks()
    symbolStore.stock.selected = 0
    chart.chartSync = false
    chart.getChartTempList()
    replay.replayList = []
    disconnectAccount()
    redrawChart()
    eventBus.emit('logout')
  }

  /** Ends a replay, and leaves the current chart. Saves pending changes, and cancels pending requests. */
  function leaveChart(): void {
    replayController.value?.quitReplay()
    chart.resetPanelData()
    // Removes the symbol. If the host opens the same symbol again, the page then treats it like another one.
    symbolStore.updateStock({}, { isChange: true })
  }

  const hooks: Record<HostFunctionName, (json: string) => void> = {
    updateData(json: string): void {
      logWithTime('更新信息', json)
      const { lang, dark, pointState, riseColor, fallColor } = parseRecord<DataUpdate>(json)
      if (lang) main.changeLanguage(lang)
      if (pointState) main.pointState = pointState
      if (isSet(dark)) main.dark = dark!
      if (riseColor) main.riseColor = riseColor
      if (fallColor) main.fallColor = fallColor
      applyTheme(main)
    },

    login(json: string): void {
      const user = parseRecord<User>(json, ({ uid, token }) => isId(uid) && isNonEmptyText(token))
      logWithTime('登录', withoutTokens(user))
      const isSameUser = Number(user.uid) === Number(main.uid)
      if (isSameUser && user.token === main.token) return
      // The new user may have no account, and must not use the previous user's account.
      if (main.isLogin && !isSameUser) endSession()
      // Saves the latest changes of a guest, because they will be merged with the user's charts.
      chart.saveNow()
      main.uid = user.uid
      main.token = user.token
      main.getUserInfo()
      bindAccount(user)
      eventBus.emit('login')
    },

    changeAccount(json: string): void {
      const account = parseRecord<Account>(json)
      logWithTime('切换账户', withoutTokens(account))
      // Saves the latest changes for the current user. The new account may belong to another user, who signs in next.
      chart.saveNow()
      bindAccount(account)
    },

    unbindAccount(json: string): void {
      const account = json ? parseRecord<Account>(json) : {}
      logWithTime('解绑账户', withoutTokens(account))
      const { acctId } = account
      if (acctId && Number(acctId) !== Number(main.acctId)) return
      disconnectAccount()
      main.setAccount()
      symbolStore.subscribeTicks()
    },

    exitChart(): void {
      logWithTime('退出图表')
      closeToast(true)
      leaveChart()
      if (chart.panelName) webChart_ClearPointsInPanel(chart.panelName)
      eventBus.emit('clearIndexData')
    },

    logout(): void {
      logWithTime('退出')
      endSession()
    },

    openChart(json: string): void {
      logWithTime('打开图表', String(json).slice(-maxLoggedLength))
      const stock = parseRecord<Stock>(json, ({ symbolId }) => isNonEmptyText(symbolId))
      const openSymbol = () => {
        leaveChart()
        webchart_history_center.cleanAll()
        symbolStore.updateStock(stock, { isChange: true })
        eventBus.emit('createChart')
      }
      if (main.popupCount === 0 && main.dialogCount === 0) {
        openSymbol()
        return
      }
      // First closes sheets and dialogs. A sheet undoes its unsaved changes when it closes, and needs the current chart
      // for that. A dialog may be about the current chart, too.
      eventBus.emit('closePopup')
      nextTick(openSymbol)
    },

    chartFullScreen(json: string): void {
      logWithTime('切换全屏', json)
      chart.toggleChartFull(parseRecord<{ fullType?: unknown }>(json).fullType, false)
    },

    modifyOptional(json: string): void {
      logWithTime('修改自选', json)
      const { symbolId, selected } = parseRecord<Pick<Stock, 'symbolId' | 'selected'>>(json)
      for (const stock of [symbolStore.stock, symbolStore.replayStock]) {
        if (String(symbolId) === stock.symbolId) stock.selected = selected
      }
    },

    updateUserInfo(): void {
      logWithTime('更新用户信息')
      main.getUserInfo()
    },

    updateUserAuth(): void {
      logWithTime('更新用户认证信息')
      main.getUserAuth()
    },

    reloadChart(): void {
      logWithTime('重新加载图表, online =', navigator.onLine)
      const { panelName = '' } = chart.panelData
      // Without bars, or at an older time, the chart doesn't show the newest bars, so there is nothing to reload.
      const showsNewestBars = () => !replay.isReplay && chart.panelData.dataCount > 0 && chart.panelData.newFinish
      if (!showsNewestBars()) return
      webChart_ShowLoading(panelName, true, loadType.first)
      setTimeout(() => showsNewestBars() && eventBus.emit('reloadChart'), reloadDelay)
    },
  }
  handleHostCalls((name, json) => {
    try {
      hooks[name](json)
    } catch (error) {
      if (!(error instanceof InvalidHostCall)) throw error
      console.warn(`${name} was refused. ${error.message}`)
    }
  })
}
