/** Replaces the replay on the chart with a saved or finished one: asks the user first, and replaces the orders. */
import { delete_all_order_list, update_chart_review_order_list } from '../../webchart/engine'
import { confirmDialog } from '../host/dialogs'
import { t } from '../locales/translator'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { ReplayState } from '../tables/replay'
import type { HistoryEntry, ReplayOrder } from '../trading/records'
import type { Player } from './player'

export type ReplayPlayer = Pick<Player, 'training' | 'reset' | 'load'>

/** Identifies the replay that the user has chosen last. */
let latestChoiceToken: object | undefined

/**
 * Asks the user whether another replay may replace the one in progress. Call the returned function before
 * replacing it. The function returns false if the user has refused, has chosen yet another replay, or has reset or
 * continued the current one.
 */
export async function askToReplaceReplay(player: Pick<Player, 'training'>, question: string): Promise<() => boolean> {
  const replay = useReplayStore()
  const training = player.training
  const wasPlaying = replay.replayState === ReplayState.PLAYING
  const choiceToken = {}
  latestChoiceToken = choiceToken
  if (replay.isInProgress) {
    try {
      await confirmDialog(t('chart.tips'), question)
    } catch {
      return () => false
    }
  }
  return () => {
    const isLatestChoice = latestChoiceToken === choiceToken
    // A replay that was already playing doesn't count, because the user has agreed to replace it.
    const hasResumed = !wasPlaying && replay.replayState === ReplayState.PLAYING
    return isLatestChoice && training === player.training && !hasResumed
  }
}

/** Replaces the orders of the simulated account, also on the chart. */
export function replaceOrders(holdList: ReplayOrder[], historyList: HistoryEntry[]): void {
  const orders = useOrderStore()
  delete_all_order_list(true)
  orders.userHoldOrderList = holdList
  orders.userHistoryOrderList = historyList
  update_chart_review_order_list([...historyList, ...holdList])
}
