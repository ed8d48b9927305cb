/** Sends the market orders of the quick-trade bar, one at a time, and hands what became of them to the host. */
import { ref } from 'vue'
import { isIOS } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { messageOf } from '../format/errors'
import { toPlainNumberText } from '../format/numbers'
import { callNative } from '../host/bridge'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import { useMainStore } from '../stores/main'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { OrderType } from '../tables/orders'
import { unitsOf } from './volumes'

/** Of the page, not of the bar: that may go and come back while an answer is on its way. */
export const isSending = ref(false)

/** ms in which a second tap is the same finger that bounced: nobody has seen yet what became of the first. */
const bounceTime = 300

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

export async function sendQuickOrder(orderType: number, lots: string): Promise<void> {
  if (isSending.value || !mayTrade()) return
  const symbol = useVarietyStore().currentStock
  isSending.value = true
  const settled = new Promise((done) => setTimeout(done, bounceTime))
  eventBus.emit('hasCreateOrder')
  try {
    const data = await useOrderStore().createdOrder({
      operation: orderType,
      orderType,
      price: toPlainNumberText(orderType === OrderType.buy ? symbol.bidPrice : symbol.askPrice),
      ticketAmount: unitsOf(lots, symbol),
      digits: symbol.digits ?? Number(symbol.precision),
    })
    callNative('addOrderItem', { state: outcome.placed, data })
  } catch (error) {
    // An error's message isn't among the fields that travel as JSON.
    const message = messageOf(error)
    callNative('addOrderItem', { state: outcome.refused, data: { ...Object(error), message } })
  } finally {
    await settled
    isSending.value = false
  }
}
