/**
 * Opens the sheets for orders when their events are emitted: by the trading buttons, or by another sheet. Outside a
 * replay, the host shows the list of orders.
 */
import { eventBus } from '../eventBus'
import { callNative } from '../host/bridge'
import { openSheet } from '../sheets'
import { useReplayStore } from '../stores/replay'

const isReplay = () => useReplayStore().isReplay

/**
 * Loads the form for a new order. Also loads the sheet with the result: it must cover the form's button at once, so
 * that a double tap doesn't hit the button twice.
 */
async function loadOrderForm() {
  const [form] = await Promise.all([import('./createdOrder.vue'), import('./tradeSuccess.vue')])
  return form
}

eventBus.on('createdOrder', () => openSheet(loadOrderForm, { isReplaySheet: isReplay() }))
eventBus.on('orderTypeChange', (form) => openSheet(() => import('./orderTypeSelect.vue'), form))
eventBus.on('tradeSuccess', (order) =>
  openSheet(() => import('./tradeSuccess.vue'), { order, isReplaySheet: isReplay() }),
)
eventBus.on('checkOrderList', () => {
  if (isReplay()) openSheet(() => import('./orderList.vue'), {})
  else callNative('orderList')
})
