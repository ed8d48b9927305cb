/** What an archive holds, and how it fits the chart that takes it up. Pure. */
import { type DrawObj, isIndexType } from '../../webchart/engine'
import type { Stock } from '../records'
import type { ReplayArchive } from '../replayRecords'
import { defaultDrillAccount } from '../stores/replay'
import { onPanel } from '../stores/savedCharts/provisionalCharts'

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

/** What it keeps of its symbol. */
export const archivedStock = (stock: Readonly<Stock>): Partial<Stock> & { stockName?: string } => ({
  ...Object.fromEntries(stockFields.map((field) => [field, stock[field]])),
  stockName: stock.name,
})

/** In an archive the main panel had another name. */
export function moveToPanel(drawList: readonly DrawObj[], panelName: string): DrawObj[] {
  // A drawing may belong to a panel below, but then the indicator that opened it is there, too.
  return onPanel(drawList, panelName, (drawList.find(isIndexType) ?? drawList[0])?.belong)
}

/** An older version may have left out what a replay can do without. Nothing when it lacks its symbol, its times or its money. */
export function completeArchive(given: ReplayArchive): ReplayArchive | undefined {
  const { stock, period, startTime, endTime, replayTime, setting } = given
  const isWhole = [startTime, endTime, replayTime, setting?.balance].every(Number.isFinite)
  if (!isWhole || !stock?.symbolId || !period?.name) return undefined
  return {
    ...given,
    // The contract is asked for anew, but doesn't always come with a name.
    stock: { ...stock, name: stock.stockName },
    schedule: given.schedule || 0,
    replayDuration: given.replayDuration || 0,
    setting: { ...defaultDrillAccount, ...setting },
    holdList: given.holdList ?? [],
    historyList: given.historyList ?? [],
    drawList: given.drawList ?? [],
  }
}
