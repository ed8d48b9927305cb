/** Opens the sheets about one order of a replay, if the account knows it. */
import { openSheet } from '../sheets'
import { useOrderStore } from '../stores/order'
import type { ReplayOrder } from '../trading/records'

const sheets = { edit: () => import('./editOrder.vue'), close: () => import('./closeOrder.vue') }

export async function openOrder(kind: keyof typeof sheets, { orderId }: Pick<ReplayOrder, 'orderId'>): Promise<void> {
  const order = await useOrderStore()
    .getOrderDetailById({ orderId })
    .catch(() => undefined)
  if (order) await openSheet(sheets[kind], { order })
}
