/** Orders of the simulated account of a replay. */
import { defineStore } from 'pinia'
import type { OrderRecord } from '../records'

export const useOrderStore = defineStore('order', {
  state: () => ({
    /** In the order of their opening. */
    userHoldOrderList: [] as OrderRecord[],
    /** Closed orders and the account's deposit. */
    userHistoryOrderList: [] as OrderRecord[],
  }),

  getters: {
    holdList: (state): readonly OrderRecord[] => state.userHoldOrderList,
    historyList: (state): readonly OrderRecord[] => state.userHistoryOrderList,
  },
})
