/**
 * What the host app calls on the page: global functions that take one JSON text, or nothing. The host owns login, account
 * binding and navigation; the page learns of them here.
 */

import { logWithTime } from '../../env'
import {
  delete_all_order_list,
  loadType,
  webChart_ClearPointsInPanel,
  webChart_GetPanelParamByName,
  webChart_RedrawPanel,
  webChart_ShowLoading,
  webchart_history_center,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { QuoteSocket } from '../net/QuoteSocket'
import type { Stock } from '../records'
import { omitKeys } from '../storage'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { applyTheme } from '../theme'
import { closeToast } from './kit'

const reloadDelay = 1000
/** How much of an opened symbol goes into the log. */
const loggedTail = 230

/** An account as the host names it; all three belong together. */
interface Account {
  /**
   * The ids may come as number or text, so code that compares them turns both sides into numbers
   * first.
   */
  acctId?: number | string
  bindId?: number | string
  orvToken?: string
}

interface DataUpdate {
  lang?: string
  dark?: number | string
  pointState?: number | string
  riseColor?: string
  fallColor?: string
}

/**
 * Lets 0 pass, which a plain truth test would drop. So `dark: 0` in `updateData` reaches the
 * store, while a missing, null, empty or false value leaves the setting as it is.
 */
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== '' && value !== false
/**
 * For the log only. The callers go on to use the object itself, tokens included.
 */
const withoutTokens = (value: object) => omitKeys(value, ['token', 'orvToken'])

export function installNativeHooks(): void {
  const main = useMainStore()
  const chart = useChartStore()
  const variety = useVarietyStore()
  const replay = useReplayStore()

  // Looked up at each use instead of being kept, so that the call gets the token that the main
  // store holds at that moment.
  const quoteSocket = () => QuoteSocket.getInstance(main.orvToken)

  function redrawChart(): void {
    const panel = webChart_GetPanelParamByName(chart.panelName)
    if (panel) webChart_RedrawPanel(panel)
  }

  /** The account's orders leave the chart, and a reconnect doesn't ask for them again. */
  function forgetAccount(): void {
    const socket = quoteSocket()
    socket.forget('account')
    socket.updateOrvToken()
    delete_all_order_list()
  }

  // Makes an account the current one, for `login` and `changeAccount`. Without all three values
  // nothing changes, so a login without an account still signs the user in but keeps the account
  // state as it was.
  function bindAccount({ acctId, bindId, orvToken }: Account): void {
    if (!acctId || !bindId || !orvToken) return
    const socket = quoteSocket()
    // Must come before the assignment below. Once the store holds the new token, the two would be
    // equal and the socket would not be told of the change.
    if (orvToken !== main.orvToken) socket.updateOrvToken(orvToken)
    Object.assign(main, { orvToken, acctId, bindId })
    variety.subscribeTicks()
    // Not awaited: the orders and the subscription below don't wait for the symbol's data, and a
    // failure doesn't stop them.
    if (variety.stock.symbolId) {
      variety.getSymbolData().catch(() => {
        // The chart shows the picture for it.
      })
    }
    // The previous account's orders go before the new account is subscribed, so that the two don't
    // mix on the chart.
    delete_all_order_list()
    redrawChart()
    main.getAccountInfo()
    socket.subscribeAccount(acctId)
    eventBus.emit('changeAccount')
  }

  /** Leaves the open chart: what waits to be saved is saved, what is under way is dropped. */
  function leaveChart(): void {
    chart.resetPanelData()
    eventBus.emit('cancelGetKLineData')
  }

  // The keys are the names of the global functions that the host calls, so renaming one breaks the
  // host's call.
  const hooks = {
    updateData(json: string): void {
      logWithTime('更新信息', json)
      const { lang, dark, pointState, riseColor, fallColor }: DataUpdate = JSON.parse(json)
      if (lang) main.changeLanguage(lang)
      if (pointState) main.pointState = pointState
      if (isGiven(dark)) main.dark = dark!
      if (riseColor) main.riseColor = riseColor
      if (fallColor) main.fallColor = fallColor
      applyTheme(main)
    },

    login(json: string): void {
      const user: Account & { uid: number | string; token: string } = JSON.parse(json)
      logWithTime('登录', withoutTokens(user))
      // A repeated login with the same user and token ends here, before the account in it is
      // bound. A uid of "7" equals 7, because both are converted.
      if (Number(user.uid) === Number(main.uid) && user.token === main.token) return
      main.uid = user.uid
      main.token = user.token
      main.getUserInfo()
      bindAccount(user)
      eventBus.emit('login')
    },

    changeAccount(json: string): void {
      const account: Account = JSON.parse(json)
      logWithTime('切换账户', withoutTokens(account))
      bindAccount(account)
    },

    unbindAccount(json: string): void {
      logWithTime('解绑账户', json)
      const { acctId }: Account = json ? JSON.parse(json) : {}
      // Without an id, the current account is unbound, whichever it is. With one, it must match:
      // if account 12 is current, "12" goes on and "15" is ignored.
      if (acctId && Number(acctId) !== Number(main.acctId)) return
      forgetAccount()
      Object.assign(main, { orvToken: '', acctId: '', bindId: '', accountInfo: {} })
      variety.subscribeTicks()
    },

    exitChart(): void {
      logWithTime('退出图表')
      closeToast(true)
      leaveChart()
      // As in `openChart`, the stock is replaced only after `leaveChart` has dealt with the old
      // chart.
      variety.updateStock({}, { isChange: true })
      if (chart.panelName) webChart_ClearPointsInPanel(chart.panelName)
      eventBus.emit('clearIndexData')
    },

    logout(): void {
      logWithTime('退出')
      // The user's last change belongs to the user: it goes out before the session ends.
      chart.saveNow()
      main.clearLoginInfo()
      variety.subscribeTicks()
      variety.stock.selected = 0
      chart.chartSync = false
      chart.getChartTempList()
      replay.replayList = []
      forgetAccount()
      // `forgetAccount` has just deleted the orders, and this draws the chart without them.
      redrawChart()
      eventBus.emit('logout')
    },

    openChart(json: string): void {
      // Only the end is logged: the last 230 characters of a longer text, or the whole of a
      // shorter one.
      logWithTime('打开图表', json.slice(-loggedTail))
      leaveChart()
      // Otherwise undo could bring back steps that belong to the previous symbol.
      webchart_history_center.cleanAll()
      const stock: Stock = JSON.parse(json)
      variety.updateStock(stock, { isChange: true })
      eventBus.emit('createChart')
    },

    chartFullScreen(json: string): void {
      logWithTime('切换全屏', json)
      const { fullType } = JSON.parse(json)
      chart.toggleChartFull(Number(fullType) as 0 | 1 | 2, false)
    },

    modifyOptional(json: string): void {
      logWithTime('修改自选', json)
      const { symbolId, selected }: Pick<Stock, 'symbolId' | 'selected'> = JSON.parse(json)
      // The store holds only the open symbol, so a change to another one is ignored.
      if (symbolId === variety.stock.symbolId) variety.stock.selected = selected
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
      const { dataCount, newFinish, panelName } = chart.panelData
      // These checks come before the loading sign, so that it isn't shown when no reload will
      // follow.
      if (replay.isReplay || dataCount === 0 || !newFinish || !panelName) return
      webChart_ShowLoading(panelName, true, loadType.first)
      setTimeout(() => eventBus.emit('reloadChart'), reloadDelay)
    },
  }
  Object.assign(window, hooks)
}
