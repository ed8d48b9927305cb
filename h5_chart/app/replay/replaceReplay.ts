/** An archive or a finished replay takes the place of the one on the chart: the question before, and the orders that it brings. */
import { delete_all_order_list, update_chart_review_order_list } from '../../webchart/engine'
import { confirmDialog } from '../host/dialogs'
import { t } from '../locales/translator'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { ReplayState } from '../tables/replay'
import type { HistoryEntry, ReplayOrder } from '../trading/records'
import type { Player } from './player'

/** What the trader chose last. */
let wanted: object | undefined

/**
 * Asks when a replay is under way. Gives a check whether the trader wants the other one, and hasn't gone on with something else
 * since.
 */
export async function askToReplace(player: Pick<Player, 'training'>, question: string): Promise<() => boolean> {
  const replay = useReplayStore()
  const before = player.training
  const { replayState } = replay
  const wish = {}
  wanted = wish
  const isAgreed =
    !replay.isUnderWay ||
    (await confirmDialog(t('chart.tips'), question).then(
      () => true,
      () => false,
    ))
  const hasPlayedOn = () => replay.replayState === ReplayState.PLAYING && replayState !== ReplayState.PLAYING
  return () => isAgreed && wanted === wish && before === player.training && !hasPlayedOn()
}

export function showOrders(held: ReplayOrder[], history: HistoryEntry[]): void {
  const orders = useOrderStore()
  delete_all_order_list(true)
  orders.userHoldOrderList = held
  orders.userHistoryOrderList = history
  update_chart_review_order_list([...history, ...held])
}
