/** Sends the market orders of the quick-trade bar, one at a time, and hands what became of them to the host. */
import { isIOS } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { messageOf } from '../format/errors'
import { toPlainNumberText } from '../format/numbers'
import { callNative } from '../host/bridge'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import type { OrderRecord } from '../records'
import { useMainStore } from '../stores/main'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { OrderType } from '../tables/orders'
import { followOrdersLeft, isSending, sendOrder } from './sending'
import { unitsOf } from './volumes'

const outcome = { placed: 0, refused: 1 }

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

async function report(order: Promise<OrderRecord>): Promise<void> {
  try {
    const data = await order
    callNative('addOrderItem', { state: outcome.placed, data })
  } catch (error) {
    // An error's message isn't among the fields that travel as JSON.
    const message = messageOf(error)
    callNative('addOrderItem', { state: outcome.refused, data: { ...Object(error), message } })
  }
}

export function sendQuickOrder(orderType: number, lots: string): void {
  if (isSending() || !mayTrade()) return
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

/** What the last page on this phone owes the trader. */
export function reportOrdersLeft(): void {
  for (const order of followOrdersLeft()) report(order)
}
// The phone's database may tell of them late.
window.addEventListener('storage', ({ key }) => {
  if (key === null) reportOrdersLeft()
})
