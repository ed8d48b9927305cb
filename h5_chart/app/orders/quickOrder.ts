/** Sends the market orders of the quick-trade bar, one at a time. The host tells what became of them. */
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
import { report } from '../stores/reportedOrders'
import { useVarietyStore } from '../stores/variety'
import { OrderType } from '../tables/orders'
import { noteNewTrade } from '../widgets/orderTap'
import { maySend, sendOrder } from './sendOrder'
import { unitsOf } from './volumes'

/** Of the next order from the bar. They stay when it goes to the other end of the chart. */
export const lots = ref('')
/** What was chosen for one symbol or account, to practise in a replay, or before the bar was hidden must not be traded later. */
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
  ([least]) => {
    lots.value = String(toPlainNumberText(least))
    noteNewTrade()
  },
  { immediate: true },
)

/** Whether an order may go out now. Else the trader is told, or the host asks who he is. */
function mayTrade(): boolean {
  const main = useMainStore()
  const { isReplay, isUnderWay } = useReplayStore()
  if (isReplay) {
    if (!isUnderWay) showToast({ type: 'fail', message: t('chart.tradeErrorByState') })
    return isUnderWay
  }
  const isKnown = isIOS || !main.isLiveAccount || main.userInfo.realNameAuth === true
  if (!isKnown) callNative('authentication')
  return isKnown
}

export function sendQuickOrder(orderType: number): void {
  if (!maySend() || !mayTrade()) return
  const symbol = useVarietyStore().currentStock
  eventBus.emit('hasCreateOrder')
  report(
    sendOrder({
      operation: orderType,
      orderType,
      price: toPlainNumberText(orderType === OrderType.buy ? symbol.bidPrice : symbol.askPrice),
      ticketAmount: unitsOf(lots.value, symbol),
      digits: symbol.digits ?? Number(symbol.precision),
    }),
  )
}
