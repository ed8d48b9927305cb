/** State of a replay: its mode, range and progress, the simulated account, and the list of saved replays. */
import { defineStore } from 'pinia'
import { quotesApi } from '../net/quotesApi'
import { useMainStore } from './main'

export const ReplayState = { NOT_START: 0, READY: 1, PLAYING: 2, PAUSE: 3, FINISH: 4 } as const
export const ReplayMode = { NONE: 0, DRILL: 1, EXAM: 2 } as const

/** Settings and figures of a simulated account. */
export interface ReplayAccountSetting {
  accountNum: number
  accountName: string
  currency: string
  commissionCurrency: string
  initAmount: number
  /** Points added to the price of a buy. */
  spreads: number
  /** 1: the symbol's live spread, 2 to 7: a fixed one. */
  spreadsId: number
  leverage: number
  /** Percent at which orders are closed by force. */
  openPositionRatio: number
  orderType: number
  commissions: number
  swap: number
  remainMargin: number
  balance: number
  netWorth: number
  usedMargin: number
  position: number
  reviewId?: number | string
}

export const defaultExamAccount: Readonly<ReplayAccountSetting> = {
  accountNum: 100_000,
  accountName: 'AUTO',
  currency: 'USD',
  commissionCurrency: 'USD',
  initAmount: 100_000,
  spreads: 0,
  spreadsId: 2,
  leverage: 400,
  openPositionRatio: 50,
  orderType: 0,
  commissions: 0,
  swap: 0,
  remainMargin: 0,
  balance: 0,
  netWorth: 0,
  usedMargin: 0,
  position: 0,
}
export const defaultDrillAccount: Readonly<ReplayAccountSetting> = { ...defaultExamAccount, spreadsId: 1 }

export interface ReplaySummary {
  id: string | number
  [field: string]: unknown
}

export const useReplayStore = defineStore('replay', {
  state: () => ({
    replayState: ReplayState.NOT_START as number,
    replayMode: ReplayMode.NONE as number,
    /** The replay's present, ms. */
    replayTime: '' as number | '',
    startTime: '' as number | '',
    endTime: '' as number | '',
    percent: 0,
    duration: 0,
    replayList: [] as ReplaySummary[],
    kLineTimeRange: [] as { period: string; firstTime: number; lastTime: number }[],
    drillUserSetting: { ...defaultDrillAccount } as ReplayAccountSetting,
    replayUserSetting: { ...defaultDrillAccount } as ReplayAccountSetting,
    currentPrice: {} as Record<string, number>,
  }),

  getters: {
    isReplay: (state) => state.replayMode !== ReplayMode.NONE,
  },

  actions: {
    async getReplayList(): Promise<void> {
      const main = useMainStore()
      if (!main.isLogin) return
      const { uid } = main
      let list: ReplaySummary[] = []
      try {
        list = ((await quotesApi.getReplayList()) ?? []) as ReplaySummary[]
      } catch {
        // An empty list says that there is nothing to open.
      }
      if (main.uid === uid) this.replayList = list
    },
  },
})
