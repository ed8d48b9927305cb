/** The user's orders for the chart. */
import { update_chart_order_list } from '../../webchart/engine'
import { tradeApi } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { useMainStore } from '../stores/main'

const allOrders = 99_999

/** Loads open and past orders side by side; an answer for an account that has been left is dropped. */
export function getOrderInfo(): void {
  const main = useMainStore()
  const { acctId: accountId, uid } = main
  if (!main.isLogin || !main.accountConnectState) return
  const show = (orders: OrderRecord[] | undefined) => {
    if (orders && main.acctId === accountId && main.uid === uid) update_chart_order_list(orders)
  }
  const keepLines = () => {
    // The lines stay as they were.
  }
  tradeApi.getOrderList({ accountId, orderStatus: 2 }).then(show, keepLines)
  tradeApi
    .getHistoryOrderList({ accountId, orderStatus: 1, orderType: 1, pageIndex: 1, pageSize: allOrders })
    .then((answer) => show(answer?.pageDatas), keepLines)
}
