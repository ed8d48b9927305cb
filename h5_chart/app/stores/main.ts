/** Who uses the page and how: the user and trading account as the host passed them in, language, colours and product. */
import { defineStore } from 'pinia'
import { orvPIds } from '../../env'
import { engine } from '../../webchart/engine'
import { callNative } from '../host/bridge'
import { openDialogs } from '../host/dialogs'
import { switchLanguage } from '../locales/translator'
import { leavesOpen } from '../net/client'
import { askUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import { provideSession } from '../net/session'
import { tradeApi } from '../net/tradeApi'
import type { AccountInfo, UserInfo } from '../records'
import { type Language, languageTable } from '../tables/languages'

type Id = number | string

const verified = 2
const liveAccount = 1

/** ms after which nobody is kept from trading any more by a record that doesn't come. */
const longestWait = 10_000
let wait: ReturnType<typeof setTimeout> | undefined

/** Counts what was asked about the account and the user's verification: only the newest question of each is heard. */
const asked = { account: 0, verification: 0 }

const isRefusal = (error: unknown) => !leavesOpen(error)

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
    /** The record of the account in `acctId`; empty while nothing is known of it. */
    accountInfo: {} as AccountInfo,
    /** That record may say in a moment who may trade. */
    isAccountAwaited: false,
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
    accountDisabled: (state) => Boolean(state.accountInfo.isInvestor) || state.isAccountAwaited || state.acctId === '',
  },

  actions: {
    async getUserInfo(): Promise<void> {
      // Who is verified stays so while the same user's record is asked for anew.
      this.userInfo = { realNameAuth: this.userInfo.realNameAuth }
      const { uid } = this
      this.getUserAuth()
      try {
        const answer = await quotesApi.getUserInfo({ id: uid })
        if (this.uid === uid) Object.assign(this.userInfo, answer)
      } catch {
        // The header goes without name and picture.
      }
    },

    /** Asks until it is known. Before, the host is asked who the user is when he trades. */
    async getUserAuth(): Promise<void> {
      const { uid } = this
      const own = ++asked.verification
      try {
        const known = await askUntilAnswered({
          ask: () => quotesApi.getUserAuth({ userId: uid, productId: this.productId }),
          isWanted: () => own === asked.verification && this.uid === uid,
          isRefusal,
        })
        if (known) this.userInfo.realNameAuth = known.answer.some(({ authStatus }) => authStatus === verified)
      } catch {
        // Who isn't known to be verified is treated as not verified.
      }
    },

    /** Binds an account, or none. What is known of the one before goes with it. */
    setAccount(acctId: Id = '', bindId: Id = '', orvToken = ''): void {
      if (String(acctId) !== String(this.acctId)) {
        this.accountInfo = {}
        this.isAccountAwaited = acctId !== ''
        clearTimeout(wait)
        wait = setTimeout(() => {
          this.isAccountAwaited = false
        }, longestWait)
      }
      Object.assign(this, { acctId, bindId, orvToken })
      if (acctId !== '') this.getAccountInfo()
    },

    /** Asks until the service answers. Where it says nothing of who may trade, the trading service decides. */
    async getAccountInfo(): Promise<void> {
      const { acctId } = this
      const own = ++asked.account
      const isWanted = () => own === asked.account && this.acctId === acctId
      try {
        const known = await askUntilAnswered({
          ask: () => tradeApi.getAccountInfo({ accountId: acctId }),
          isWanted,
          isRefusal,
        })
        if (known) this.accountInfo = known.answer ?? {}
      } catch {
        // A refusal.
      }
      if (isWanted()) this.isAccountAwaited = false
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
      Object.assign(this, { uid: '', token: '', userInfo: {} })
      this.setAccount()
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
