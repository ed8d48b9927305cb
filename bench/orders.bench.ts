/** What a bar of a replay costs the simulated account when it holds as many orders as it may, and closes them all. */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { tradeApi } from '../h5_chart/app/net/tradeApi'
import { useOrderStore } from '../h5_chart/app/stores/order'
import { useReplayStore } from '../h5_chart/app/stores/replay'
import { useVarietyStore } from '../h5_chart/app/stores/variety'
import { OrderType } from '../h5_chart/app/tables/orders'
import { ReplayMode, ReplayState } from '../h5_chart/app/tables/replay'
import { maxReplayHoldOrders } from '../h5_chart/app/trading/orderChecks'
import { computing, costs, expectCost } from './measure'

const quiet = {
  sell: 1.1,
  openSell: 1.1,
  highSell: 1.1,
  lowSell: 1.1,
  buy: 1.1,
  openBuy: 1.1,
  highBuy: 1.1,
  lowBuy: 1.1,
}
const rising = { ...quiet, highSell: 1.11 }

test('the sweep of a bar over 100 held orders takes little time, also when it closes all of them', async () => {
  for (const name of ['reviewAddorder', 'reviewCloseOrder'] as const) vi.spyOn(tradeApi, name).mockResolvedValue()
  function holdOrders(): void {
    setActivePinia(createPinia())
    const [orders, replay] = [useOrderStore(), useReplayStore()]
    replay.setReplayMode(ReplayMode.DRILL)
    const rights = { tradeRight: 7, orderRight: 127 }
    const rates = { profit2DepositRate: 1.0375, margin2DepositRate: 1, commissions2DepositRate: 1 }
    const size = { calculation: 4, contractSize: 100_000 }
    useVarietyStore().setReplayStock({ symbolId: '7', digits: 5, ...size, ...rights, ...rates })
    replay.resetReplayData(5)
    replay.replayState = ReplayState.PLAYING
    replay.updateCurrentPrice({ ...quiet, change: 0, changeRate: 0, startTime: 0, endTime: 1 })
    for (let count = 1; count <= maxReplayHoldOrders; count++) {
      orders.createdOrder({ orderType: OrderType.buy, price: 1.1, ticketAmount: 1000 * count, takeProfit: 1.105 })
    }
  }
  const sweep = (prices: typeof quiet) => () => {
    const replay = useReplayStore()
    replay.updateCurrentPrice({ ...replay.currentPrice, ...prices, startTime: 1, endTime: 2 })
    replay.calcForcedCloseOrder()
  }
  const [quietBar, closingBar] = await costs(computing, [sweep(quiet), sweep(rising)], { prepare: holdOrders })
  expect(useOrderStore().historyList).toHaveLength(maxReplayHoldOrders)
  expectCost('A bar over 100 orders', quietBar, computing, 0.8)
  expectCost('A bar that closes 100 orders', closingBar, computing, 0.8)
})
