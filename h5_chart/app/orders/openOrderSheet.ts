/** Opens the sheet to edit or close an order of a replay. Does nothing if the account has no such order. */
import { openSheet } from '../sheets'
import { useOrderStore } from '../stores/order'
import type { ReplayOrder } from '../trading/records'

const sheets = { edit: () => import('./editOrder.vue'), close: () => import('./closeOrder.vue') }

export async function openOrderSheet(
  action: keyof typeof sheets,
  { orderId }: Pick<ReplayOrder, 'orderId'>,
): Promise<void> {
  const order = await useOrderStore()
    .getOrderDetailById({ orderId })
    .catch(() => undefined)
  if (order) await openSheet(sheets[action], { order })
}
