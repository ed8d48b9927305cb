/**
 * Sets the symbol of a replay, and loads what depends on its time: the contract terms, and the time ranges
 * in which there are bars.
 */

import { requestUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import type { Stock } from '../records'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import type { Player } from './player'

/** Symbol fields with live values. A replay starts without them, and sets its own prices and contract terms later. */
const liveFields: readonly string[] = [
  ...['close', 'change', 'changeRate', 'askPrice', 'bidPrice', 'openPrice', 'prePrice', 'high', 'low', 'spreads'],
  ...['vol', 'turnOver', 'tickVol', 'tickTurnOver', 'time', '_time', 'price52WeekHigh', 'price52WeekLow', 'tradeRight'],
]
const withoutLiveFields = (stock: Partial<Stock>): Partial<Stock> =>
  Object.fromEntries(Object.entries(stock).filter(([field]) => !liveFields.includes(field)))

/** Sets the symbol of the replay, and removes the time ranges and the spread of the previous one. */
export function setReplaySymbol(stock: Partial<Stock>): void {
  useVarietyStore().setReplayStock(withoutLiveFields(stock))
  Object.assign(useReplayStore(), { kLineTimeRange: [], symbolSpread: 0 })
}

/** Changes the symbol of the replay and of its chart. */
export function changeStock(stock: Partial<Stock>): void {
  setReplaySymbol(stock)
  useVarietyStore().applySymbolToChart()
}

/**
 * Loads the times of the first and the last bar of each period. Retries until the service responds. Returns undefined
 * if the replay ends, its symbol changes or `isNeeded` returns false before that.
 */
export async function loadTimeRanges({ isNeeded = (): boolean => true } = {}) {
  const replay = useReplayStore()
  const symbolStore = useVarietyStore()
  const { symbolId = '' } = symbolStore.replayStock
  const result = await requestUntilAnswered({
    request: () => quotesApi.getStockKLineTimeRange({ symbolId }),
    isStillNeeded: () => replay.isReplay && symbolStore.replayStock.symbolId === symbolId && isNeeded(),
  })
  if (result) replay.kLineTimeRange = result.response
  return result?.response
}

/**
 * Loads the contract terms that the replay's symbol had at `time` (in ms, by default the start of the replay). Returns
 * false if that fails or another training has begun.
 */
export async function loadContractTerms(player: Pick<Player, 'training'>, time?: number): Promise<boolean> {
  const replay = useReplayStore()
  const training = player.training
  const seconds = Math.floor((time ?? Number(replay.startTime)) / 1000)
  try {
    await replay.waitFor(useVarietyStore().getSymbolData({ time: seconds }))
  } catch {
    // The store has already shown the error.
    return false
  }
  training.hasContractTerms = true
  return training === player.training
}
