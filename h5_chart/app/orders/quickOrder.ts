/** Sends the market orders of the quick-trade bar. The host shows their results to the user. */
import { ref, watch } from 'vue'
import { isIOS } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { toPlainNumberText } from '../format/numbers'
import { callNative } from '../host/bridge'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useReplayStore } from '../stores/replay'
import { reportOrderToHost } from '../stores/reportedOrders'
import { useVarietyStore } from '../stores/variety'
import { marketPrice } from '../tables/orders'
import { markOrderChanged } from '../widgets/orderTap'
import { prepareToSend, sendOrder } from './sendOrder'
import { lotsText, unitsOf } from './volumes'

/**
 * The text in the lots field of the quick-trade bar. Stored here, because the bar is created again when it moves to
 * the other end of the chart.
 */
export const lots = ref('')
/**
 * Resets the lots to the minimum when this minimum, the symbol or the account changes, when a replay starts or ends, or
 * when the quick-trade bar is hidden. Lots that were chosen before must not be traded afterwards.
 */
watch(
  [
    () => useVarietyStore().currentStock.minVolume,
    () => useVarietyStore().currentStock.symbolId,
    () => useReplayStore().isReplay,
    () => String(useMainStore().acctId),
    () => {
      const { fullStatus, notSupport, setting } = useChartStore()
      return Boolean(fullStatus && !notSupport && setting.quickTradePos)
    },
  ],
  ([minVolume]) => {
    lots.value = lotsText(minVolume)
    markOrderChanged()
  },
  { immediate: true },
)

/** Checks whether the user may trade now. If not, shows the reason, or lets the host verify the user's identity. */
function checkMayTrade(): boolean {
  const main = useMainStore()
  const { isReplay, isInProgress } = useReplayStore()
  if (isReplay) {
    if (!isInProgress) showToast({ type: 'fail', message: t('chart.tradeErrorByState') })
    return isInProgress
  }
  // Only live accounts on Android need a verified identity.
  const needsVerification = !isIOS && main.isLiveAccount
  if (!needsVerification || main.userInfo.realNameAuth === true) return true
  callNative('authentication')
  return false
}

export function sendQuickOrder(orderType: number): void {
  if (!prepareToSend() || !checkMayTrade()) return
  const symbol = useVarietyStore().currentStock
  eventBus.emit('hasCreateOrder')
  const result = sendOrder({
    operation: orderType,
    orderType,
    price: toPlainNumberText(marketPrice(orderType, symbol)),
    ticketAmount: unitsOf(lots.value, symbol),
    digits: symbol.digits ?? Number(symbol.precision),
  })
  reportOrderToHost(result)
}
