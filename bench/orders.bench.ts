/**
 * Measures how long the simulated account of a replay takes to process a new bar while it has the
 * maximum number of orders.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { tradeApi } from '../h5_chart/app/net/tradeApi'
import { useOrderStore } from '../h5_chart/app/stores/order'
import { useReplayStore } from '../h5_chart/app/stores/replay'
import { useVarietyStore } from '../h5_chart/app/stores/variety'
import { OrderType } from '../h5_chart/app/tables/orders'
import { ReplayMode, ReplayState } from '../h5_chart/app/tables/replay'
import { maxReplayHoldOrders } from '../h5_chart/app/trading/orderChecks'
import { computingWork, expectCost, measureCosts } from './measure'

/**
 * Fills the account of a replay in drill mode with the maximum number of buy orders, then measures
 * two kinds of bars against it: one at the unchanged price, and one whose high reaches the take
 * profit of every order. Both go through the replay store, which takes the new price first and
 * then calculates which orders must close. The measured functions look the store up at each call,
 * so they work on the account that openOrders created last.
 */
const steadyPrices = {
  sell: 1.1,
  openSell: 1.1,
  highSell: 1.1,
  lowSell: 1.1,
  buy: 1.1,
  openBuy: 1.1,
  highBuy: 1.1,
  lowBuy: 1.1,
}
/**
 * Only the high passes the take profit of 1.105. The bar still closes at 1.1.
 */
const risingPrices = { ...steadyPrices, highSell: 1.11 }

test('the simulated account processes a bar with 100 open orders within the time limit, also if the bar closes all of them', async () => {
  // Neither call reaches the network, so no request adds to the measured time.
  for (const name of ['reviewAddorder', 'reviewCloseOrder'] as const) vi.spyOn(tradeApi, name).mockResolvedValue()
  function openOrders(): void {
    // The new Pinia must be active before the stores are looked up. It drops the orders and the
    // history of an earlier measurement.
    setActivePinia(createPinia())
    const [orderStore, replayStore] = [useOrderStore(), useReplayStore()]
    replayStore.setReplayMode(ReplayMode.DRILL)
    const rights = { tradeRight: 7, orderRight: 127 }
    const rates = { profit2DepositRate: 1.0375, margin2DepositRate: 1, commissions2DepositRate: 1 }
    const contract = { calculation: 4, contractSize: 100_000 }
    useVarietyStore().setReplayStock({ symbolId: '7', digits: 5, ...contract, ...rights, ...rates })
    replayStore.resetReplayData(5)
    replayStore.replayState = ReplayState.PLAYING
    replayStore.updateCurrentPrice({ ...steadyPrices, change: 0, changeRate: 0, startTime: 0, endTime: 1 })
    for (let count = 1; count <= maxReplayHoldOrders; count++) {
      orderStore.createdOrder({ orderType: OrderType.buy, price: 1.1, ticketAmount: 1000 * count, takeProfit: 1.105 })
    }
  }
  const processBar = (prices: typeof steadyPrices) => () => {
    const replayStore = useReplayStore()
    // The times 1 to 2 follow the 0 to 1 of the setup, so the prices belong to a later bar.
    replayStore.updateCurrentPrice({ ...replayStore.currentPrice, ...prices, startTime: 1, endTime: 2 })
    replayStore.calcForcedCloseOrder()
  }
  const [steadyBarCost, closingBarCost] = await measureCosts(
    computingWork,
    [processBar(steadyPrices), processBar(risingPrices)],
    { prepare: openOrders },
  )
  // Shows that the take profits were really reached. A bar that closed nothing would also be fast.
  expect(useOrderStore().historyList).toHaveLength(maxReplayHoldOrders)
  expectCost('Bar with 100 open orders', steadyBarCost, computingWork, 0.8)
  expectCost('Bar that closes 100 open orders', closingBarCost, computingWork, 0.8)
})
