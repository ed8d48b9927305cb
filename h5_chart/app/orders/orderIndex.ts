/**
 * The sheets about orders, and the events that open them. The trading buttons send these, and one sheet for the next. All but
 * the form are about the simulated account of a replay: outside it the host has screens of its own.
 */
import { eventBus } from '../eventBus'
import { callNative } from '../host/bridge'
import { openSheet } from '../sheets'
import { useReplayStore } from '../stores/replay'

const isReplay = () => useReplayStore().isReplay

/** The result comes along: it must cover the form's button before the second half of a double tap. */
async function loadForm() {
  const [form] = await Promise.all([import('./createdOrder.vue'), import('./tradeSuccess.vue')])
  return form
}

eventBus.on('createdOrder', () => openSheet(loadForm, { isOfReplay: isReplay() }))
eventBus.on('orderTypeChange', (form) => openSheet(() => import('./orderTypeSelect.vue'), form))
eventBus.on('tradeSuccess', (order) => openSheet(() => import('./tradeSuccess.vue'), { order, isOfReplay: isReplay() }))
eventBus.on('checkOrderList', () => {
  if (isReplay()) openSheet(() => import('./orderList.vue'), {})
  else callNative('orderList')
})
