/** The symbol of a replay, and what is known of it then: its terms of that time, and which bars the server has. */

import { askUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import type { Stock } from '../records'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import type { Player } from './player'
import type { PeriodRange } from './times'

/** What is true of a symbol today: a replay tells none of it. The prices and terms of its own time follow. */
const todaysFields: readonly string[] = [
  ...['close', 'change', 'changeRate', 'askPrice', 'bidPrice', 'openPrice', 'prePrice', 'high', 'low', 'spreads'],
  ...['vol', 'turnOver', 'tickVol', 'tickTurnOver', 'time', '_time', 'price52WeekHigh', 'price52WeekLow', 'tradeRight'],
]
const withoutToday = (stock: Partial<Stock>): Partial<Stock> =>
  Object.fromEntries(Object.entries(stock).filter(([field]) => !todaysFields.includes(field)))

export function takeStock(stock: Partial<Stock>): void {
  useVarietyStore().setReplayStock(withoutToday(stock))
  Object.assign(useReplayStore(), { kLineTimeRange: [], symbolSpread: 0 })
}

/** The replay goes on to another symbol. */
export function changeStock(stock: Partial<Stock>): void {
  takeStock(stock)
  useVarietyStore().giveToChart()
}

/** Which times each period has bars of. Without them no other times can be chosen. */
export async function loadTimeRanges(isAwaited = () => true): Promise<readonly PeriodRange[] | undefined> {
  const replay = useReplayStore()
  const variety = useVarietyStore()
  const { symbolId = '' } = variety.replayStock
  const known = await askUntilAnswered({
    ask: () => quotesApi.getStockKLineTimeRange({ symbolId }),
    isWanted: () => replay.isReplay && variety.replayStock.symbolId === symbolId && isAwaited(),
  })
  if (known) replay.kLineTimeRange = known.answer
  return known?.answer
}

/** The symbol's terms at the start of the replay. False when they can't be had, or another training has begun. */
export async function loadTerms(player: Pick<Player, 'training'>, time?: number): Promise<boolean> {
  const replay = useReplayStore()
  const own = player.training
  const seconds = Math.floor((time ?? Number(replay.startTime)) / 1000)
  try {
    await replay.waitFor(useVarietyStore().getSymbolData({ time: seconds }))
  } catch {
    // The store has told the trader.
    return false
  }
  own.hasTerms = true
  return own === player.training
}
