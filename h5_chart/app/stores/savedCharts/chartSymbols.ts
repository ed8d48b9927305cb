/**
 * Finds the symbols to which a saved chart belongs. Its drawings decide, because the chart may have been saved while
 * it showed another symbol.
 */
import type { SyncRecord } from '../../records'
import { objectsByName, symbolIdOf } from './changeTimes'

/**
 * Maps the ids of all symbols with drawings on a chart to their codes. The symbol that the chart showed when it was
 * saved comes first if it has drawings.
 */
export function drawnSymbols(record: SyncRecord): ReadonlyMap<string, string | undefined> {
  const symbolCodes = new Map<string, string | undefined>()
  const savedSymbolId = symbolIdOf(record)
  const drawings = [...objectsByName(record).values()].filter(({ symbolId }) => symbolId)
  if (drawings.some(({ symbolId }) => symbolId === savedSymbolId)) symbolCodes.set(String(savedSymbolId), undefined)
  // Older drawings contain only the symbol's id.
  for (const { symbolId = '', symbolCode } of drawings)
    symbolCodes.set(symbolId, symbolCodes.get(symbolId) || symbolCode)
  return symbolCodes
}

/**
 * Returns the first symbol with drawings on a chart. If there are no drawings, returns the symbol that the chart
 * showed when it was saved.
 */
export function mainSymbolOf(record: SyncRecord): string | undefined {
  const [symbolId] = drawnSymbols(record).keys()
  return symbolId ?? symbolIdOf(record)
}

/**
 * Finds the oldest chart with drawings for a symbol. Prefers charts that showed the symbol when they were saved. If no
 * chart has such drawings, finds the oldest chart that showed the symbol when it was saved.
 */
export function findSymbolChart(symbolId: string | undefined, charts: readonly SyncRecord[]): SyncRecord | undefined {
  const oldestFirst = [...charts].reverse()
  const chartsWithDrawings = oldestFirst.filter((record) => symbolId && drawnSymbols(record).has(symbolId))
  const isSavedWithSymbol = (record: SyncRecord) => symbolIdOf(record) === symbolId
  return chartsWithDrawings.find(isSavedWithSymbol) ?? chartsWithDrawings[0] ?? oldestFirst.find(isSavedWithSymbol)
}
