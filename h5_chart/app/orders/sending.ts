/**
 * The one order that may be on its way, whichever screen has sent it. The buttons of all are shut until it is known to stand
 * or to have failed, which takes a while when its answer is lost.
 */
import { ref } from 'vue'
import type { OrderRecord } from '../records'
import { useOrderStore } from '../stores/order'
import type { OrderRequest } from '../trading/opening'
import { noteChange, unseenTime } from '../widgets/costlyTap'

export const isSending = ref(false)
/** The kind of an order whose answer takes so long that its button says so. */
export const lateOrder = ref<number>()

/** ms */
const patience = 1000

export async function sendOrder(order: OrderRequest): Promise<OrderRecord> {
  isSending.value = true
  const timer = setTimeout(() => {
    lateOrder.value = order.orderType
  }, patience)
  try {
    return await useOrderStore().createdOrder(order)
  } finally {
    clearTimeout(timer)
    lateOrder.value = undefined
    // Nobody has seen yet what became of it.
    noteChange()
    setTimeout(() => {
      isSending.value = false
    }, unseenTime)
  }
}
