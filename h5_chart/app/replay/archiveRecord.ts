/**
 * Converts replays to and from their saved form: selects the fields of the symbol, adds fields that older releases left
 * out, and moves drawings to the current chart. Pure functions.
 */
import { type DrawObj, isIndexType } from '../../webchart/engine'
import type { Stock } from '../records'
import type { ReplayArchive } from '../replayRecords'
import { defaultDrillAccount } from '../stores/replay'
import { moveToMainPanel } from '../stores/savedCharts/provisionalCharts'

const stockFields = [
  'symbolId',
  'dataPlatform',
  'marketType',
  'symbol',
  'stockId',
  'chartMode',
  'digits',
  'symbolCode',
  'symbolType',
  'uniqueCode',
  'volDigits',
] as const

/** Returns the fields of a symbol that a saved replay contains. */
export const archivedStock = (stock: Readonly<Stock>): Partial<Stock> & { stockName?: string } => ({
  ...Object.fromEntries(stockFields.map((field) => [field, stock[field]])),
  stockName: stock.name,
})

/** Moves saved drawings and indicators to the current main panel, which has another name than the saved one. */
export function moveDrawingsToPanel(drawList: readonly DrawObj[], panelName: string): DrawObj[] {
  // The last argument is the main panel's name in the saved replay. Every indicator has this name in `belong`. If there
  // are no indicators, there are no sub-panels, and every drawing has it there, too.
  return moveToMainPanel(drawList, panelName, (drawList.find(isIndexType) ?? drawList[0])?.belong)
}

/**
 * Adds the optional fields that a replay saved by an older release may lack. Returns undefined if the symbol, the
 * period, a time or the balance is missing.
 */
export function completeArchive(saved: ReplayArchive): ReplayArchive | undefined {
  const { stock, period, startTime, endTime, replayTime, setting } = saved
  const hasNumbers = [startTime, endTime, replayTime, setting?.balance].every(Number.isFinite)
  if (!hasNumbers || !stock?.symbolId || !period?.name) return undefined
  return {
    ...saved,
    // Sets the name here, because the contract terms, which load later, may not contain one.
    stock: { ...stock, name: stock.stockName },
    schedule: saved.schedule || 0,
    replayDuration: saved.replayDuration || 0,
    setting: { ...defaultDrillAccount, ...setting },
    holdList: saved.holdList ?? [],
    historyList: saved.historyList ?? [],
    drawList: saved.drawList ?? [],
  }
}
