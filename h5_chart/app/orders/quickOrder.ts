/** Sends the market orders of the quick-trade bar, one at a time. The host tells what became of them. */
import { isIOS } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { toPlainNumberText } from '../format/numbers'
import { callNative } from '../host/bridge'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import { useMainStore } from '../stores/main'
import { useReplayStore } from '../stores/replay'
import { report } from '../stores/toldOrders'
import { useVarietyStore } from '../stores/variety'
import { OrderType } from '../tables/orders'
import { maySend, sendOrder } from './sending'
import { unitsOf } from './volumes'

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

export function sendQuickOrder(orderType: number, lots: string): void {
  if (!maySend() || !mayTrade()) return
  const symbol = useVarietyStore().currentStock
  eventBus.emit('hasCreateOrder')
  report(
    sendOrder({
      operation: orderType,
      orderType,
      price: toPlainNumberText(orderType === OrderType.buy ? symbol.bidPrice : symbol.askPrice),
      ticketAmount: unitsOf(lots, symbol),
      digits: symbol.digits ?? Number(symbol.precision),
    }),
  )
}
