/** The session: the user and the trading account that the host passed in, the language, the colours and the product. */
import { defineStore } from 'pinia'
import { orvPIds } from '../../env'
import { engine } from '../../webchart/engine'
import { callNative } from '../host/bridge'
import { openDialogCount } from '../host/dialogs'
import { switchLanguage } from '../locales/translator'
import { isRefusal } from '../net/client'
import { requestUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import { setSessionReader } from '../net/session'
import { tradeApi } from '../net/tradeApi'
import type { AccountInfo, UserInfo } from '../records'
import { type Language, languageTable } from '../tables/languages'

type Id = number | string

const verified = 2
const liveAccount = 1

/**
 * Maximum time to wait for the data of the trading account (`accountInfo`), ms. After that, the user may
 * trade even without the data.
 */
const maxAccountWaitMs = 10_000
let accountTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Counts the requests for the account and for the user's verification, so that responses to older
 * requests can be ignored.
 */
const requestCounts = { account: 0, verification: 0 }

export const useMainStore = defineStore('main', {
  state: () => ({
    uid: '' as Id,
    token: '',
    lang: 'cn' as Language,
    dark: '0' as number | string,
    deviceId: '',
    pointState: undefined as number | string | undefined,
    acctId: '' as Id,
    bindId: '' as Id,
    /** The trading platform's token. */
    orvToken: '',
    userInfo: {} as UserInfo,
    gray: undefined as string | undefined,
    review: undefined as string | undefined,
    /** Number of open sheets and menus. The host's back gesture closes these and dialogs first. */
    popupCount: 0,
    /** Number of open dialogs. */
    dialogCount: openDialogCount,
    riseColor: '',
    fallColor: '',
    /**
     * The service's record of the account in `acctId`, for example whether the user may trade. Empty
     * until it has been loaded.
     */
    accountInfo: {} as AccountInfo,
    /**
     * Whether the page waits for the record of the account. The record may say that the user can't trade, so
     * trading is disabled meanwhile.
     */
    isAccountLoading: false,
    clientType: '',
    productId: '' as Id,
    windowHeight: 0,
    historyStatus: { undo: false, redo: false },
  }),

  getters: {
    isORV: (state) => orvPIds.includes(Number(state.productId)),
    isDark: (state) => Number(state.dark) === 1,
    isRtl: (state) => state.lang === 'ar',
    isLogin: (state) => Number(state.uid) > 0,
    langId: (state) => languageTable.find(({ value }) => value === state.lang)?.index,
    isLiveAccount: (state) => state.accountInfo.type === liveAccount,
    accountIsInvestor: (state) => state.accountInfo.isInvestor,
    accountConnectState: (state) => state.acctId !== '',
    accountDisabled: (state) => Boolean(state.accountInfo.isInvestor) || state.isAccountLoading || state.acctId === '',
  },

  actions: {
    async getUserInfo(): Promise<void> {
      // The user stays verified while the record is loaded again.
      this.userInfo = { realNameAuth: this.userInfo.realNameAuth }
      const { uid } = this
      this.getUserAuth()
      try {
        const response = await quotesApi.getUserInfo({ id: uid })
        if (this.uid === uid) Object.assign(this.userInfo, response)
      } catch {
        // Without the record, shared pictures show no name, and the default avatar.
      }
    },

    /**
     * Loads whether the user is verified, and repeats failed requests. Until this is known, a quick order for a live
     * account opens the host's identity check instead, except on iOS.
     */
    async getUserAuth(): Promise<void> {
      const { uid } = this
      const requestNumber = ++requestCounts.verification
      try {
        const result = await requestUntilAnswered({
          request: () => quotesApi.getUserAuth({ userId: uid, productId: this.productId }),
          isStillNeeded: () => requestNumber === requestCounts.verification && this.uid === uid,
          isRefusal,
        })
        if (result) this.userInfo.realNameAuth = result.response.some(({ authStatus }) => authStatus === verified)
      } catch {
        // If the service refuses the request, the known value stays. Without one, the user counts as not verified.
      }
    },

    /** Sets the trading account, or removes it if no id is passed. Also removes the record of the previous account. */
    setAccount(acctId: Id = '', bindId: Id = '', orvToken = ''): void {
      if (String(acctId) !== String(this.acctId)) {
        this.accountInfo = {}
        this.isAccountLoading = acctId !== ''
        clearTimeout(accountTimer)
        accountTimer = setTimeout(() => {
          this.isAccountLoading = false
        }, maxAccountWaitMs)
      }
      Object.assign(this, { acctId, bindId, orvToken })
      if (acctId !== '') this.getAccountInfo()
    },

    /**
     * Loads the record of the account, and repeats failed requests. Without a record, the page enables trading, and the
     * trading service decides who may trade.
     */
    async getAccountInfo(): Promise<void> {
      const { acctId } = this
      const requestNumber = ++requestCounts.account
      const isStillNeeded = () => requestNumber === requestCounts.account && this.acctId === acctId
      try {
        const result = await requestUntilAnswered({
          request: () => tradeApi.getAccountInfo({ accountId: acctId }),
          isStillNeeded,
          isRefusal,
        })
        if (result) this.accountInfo = result.response ?? {}
      } catch {
        // If the service refuses the request, the page enables trading without the record of the account.
      }
      if (isStillNeeded()) this.isAccountLoading = false
    },

    /** Returns whether a user is signed in. If not, asks the host to open its sign-in screen. */
    hasLogin(): boolean {
      if (!this.isLogin) callNative('toLogin')
      return this.isLogin
    },

    /** Changes the language of the page. Ignores a language that the page doesn't have. */
    changeLanguage(code: string): void {
      const language = languageTable.find(({ value }) => value === code)
      if (!language) return
      this.lang = language.value
      // The engine formats dates for its own language setting, but takes the words from the page's texts. So the
      // setting waits for the texts of the new language.
      switchLanguage(language.value).then(() => {
        if (this.lang !== language.value) return
        engine.webchart_current_lang = language.value
        engine.need_refresh = true
      })
    },

    clearLoginInfo(): void {
      Object.assign(this, { uid: '', token: '', userInfo: {} })
      this.setAccount()
    },
  },
})

setSessionReader(() => {
  const main = useMainStore()
  return {
    deviceId: main.deviceId,
    clientType: main.clientType,
    productId: main.productId,
    token: main.token,
    serverLang: languageTable.find(({ value }) => value === main.lang)?.serverValue ?? '',
    review: main.review,
    gray: main.gray,
    isLogin: main.isLogin,
    uid: main.uid,
    acctId: main.acctId,
    bindId: main.bindId,
    orvToken: main.orvToken,
  }
})
