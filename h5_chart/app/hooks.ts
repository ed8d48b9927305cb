/**
 * What the page does when the host app calls it (`hostCalls.ts`). The host owns login, account binding and navigation; the page
 * learns of them here.
 */
import { nextTick } from 'vue'
import { logWithTime } from '../env'
import { answerHost, type HookName } from '../hostCalls'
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

const reloadDelay = 1000
/** How much of an opened symbol goes into the log. */
const loggedTail = 230

/** An account as the host names it; all three belong together. */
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

/** What a host got wrong. It reads so in the log, and the page stays as it was. */
class HostMistake extends Error {}

/** The record that a host sends as JSON text, of which `isRight` knows the fields that must be there. */
function recordIn<Fields extends object>(json: string, isRight: (given: Fields) => boolean = () => true): Fields {
  let given: Fields | undefined
  try {
    given = parseJson(json)
  } catch {
    // No record either.
  }
  if (!isPlainRecord(given)) throw new HostMistake('This takes the JSON text of a record.')
  if (!isRight(given)) throw new HostMistake('A field is missing, or of another type.')
  return given
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''
const isId = (value: unknown): value is number | string => isText(value) || (typeof value === 'number' && value !== 0)
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== '' && value !== false
const withoutTokens = (value: object) => omitKeys(value, ['token', 'orvToken'])

/** Called once the chart screen is there: a host's first word is mostly to open a symbol. */
export function installNativeHooks(): void {
  const main = useMainStore()
  const chart = useChartStore()
  const variety = useVarietyStore()
  const replay = useReplayStore()

  const quoteSocket = () => QuoteSocket.getInstance(main.orvToken)

  function redrawChart(): void {
    const panel = currentPanel()
    if (panel) webChart_RedrawPanel(panel)
  }

  /** The account's orders leave the chart, and a reconnect doesn't ask for them again. */
  function forgetAccount(): void {
    const socket = quoteSocket()
    socket.forget('account')
    socket.updateOrvToken()
    delete_all_order_list()
  }

  function bindAccount({ acctId, bindId, orvToken }: Account): void {
    if (!isId(acctId) || !isId(bindId) || !isText(orvToken)) return
    const socket = quoteSocket()
    if (orvToken !== main.orvToken) socket.updateOrvToken(orvToken)
    const isOther = String(acctId) !== String(main.acctId)
    main.setAccount(acctId, bindId, orvToken)
    variety.changeAccount(isOther)
    delete_all_order_list()
    redrawChart()
    socket.subscribeAccount(acctId)
    eventBus.emit('changeAccount')
  }

  function endSession(): void {
    // The next user isn't to answer what this one was asked.
    closeDialog()
    // Behind a replay waits the user's chart.
    if (main.isLogin) replayController.value?.quitReplay()
    // The user's last change belongs to the user: it goes out before the session ends.
    chart.saveNow(true)
    main.clearLoginInfo()
    variety.subscribeTicks()
    variety.stock.selected = 0
    chart.chartSync = false
    chart.getChartTempList()
    replay.replayList = []
    forgetAccount()
    redrawChart()
    eventBus.emit('logout')
  }

  /** Leaves the open chart, and a replay before it: what waits to be saved is saved, what is under way is dropped. */
  function leaveChart(): void {
    replayController.value?.quitReplay()
    chart.resetPanelData()
    // The same symbol, too, opens like another one then.
    variety.updateStock({}, { isChange: true })
  }

  const hooks: Record<HookName, (json: string) => void> = {
    updateData(json: string): void {
      logWithTime('更新信息', json)
      const { lang, dark, pointState, riseColor, fallColor } = recordIn<DataUpdate>(json)
      if (lang) main.changeLanguage(lang)
      if (pointState) main.pointState = pointState
      if (isGiven(dark)) main.dark = dark!
      if (riseColor) main.riseColor = riseColor
      if (fallColor) main.fallColor = fallColor
      applyTheme(main)
    },

    login(json: string): void {
      const user = recordIn<User>(json, ({ uid, token }) => isId(uid) && isText(token))
      logWithTime('登录', withoutTokens(user))
      if (Number(user.uid) === Number(main.uid) && user.token === main.token) return
      // Another user may bring no account, and must not go on with the one before.
      if (main.isLogin && Number(user.uid) !== Number(main.uid)) endSession()
      // What a guest has just drawn goes along with the saved charts.
      chart.saveNow()
      main.uid = user.uid
      main.token = user.token
      main.getUserInfo()
      bindAccount(user)
      eventBus.emit('login')
    },

    changeAccount(json: string): void {
      const account = recordIn<Account>(json)
      logWithTime('切换账户', withoutTokens(account))
      // The account may be of the user who signs in next.
      chart.saveNow()
      bindAccount(account)
    },

    unbindAccount(json: string): void {
      logWithTime('解绑账户', json)
      const { acctId } = json ? recordIn<Account>(json) : {}
      if (acctId && Number(acctId) !== Number(main.acctId)) return
      forgetAccount()
      main.setAccount()
      variety.subscribeTicks()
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
      logWithTime('打开图表', String(json).slice(-loggedTail))
      const stock = recordIn<Stock>(json, ({ symbolId }) => isText(symbolId))
      const open = () => {
        leaveChart()
        webchart_history_center.cleanAll()
        variety.updateStock(stock, { isChange: true })
        eventBus.emit('createChart')
      }
      if (main.popupCount === 0 && main.dialogCount === 0) {
        open()
        return
      }
      // An open sheet takes back what it hasn't saved, while its chart is still there. A question is about that one, too.
      eventBus.emit('closePopup')
      nextTick(open)
    },

    chartFullScreen(json: string): void {
      logWithTime('切换全屏', json)
      chart.toggleChartFull(recordIn<{ fullType?: unknown }>(json).fullType, false)
    },

    modifyOptional(json: string): void {
      logWithTime('修改自选', json)
      const { symbolId, selected } = recordIn<Pick<Stock, 'symbolId' | 'selected'>>(json)
      for (const stock of [variety.stock, variety.replayStock]) {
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
      // Before its first page, and at an older time, a chart is on its way to other bars.
      const isAtTheMarket = () => !replay.isReplay && chart.panelData.dataCount > 0 && chart.panelData.newFinish
      if (!isAtTheMarket()) return
      webChart_ShowLoading(panelName, true, loadType.first)
      setTimeout(() => isAtTheMarket() && eventBus.emit('reloadChart'), reloadDelay)
    },
  }
  answerHost((name, json) => {
    try {
      hooks[name](json)
    } catch (error) {
      if (!(error instanceof HostMistake)) throw error
      console.warn(`${name} was refused. ${error.message}`)
    }
  })
}
