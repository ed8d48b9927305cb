/** Who uses the page and how: the user and trading account as the host passed them in, language, colours and product. */
import { defineStore } from 'pinia'
import { orvPIds } from '../../env'
import { engine } from '../../webchart/engine'
import { callNative } from '../host/bridge'
import { openDialogs } from '../host/dialogs'
import { switchLanguage } from '../locales/translator'
import { quotesApi } from '../net/quotesApi'
import { provideSession } from '../net/session'
import { tradeApi } from '../net/tradeApi'
import type { AccountInfo, UserInfo } from '../records'
import { type Language, languageTable } from '../tables/languages'

type Id = number | string

const verified = 2
const liveAccount = 1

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
    /** Open bottom sheets and open dialogs: the host's back gesture closes them first. */
    popupCount: 0,
    dialogCount: openDialogs,
    riseColor: '',
    fallColor: '',
    accountInfo: {} as AccountInfo,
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
    accountDisabled: (state) => Boolean(state.accountInfo.isInvestor) || state.acctId === '',
  },

  actions: {
    async getUserInfo(): Promise<void> {
      const userInfo: UserInfo = {}
      this.userInfo = userInfo
      const { uid } = this
      this.getUserAuth()
      try {
        const answer = await quotesApi.getUserInfo({ id: uid })
        if (this.uid === uid) Object.assign(this.userInfo, answer)
      } catch {
        // The header goes without name and picture.
      }
    },

    async getUserAuth(): Promise<void> {
      const { uid } = this
      try {
        const entries = await quotesApi.getUserAuth({ userId: uid, productId: this.productId })
        if (this.uid === uid) this.userInfo.realNameAuth = entries.some(({ authStatus }) => authStatus === verified)
      } catch {
        // Who isn't known to be verified is treated as not verified.
      }
    },

    async getAccountInfo(): Promise<void> {
      const { acctId } = this
      try {
        const answer = await tradeApi.getAccountInfo({ accountId: acctId })
        if (this.acctId === acctId) this.accountInfo = answer
      } catch {
        // The last known account record stays.
      }
    },

    /** True for a signed-in user; else the host is asked to sign one in. */
    hasLogin(): boolean {
      if (!this.isLogin) callNative('toLogin')
      return this.isLogin
    },

    /** A language that we don't have changes nothing. */
    changeLanguage(code: string): void {
      const row = languageTable.find(({ value }) => value === code)
      if (!row) return
      this.lang = row.value
      // The canvas writes dates in the language's form with words from its texts: both change at once.
      switchLanguage(row.value).then(() => {
        if (this.lang !== row.value) return
        engine.webchart_current_lang = row.value
        engine.need_refresh = true
      })
    },

    clearLoginInfo(): void {
      Object.assign(this, { uid: '', token: '', acctId: '', bindId: '', orvToken: '', userInfo: {}, accountInfo: {} })
    },
  },
})

provideSession(() => {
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
