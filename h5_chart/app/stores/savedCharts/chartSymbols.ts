/** For which symbol a saved chart is. Its lines tell: it may have been left with another one. */
import type { SyncRecord } from '../../records'
import { objectsOf, symbolOf } from './changeTimes'

/** The symbols for which something was drawn, with their codes. The one with which the chart was left comes first. */
export function drawnSymbols(record: SyncRecord): ReadonlyMap<string, string | undefined> {
  const drawn = new Map<string, string | undefined>()
  const left = symbolOf(record)
  const drawings = [...objectsOf(record).values()].filter(({ symbolId }) => symbolId)
  if (drawings.some(({ symbolId }) => symbolId === left)) drawn.set(String(left), undefined)
  // An older drawing knows only the number.
  for (const { symbolId = '', symbolCode } of drawings) drawn.set(symbolId, drawn.get(symbolId) || symbolCode)
  return drawn
}

export function symbolOfLines(record: SyncRecord): string | undefined {
  const [drawn] = drawnSymbols(record).keys()
  return drawn ?? symbolOf(record)
}

/** The chart with what was drawn for a symbol. One that was only left with it comes last; of several the oldest counts. */
export function ownChartFor(symbolId: string | undefined, list: readonly SyncRecord[]): SyncRecord | undefined {
  const oldestFirst = [...list].reverse()
  const drawn = oldestFirst.filter((record) => symbolId && drawnSymbols(record).has(symbolId))
  const isOf = (record: SyncRecord) => symbolOf(record) === symbolId
  return drawn.find(isOf) ?? drawn[0] ?? oldestFirst.find(isOf)
}
